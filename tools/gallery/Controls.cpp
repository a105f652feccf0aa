/*
 * Builds the gallery pages for the application's own controls, shown in their variants and ready
 * to be tried. Pages that react are components: their State fields are handed to the controls, the
 * actions write to them, and body() reads them again for what is shown. Nothing here reaches
 * beyond the gallery's own fields, apart from the themes page and the area that moves the window.
 * controls() lists the pages with functions that make the components.
 */
#include "Gallery.h"

#include "themes/ChromeColors.h"
#include "ui/controls/CheckBox.h"
#include "ui/controls/DividerGrip.h"
#include "ui/controls/FileIcon.h"
#include "ui/controls/HighlightMatches.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/KeyCaps.h"
#include "ui/controls/PopupCard.h"
#include "ui/controls/SearchBox.h"
#include "ui/controls/SectionLabel.h"
#include "ui/controls/StatBadge.h"
#include "ui/controls/TextField.h"
#include "ui/popups/DialogButton.h"
#include "ui/settings/ThemesPage.h"
#include "ui/regions/WindowDragArea.h"

namespace qorv::gallery {

using namespace view;

namespace {

// Of the two states, active belongs to the first icon button and ticked to the first check box.
// The other samples have fixed values, and most have empty actions, so that they can be pressed
// without any effect.
struct Buttons : Component {
    State<bool> active = true, ticked = true;

    View body() {
        using Style = DialogButton::Style;
        // The three buttons share one action. A click on "Plain" therefore flips the first button,
        // while "Plain" itself stays as it is, because its isActive is a constant.
        auto icon = [this](const char* help, bool isActive, bool isEnabled) {
            return IconButton{.symbol = "sidebar.left", .help = help, .isActive = isActive, .size = 12, .isEnabled = isEnabled,
                              .action = [this] { active = !active; }};
        };
        Views icons;
        // Apart from common endings, the names include one in capitals and one without any ending,
        // Makefile.
        for (auto name : {"main.cpp", "Config.JSON", "app.swift", "style.css", "photo.png",
                          "notes.md", "yarn.lock", "Makefile", "run.sh", "data.sql"}) {
            icons.push_back(VStack({.spacing = 2}, {FileIcon(name, 12), Text(name).font(pt(9)).color(chrome().textTertiary)}));
        }
        return samples({
            sample("IconButton: changes with a click, plain, disabled", HStack({
                icon("Toggle", active, true), icon("Plain", false, true), icon("Disabled", false, false),
            })),
            sample("DialogButton: plain, primary, destructive, disabled", HStack({
                DialogButton{.title = "Cancel", .keys = "Esc", .action = [] {}},
                DialogButton{.title = "Commit", .keys = "↩", .style = Style::primary, .action = [] {}},
                DialogButton{.title = "Delete", .keys = "↩", .style = Style::destructive, .action = [] {}},
                DialogButton{.title = "Commit", .keys = "↩", .style = Style::primary, .isEnabled = false, .action = [] {}},
                DialogButton{.title = "OK", .action = [] {}},
            })),
            sample("CheckBox", HStack({
                CheckBox{.title = "Push afterwards", .isOn = ticked, .action = [this] { ticked = !ticked; }},
                CheckBox{.title = "Off", .isOn = false, .action = [] {}},
            })),
            sample("KeyCaps", HStack({
                KeyCaps("⇧⌘K", 10.5), KeyCaps("⌥F12", 10.5), KeyCaps("⇧⇧", 10.5),
                KeyCaps("↩", 10.5), KeyCaps("Esc", 10.5), KeyCaps("", 10.5),
            })),
            sample("StatBadge", HStack({.spacing = 16}, {
                StatBadge(3, {}, 10.5), StatBadge(12, 4, 10.5), StatBadge(0, 128, 10.5), StatBadge(0, 0, 10.5),
            })),
            sample("FileIcon", HStack({.spacing = 12}, icons)),
            sample("SectionLabel", SectionLabel("Local branches")),
            sample("highlightMatches", Text(highlightMatches("readme.md", {0, 5, 12}, 5, chrome().textPrimary, 13)).font(pt(13))),
            sample("popupCard", popupCard(
                Text("A card above the window").font(pt(12.5)).color(chrome().textPrimary).padding(20, 14), 14).padding(30, 20)),
        });
    }
};

// The same filter goes into both search boxes and into the sentence beside them, so the boxes and
// the sentence show one value. Only the first box has an onMove, so only that one changes steps.
struct Fields : Component {
    State<QString> name = QString("feature/größer"), filter = QString();
    // The sum of the moves, not the last one: steps of 1, 1 and -1 leave 1. Nothing bounds it, so
    // it can fall below zero.
    State<int> steps = 0;

    View body() {
        auto& c = chrome();
        // TextField gets its padding, size and background from here. The search boxes are not put
        // through it, as they are given only a width.
        auto framed = [&](View field) { return field.padding(10, 0).frame({240, len(30)}).background(c.chip, 7); };
        return samples({
            sample("SearchBox, alone and in a panel", HStack({
                SearchBox{.text = filter, .placeholder = "Search", .size = 16,
                          .onMove = [this](int step) { steps = steps + step; }}.frame({.width = 240}),
                inBox({.text = filter, .placeholder = "Search"}).frame({.width = 240}),
                Text(QString("“%1”, moved by %2").arg(*filter).arg(*steps)).font(pt(12)).color(c.textSecondary),
            })),
            sample("TextField", HStack({
                framed(TextField{.text = name, .placeholder = "Name", .font = qorv::font(pt(13))}),
                Text("“" + *name + "”").font(pt(12)).color(c.textSecondary),
            })),
        });
    }
};

// Each handle shares its state with the area that it resizes, so a drag shows at once in the fill.
// The starting values must lie within the ranges below: 200 in 100 to 400, and 90 in 40 to 110.
struct Dividers : Component {
    State<double> width = 200, height = 90;

    View body() {
        auto& c = chrome();
        // The upright handle is moved by the width and so stays at the right edge of the fill. At
        // its limit of 400 it still lies within the frame of 420. In the second sample a height of
        // 110 leaves 30 of the 140 for the spacer and the handle. The double click writes 200
        // itself, so a new starting width has to be changed there as well.
        return samples({
            sample("ResizeHandle, 100 to 400; a double click resets", ZStack(Align::TopLeft, {
                Fill(c.sidebar).frame({width, 120}),
                ResizeHandle{.width = width, .range = {100, 400}, .color = c.border, .onDoubleClick = [this] { width = 200; }}
                    .frame({.height = 120}).offset(width, 0),
            }).frame({420, 120}, Align::TopLeft).border(c.border)),
            sample("HorizontalResizeHandle, 40 to 110", VStack({.spacing = 0}, {
                Spacer(),
                HorizontalResizeHandle{.height = height, .range = {40, 110}},
                Fill(c.sidebar).frame({.height = height}),
            }).frame({420, 140}).border(c.border)),
            sample("WindowDragArea: moves the window", View(WindowDragArea{}).frame({420, 40}).background(c.chip, 6)),
        });
    }
};

struct Themes : Component {
    Provided<AppStore> store = {};
    // Shows the page from the settings itself, not a copy, so changes to it appear here too.
    View body() { return View(ThemesPage{}).frame({.width = len(660)}); }
};

}  // namespace

std::vector<Page> controls() {
    // The functions make a new component with each call, so its fields begin with the values given
    // above and no two pages share state.
    return {{"buttons", "Buttons and Badges", [] { return Buttons{}; }},
            {"fields", "Text Fields", [] { return Fields{}; }},
            {"dividers", "Dividers", [] { return Dividers{}; }},
            {"themes", "Themes Page", [] { return Themes{}; }}};
}

}  // namespace qorv::gallery
