/*
 * Shows either what Git is doing now or the buttons to fetch, pull and push. The activity of the
 * project's work decides which, so no second command can be started from here while one is shown.
 * Push and pull carry the number of commits ahead or behind, and pull turns into an update of
 * another branch when the graph has a suitable one selected.
 */
#include "ui/graph/RemoteButtons.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/graph/GitGraphModel.h"
#include "store/sync/Fetching.h"
#include "store/sync/Pulling.h"
#include "store/sync/Pushing.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/Spinner.h"

namespace qorv {

using namespace view;

// Zero or less leaves the title bare: 0 gives "Push", 3 gives "Push 3".
static QString counted(const QString& title, int commits) { return commits < 1 ? title : title + ' ' + QString::number(commits); }

// The height is fixed and the background is there even when transparent, so hovering changes
// colours but not the layout.
View FooterButton::body() {
    auto& c = chrome();
    View face = HStack({.spacing = 4}, {Symbol(symbol, pt(10), Semibold), Text(title).font(pt(11.5), Medium).lines(1)})
        .color(hovering ? c.textPrimary : c.textSecondary).padding(7, 0).frame({.height = len(22)})
        .background(hovering ? c.hover : QColor(Qt::transparent), 5);
    return View(PlainButton{.label = face, .shape = 5, .action = action, .takesDoubleAsOne = true})
        .onHover(hovering).toolTip(help).rigid();
}

View RemoteButtons::body() {
    const auto& activity = *project->work->activity;
    View separator = Fill(chrome().hairline).frame({1, len(16)}).padding(4, 0);
    // Stop appears only for work that says it can be stopped; the title and the spinner are there
    // either way.
    if (activity) {
        FooterButton stop{.symbol = "xmark", .title = say("Stop", "停止"), .help = say("Stop it", "停止"),
                          .action = [this] { project->work->stop(); }};
        return HStack({.spacing = 4}, {
            Spinner{.size = 10},
            Text(activity->title).font(pt(11.5)).color(chrome().textSecondary).lines(1),
            activity->canStop ? View(stop) : nothing,
            separator,
        });
    }
    return HStack({.spacing = 4}, {
        FooterButton{.symbol = "arrow.triangle.2.circlepath",
                     .title = say("Fetch", "获取"),
                     .help = say("Fetch every remote’s branches", "获取所有远程的分支"),
                     .action = [this] { Fetching::fetch(*store, *project); }},
        pullOrUpdate(),
        FooterButton{.symbol = "arrow.up",
                     .title = counted(say("Push", "推送"), project->status->ahead),
                     .help = CommandKeys::titleWithShortcut(*store, say("Push the branch", "推送当前分支"), "git.push"),
                     .action = [this] { Pushing::push(*store, *project); }},
        separator,
    });
}

// Another branch that is selected can be brought up to date where it is.
View RemoteButtons::pullOrUpdate() const {
    // Null means that the button acts on the current branch, with the count from the project's
    // status. Otherwise the count is the distance of the selected branch itself.
    const GitRef* branch = store->gitGraph->selectedBranchToUpdate();
    if (!branch) {
        return FooterButton{.symbol = "arrow.down",
                            .title = counted(say("Pull", "拉取"), project->status->behind),
                            .help = say("Update the branch from its upstream", "从上游更新当前分支"),
                            .action = [this] { Pulling::pull(*store, *project); }};
    }
    // Here %1 is the branch and %2 its upstream. The upstream is dereferenced without a test, so
    // selectedBranchToUpdate must only return branches that have one. The action captures a copy
    // of the ref, since it runs after this method has returned and the pointer may by then no
    // longer hold.
    const QString help = say("Bring %1 up to %2, without checking it out", "把 %1 更新到 %2，不用检出");
    return FooterButton{.symbol = "arrow.down",
                        .title = counted(fill(say("Pull %1", "拉取 %1"), branch->shortName),
                                         store->gitGraph->distance(*branch).behind),
                        .help = fill(help, branch->shortName, *branch->upstream),
                        .action = [this, ref = *branch] { Pulling::updateBranch(*store, *project, ref); }};
}

}  // namespace qorv
