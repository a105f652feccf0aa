/*
 * Fills its space with an invisible area that passes drags and double clicks on to the window.
 */
#include "ui/regions/WindowDragArea.h"

#include "platform/windows/window.h"

namespace qorv {

using namespace view;

View WindowDragArea::body() {
    // Asked during each event, so no window pointer is kept; without an event it gives null and
    // nothing happens.
    auto window = [] { return currentEvent() ? currentEvent()->window : nullptr; };
    auto move = [window](const Drag& drag) {
        if (drag.state == Drag::Moved && window()) window()->startMove();
        return false;                              // the desktop has the pointer from now on
    };
    auto zoom = [window](const Click& click) {
        if (click.count == 2 && window()) window()->toggleZoom();
    };
    View area = Gap(0).expand().onDrag(move).onClick(zoom).label({});
    return setsArrow ? area.cursor(Cursor::Arrow) : area;
}

}  // namespace qorv
