// Appearance, language and the size of texts.
#pragma once

#include "platform/tasks/observe.h"
#include "platform/windows/appearance.h"
#include "settings/Settings.h"

#include <QString>

namespace qorv {

struct LookSettings {
    Observed<Appearance> appearance = Appearance::Dark;
    Observed<QString> lightScheme, darkScheme;     // theme keys: choose with `ThemeLibrary::setScheme`
    Observed<Settings::Language> language = Settings::Language::system;  // choose with `Settings::setLanguage`
    Observed<double> uiFontSize = 13;              // 11 to 17
};

}  // namespace qorv
