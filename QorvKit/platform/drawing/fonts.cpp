// Which families there are, and their measures.

#include "platform/drawing/fonts.h"

#include "platform/drawing/faces.h"

#include <QDir>
#include <QFontDatabase>
#include <QFontInfo>

#include <array>

static void loadFonts() { Q_INIT_RESOURCE(fonts); }                // must stand outside of all namespaces

namespace qorv {

namespace {

// Qt adds the maker where several families share a name: "Nimbus Sans [urw]".
QString withoutMaker(const QString& family) { return family.endsWith(']') ? family.section(" [", 0, 0) : family; }

// The family that is really used when `name` is asked for. Whether a name is known says little: letter case is ignored there.
QString resolvedFamily(const QString& name) { return withoutMaker(QFontInfo(QFont(name)).family()); }

// Else the one that stands for `kind`. Opens none of them where it can: the first window waits for this.
QString firstPresent(std::initializer_list<const char*> names, const char* kind) {
    for (const char* name : names) {
        if (QFontDatabase::hasFamily(name)) return name;
    }
    return resolvedFamily(kind);
}

// "JetBrains Mono Light" is a weight of "JetBrains Mono" under a name of its own.
bool isWeightOfAnother(const QString& family, const QStringList& all) {
    return std::any_of(all.begin(), all.end(), [&](const QString& other) {
        return family.size() > other.size() && family.startsWith(other + ' ') &&
               QFontDatabase::styles(other).contains(family.sliced(other.size() + 1));
    });
}

bool isMonospaced(const QString& family) {
    const Font font{.family = family, .size = 12};
    const QRawFont& raw = faceOf(font).raw;
    const QString probe = "iMW0.l_m ";
    if (!std::all_of(probe.begin(), probe.end(), [&](QChar c) { return raw.supportsCharacter(c); })) return false;
    const auto advances = raw.advancesForGlyphIndexes(raw.glyphIndexesForString(probe));
    const double first = advances.first().x();
    const double tolerance = 0.01 * shapingSize / font.size;
    return first > 0 && std::all_of(advances.begin(), advances.end(),
                                    [&](const QPointF& advance) { return std::abs(advance.x() - first) < tolerance; });
}

}  // namespace

void addOwnFonts() {
    loadFonts();
    for (const QString& name : QDir(":/fonts").entryList()) QFontDatabase::addApplicationFont(":/fonts/" + name);
}

Font font(double size, Weight weight, Design design) {
    const bool isInterface = design == Design::System || design == Design::Rounded;
    return {.family = isInterface ? QString() : shownFamily(design), .size = size, .weight = weight};
}

std::optional<Font> fontForFamily(const QString& exactName, double size) {
    if (exactName.isEmpty() || resolvedFamily(exactName) != exactName) return {};
    return Font{.family = exactName, .size = size};
}

QString shownFamily(Design design) {
    switch (design) {
        case Design::Mono: {
            static const QString mono = firstPresent({"JetBrains Mono", "DejaVu Sans Mono", "Liberation Mono"}, "monospace");
            return mono;
        }
        case Design::Math: return "STIX Two Math";     // comes with the program
        default: {
            static const QString interface = firstPresent({"Inter"}, "sans-serif");
            return interface;
        }
    }
}

bool covers(const Font& font, char32_t codePoint) {
    return faceOf(font).raw.supportsCharacter(codePoint);
}

QStringList monospacedFontFamilies() {
    const QStringList all = QFontDatabase::families();
    QStringList found;
    for (const QString& listed : all) {
        const QString family = withoutMaker(listed);
        if (family.startsWith('.') || found.contains(family) || isWeightOfAnother(listed, all)) continue;
        if (resolvedFamily(family) == family && isMonospaced(family)) found.append(family);
    }
    std::sort(found.begin(), found.end(), [](const QString& a, const QString& b) { return compareNames(a, b) < 0; });
    return found;
}

QStringList missingFontFamilies() {
    QStringList missing;
    for (const char* family : {"Inter", "JetBrains Mono", "Noto Color Emoji", "Noto Sans CJK SC"}) {
        if (!QFontDatabase::hasFamily(family)) missing.append(family);
    }
    return missing;
}

FontSizes measure(const Font& font) {
    const FontSizes& unit = faceOf(font).sizes;
    return {
        .ascent = unit.ascent * font.size,
        .descent = unit.descent * font.size,
        .leading = unit.leading * font.size,
        .xHeight = unit.xHeight * font.size,
        .capHeight = unit.capHeight * font.size,
        .advanceOfW = unit.advanceOfW * font.size,
    };
}

}  // namespace qorv
