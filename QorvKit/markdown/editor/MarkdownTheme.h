// The colours and measures of the live Markdown view. They follow the active theme and the font size of code, so that a
// document looks at home beside the code views.

#pragma once

#include "diff/Highlighter.h"
#include "platform/drawing/fonts.h"

#include <QColor>

#include <array>
#include <optional>

namespace qorv {

struct ThemeSpec;

struct MarkdownTheme {
    MarkdownTheme() = default;
    MarkdownTheme(const ThemeSpec& spec, bool isDark);

    bool isDark = false;
    QColor background, text, secondary, tertiary, accent;
    QColor codeBackground, chipBackground, border, hairline, quoteBar, tableHeader, tableStripe, marked;
    QColor selection, searchMatch, searchCurrent;
    QColor added, modified, deleted;
    QColor problem;                                // what is written wrong
    std::array<QColor, 10> syntax;                 // by TokenKind
    bool operator==(const MarkdownTheme&) const = default;
};

struct MarkdownMetrics {
    MarkdownMetrics(const std::optional<QString>& codeFontFamily, double codeFontSize);

    double base;                                   // the size of ordinary text
    Font body, mono;
    double lineHeight, codeLineHeight, blankHeight;
    double listIndent, quoteIndent;
    double codePadding, fenceHeight;               // inside the panel of a code block: at its sides, above and below
    double maxWidth;                               // of the text column
    bool operator==(const MarkdownMetrics&) const = default;

    Font headingFont(int level) const;
    double headingHeight(int level) const;
};

}  // namespace qorv
