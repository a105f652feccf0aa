/*
 * Works out the colours and measures of the live Markdown view from a theme and the code font
 * size. Colours without a slot of their own are thinned from the text colour, so text and
 * background must be read first. All measures hang on one base size, and headings are scaled from
 * it on request.
 */
#include "markdown/editor/MarkdownTheme.h"

#include "platform/text/numbers.h"
#include "platform/drawing/shapes.h"
#include "themes/CodeFont.h"
#include "themes/ThemeSpec.h"

#include <algorithm>

namespace qorv {

MarkdownTheme::MarkdownTheme(const ThemeSpec& spec, bool isDark) : isDark(isDark) {
    const ThemeColors& colors = isDark ? spec.dark : spec.light;
    const auto of = [&](ThemeSlot slot) { return colorFromRgba(colors[slot]); };
    background = of(ThemeSlot::window);
    text = of(ThemeSlot::editorText);
    secondary = of(ThemeSlot::textSecondary);
    tertiary = of(ThemeSlot::textTertiary);
    accent = of(ThemeSlot::accent);

    // The text colour at a given opacity, so that borders and grounds fit light and dark themes
    // alike. It copies `text`, which must be set by now.
    const auto shade = [&](double inLight, double inDark) {
        QColor color = text;
        color.setAlphaF(float(isDark ? inDark : inLight));
        return color;
    };
    codeBackground = blended(shade(0.045, 0.065), background);             // large opaque grounds are painted far quicker
    chipBackground = shade(0.075, 0.11);
    border = shade(0.14, 0.16);
    hairline = shade(0.10, 0.11);
    quoteBar = shade(0.18, 0.22);
    tableHeader = blended(shade(0.05, 0.07), background);
    tableStripe = blended(shade(0.022, 0.03), background);
    marked = faded(tones::yellow.in(isDark), isDark ? 0.3 : 0.4);

    selection = of(ThemeSlot::editorSelection);
    searchMatch = of(ThemeSlot::searchMatch);
    searchCurrent = of(ThemeSlot::searchCurrent);
    added = of(ThemeSlot::addedMark);
    modified = of(ThemeSlot::modifiedMark);
    deleted = of(ThemeSlot::deletedMark);
    problem = isDark ? QColor(255, 107, 107) : QColor(209, 47, 47);
    syntax[0] = text;
    // Relies on the slots from `keyword` on standing in the order of the token kinds: kind 3 takes
    // the slot two behind `keyword`.
    for (int kind = 1; kind < int(syntax.size()); ++kind)
        syntax[size_t(kind)] = of(ThemeSlot(int(ThemeSlot::keyword) + kind - 1));
}

// `body` and `mono` are made from `base`, so `base` must stay declared before them. A code size of
// 13 gives a base of 16.
MarkdownMetrics::MarkdownMetrics(const std::optional<QString>& codeFontFamily, double codeFontSize)
    : base(rounded(codeFontSize + 3)), body(font(base)), mono(CodeFont::makeFont(codeFontFamily, rounded(0.87 * base))) {
    lineHeight = rounded(1.62 * base);
    codeLineHeight = rounded(1.55 * mono.size);
    blankHeight = rounded(0.9 * base);
    listIndent = rounded(1.7 * base);
    quoteIndent = rounded(1.15 * base);
    codePadding = rounded(0.85 * base);
    fenceHeight = rounded(0.65 * base);
    maxWidth = rounded(54 * base);
}

Font MarkdownMetrics::headingFont(int level) const {
    // Levels out of range are clamped: 0 looks like 1, and 9 like 6.
    constexpr double scales[] = {1.85, 1.5, 1.25, 1.1, 1, 0.92};
    const int index = std::clamp(level, 1, 6) - 1;
    return font(rounded(scales[index] * base), index < 2 ? Weight::Bold : Weight::Semibold);
}

double MarkdownMetrics::headingHeight(int level) const { return rounded(headingFont(level).size * 1.4); }

}  // namespace qorv
