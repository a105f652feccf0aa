/*
 * Shows one capsule with a spinner for work in progress, or nothing. `work` decides what that is,
 * and both `body` and `isNeeded` ask it, so the two agree on whether there is a card. The title
 * and the presence of a stop action then shape how the card looks and how soon it appears.
 */
#include "ui/frame/ActivityCard.h"

#include "model/Project.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/export/MarkdownExport.h"
#include "themes/ChromeColors.h"
#include "ui/controls/BannerButton.h"
#include "ui/controls/IfItLasts.h"
#include "ui/controls/Spinner.h"

namespace qorv {

using namespace view;

// The selected project's activity comes before an export, so an export shows only while that
// project is idle or none is selected.
std::optional<ActivityCard::Work> ActivityCard::work(const AppStore& store) {
    const auto* project = store.selectedProject();
    if (const auto running = project ? *project->work->activity : std::nullopt) {
        const QString title = running->isStopping ? say("Stopping…", "正在停止…") : running->title;
        // A helper's path is added to the title after a dot. Without `canStop` the action stays
        // empty, which `body` reads as no button.
        return Work{running->helper.isEmpty() ? title : title + " · " + shownPath(running->helper),
                    running->canStop ? [work = project->work] { work->stop(); } : Action()};
    }
    if (const auto& printing = *MarkdownExport::printing()) return Work{printing->title, [job = printing->job] { job.cancel(); }};
    return {};
}

View ActivityCard::body() {
    const auto running = work(*store);
    if (!running) return nothing;
    auto& c = chrome();
    // Without the button the right padding grows from 8 to 14, the same as on the left.
    View card = HStack({.spacing = 9}, {
        Spinner{.size = 13},
        Text(running->title).font(pt(12.5), Medium).color(c.textPrimary).lines(1),
        running->stop ? Floating(BannerButton{.title = say("Stop", "停止"), .action = running->stop}) : nothing,
    }).padding({.left = 14, .top = 7, .right = running->stop ? 8.0 : 14.0, .bottom = 7}).background(c.elevated, Shape::Capsule)
        .border(c.hairline, 1, Shape::Capsule).shadow({.color = QColor(0, 0, 0, 77), .blur = 6, .offset = {0, 4}});
    // Waiting for a server can be stopped at once.
    return IfItLasts{.what = running->title, .content = [card, canStop = bool(running->stop)](bool lasts) -> View {
        return canStop || lasts ? Floating(card).clickThrough() : nothing;
    }};
}

}  // namespace qorv
