#include "ui/graph/CommitDetailsPane.h"

#include "git/history/Emoji.h"
#include "model/ChangeTree.h"
#include "model/Project.h"
#include "platform/input/clipboard.h"
#include "platform/text/dates.h"
#include "platform/text/language.h"
#include "settings/HistorySettings.h"
#include "store/AppStore.h"
#include "store/graph/GitGraphModel.h"
#include "store/graph/GraphPopup.h"
#include "themes/ChromeColors.h"
#include "themes/CodeFont.h"
#include "ui/changes/ChangeRowView.h"
#include "ui/controls/EmptyListState.h"
#include "ui/controls/KeyboardList.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/Spinner.h"
#include "ui/log/AuthorAvatar.h"
#include "ui/log/CommitBranchesLine.h"

namespace qorv {

using namespace view;

View CommitDetailsPane::body() {
    const auto log = *store->gitGraph->log;
    if (!log) return nothing;
    const auto commit = log->selectedCommit();
    const auto& read = *log->details;
    const CommitDetails* details = commit && read && read->hash == commit->hash ? &*read : nullptr;
    View shown = !commit && log->isLoading ? Gap(0).expand()
        : !commit ? EmptyListState("text.alignleft", say("No commit selected", "未选中提交"))
        : SizeReader([=, this, known = details ? std::optional(*details) : std::nullopt](QSizeF size) {
              const CommitDetails* details = known ? &*known : nullptr;
              return VStack({.spacing = 0}, {
                  Scroll(message(*commit, details), {.hugsContent = true, .most = size.height() * 0.55}),
                  Fill(chrome().hairline).frame({.height = 1}),
                  files(*commit, details),
              });
          });
    const auto load = [log] { log->loadDetails(); };
    return shown.onAppear(load).onChange(log->selected, load).onChange(commit.has_value(), load);
}

View CommitDetailsPane::message(const Commit& commit, const CommitDetails* details) const {
    return VStack({.spacing = 10, .align = Align::Left}, {
        Text(replaceEmojiShortcodes(details ? details->message : commit.subject))
            .font(pt(12.5)).color(chrome().textPrimary).selectable().expandWidth(Align::Left),
        facts(commit, details),
    }).padding(12, 10);
}

View CommitDetailsPane::facts(const Commit& commit, const CommitDetails* details) const {
    const auto project = store->gitGraph->project();
    const QString help = say("Copy full hash", "复制完整哈希");
    const QString address = commit.email.isEmpty() ? QString() : " <" + commit.email + '>';
    QStringList parents;
    for (const QString& parent : commit.parents) parents.append(parent.left(7));
    PlainButton copy{.label = Symbol("doc.on.doc", pt(9.5)), .name = help, .action = [this, hash = commit.hash] {
        copyText(hash);
        store->showToast(fill(say("Copied %1", "已复制 %1"), hash.left(7)));
    }};
    return VStack({.spacing = 4, .align = Align::Left}, {
        HStack({.spacing = 5}, {
            CommitAvatar(commit, store->settings.history.authorAvatars, project && project->onGitHub, 16),
            Text(commit.author + address).lines(1).elide(Qt::ElideMiddle).selectable(),
        }),
        Text(dateTime(commit.date)),
        HStack({.spacing = 4}, {Text(commit.hash.left(12)).font(codeTextFont(11)), View(copy).toolTip(help)}),
        parents.size() > 1 ? Text(fill(say("Merge of %1", "合并自 %1"), parents.join(say(", ", "、")))) : nothing,
        CommitBranchesLine(commit.hash, details ? details->branches : std::nullopt,
                           project && project->unpushed->contains(commit.hash)),
    }).font(pt(11)).color(chrome().textTertiary);
}

View CommitDetailsPane::files(const Commit& commit, const CommitDetails* details) {
    View count = details ? Text(QString::number(details->files.size())).font(pt(10.5)) : nothing;
    View head = HStack({.spacing = 6}, {Text(say("Changed files", "改动的文件")).font(pt(10.5), Semibold), count, Spacer()})
        .color(chrome().textTertiary).padding(12, 0).frame({.height = len(26)});
    const auto rows = details ? ChangeTree::fileRows(details->files, "g", 0, true, {}) : QList<ChangeRow>();
    const auto open = [this, hash = commit.hash](const ChangeRow& row) { GraphPopup::showInLog(*store, hash, *row.file()); };
    KeyboardList<ChangeRow> list{
        .rows = rows,
        .of = commit.hash,
        .selection = selectedFile,
        .focusToken = store->gitGraph->filesFocusToken,
        .name = "graphfiles",
        .title = say("Files of the commit", "提交的文件"),
        .onKey = [this, open](const InputEvent& event, const ChangeRow* current) {
            if (event.key == Key::Left) return store->gitGraph->focusGraph(), true;
            if (event.key != Key::Return || !current) return false;
            open(*current);
            return true;
        },
        .onClick = open,
        .content = [](const ChangeRow& row, bool, bool) {
            return View(ChangeRowView{.row = row, .showDirectory = true}).toolTip(say("Show the diff in the Log", "在“历史”中查看差异"));
        },
    };
    View files = ZStack({View(list).expand(), details ? nothing : Busy{.isBusy = true}.expand()});
    View problem = details && details->problem ? UnreadPart(*details->problem) : nothing;
    return VStack({.spacing = 0}, {head, problem, files.expand()}).expand();
}

}  // namespace qorv
