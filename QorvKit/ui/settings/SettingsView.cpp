/*
 * Shows the list of sections with the chosen one beside it. Choosing a row calls select(), which
 * records the section as visited and makes it the present one. Visited sections stay in the view
 * tree and are only hidden, so returning to one finds it as it was left. When the page appears it
 * starts the search for installed programs, whose results the tool rows read.
 */
#include "ui/settings/SettingsView.h"

#include "platform/text/language.h"
#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"
#include "ui/popups/PopupHead.h"
#include "ui/settings/Installed.h"
#include "ui/settings/Sections.h"
#include "ui/settings/SettingsRow.h"
#include "ui/settings/ThemesPage.h"

namespace qorv {

using namespace view;

namespace {

using Section = SettingsView::Section;

// Gives the order of the list and also decides which sections get a content view. A new Section
// value must be added here, in headingOf() and in contentFor().
constexpr Section sections[] = {Section::general, Section::themes, Section::fonts, Section::viewer, Section::git};

struct SectionRow : Component {
    QString title, symbol;
    bool isSelected;
    Action action;
    State<bool> hovering = false;

    View body();
};

View SectionRow::body() {
    auto& c = chrome();
    View face = HStack({
        Symbol(symbol, len(13), Medium).color(isSelected ? c.accent : c.textSecondary).frame({.width = len(18)}),
        Text(title).font(pt(13), isSelected ? Semibold : Regular).color(isSelected ? c.textPrimary : c.textSecondary).lines(1),
        Spacer(),
    }).padding(8, 0).frame({.height = len(30)})
        .background(isSelected ? c.selection : hovering ? c.hover : QColor(Qt::transparent), 6);
    // Hover is written into the row's own state, which body() reads for the background. Selection
    // takes precedence there, so a selected row looks the same under the pointer.
    return PlainButton{.label = face, .name = title, .action = action}.onHover(hovering).selected(isSelected);
}

struct Heading {
    QString title, symbol;
};

Heading headingOf(Section section) {
    switch (section) {
        case Section::general: return {say("General", "通用"), "gearshape"};
        case Section::themes: return {say("Themes", "主题"), "paintpalette"};
        case Section::fonts: return {say("Fonts", "字体"), "textformat.size"};
        case Section::viewer: return {say("Code View", "代码视图"), "doc.text.magnifyingglass"};
        case Section::git: break;
    }
    // Reached by git, whose case leaves the switch; the heading names the tools as well because
    // contentFor() puts both on one page.
    return {say("Git & Tools", "Git 与工具"), "arrow.triangle.branch"};
}

}  // namespace

View SettingsView::body() {
    auto& c = chrome();
    View list = VStack({.spacing = 2}, {ForEach(sections, [this](Section each) {
        const auto [title, symbol] = headingOf(each);
        return SectionRow{.title = title, .symbol = symbol, .isSelected = each == section,
                          .action = [this, each] { select(each); }};
    })});
    // Each scrolls by itself: one that is opened after a long one begins at its top.
    View content = ZStack(Align::TopLeft, {ForEach(sections, [this](Section each) {
        // A section is built only once it has been opened. The visited set starts with
        // lastSection, as section does, so the first one shown is there from the start.
        if (!visited->contains(each)) return nothing;
        // Hidden instead of left out, which keeps its scroll position and its state. The id ties
        // that state to the section and not to its place among the children.
        return Scroll(contentFor(each), {.bars = Bars::Always}).hidden(each != section).id(each);
    })});
    return VStack({.spacing = 0}, {
        PopupHead(say("Settings", "设置")),
        HStack({.spacing = 0, .align = Align::Top}, {
            list.padding(10).frame({.width = len(150)}).expandHeight(Align::Top).background(faded(c.sidebar, 0.6)),
            content.overlay(Fill(c.hairline).frame({.width = 1}), Align::Left),
        }).atMost({.height = len(460)}),
    }).onAppear([] { Installed::shared().look(); });
}

void SettingsView::select(Section chosen) {
    // Shared by all windows, but it only sets where the next settings page begins; pages already
    // open keep their own section.
    lastSection = chosen;
    // Comes before the change of section, so that the section shown is in the visited set and has
    // content.
    visited.modify([&](auto& all) { all.insert(chosen); });
    section = chosen;
}

// ThemesPage brings its own padding, so it is the one page that gets none here.
View SettingsView::contentFor(Section shown) {
    switch (shown) {
        case Section::general: return GeneralSection{}.padding(20);
        case Section::themes: return ThemesPage{};
        case Section::fonts: return FontsSection{}.padding(20);
        case Section::viewer: return ViewerSection{}.padding(20);
        case Section::git: break;
    }
    return settingsRows({GitSection{}, ToolsSection{}}).padding(20);
}

}  // namespace qorv
