// Theme files: what people edit, import and export.
//
//     { "name": "Sunset", "base": "solarized", "light": { "ui.accent": "#F80" } }     // the rest comes from the base

#pragma once

#include "themes/ThemeSpec.h"

namespace qorv {

struct ThemeFileContents {
    std::optional<QString> name;
    QString base = QStringLiteral("default");
    ThemeColors light, dark;                       // only what the file gives

    ThemeSpec spec(const QString& fallbackName) const;                   // complete
};
ThemeFileContents readThemeFile(const QString& text);                    // throws what is wrong, and where
QString themeFileText(const ThemeSpec&);

std::optional<quint32> parseHexColor(const QString&);                    // "#RGB", "#RGBA", "#RRGGBB" or "#RRGGBBAA"
QString themeFileName(const QString& themeName);                         // a safe one, without extension

}  // namespace qorv
