/*
 * Picks the font for code and derives the line measures the canvas lays text out with.
 */
#include "themes/CodeFont.h"

#include "platform/text/numbers.h"
#include "settings/ViewerSettings.h"

namespace qorv {

Font CodeFont::makeFont(const std::optional<QString>& family, double size) {
    // No family chosen and a family that can't be found end alike, in the default monospaced font.
    const auto chosen = family ? fontForFamily(*family, size) : std::nullopt;
    return chosen.value_or(qorv::font(size, Weight::Regular, Design::Mono));
}

CodeFont::CodeFont(const std::optional<QString>& family, double size)
    : font(makeFont(family, size)), size(size), lineHeight(rounded(1.5 * size)) {
    const FontSizes sizes = measure(font);
    // Centres the glyphs in the line: at size 12 the line is 18 high, so a font of height 14 and
    // ascent 11 gets (18 - 14) * 0.5 + 11 = 13.
    baseline = rounded((lineHeight - sizes.height()) * 0.5 + sizes.ascent);
    charWidth = widthOf(u"0", font);
}

Font codeTextFont(double size, Weight weight) {
    Font font = CodeFont::makeFont(*Settings::shared().viewer.codeFontFamily, pt(size));
    font.weight = weight;
    return font;
}

}  // namespace qorv
