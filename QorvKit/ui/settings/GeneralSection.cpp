/*
 * Builds the general settings as one column of rows, from the language down to the keymap. Choices
 * with a plain preference behind them are read and written in place through the row helpers, while
 * the language goes through setLanguage. The restart and keymap buttons call the store instead of
 * writing a preference. Handlers keep references to the store's settings, or this section itself,
 * so those must outlive the views.
 */
#include "platform/text/language.h"
#include "settings/LookSettings.h"
#include "settings/ProjectSettings.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "ui/controls/BannerButton.h"
#include "ui/regions/LayoutPicker.h"
#include "ui/settings/Sections.h"
#include "ui/settings/SettingsRow.h"

namespace qorv {

using namespace view;

// Offers depths 1 to 8. A stored depth outside that range leaves no item checked, and it stays
// stored until the user picks another.
static View searchDepth(Settings& settings) {
    Menu levels;
    const auto choose = [&settings](int depth) { settings.projects.scanDepth.set(depth); };
    for (int depth = 1; depth <= 8; depth++) {
        // Two texts are handed over because English says "1 level" but "2 levels"; the Chinese
        // pair needs no such difference.
        const Choice<int> choice{counted(depth, say("1 level", "1 级"), say("%1 levels", "%1 级")), depth};
        levels.push_back(menuChoice(choice, settings.projects.scanDepth.get(), choose));
    }
    return menuRow(say("Search added folders", "添加文件夹时往下找"), levels,
                   helpText(say("How deep a folder that is not a repository is searched for repositories",
                                "添加的文件夹本身不是 Git 仓库时，往里面找几级文件夹里的仓库")));
}

View GeneralSection::body() {
    using enum Appearance;
    auto& settings = store->settings;
    return settingsRows({
        language(),
        choiceRow(say("Appearance", "外观"), settings.look.appearance,
                  {{Settings::title(System), System}, {Settings::title(Light), Light}, {Settings::title(Dark), Dark}}),
        settingsRow(say("Layout", "布局"), LayoutChoices{}),
        choiceRow(say("Show projects as", "项目显示在"), settings.projects.projectTabs,
                  {{say("Sidebar List", "左侧列表"), false}, {say("Tabs at the Top", "顶部标签"), true}}),
        searchDepth(settings),
        settingsRow(say("Keymap", "快捷键"), keymap()),
    });
}

// Texts that are already shown stay in their language, so it takes a restart.
View GeneralSection::language() const {
    using enum Settings::Language;
    auto& settings = store->settings;
    // Built on each call, but placed under the row only while languageNeedsRestart() is true.
    View restart = HStack({
        helpText(say("Shows after Qorvel restarts", "重启 Qorvel 后生效")),
        BannerButton{.title = say("Restart Now", "立即重启"), .prominent = true, .action = store->onRestart},
    });
    return choiceRow<Settings::Language>(
        say("Language", "语言"), settings.look.language,
        {{Settings::title(system), system}, {Settings::title(english), english}, {Settings::title(chinese), chinese}},
        [&settings](auto chosen) { settings.setLanguage(chosen); }, settings.languageNeedsRestart() ? restart : nothing);
}

View GeneralSection::keymap() const {
    // With no entries the count is left out and the button stands alone; with 3 the row reads "3
    // changed" before the button.
    const auto changed = store->settings.tools.shortcuts->size();
    return HStack({.spacing = 10}, {
        changed > 0 ? helpText(fill(say("%1 changed", "已改 %1 个"), changed)) : nothing,
        BannerButton{.title = say("Customize…", "自定义…"), .action = [this] { store->showPopup(Popup::keymap); }},
    });
}

}  // namespace qorv
