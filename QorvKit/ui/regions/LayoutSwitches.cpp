/*
 * Builds the layout button and, where wanted, the terminal button at the end of a header. The
 * layout button does not show the picker itself: it writes its own frame into the shared
 * OpenLayouts, and LayoutCard opens there.
 */
#include "ui/regions/LayoutSwitches.h"

#include "platform/desktop/edition.h"
#include "platform/text/language.h"
#include "settings/RegionSettings.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/Regions.h"
#include "store/terminals/TerminalManager.h"
#include "themes/ChromeColors.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/PlainButton.h"
#include "ui/regions/FloorPlan.h"
#include "ui/terminal/TerminalMarks.h"

namespace qorv {

using namespace view;

View LayoutSwitches::body() {
    // The terminal button needs the direct edition and a selected project besides the header's
    // consent.
    bool terminal = terminalButton && edition() == Edition::direct && store->selectedProject();
    return HStack({.spacing = 2}, {layoutButton(), terminal ? terminalToggle() : nothing}).rigid();
}

View LayoutSwitches::layoutButton() {
    auto& c = chrome();
    // Layouts can be null here, so it is tested before each use; the button then does nothing when
    // clicked.
    const bool choosing = layouts && *layouts->from;
    FloorPlanIcon plan{.preset = store->settings.regions.layout, .solid = Regions::visibleRegions(*store),
                       .color = choosing ? c.accent : c.textSecondary};
    View face = plan.frame({len(18), len(13)}).frame({len(26), len(24)})
        .background(choosing ? c.selection : hovering ? c.hover : QColor(Qt::transparent), 6);
    QString help = say("Layout and the parts shown…", "布局与显示的区域…");
    // onFrame keeps the last known place of the button, which the click hands over.
    return PlainButton{.label = face, .name = help, .action = [this] { if (layouts) layouts->from.set(*place); }}
        .onHover(hovering).toolTip(help).onFrame([this](QRectF frame) { *place = frame; });
}

View LayoutSwitches::terminalToggle() {
    bool shown = store->terminals->isVisible;
    QString title = shown ? say("Hide Terminal", "隐藏终端") : say("Show Terminal", "显示终端");
    // The action asks for the visibility anew at the click instead of trusting the value drawn.
    IconButton button{
        .symbol = "terminal",
        .help = CommandKeys::titleWithShortcut(*store, title, "view.terminal"),
        .isActive = shown,
        .size = 12.5,
        .action = [this] { store->terminals->isVisible.peek() ? Regions::hideTerminal(*store) : store->terminals->toggle(); },
    };
    return button.overlay(isCalledFromHiddenPanel(*store) ? callDot(6).offset(-3, 3) : nothing, Align::TopRight);
}

}  // namespace qorv
