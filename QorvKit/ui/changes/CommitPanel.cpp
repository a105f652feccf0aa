/*
 * Builds the panel in which the next commit is described, written and made. A line tells what
 * would go into it, a warning may follow, and the box holds the message with its buttons. What is
 * shown comes from the project: its status, its message box and the summary of the commit. Clicks
 * and keys go to the store's actions, and the panel shows their effect when that state changes.
 * Its size is kept in the settings and is limited to the present room each time it is read.
 */
#include "ui/changes/CommitPanel.h"

#include "model/ChangeList.h"
#include "platform/input/keys.h"
#include "platform/desktop/edition.h"
#include "platform/text/language.h"
#include "platform/windows/menu.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/committing/Amending.h"
#include "store/committing/CommitProblems.h"
#include "store/committing/Committing.h"
#include "store/sync/Pushing.h"
#include "themes/ChromeColors.h"
#include "ui/changes/CommitMessageEditor.h"
#include "ui/changes/GenerateMessageButton.h"
#include "ui/changes/StopCommitButton.h"
#include "ui/controls/CheckBox.h"
#include "ui/controls/DividerGrip.h"
#include "ui/controls/MainButton.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/Spinner.h"
#include "ui/controls/StatBadge.h"

namespace qorv {

using namespace view;

namespace {

// The lower limits win over the upper ones, so in a very small window the panel can take more than
// its share.
constexpr double leastHeight = 96, leastWidth = 260;

// Tries the cases from the most special to the plainest: a merge, an amend, then a usual commit,
// each with or without staging. A merge comes first because its text gives no counts.
QString describe(const Project& project) {
    const int count = project.changes.shown->commit.files, inPart = project.changes.shown->commit.inPart;
    const bool isStaging = project.isStaging();
    const int total = int(project.allChanges().size());
    const QString hash = project.status->headOID.value_or(QString()).left(7);
    // Is added only where ticks are counted: 2 files of 5 with one in part gives "2 of 5 files to
    // commit · 1 in part". With staging it is left out.
    const QString partly = inPart > 0 ? fill(say(" · %1 in part", " · %1 个部分提交"), inPart) : QString();
    if (project.status->operation == RepoOperation::merge) {
        return isStaging ? say("Finishing the merge: what is staged", "完成合并：提交暂存区里的内容")
                         : say("Finishing the merge: what it brought, plus the ticked files", "完成合并：合并带来的改动，加上勾选的文件");
    }
    if (amends(project)) {
        // An amend without files is no mistake, it changes the message; so it has to be told apart
        // before the counts.
        if (count == 0) return fill(say("Amending %1: new message only", "修改 %1：只改提交说明"), hash);
        if (!isStaging) {
            return fill(total == 1 ? say("Amending %1, adding %2 of %3 file", "修改 %1，加入 %2 / %3 个文件")
                                   : say("Amending %1, adding %2 of %3 files", "修改 %1，加入 %2 / %3 个文件"),
                        hash, count, total) + partly;
        }
        return count == 1 ? fill(say("Amending %1, adding 1 staged file", "修改 %1，加入 1 个已暂存的文件"), hash)
                          : fill(say("Amending %1, adding %2 staged files", "修改 %1，加入 %2 个已暂存的文件"), hash, count);
    }
    // The plural follows the total, not the ticked files: "1 of 1 file", but "1 of 3 files".
    if (!isStaging) {
        return fill(total == 1 ? say("%1 of %2 file to commit", "将提交 %1 / %2 个文件")
                               : say("%1 of %2 files to commit", "将提交 %1 / %2 个文件"),
                    count, total) + partly;
    }
    if (count == 0) return say("Nothing staged · tick files to stage them", "暂存区是空的 · 勾选文件即可暂存");
    return counted(count, say("1 file staged to commit", "已暂存 1 个文件，将提交"), say("%1 files staged to commit", "已暂存 %1 个文件，将提交"));
}

QString commitKeys() { return shownKeys("⌘↩"); }

// The same order as for the title of the button, apart from the merge, which has no help of its
// own.
QString commitHelp(const Project& project) {
    const QString help = amends(project) ? say("Replace the last commit (%1)", "替换上一次提交 (%1)")
        : project.isStaging() ? say("Commit what is staged (%1)", "提交暂存区里的内容 (%1)")
                              : say("Commit the ticked files (%1)", "提交勾选的文件 (%1)");
    return fill(help, commitKeys());
}

// The line and the button stand by themselves: what they show does not change with every key that is typed.

struct NextCommitLine : Component {
    std::shared_ptr<Project> project;

    View body() {
        const auto& next = project->changes.shown->commit;
        return HStack({
            Text(describe(*project)).font(pt(11)).color(chrome().textTertiary).lines(2),
            Spacer(4),
            StatBadge(next.additions, next.deletions, 11).rigid(),
        }).limits({.minHeight = len(15)});         // the same with nothing to count
    }
};

// Two buttons on one ground: the left one commits, the arrow opens a menu with the way that also
// pushes. Both are enabled under the same condition.
struct CommitButton : Component {
    std::shared_ptr<Project> project;
    Action action, pushAlso;
    QString pushKeys;
    bool showsKeys = true;

    View body();

   private:
    void showMore() const;
};

void CommitButton::showMore() const {
    popUpWhereAsked({{.title = say("Commit and Push…", "提交并推送…"), .run = pushAlso, .keys = pushKeys}});
}

View CommitButton::body() {
    auto& c = chrome();
    const bool isMerge = project->status->operation == RepoOperation::merge;
    const QString title = isMerge ? say("Commit Merge", "提交合并")
        : amends(*project) ? say("Amend Commit", "修改提交") : say("Commit", "提交");
    const auto& next = project->changes.shown->commit;
    // Finds the first reason not to commit; later tests run only if none was found, and the reason
    // becomes the tooltip. Conflicts and operations come first, the missing message last, so that
    // nobody is asked for a message while something else is in the way.
    auto problem = next.hasConflict || project->status->operation ? operationInTheWay(*project) : std::nullopt;
    // A merge or an amend may go on without changes. Otherwise no files at all and files that add
    // up to nothing are told apart.
    if (!problem && next.isEmpty && !isMerge && !project->messageBox.amends()) {
        problem = next.files == 0 ? nothingPicked(*project) : nothingToCommit(*project);
    }
    if (!problem) problem = missingMessage(*project);
    const bool canCommit = !problem && !project->work->isCommitting;
    // The colours depend on the problem alone. A commit that is running disables the button too,
    // but is no problem, and shows by its spinner and the paler ground.
    const auto [ink, ground] = mainButtonColors(!problem);
    // The face has the sign for Return itself where the tooltip has what shownKeys makes of it.
    View face = HStack({.spacing = 6}, {
        project->work->isCommitting ? View(Spinner{.size = 12, .color = c.onAccent}) : nothing,
        Text(title).font(pt(12), Semibold),
        showsKeys ? Text(commitKeys().replace(shownKeys("↩"), "↩")).font(pt(10), Medium, Design::Rounded).opacity(0.65) : nothing,
    }).lines(1).color(ink).padding({.left = 11, .right = 9}).frame({.height = len(24)}).rigid();
    View arrow = Symbol("chevron.down", pt(8.5), Bold).color(ink).frame({len(20), len(24)});
    const QString more = say("More ways to commit", "更多提交方式");
    return HStack({.spacing = 0}, {
        PlainButton{.label = face, .name = title, .isEnabled = canCommit, .action = action}
            .toolTip(problem.value_or(commitHelp(*project))),
        Fill(faded(ink, 0.35)).frame({1, len(14)}),
        PlainButton{.label = arrow, .name = more, .isEnabled = canCommit, .action = [this] { showMore(); }}.toolTip(more),
    }).background(canCommit || problem ? ground : faded(ground, 0.38), 6).rigid();
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- Place and size

double CommitPanel::mostHeight() const { return std::max(std::min(columnHeight - 220, 640.0), leastHeight); }
// Leaves 300 to the list: a row of 1000 allows 700. A row of 500 would leave 200, which the lower
// limit raises to 260.
double CommitPanel::mostWidth() const { return std::max(rowWidth - 300, leastWidth); }
// Limits the stored width without changing it. A stored 900 gives 700 in a row of 1000 and is
// there again once the window is wider.
double CommitPanel::width() const {
    return std::min(std::max(store->settings.changes.commitBoxWidth.get(), leastWidth), mostWidth());
}

// Built alike in both places, so that whoever writes in it goes on when the layout changes.
View CommitPanel::body() {
    auto& stored = store->settings.changes.commitBoxHeight;
    // Reading is limited by the room, writing is not; the handle gets its range for that. At a
    // column height of 700 a stored 600 is shown as 480.
    const Binding<double> height([this, &stored] { return std::min(mostHeight(), stored.get()); },
                                 [&stored](double next) { stored.set(next); });
    const DividerGrip beside{
        .axis = ResizeAxis::columns,
        .color = chrome().border,
        .onDrag = [this](std::optional<double> moved) { dragWidth(moved); },
    };
    const HorizontalResizeHandle above{.height = height, .range = {leastHeight, mostHeight()}};
    // The grip comes before the panel in both layouts, at its left or its upper edge. Only beside
    // the list is the width fixed.
    const Views parts{
        across ? View(beside) : View(above),
        composer().frame({.width = across ? std::optional(width()) : std::nullopt}),
    };
    return across ? HStack({.spacing = 0}, parts) : VStack({.spacing = 0, .align = Align::Left}, parts);
}

// The panel lies to the right of its grip, so a move to the left has to widen it; hence the
// negative direction. If no length comes back, the stored width stays as it is. Otherwise it is
// limited before it is stored: a wanted 150 becomes 260.
void CommitPanel::dragWidth(std::optional<double> moved) {
    const auto wanted = draggedLength(widthStart, width(), moved, -1);
    if (!wanted) return;
    store->settings.changes.commitBoxWidth.set(std::round(std::min(std::max(*wanted, leastWidth), mostWidth())));
}

// ---------------------------------------------------------------------------------------------------- Contents

View CommitPanel::composer() {
    return VStack({.spacing = 7, .align = Align::Left}, {View(NextCommitLine{.project = project}), warning(), messageBox()})
        .padding({.left = 10, .top = 7, .right = 10, .bottom = 10});
}

View CommitPanel::warning() const {
    // The purpose is read only after it is known that the commit amends, and the first entry is
    // taken only from a list that is not empty. If there are several, the text names just the
    // first.
    if (!amends(*project) || project->messageBox.purpose->pushedTo.isEmpty()) return nothing;
    const QString text = fill(say("%1 is already on %2 · it can then only be pushed by force", "%1 已推送到 %2 · 修改后只能强制推送"),
                              project->status->headOID.value_or(QString()).left(7),
                              project->messageBox.purpose->pushedTo.first());
    return HStack({.spacing = 5}, {
        Symbol("exclamationmark.triangle.fill", pt(11)),
        Text(text).font(pt(11)).lines(3),
    }).color(chrome().warning);
}

View CommitPanel::messageBox() {
    auto& c = chrome();
    // The focus callback holds the project itself, so a late loss of focus still reaches the
    // project to which the text belongs. The value it sets also colours the border here and keeps
    // the panel in place when the changes are gone.
    const CommitMessageEditor editor{
        .text = project->commitMessage,
        .owner = project->key,
        .placeholder = say("Commit message", "提交说明"),
        .focusToken = store->commitFocusToken,
        .onSubmit = [this] { Committing::commit(*store); },
        .onCancel = [this] { store->focusList(); },
        .onFocusChange = [project = project](bool has) { project->messageBox.isBeingWritten.set(has); },
    };
    View box = VStack({.spacing = 0}, {
        View(editor).expand().padding({.left = 4, .top = 5, .right = 4}),
        buttons().padding({.left = 6, .top = 4, .right = 6, .bottom = 6}),
    }).background(c.chip, 8).border(project->messageBox.isBeingWritten ? faded(c.accent, 0.7) : QColor(Qt::transparent), 1.5, 8)
        .onClick([this] { Committing::revealChanges(*store); }).label({});
    // Beside the list the box fills the height of the row. Below it, the stored height counts, cut
    // to what the column allows.
    if (across) return box.atMost({}).expand();
    return box.atMost({.height = std::min(mostHeight(), store->settings.changes.commitBoxHeight.get())}).expandWidth();
}

// In a narrow column or large letters first the words of the undo button go, then the keys, then what the menus have too, and at
// last the end of "Amend".
View CommitPanel::buttons() const {
    const View ask = edition() == Edition::direct && !project->status->operation     // a merge has its message already
        ? View(GenerateMessageButton{.target = MessageGeneration::ForProject{project->id}})
        : nothing;
    // One arrangement of the buttons. Stop and commit are in every one; what varies is the undo
    // button, the message generator, the keys and the amend switch.
    const auto row = [&](const View& undo, const View& ask, bool showsKeys, const View& amend) {
        return HStack({amend, undo, Spacer(4), ask, View(StopCommitButton{.projects = {project}}), View(CommitButton{
            .project = project,
            .action = [this] { Committing::commit(*store); },
            .pushAlso = [kept = &*store] { Pushing::commitAndPush(*kept); },
            .pushKeys = shownKeys(CommandKeys::shortcutLabel(*store, "git.commitPush")),
            .showsKeys = showsKeys,
        })});
    };
    // The rigid form does not give way, so a row that would cut the word does not fit. Only the
    // last row takes the one that can shrink.
    const View amend = amendSwitch(), whole = amend.rigid();
    // The first row that fits is taken, so they have to go from the widest to the narrowest.
    return FirstThatFits(Qt::Horizontal, {
        row(undoButton(true), ask, true, whole),
        row(undoButton(false), ask, true, whole),
        row(undoButton(false), ask, false, whole),
        row(nothing, ask, false, whole),
        row(nothing, nothing, false, amend),
    });
}

View CommitPanel::amendSwitch() const {
    const auto& status = *project->status;
    // Without a first commit there is nothing to amend. If amending is on all the same, the switch
    // stays, so that it can be turned off.
    if (status.operation || (status.isInitial && !project->messageBox.amends())) return nothing;
    // The action asks for the state at the time of the click and reverses that, not the one drawn.
    return CheckBox{
        .title = say("Amend", "修改上次提交"),
        .isOn = project->messageBox.amends(),
        .size = 11.5,
        .color = chrome().textSecondary,
        .action = [this] { Amending::setAmend(*store, !project->messageBox.amends(), project.get()); },
    }.lines(1).padding({.left = 4})
        .toolTip(say("Replace the last commit with this one: its changes plus the ticked files, with this message",
                     "用这次提交替换上一次提交：保留它的改动，加上勾选的文件，并使用这里的提交说明"));
}

View CommitPanel::undoButton(bool isTitled) const {
    // This test has to come before the last commit is read, which is taken here without a further
    // check.
    if (!Committing::isLast(*project)) return nothing;
    const auto& last = *project->lastCommit;
    const QString title = fill(say("Undo %1", "撤销 %1"), last->hash.left(7));
    const QString help = last->amended ? say("Undo the amend; the replaced commit comes back", "撤销这次修改，被替换的提交会恢复")
                                       : say("Undo the commit just made; its changes come back to the list", "撤销刚才的提交，改动会回到列表里");
    const View symbol = Symbol("arrow.uturn.backward", pt(9.5), Semibold);
    const View face = isTitled ? HStack({.spacing = 4}, {symbol, Text(title).font(pt(11.5)).lines(1)}) : symbol;
    const View label = face.color(chrome().textSecondary).padding(6, 0).frame({.height = len(24)}).rigid();
    // Without its title the button is a bare symbol, so the tooltip has to say which commit it
    // undoes.
    return PlainButton{.label = label, .name = title, .action = [this] { Committing::undoLast(*store); }}
        .toolTip(isTitled ? help : title + " · " + help);
}

}  // namespace qorv
