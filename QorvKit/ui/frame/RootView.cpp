#include "ui/frame/RootView.h"

#include "model/Project.h"
#include "model/ViewerModel.h"
#include "platform/tasks/mainthread.h"
#include "platform/text/language.h"
#include "platform/windows/focus.h"
#include "settings/RegionSettings.h"
#include "settings/WindowLayout.h"
#include "store/AddingProjects.h"
#include "store/AppStore.h"
#include "store/Groups.h"
#include "store/ProjectNames.h"
#include "store/Regions.h"
#include "store/terminals/TerminalManager.h"
#include "themes/ChromeColors.h"
#include "ui/changes/GroupPanel.h"
#include "ui/controls/DividerGrip.h"
#include "ui/frame/ActivityCard.h"
#include "ui/frame/Notices.h"
#include "ui/frame/ProjectPanel.h"
#include "ui/frame/ProjectTabBar.h"
#include "ui/frame/Toast.h"
#include "ui/frame/WaitingDialogs.h"
#include "ui/frame/WelcomeView.h"
#include "ui/popups/PopupLayer.h"
#include "ui/regions/LayoutPicker.h"
#include "ui/sidebar/ProjectCounts.h"
#include "ui/sidebar/Sidebar.h"
#include "ui/terminal/TerminalPanel.h"
#include "ui/viewer/ViewerPanel.h"
#include "view/access.h"

namespace qorv {

using namespace view;
using WindowLayout::Axis;
using WindowLayout::Placement;
using WindowLayout::Region;

namespace {

// A panel that has too little room keeps its head, and leaves its neighbours alone.
View placed(const View& view, const QRectF& frame) {
    const Extent size{std::max(0.0, frame.width()), std::max(0.0, frame.height())};
    return view.frame(size, Align::TopLeft).clip().offset(frame.x(), frame.y());
}

// The line between two regions, which changes the length that one of them has in the preferences.
struct LayoutDivider : Component {
    WindowLayout::Divider divider;
    Provided<AppStore> store = {};
    State<std::optional<double>> start = {};

    View body();

   private:
    void drag(std::optional<double> moved);
};

View LayoutDivider::body() {
    bool upright = divider.axis == Axis::row;
    return DividerGrip{
        .axis = upright ? ResizeAxis::columns : ResizeAxis::rows,
        .color = upright ? chrome().border : chrome().hairline,
        .onDrag = [this](std::optional<double> moved) { drag(moved); },
    };
}

void LayoutDivider::drag(std::optional<double> moved) {
    auto& settings = store->settings;
    auto length = draggedLength(start, divider.length, moved, divider.sign);
    if (!length) return;
    const double chosen = std::round(std::min(divider.most, std::max(divider.least, *length)));
    if (chosen != divider.length) settings.regions.setSize(chosen, divider.key);       // else a narrow window would keep its own
}

// A component of its own, so that the panels below are not built anew when a popup opens.
struct ShownPopup : Component {
    Provided<AppStore> store = {};

    View body() {
        return *store->popup ? Floating(PopupLayer{.popup = **store->popup}).transition(Transition::Fade) : nothing;
    }
};

// Lets screen readers say which project is shown now. In the list of projects they read out the row itself.
struct ToldProject : Component {
    Provided<AppStore> store = {};
    Alive alive = {};

    View body() {
        // A turn later, so that it is read out after the view that has the keyboard then.
        return Gap(0).onChange(*store->selectedProjectID, [this] { onMain(alive([this] { tell(); })); });
    }

   private:
    void tell() const {
        const auto* project = store->selectedProject();
        if (!project || focusName(store->window) == "projects") return;
        const auto& status = project->status.peek();
        QStringList parts{shownName(*project, *store)};
        if (project->hasLoaded.peek()) parts << project->branchTitle() << aheadBehindText(status);
        if (status.operation) parts.append(progressTitle(*status.operation));
        parts.removeAll(QString());
        announce(store->window, parts.join(say(", ", "，")));
    }
};

}  // namespace

View RootView::body() {
    auto& c = chrome();
    View dropMark = Fill(faded(c.accent, 0.08), 12).overlay(Stroke(c.accent, 3, 12, {10, 6})).padding(10);
    return ZStack(Align::Top, {
        VStack({.spacing = 0}, {SizeReader([this](QSizeF size) { return regions(size); }), WaitingDialogs{}}),
        LayoutCard{}.expand(Align::TopLeft).zOrder(7),
        ShownPopup{}.zOrder(10),
        SizeReader([this](QSizeF size) { return toast(size); }).padding({.bottom = WaitingDialogs::height(*store)}).zOrder(20),
        ToldProject{},
        dropTargeted ? Floating(dropMark).clickThrough().zOrder(30) : nothing,
    }).background(c.window).dropTarget(folderDrop()).provide(&*layouts);
}

// So that a few lines can be read in each region, and both sides of a comparison.
WindowLayout::Least RootView::leastRoom() const {
    const auto grown = [](double length) { return std::max(length, len(length)); };
    // Names need more room in large text, which code with its own size cannot give alone.
    const auto halfGrown = [&](double width) { return std::round((width + grown(width)) / 2); };
    const double header = store->titlebarHeight + 1, messageBox = 96;
    const double projects = 105, files = 162, banner = 45, counts = 41, changes = 72, log = 267, titles = 58, code = 72;
    const bool isMessageBeside = store->settings.regions.layout == WindowLayout::Preset::listTop;
    const double listed = isMessageBeside ? messageBox + grown(banner + counts)
                                          : std::max(messageBox + grown(banner + counts + changes), grown(banner + log));
    return {
        .sidebar = {halfGrown(200), header + grown(projects + files)},
        .list = {halfGrown(236), header + listed},
        .viewer = {std::ceil(store->viewer->leastComparison()), header + grown(titles) + code},
    };
}

Placement RootView::placement(QSizeF size) const {
    auto& settings = store->settings;
    double header = store->titlebarHeight;
    double top = Regions::showsProjectTabs(*store) ? header : 0;
    const QRectF room(0, 0, size.width(), std::max(0.0, size.height() - top));
    return WindowLayout::frames(settings.regions.layout, Regions::visibleRegions(*store), settings.regions.sizes(), room,
                                leastRoom());
}

// In the middle of the viewer if there is room: the report of a commit would cover the button for the next one.
View RootView::toast(QSizeF size) {
    if (!*store->toast && !ActivityCard::isNeeded(*store)) return nothing;
    auto viewer = WindowLayout::frame(Region::viewer, placement(size).frames);
    if (!viewer || viewer->width() < 300) return Toast{}.expand();
    return Toast{}.expand().padding({.left = viewer->left(), .right = size.width() - viewer->right()});
}

View RootView::regions(QSizeF size) {
    double top = Regions::showsProjectTabs(*store) ? *store->titlebarHeight : 0;
    auto layout = placement(size);
    auto sidebar = WindowLayout::frame(Region::sidebar, layout.frames);
    View parts = ZStack(Align::TopLeft, {
        sidebar ? placed(Sidebar{}, *sidebar).hidden(isCovered()) : nothing,
        content(layout),
        store->terminals->isMaximized ? nothing : ForEach(layout.dividers, [&](const WindowLayout::Divider& divider) {
            return placed(LayoutDivider{.divider = divider}, divider.line).id(divider.key);
        }),
    }).frame({layout.bounds.width(), layout.bounds.height()}, Align::TopLeft).clip().offset(0, top);
    return ZStack(Align::TopLeft, {parts, top > 0 ? View(ProjectTabBar{}) : nothing});
}

// The panels of the selected project, or what stands in their way.
View RootView::content(const Placement& layout) {
    QRectF notice = WindowLayout::frame(Region::viewer, layout.frames).value_or(layout.bounds);
    auto* project = store->selectedProject();
    if (store->gitMissing) return placed(GitMissingView{}, notice);
    if (!project) return placed(WelcomeView{}, notice);
    if (project->needsAccess) return placed(AccessNeededView{.project = project->shared_from_this()}, notice);
    return panels(layout);
}

View RootView::panels(const Placement& layout) {
    auto list = WindowLayout::frame(Region::list, layout.frames), terminal = WindowLayout::frame(Region::terminal, layout.frames);
    const auto group = Groups::activeGroup(*store);
    const View listed = group ? View(GroupPanel{.folder = *group})
                              : View(ProjectPanel{.project = store->selectedProject()->shared_from_this()});
    return Group({
        list ? placed(listed, *list).hidden(isCovered()) : nothing,
        viewer(layout),
        terminal ? terminals(layout.bounds, *terminal) : nothing,
    });
}

// The terminal. Maximized, it lies above everything else, and on the way there and back a picture of it moves. When it is hidden
// it only waits below the window, since a hidden widget loses the keyboard.
View RootView::terminals(const QRectF& bounds, const QRectF& frame) {
    const bool isMaximized = store->terminals->isMaximized;
    const auto& still = *store->terminals->still;
    const auto panel = [&](const QRectF& place, bool maximized, std::optional<QImage> picture) {
        const bool isAtTop = std::abs(place.top() - bounds.top()) < 0.5;
        return placed(TerminalPanel{
            .project = store->selectedProject()->shared_from_this(),
            .column = store->settings.regions.layout == WindowLayout::Preset::terminalRight && isAtTop,
            .atTop = isAtTop,
            .maximized = maximized,
            .still = std::move(picture),
        }, place);
    };
    return Group({
        panel(isMaximized ? bounds : frame, isMaximized, {})
            .offset(0, still ? 2 * bounds.height() : 0).zOrder(isMaximized ? 5 : 0).id("terminal"),
        still ? Floating(panel(still->grown ? bounds : frame, still->maximized, still->image))
                    .clickThrough().zOrder(6).id("still")
              : nothing,
    });
}

// Stays where it is while its region is hidden, with its size: nothing has to be laid out again when it comes back.
View RootView::viewer(const Placement& layout) {
    auto shown = WindowLayout::frame(Region::viewer, layout.frames);
    if (shown) *viewerFrame = *shown;
    if (viewerFrame->isEmpty()) *viewerFrame = layout.bounds;
    return placed(ViewerPanel{.project = store->selectedProject()->shared_from_this()}, *viewerFrame)
        .hidden(!shown || isCovered());
}

// Real widgets would lie above it.
bool RootView::isCovered() const { return store->terminals->isMaximized && !*store->terminals->still; }

// Files that are dragged from a list of this window are no folders to add.
DropTarget RootView::folderDrop() {
    return {
        .over = [this](const Drop& drop) {
            bool accepts = drop.list.isEmpty() && !drop.files.isEmpty();
            dropTargeted = accepts;
            return accepts;
        },
        .perform = [this](const Drop& drop) {
            QList<Location> places;
            for (const auto& file : drop.files) places.append(Location::folder(file));
            AddingProjects::addFolders(*store, places);
        },
        .left = [this] { dropTargeted = false; },
    };
}

}  // namespace qorv
