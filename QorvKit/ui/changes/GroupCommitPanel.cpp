/*
 * Builds the panel in which one message is written for commits in several repositories: a grip for
 * its height, a line that sums up what would be committed, and a box with the text and its
 * buttons. The text is kept in store->group under the group's folder, so each group has its own.
 * The summary line and the commit button add up the members' numbers themselves, and the panel
 * passes them the members. The button and the editor's submit key both end in GroupCommit::commit.
 */
#include "ui/changes/GroupCommitPanel.h"

#include "model/ChangeList.h"
#include "platform/desktop/edition.h"
#include "platform/input/keys.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"
#include "store/committing/Committing.h"
#include "store/groups/GroupCommit.h"
#include "store/groups/ShownGroup.h"
#include "themes/ChromeColors.h"
#include "ui/changes/CommitMessageEditor.h"
#include "ui/changes/GenerateMessageButton.h"
#include "ui/changes/StopCommitButton.h"
#include "ui/controls/DividerGrip.h"
#include "ui/controls/MainButton.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/Spinner.h"
#include "ui/controls/StatBadge.h"

namespace qorv {

using namespace view;

namespace {

// Also the floor of mostHeight, so that the range of the grip cannot turn upside down in a low
// column.
constexpr double leastHeight = 96;

// What the next commits would take.
struct Summary {
    // files is what would be committed, allFiles every change there is; repositories leaves out
    // members without a file to commit.
    int files = 0, allFiles = 0, inPart = 0, repositories = 0, additions = 0, deletions = 0;
};

Summary summary(const QList<std::shared_ptr<Project>>& members) {
    Summary sum;
    for (const auto& project : members) {
        const auto& next = project->changes.shown->commit;
        sum.allFiles += int(project->allChanges().size());
        sum.files += next.files;
        sum.inPart += next.inPart;
        // The comparison adds 0 or 1: members with 3, 0 and 2 files to commit give 2 repositories
        // and 5 files.
        sum.repositories += next.files > 0;
        sum.additions += next.additions;
        sum.deletions += next.deletions;
    }
    return sum;
}

QString describe(const Summary& next, bool staging) {
    // With ticks the total is named too, and it decides the plural: 1 of 5 is "1 of 5 files to
    // commit". With 3 of 5 files in two repositories, one of them in part, it reads "3 of 5 files
    // to commit · 2 repositories · 1 in part".
    QString text = staging ? counted(next.files, say("1 staged file to commit", "已暂存 1 个文件，将提交"),
                                     say("%1 staged files to commit", "已暂存 %1 个文件，将提交"))
                           : fill(next.allFiles == 1 ? say("%1 of %2 file to commit", "将提交 %1 / %2 个文件")
                                                     : say("%1 of %2 files to commit", "将提交 %1 / %2 个文件"),
                                  next.files, next.allFiles);
    if (next.repositories > 1) text += fill(say(" · %1 repositories", " · %1 个仓库"), next.repositories);
    if (next.inPart > 0) text += fill(say(" · %1 in part", " · %1 个部分提交"), next.inPart);
    return text;
}

QString commitKeys() { return shownKeys("⌘↩"); }

// The numbers and the button need a count of thousands of changes, which must not be made at every key that is typed.

struct NextCommits : Component {
    QList<std::shared_ptr<Project>> members;
    Provided<AppStore> store = {};

    View body() {
        const Summary next = summary(members);
        return HStack({
            Text(describe(next, store->settings.changes.useStagingArea)).font(pt(11)).color(chrome().textTertiary).lines(2),
            Spacer(4),
            StatBadge(next.additions, next.deletions, 11).rigid(),
        }).limits({.minHeight = len(15)});
    }
};

// Whether there is a message is told by the panel, which has the text; showsKeys lets the panel
// try a narrower button.
struct GroupCommitButton : Component {
    QList<std::shared_ptr<Project>> members;
    bool hasMessage = false, showsKeys = true;
    Provided<AppStore> store = {};

    View body();
};

View GroupCommitButton::body() {
    auto& c = chrome();
    // Members with nothing to commit do not count: one of three with ticked files gives the plain
    // title "Commit".
    const int repositories = summary(members).repositories;
    const bool staging = store->settings.changes.useStagingArea;
    const QString title = repositories < 2 ? say("Commit", "提交")
                                           : fill(say("Commit to %1 Repositories", "提交到 %1 个仓库"), repositories);
    // The first thing that is missing picks the help: files, then a message. Only when both are
    // there does it tell what the commit does.
    const QString help = repositories == 0
        ? (staging ? say("Stage the files to commit first", "先暂存要提交的文件") : say("Tick the files to commit", "先勾选要提交的文件"))
        : !hasMessage ? say("Write a commit message first", "先写提交说明")
        : fill(staging ? say("Commit what is staged, in each repository (%1)", "在各个仓库里提交暂存区里的内容 (%1)")
                       : say("Commit the ticked files, in each repository they are in (%1)", "在各自的仓库里提交勾选的文件 (%1)"),
               commitKeys());
    // A commit that runs disables the button until it is over.
    const bool canCommit = repositories > 0 && hasMessage && !store->group.isCommitting;
    // While committing, the button is disabled but keeps the colors of an enabled one, with a
    // paler ground, so it looks busy and not out of reach.
    const auto [ink, ground] = mainButtonColors(canCommit || store->group.isCommitting);
    // Puts the short sign back where shownKeys writes the return key in another way, to save room
    // in the label; the tooltip keeps the other way.
    const View keys = Text(commitKeys().replace(shownKeys("↩"), "↩")).font(pt(10), Medium, Design::Rounded).opacity(0.65);
    const View label = HStack({.spacing = 6}, {
        store->group.isCommitting ? View(Spinner{.size = 12, .color = c.onAccent}) : nothing,
        Text(title).font(pt(12), Semibold),
        showsKeys ? keys : nothing,
    }).lines(1).color(ink).padding(11, 0).frame({.height = len(24)})
        .background(store->group.isCommitting ? faded(ground, 0.38) : ground, 6);
    return PlainButton{.label = label, .name = title, .isEnabled = canCommit, .action = [this] { GroupCommit::commit(*store); }}
        .toolTip(help);
}

}  // namespace

// Leaves 220 of the column to the list, within limits: a column of 700 gives 480, one of 1000
// gives 640 and not 780, and one of 250 gives 96 and not 30.
double GroupCommitPanel::mostHeight() const { return std::max(std::min(columnHeight - 220, 640.0), leastHeight); }

View GroupCommitPanel::body() {
    auto& stored = store->settings.changes.commitBoxHeight;
    // The height is cut when it is read, not when it is stored. A stored 600 reads as 480 in a
    // column of 700 and comes back once the column is high enough.
    const Binding<double> height([this, &stored] { return std::min(mostHeight(), stored.get()); },
                                 [&stored](double next) { stored.set(next); });
    return VStack({.spacing = 0, .align = Align::Left}, {
        HorizontalResizeHandle{.height = height, .range = {leastHeight, mostHeight()}},
        VStack({.spacing = 7, .align = Align::Left}, {View(NextCommits{.members = list->members()}), messageBox()})
            .padding({.left = 10, .top = 7, .right = 10, .bottom = 10}),
    });
}

View GroupCommitPanel::messageBox() {
    auto& c = chrome();
    // A folder without an entry reads as an empty text; the first change creates its entry.
    const Binding<QString> message([this] { return store->group.messages->value(list->folder); }, [this](const QString& text) {
        store->group.messages.modify([&](auto& all) { all[list->folder] = text; });
    });
    // onFocusChange holds the list itself and not the panel, so the flag is set on the list that
    // this editor was made for.
    const CommitMessageEditor editor{
        .text = message,
        .owner = list->folder,
        .placeholder = say("Commit message, for every repository", "提交说明，各仓库共用"),
        .focusToken = store->commitFocusToken,
        .onSubmit = [this] { GroupCommit::commit(*store); },
        .onCancel = [this] { store->focusList(); },
        .onFocusChange = [list = list](bool has) { list->isMessageBeingWritten.set(has); },
    };
    // Trimmed first, so that blanks alone do not enable the commit.
    const bool hasMessage = !trim(message.get()).isEmpty();
    // Only the direct edition has the AI button.
    const View ask = edition() == Edition::direct
        ? View(GenerateMessageButton{.target = MessageGeneration::ForGroup{list->folder}})
        : nothing;
    // The parameter hides the ask from outside, which lets the last and narrowest try pass nothing
    // for it.
    const auto buttons = [&](const View& ask, bool showsKeys) {
        return HStack({
            Spacer(4),
            ask,
            View(StopCommitButton{.projects = list->members()}),
            View(GroupCommitButton{.members = list->members(), .hasMessage = hasMessage, .showsKeys = showsKeys}),
        });
    };
    // The box gets the same cut height as the grip reads, so it follows a drag. A click on it
    // brings the changes into view.
    return VStack({.spacing = 0}, {
        View(editor).expand().padding({.left = 4, .top = 5, .right = 4}),
        // In a narrow column first the keys go, then what the menus have too, and at last the end of the title.
        FirstThatFits(Qt::Horizontal, {buttons(ask, true), buttons(ask, false), buttons(nothing, false)})
            .padding({.left = 6, .top = 4, .right = 6, .bottom = 6}),
    }).background(c.chip, 8).border(list->isMessageBeingWritten ? faded(c.accent, 0.7) : QColor(Qt::transparent), 1.5, 8)
        .onClick([this] { Committing::revealChanges(*store); })
        .atMost({.height = std::min(mostHeight(), store->settings.changes.commitBoxHeight.get())}).expandWidth();
}

}  // namespace qorv
