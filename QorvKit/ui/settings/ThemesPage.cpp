/*
 * Puts together the page with one theme strip for the light and one for the dark appearance, and
 * below them the actions on theme files. Import and export get the store, while the folder and the
 * list of custom themes belong to ThemeLibrary. The strips take their cards from that library and
 * share no state through this page.
 */
#include "ui/settings/ThemesPage.h"

#include "platform/text/language.h"
#include "store/Themes.h"
#include "themes/ChromeColors.h"
#include "themes/ThemeLibrary.h"
#include "ui/controls/PlainButton.h"
#include "ui/settings/ThemeStrip.h"

namespace qorv {

using namespace view;

namespace {

// The mark for the active strip compares the appearance now in force with the strip's own, so
// exactly one of the two strips carries it.
View strip(const QString& title, bool dark) {
    auto& c = chrome();
    return VStack({.spacing = len(6), .align = Align::Left}, {
        HStack({
            Text(title).font(pt(13), Semibold).color(c.textPrimary),
            darkAppearance() == dark ? Text(say("— Active", "— 使用中")).font(pt(12)).color(c.textSecondary) : nothing,
        }),
        ThemeStrip{.dark = dark},
    });
}

// An empty label area would be left by the Spacer, which also moves the chevron to the right edge.
View action(const QString& title, const QString& symbol, Action run) {
    View face = HStack({
        Symbol(symbol, pt(12.5)),
        Text(title),
        Spacer(),
        Symbol("chevron.right", pt(12.5)).color(chrome().textTertiary),
    }).font(pt(12.5)).color(chrome().textPrimary);
    return PlainButton{.label = face, .action = std::move(run)};
}

}  // namespace

View ThemesPage::body() {
    View divider = Fill(chrome().hairline).frame({.height = 1});
    // Custom themes are read again when the page appears, in the background, so the strips first
    // show those already loaded.
    return VStack({.spacing = len(16), .align = Align::Left}, {
        strip(say("Light Mode", "浅色模式"), false),
        strip(say("Dark Mode", "深色模式"), true),
        VStack({.spacing = len(7)}, {
            action(say("Import Theme…", "导入主题…"), "square.and.arrow.down", [this] { Themes::importTheme(*store); }),
            divider,
            action(say("Export Current Theme…", "导出当前主题…"), "square.and.arrow.up", [this] { Themes::exportTheme(*store); }),
            divider,
            action(say("Show Themes Folder", "打开主题文件夹"), "folder", [] { ThemeLibrary::shared().showThemesFolder(); }),
        }).padding(len(12)).background(chrome().sidebar, 10),
    }).padding(len(18)).onAppear([] { ThemeLibrary::shared().reloadCustomThemesInBackground(); });
}

}  // namespace qorv
