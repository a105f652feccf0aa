// Everything in a window: its regions with the lines between them, and above them the popup, the toast and the mark of a drop.

#pragma once

#include "settings/WindowLayout.h"
#include "view/view.h"

namespace qorv {

class AppStore;
struct OpenLayouts;

struct RootView : Component {
    Provided<AppStore> store = {};
    State<bool> dropTargeted = false;              // folders are held over the window
    view::Own<OpenLayouts> layouts = {};
    view::Own<QRectF> viewerFrame = {};            // the last one, which a hidden viewer keeps

    View body();

   private:
    WindowLayout::Least leastRoom() const;
    WindowLayout::Placement placement(QSizeF size) const;
    View regions(QSizeF size);
    View toast(QSizeF size);
    View content(const WindowLayout::Placement& layout);
    View panels(const WindowLayout::Placement& layout);
    View viewer(const WindowLayout::Placement& layout);
    View terminals(const QRectF& bounds, const QRectF& frame);
    bool isCovered() const;                        // by the maximized terminal
    view::DropTarget folderDrop();
};

}  // namespace qorv
