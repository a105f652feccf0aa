/*
 * Builds the window from frames that WindowLayout computes: sidebar, list, viewer and terminal are
 * put at absolute positions, with the dividers above them and a popup floating over everything.
 * Dragging a divider changes a size in the settings, and the next layout reads its sizes from
 * there. The parts that belong to a project are built only when one is selected.
 */
#include "ui/RootView.h"

#include "platform/language.h"
#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/DividerGrip.h"
#include "ui/PopupLayer.h"
#include "ui/ProjectPanel.h"
#include "ui/Sidebar.h"
#include "ui/ViewerPanel.h"

namespace qorv {

using namespace view;
using WindowLayout::Axis;
using WindowLayout::Placement;
using WindowLayout::Region;

namespace {

// Negative lengths become 0 before they reach the frame.
View placed(const View& view, const QRectF& frame) {
    return view.frame({std::max(0.0, frame.width()), std::max(0.0, frame.height())}).offset(frame.x(), frame.y());
}

View note(const QString& text) {
    return Text(text).font(pt(12.5)).color(chrome().textTertiary).padding(16).expand().background(chrome().panel);
}

// The line between two regions, which changes the length that one of them has in the preferences.
struct LayoutDivider : Component {
    WindowLayout::Divider divider;
    Provided<AppStore> store = {};
    // The length when the drag began; empty while there is none.
    State<std::optional<double>> start = {};

    View body();

   private:
    void drag(std::optional<double> moved);
};

View LayoutDivider::body() {
    // Regions in a row stand side by side, so the line between them is upright and resizes
    // columns.
    bool upright = divider.axis == Axis::row;
    return DividerGrip{
        .axis = upright ? ResizeAxis::columns : ResizeAxis::rows,
        .color = upright ? chrome().border : chrome().hairline,
        .onDrag = [this](std::optional<double> moved) { drag(moved); },
    };
}

void LayoutDivider::drag(std::optional<double> moved) {
    auto& settings = store->settings;
    // No distance means that the drag has ended. Only then are the settings saved, and only if the
    // divider had moved.
    if (!moved) {
        if (*start) settings.save();
        start = std::nullopt;
        return;
    }
    // The distance counts from the start of the drag, so the first length has to be kept. With
    // sign 1, a start of 240 and distances of 10 and then 20 give 250 and 260; added to the
    // current length they would give 270.
    if (!*start) start = divider.length;
    // The upper limit is applied last and wins if the two contradict each other. The sign turns
    // the distance round where moving the line forward makes the region smaller.
    double length = std::min(divider.most, std::max(divider.least, **start + *moved * divider.sign));
    settings.setSize(std::round(length), divider.key);
}

}  // namespace

View RootView::body() {
    return ZStack(Align::Top, {
        SizeReader([this](QSizeF size) { return regions(size); }),
        *store->popup ? Floating(PopupLayer{.popup = **store->popup}).transition(Transition::Fade).zOrder(10) : nothing,
    }).background(chrome().window);
}

View RootView::regions(QSizeF size) {
    auto& settings = store->settings;
    double header = store->titlebarHeight;
    // With project tabs the regions begin one header lower and lose that height: a window 800 high
    // with a header of 40 leaves them 760.
    double top = store->showsProjectTabs() ? header : 0;
    auto layout = WindowLayout::frames(WindowLayout::tree(settings.layout), store->visibleRegions(), settings.layoutSizes(),
                                       QRectF(0, 0, size.width(), std::max(0.0, size.height() - top)), header + 1);
    auto sidebar = WindowLayout::frame(Region::sidebar, layout.frames);
    return ZStack(Align::TopLeft, {
        sidebar ? placed(Sidebar{}, *sidebar) : nothing,
        content(layout),
        ForEach(layout.dividers, [&](const WindowLayout::Divider& divider) {
            // The key identifies the divider while its line moves, so that the start of the drag
            // stays with it from one layout to the next.
            return placed(LayoutDivider{.divider = divider}, divider.line).id(divider.key);
        }),
    }).frame({layout.bounds.width(), layout.bounds.height()}, Align::TopLeft).clip().offset(0, top);
}

View RootView::content(const Placement& layout) {
    auto* project = store->selectedProject();
    // Also guards viewer, which uses the selected project without asking again.
    if (!project) return nothing;
    auto list = WindowLayout::frame(Region::list, layout.frames), terminal = WindowLayout::frame(Region::terminal, layout.frames);
    return Group({
        !list ? nothing
        : store->activeGroup() ? placed(note(say("The page of a group comes later.", "分组页面稍后提供。")), *list)
                               : placed(ProjectPanel{.project = project->shared_from_this()}, *list),
        viewer(layout),
        terminal ? placed(note(say("The terminal comes later.", "终端稍后提供。")), *terminal) : nothing,
    });
}

// Stays where it is while its region is hidden, with its size: nothing has to be laid out again when it comes back.
View RootView::viewer(const Placement& layout) {
    auto shown = WindowLayout::frame(Region::viewer, layout.frames);
    // Remembered for the times when the layout has no frame for the viewer, as the next line then
    // places it hidden at the last one.
    if (shown) *viewerFrame = *shown;
    return placed(ViewerPanel{.project = store->selectedProject()->shared_from_this()}, *viewerFrame).hidden(!shown);
}

}  // namespace qorv
