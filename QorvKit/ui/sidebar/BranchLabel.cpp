/*
 * Draws a project's branch as a small button that toggles the graph popup. The body derives its
 * parts from the project's status and current activity. The frame that onFrame stores under the
 * project's ID is what a click reads later to place the popup under the label.
 */
#include "ui/sidebar/BranchLabel.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/graph/GraphPopup.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/Spinner.h"
#include "ui/sidebar/ProjectCounts.h"
#include "view/access.h"

namespace qorv {

using namespace view;

View BranchLabel::body() {
    auto& c = chrome();
    const auto& status = *project->status;
    // The store has one popup value for all projects, so the selected project has to match too, or
    // other labels would look open as well.
    bool isOpen = *store->popup == Popup::gitGraph && *store->selectedProjectID == project->id;
    bool stands = hovering || isOpen;
    const QString distance = status.operation ? QString() : aheadBehindText(status);       // the name needs the room
    const QString activity = project->work->activity ? project->work->activity->title : QString();
    // An activity wins over the distance: a branch that is 2 ahead shows a spinner while work runs
    // and "↑2" afterwards.
    View progress = !activity.isEmpty() ? Spinner{.size = 10}.toolTip(activity).label(QString(activity).remove(u'…'))
                    : distance.isEmpty() ? nothing
                                         : Text(distance).font(pt(10.5), Medium).rigid();
    // The chevron turns transparent instead of being left out, so the label keeps its width on
    // hover.
    View label = HStack({.spacing = 3}, {
        Symbol("arrow.triangle.branch", pt(9), Semibold),
        status.operation && !status.branch ? nothing : Text(project->branchTitle()).font(pt(11)).elide(Qt::ElideMiddle),
        progress,
        status.operation ? Text(progressTitle(*status.operation)).font(pt(10.5), Medium)
                               .color(tones::orange.in(darkAppearance())).rigid()
                         : nothing,
        Symbol("chevron.down", pt(7), Bold).opacity(stands ? 1 : 0),
    }).lines(1).color(stands ? c.textPrimary : c.textSecondary)
        .padding(4, 1.5).background(stands ? faded(c.textPrimary, 0.1) : QColor(Qt::transparent), 4);

    QString help = CommandKeys::titleWithShortcut(*store, say("Branches and commit graph", "分支与提交树"), "git.graph");
    if (status.upstream) help.prepend(say("Tracking ", "跟踪 ") + *status.upstream + '\n');
    auto open = [this] {
        const QRectF label = store->branchLabelFrames.value(project->id);
        GraphPopup::toggle(*store, *project, {label.left(), label.bottom() + 4});
    };
    // The negative padding cancels the label's own 4 at the sides, so the background reaches
    // outwards and the text stays in line.
    return tellingOfRow(PlainButton{.label = label, .shape = 4, .action = open})
        .padding(-4, 0).onHover(hovering).toolTip(help)
        .onFrame([this](QRectF frame) { store->branchLabelFrames.insert(project->id, frame); });
}

}  // namespace qorv
