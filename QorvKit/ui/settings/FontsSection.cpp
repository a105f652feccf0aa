/*
 * Builds the font rows of the settings: a family menu and a size stepper for code and terminal,
 * and a size alone for the interface. Families are written straight into their preference, while
 * size steps go through the viewer model or WiderSettings.
 */
#include "model/ViewerModel.h"
#include "platform/desktop/edition.h"
#include "platform/text/language.h"
#include "settings/LookSettings.h"
#include "settings/TerminalSettings.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/WiderSettings.h"
#include "ui/controls/Stepper.h"
#include "ui/settings/Installed.h"
#include "ui/settings/Sections.h"
#include "ui/settings/SettingsRow.h"

namespace qorv {

using namespace view;

// A chosen family that is gone stays chosen, and comes first.
static View familyRow(const QString& label, Observed<std::optional<QString>>& preference) {
    const auto chosen = preference.get();
    // Holds the preference by reference, so it must outlive the menu. An empty optional means the
    // default font.
    const auto choose = [&preference](const std::optional<QString>& family) { preference.set(family); };
    QStringList families = Installed::shared().codeFonts;
    // An empty list tells nothing about what is installed. The chosen family is then still added
    // to the menu, but not marked as missing.
    const bool isKnown = !families.isEmpty(), isMissing = chosen && !families.contains(*chosen);
    if (isMissing) families.prepend(*chosen);

    Menu menu{
        menuChoice({fill(say("Default (%1)", "默认（%1）"), shownFamily(Design::Mono)), std::nullopt}, chosen, choose),
        MenuItem::separator(),
    };
    for (const QString& family : families) {
        // Only the family added above can be gone; the others come from the installed list.
        const bool isGone = isKnown && isMissing && family == *chosen;
        const QString title = isGone ? fill(say("%1 (not installed)", "%1（未安装）"), family) : family;
        menu.push_back(menuChoice({title, family}, chosen, choose));
    }
    return menuRow(label, menu);
}

static View sizeRow(const QString& label, double size, std::function<void(int)> step, const QString& less = say("Smaller", "减小"),
                    const QString& more = say("Larger", "增大")) {
    // The size is cut to a whole number for display, so 12.5 reads "12 pt". The step callback gets
    // the change, not the new size.
    return settingsRow(label, Stepper{.value = fill("%1 pt", int(size)), .less = less, .more = more,
                                      .name = label, .step = std::move(step)});
}

View FontsSection::body() {
    auto& settings = store->settings;
    // Other editions get no terminal rows.
    const bool hasTerminals = edition() == Edition::direct;
    return settingsRows({
        familyRow(say("Code font", "代码字体"), settings.viewer.codeFontFamily),
        sizeRow(say("Code font size", "代码字号"), settings.viewer.fontSize, [this](int by) { store->viewer->adjustFontSize(by); },
                CommandKeys::titleWithShortcut(*store, say("Smaller", "减小"), "view.fontDown"),
                CommandKeys::titleWithShortcut(*store, say("Larger", "增大"), "view.fontUp")),
        sizeRow(say("Interface font size", "界面字号"), settings.look.uiFontSize,
                [this](int by) { WiderSettings::adjustInterfaceFontSize(*store, by); }),
        hasTerminals ? familyRow(say("Terminal font", "终端字体"), settings.terminals.terminalFontFamily) : nothing,
        hasTerminals ? sizeRow(say("Terminal font size", "终端字号"), settings.terminals.terminalFontSize,
                               [this](int by) { WiderSettings::adjustTerminalFontSize(*store, by); })
                     : nothing,
    });
}

}  // namespace qorv
