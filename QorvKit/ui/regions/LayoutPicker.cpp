/*
 * Lets the user pick a layout preset and switch regions on and off. The views keep no copy of the
 * layout: they read it from the store's settings and from Regions, and clicks go back through
 * Regions, so the chips and cards show what is really in force. LayoutCard opens the LayoutPicker
 * as a popover while OpenLayouts holds a rectangle, and clearing that rectangle closes it.
 * LayoutChoices offers the same presets in a row, without the region switches.
 */
#include "ui/regions/LayoutPicker.h"

#include "model/Project.h"
#include "platform/input/input.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "settings/RegionSettings.h"
#include "settings/WindowLayout.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/Regions.h"
#include "store/terminals/TerminalManager.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/PopupCard.h"
#include "ui/regions/FloorPlan.h"
#include "ui/terminal/TerminalMarks.h"

namespace qorv {

using namespace view;
using WindowLayout::Preset;
using WindowLayout::Region;

namespace {

struct SwitchChip : Component {
    FloorPlanIcon icon;                            // its colour follows the switch
    QString title, help;
    bool isOn;
    Action action;
    State<bool> hovering = false;

    View body();
};

View SwitchChip::body() {
    auto& c = chrome();
    // Set here on every build, so the colour that callers put into the icon has no effect.
    icon.color = isOn ? c.accent : c.textSecondary;
    View face = HStack({.spacing = 5}, {
        icon.frame({len(18), len(13)}),
        Text(title).font(pt(12), isOn ? Semibold : Medium).color(isOn ? c.textPrimary : c.textSecondary).lines(1),
    }).padding(8, 0).frame({.height = len(26)}).background(isOn ? c.selection : hovering ? c.hover : QColor(Qt::transparent), 7);
    return PlainButton{.label = face, .name = title, .shape = 7, .isOn = isOn, .action = action}.onHover(hovering).toolTip(help);
}

struct PlanCard : Component {
    Preset preset;
    bool isSelected;
    Action action;
    State<bool> hovering = false;

    View body();
};

View PlanCard::body() {
    auto& c = chrome();
    QString title = presetTitle(preset);
    View face = VStack({.spacing = 6, .align = Align::Left}, {
        FloorPlanPicture(preset).frame({.height = len(76)}),
        Text(title).font(pt(12), isSelected ? Semibold : Medium).color(isSelected ? c.textPrimary : c.textSecondary).lines(1),
    }).padding(7).background(isSelected ? c.selection : hovering ? c.hover : QColor(Qt::transparent), 9)
        .border(isSelected ? c.accent : QColor(Qt::transparent), 1.5, 9);
    return PlainButton{.label = face, .name = title, .shape = 9, .action = action}
        .onHover(hovering).toolTip(title).selected(isSelected);
}

// The title labels the switch; hide and show are its tool tip, chosen by what a click would do
// now.
struct RegionTexts {
    QString title, hide, show;
};

RegionTexts textsOf(Region region, AppStore& store) {
    auto* project = store.selectedProject();
    // Adds the shortcut of the command to the title. Only the sidebar and the terminal use it
    // here.
    auto withKeys = [&](const QString& title, const char* command) {
        return CommandKeys::titleWithShortcut(store, title, command);
    };
    switch (region) {
        case Region::sidebar:
            return {say("Sidebar", "侧边栏"), withKeys(say("Hide Sidebar", "隐藏侧边栏"), "view.projects"),
                    withKeys(say("Show Sidebar", "显示侧边栏"), "view.projects")};
        case Region::list:
            // The list region holds the log or the changes, depending on the project's tab.
            // Without a selected project it is called Changes.
            if (project && project->tab == ProjectTab::log) {
                return {say("Log", "提交历史"), say("Hide Log", "隐藏提交历史"), say("Show Log", "显示提交历史")};
            }
            return {say("Changes", "变更"), say("Hide Changes", "隐藏变更列表"), say("Show Changes", "显示变更列表")};
        case Region::viewer: return {say("Diff", "diff"), say("Hide Diff", "隐藏 diff"), say("Show Diff", "显示 diff")};
        // Leaves the switch for the return below, which so also ends the function for the
        // compiler.
        case Region::terminal: break;
    }
    return {say("Terminal", "终端"), withKeys(say("Hide Terminal", "隐藏终端"), "view.terminal"),
            withKeys(say("Show Terminal", "显示终端"), "view.terminal")};
}

// A plain click shows or hides the region, a click with a modifier shows it alone.
void toggle(Region region, AppStore& store) {
    // Many window managers keep clicks with Option for themselves.
    auto* event = currentEvent();
    // Either modifier is enough. There may be no current event, and then the action counts as a
    // plain click.
    if (event && event->mods & (Mod::Option | Mod::Command)) return Regions::toggleMaximize(store, region);
    switch (region) {
        case Region::sidebar: return Regions::toggleSidebar(store);
        case Region::list: return Regions::toggleListRegion(store);
        case Region::viewer: return Regions::toggleViewer(store);
        // Hiding goes through Regions, showing through the terminal manager, so toggle() is called
        // only while the terminal is hidden.
        case Region::terminal: return store.terminals->isVisible ? Regions::hideTerminal(store) : store.terminals->toggle();
    }
}

View regionSwitch(Region region, AppStore* store) {
    auto texts = textsOf(region, *store);
    bool isOn = Regions::isRegionVisible(*store, region);
    // Only the terminal can carry the dot that says something in the hidden panel calls for the
    // user.
    const bool isCalled = region == Region::terminal && isCalledFromHiddenPanel(*store);
    // The icon fills just this region, and only while it is shown. When it is hidden nothing is
    // filled, but the focus still makes the other outlines paler.
    SwitchChip chip{
        .icon = {.preset = store->settings.regions.layout, .solid = isOn ? QSet{region} : QSet<Region>(),
                 .focus = region, .color = {}},
        .title = texts.title,
        .help = (isOn ? texts.hide : texts.show) + say(" · Ctrl-click: this alone", " · Ctrl 单击：只显示这一块"),
        .isOn = isOn,
        .action = [store, region] { toggle(region, *store); },
    };
    return chip.overlay(isCalled ? callDot(6).offset(-3, 3) : nothing, Align::TopRight);
}

}  // namespace

View LayoutPicker::body() {
    auto& c = chrome();
    Preset current = store->settings.regions.layout;
    // Serves as the drawn and the filled regions of the icon, and as the set to compare with: the
    // chip is on only if the viewer is visible and nothing else is.
    const QSet onlyViewer{Region::viewer};
    QString diffTitle = say("Diff Only", "只看 diff");
    SwitchChip diffOnly{
        .icon = {.preset = current, .solid = onlyViewer, .drawn = onlyViewer, .color = {}},
        .title = diffTitle,
        .help = CommandKeys::titleWithShortcut(*store, diffTitle, "view.maximize") +
                say(" · again to put the rest back", " · 再按一次恢复"),
        .isOn = Regions::visibleRegions(*store) == onlyViewer,
        .action = [this] { Regions::toggleMaximize(*store, Region::viewer); },
    };
    // The width is three columns of 132, two gaps of 10 and two paddings of 14, 444 in all; change
    // them together. The picker also calls done when a popup of the store comes or goes, so the
    // two do not stay open over each other.
    return VStack({.spacing = 10, .align = Align::Left}, {
        HStack({Text(say("Layout", "布局")).font(pt(13), Semibold).color(c.textPrimary), Spacer(), diffOnly}),
        regionSwitches(),
        Grid({.columns = 3, .widths = {len(132), len(132), len(132)}, .spacing = 10, .lineSpacing = 10}, {
            ForEach(WindowLayout::presets, [&](Preset preset) {
                // The preset is captured by value, since the click comes long after this loop. The
                // layout is applied first, then the picker closes.
                return PlanCard{.preset = preset, .isSelected = preset == current, .action = [this, preset] {
                    Regions::applyLayout(*store, preset);
                    done();
                }};
            }),
        }),
        Text(say("Ctrl-click a part to show it alone; Ctrl-click it again to put the rest back.",
                 "按住 Ctrl 单击一块区域，只显示那一块；再次 Ctrl 单击，其余的回来。")).font(pt(11.5)).color(c.textTertiary),
    }).padding(14).frame({.width = 3 * len(132) + 20 + 28}).onChange(store->popup.get().has_value(), done);
}

View LayoutPicker::regionSwitches() {
    auto available = Regions::availableRegions(*store);
    // Goes through all regions and skips the unavailable ones, which keeps the order fixed. The id
    // ties a switch to its region and not to its place in the row.
    return HStack({.spacing = 4}, {ForEach(WindowLayout::regions, [&](Region region) {
        return available.contains(region) ? regionSwitch(region, store).id(region) : nothing;
    })});
}

View LayoutCard::body() {
    const auto& from = *open->from;
    if (!from) return nothing;
    // Takes the address of the OpenLayouts itself, so closing does not depend on this component,
    // only on the window's state still being there.
    const Action close = [open = &*open] { open->from.set({}); };
    // Any write closes, whatever its value: opening needs a rectangle, which only the button can
    // give.
    const Binding<bool> isOpen([open = &*open] { return open->from.get().has_value(); }, [close](bool) { close(); });
    return Gap(from->width(), from->height())
        .popover(isOpen, [close] { return popupCard(LayoutPicker{.done = close}, 12); })
        .offset(from->x(), from->y());
}

View LayoutChoices::body() {
    return HStack({.spacing = 4}, {ForEach(WindowLayout::presets, [&](Preset preset) {
        bool current = preset == store->settings.regions.layout;
        View face = FloorPlanPicture(preset).frame({len(30), len(20)}).padding(3)
            .border(current ? chrome().accent : QColor(Qt::transparent), 1.5, 6);
        // Applies the preset at once; there is no popover to close here.
        return PlainButton{.label = face, .name = presetTitle(preset),
                           .action = [this, preset] { Regions::applyLayout(*store, preset); }}
            .toolTip(presetTitle(preset)).selected(current);
    })});
}

}  // namespace qorv
