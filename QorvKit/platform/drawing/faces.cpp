/*
 * Turns a Font into Qt's fonts and keeps the costly ones for each thread. faceOf builds a Face at
 * first use, measured at the shaping size and stored as figures for one pixel. prepareLayout sets
 * up a text layout to be shaped with such a face, and resized supplies the raw font at the size
 * that is wanted in the end.
 */
#include "platform/drawing/faces.h"

#include "platform/tasks/perthread.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"

#include <QGlyphRun>
#include <QHash>

#include <map>
#include <tuple>

namespace qorv {

namespace {

QFont::Weight qtWeight(Weight weight) {
    switch (weight) {
        case Weight::Light: return QFont::Light;
        case Weight::Regular: return QFont::Normal;
        case Weight::Medium: return QFont::Medium;
        case Weight::Semibold: return QFont::DemiBold;
        case Weight::Bold: return QFont::Bold;
        case Weight::Heavy: return QFont::ExtraBold;
    }
    return QFont::Normal;
}

// Readers of Japanese and Korean expect other forms of the same Chinese characters.
QString hanFamily() {
    // Worked out at the first call and then fixed, so a later change of the languages has no
    // effect here.
    static const QString family = [] {
        for (const QString& language : preferredLanguages()) {
            if (language.startsWith("ja")) return "Noto Sans CJK JP";
            if (language.startsWith("ko")) return "Noto Sans CJK KR";
            // Has to stand before the next test, as "zh-Hant-HK" also begins with "zh-Hant".
            if (language.startsWith("zh-HK") || language.startsWith("zh-Hant-HK")) return "Noto Sans CJK HK";
            if (language.startsWith("zh-TW") || language.startsWith("zh-Hant")) return "Noto Sans CJK TC";
            // Other Chinese ends the search, so that a later entry cannot win: "zh-CN" before "ja"
            // gives the SC family.
            if (language.startsWith("zh")) break;
        }
        return "Noto Sans CJK SC";
    }();
    return family;
}

// The main family first. Inter has the signs of keys and arrows, which the emoji font would draw in colour.
QStringList families(const QString& main) {
    return {main.isEmpty() ? shownFamily(Design::System) : main, "Inter", "Noto Color Emoji", hanFamily()};
}

// Inter draws "1x2" as "1×2" and "->" as an arrow, but names and commits are shown as they are written.
bool wouldBeRedrawn(QChar before, QChar c) {
    // Goes by the digit before alone, so the x in "0x1f" counts too.
    if (c == u'x') return before.isDigit();
    return (c == u'>' && (before == u'-' || before == u'=')) || (before == u'<' && (c == u'-' || c == u'='));
}

Face makeFace(const Font& font) {
    Face face;
    face.font = widgetFont(font);
    // Replaces the size from widgetFont. The face thus does not depend on font.size, which is why
    // faceOf can leave it out of its key.
    face.font.setPixelSize(int(shapingSize));
    const QRawFont raw = face.raw = QRawFont::fromFont(face.font);
    // An ascent of 97 at size 100 is kept as 0.97, and a font of 20 pixels then has 19.4. The
    // calls of sign read from raw, which must be set by now.
    face.sizes = {
        .ascent = raw.ascent() / shapingSize,
        .descent = raw.descent() / shapingSize,
        .leading = raw.leading() / shapingSize,
        .xHeight = raw.xHeight() / shapingSize,
        .capHeight = raw.capHeight() / shapingSize,
        .advanceOfW = face.sign(u'W').width,
    };
    face.space = face.sign(u' ').width;
    return face;
}

// A std::map leaves its entries in place as it grows, so the references from faceOf stay good. A
// QHash may move its entries, and resized therefore returns a copy.
struct Faces {
    std::map<std::tuple<QString, Weight, bool>, Face> faces;
    QHash<std::pair<QRawFont, double>, QRawFont> sized;
};

}  // namespace

Face::Sign Face::readSign(QChar c) const {
    const auto glyphs = raw.glyphIndexesForString(c);
    const auto advances = raw.advancesForGlyphIndexes(glyphs);
    // A raw font that yields no glyphs gives glyph 0 with width 0.
    return advances.isEmpty() ? Sign() : Sign{glyphs.first(), advances.first().x() / shapingSize};
}

QFont widgetFont(const Font& font) {
    QFont result;
    result.setFamilies(families(font.family));
    // Qt refuses a pixel size of zero or less, hence at least 1.
    result.setPixelSize(std::max(1, toInt(rounded(font.size))));
    result.setWeight(qtWeight(font.weight));
    result.setItalic(font.italic);
    result.setHintingPreference(QFont::PreferNoHinting);
    result.setStyleStrategy(QFont::NoSubpixelAntialias);
    return result;
}

const Face& faceOf(const Font& font) {
    auto& faces = perThread<Faces>().faces;
    const auto key = std::tuple(font.family, font.weight, font.italic);
    auto found = faces.find(key);
    if (found == faces.end()) found = faces.emplace(key, makeFace(font)).first;
    return found->second;
}

void prepareLayout(QTextLayout& layout, const Face& face, QTextOption::WrapMode mode) {
    QTextOption option;
    option.setUseDesignMetrics(true);
    option.setWrapMode(mode);
    option.setTextDirection(Qt::LeftToRight);
    // Eight spaces, in units of the shaping size: a space of 0.25 gives 200.
    option.setTabStopDistance(8 * face.space * shapingSize);
    // Makes spaces at the end count towards the width of an unwrapped line.
    if (mode == QTextOption::NoWrap) option.setFlags(QTextOption::IncludeTrailingSpaces);
    layout.setTextOption(option);

    // Text is shaped in one go up to where a format begins.
    const QString text = layout.text();
    QList<QTextLayout::FormatRange> apart;
    for (qsizetype at = 1; at < text.size(); at++) {
        // In "a->b" the range covers the ">" at 2, so "-" and ">" are shaped apart and cannot
        // join. The format is empty and changes nothing else.
        if (wouldBeRedrawn(text[at - 1], text[at])) apart.append({.start = int(at), .length = 1, .format = {}});
    }
    if (!apart.isEmpty()) layout.setFormats(apart);
}

QRawFont resized(const QRawFont& shaped, double size) {
    auto& sized = perThread<Faces>().sized;
    if (sized.size() > 1000) sized.clear();        // somebody zooms smoothly
    // A new key gets an invalid font first, which the test below takes as the sign to fill it in.
    QRawFont& font = sized[{shaped, size}];
    if (!font.isValid()) {
        font = shaped;
        font.setPixelSize(size);
    }
    return font;
}

}  // namespace qorv
