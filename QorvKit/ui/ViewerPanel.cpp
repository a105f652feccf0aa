/*
 * Draws a header as high as the title bar, with a hairline along its lower edge, above empty room.
 */
#include "ui/ViewerPanel.h"

#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/LayoutSwitches.h"

namespace qorv {

using namespace view;

View ViewerPanel::body() {
    // The switches appear here only while the viewer is the region in the top trailing corner.
    View switches = store->isTopTrailingRegion(AppStore::Region::viewer) ? View(LayoutSwitches{}) : nothing;
    View header = HStack({Spacer(), switches}).padding({.right = 8}).frame({.height = *store->titlebarHeight})
        .overlay(Fill(chrome().hairline).frame({.height = 1}), Align::Bottom);
    return VStack({.spacing = 0}, {header, Spacer()}).background(chrome().window);
}

}  // namespace qorv
