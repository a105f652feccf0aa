/*
 * Converts between the text of a theme file and theme values; the disk is left to the callers.
 * `readThemeFile` collects just the colours a file gives, and `spec()` then lays them over the
 * built-in base to get a complete theme. `themeFileText` goes the other way and writes out each
 * slot, so its result needs no base. Mistakes in a file are thrown as an `Error` worded for the
 * user.
 */
#include "themes/ThemeFile.h"

#include "platform/tasks/error.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/text/json.h"
#include "themes/ThemeSpec.h"

#include <algorithm>

namespace qorv {

namespace {

Error noTheme() {
    return {say("This isn't a Qorvel theme: it has no \"light\" or \"dark\" colors Qorvel knows.",
                "这不是 Qorvel 的主题文件：里面没有 Qorvel 认识的 “light” 或 “dark” 颜色。")};
}

// An unknown key is skipped, but a known one with a bad value ends the whole reading. When a key
// comes twice, the later colour wins.
void readColors(const QString& section, const JsonValue::Object& members, ThemeColors& colors) {
    for (auto& [key, value] : members) {
        const auto slot = themeSlotNamed(key);
        if (!slot) continue;                       // of a newer version
        const auto color = value.text() ? parseHexColor(*value.text()) : std::nullopt;
        if (!color) {
            throw Error{fill(say("\"%1\" › \"%2\" isn't a color: write it as #RRGGBB or #RRGGBBAA.",
                                 "“%1”中的“%2”不是颜色：请写成 #RRGGBB 或 #RRGGBBAA。"),
                             section, key)};
        }
        colors.values.insert(*slot, *color);
    }
}

QString checkedBase(const QString& base) {
    if (builtInThemeIDs().contains(base)) return base;
    throw Error{fill(say("\"base\" is \"%1\": it can be \"default\", \"solarized\" or \"dracula\".",
                         "“base”是“%1”：只能是 \"default\"、\"solarized\" 或 \"dracula\"。"),
                     base)};
}

QString quotedJson(const QString& text) {
    QString quoted = u"\""_qs;
    for (QChar c : text) {
        if (c == u'"' || c == u'\\') {
            quoted += u'\\';
            quoted += c;
        } else if (c == u'\t') {
            quoted += u"\\t";
        } else if (c == u'\n') {
            quoted += u"\\n";
        } else if (c == u'\r') {
            quoted += u"\\r";
        } else if (c < u' ') {
            quoted += QString::asprintf("\\u%04x", c.unicode());
        } else {
            quoted += c;
        }
    }
    return quoted + u'"';
}

// Alpha is the lowest byte and is left out when opaque: 0xFF8800FF gives #FF8800, while 0xFF880080
// gives #FF880080.
QString hexColor(quint32 color) {
    return (color & 0xFF) == 0xFF ? QString::asprintf("#%06X", color >> 8) : QString::asprintf("#%08X", color);
}

QString sectionText(const QString& key, const ThemeColors& colors) {
    QStringList lines;
    for (int i = 0; i < themeSlotCount; i++) {
        lines << fill("    \"%1\": \"%2\"", themeSlotKey(ThemeSlot(i)), hexColor(colors[ThemeSlot(i)]));
    }
    return fill("  \"%1\": {\n%2\n  }", key, lines.join(u",\n"));
}

// `colors` is a copy, so the base itself stays untouched; slots missing from `over` keep the
// colour of the base.
ThemeColors overlaid(ThemeColors colors, const ThemeColors& over) {
    colors.values.insert(over.values);
    return colors;
}

}  // namespace

ThemeSpec ThemeFileContents::spec(const QString& fallbackName) const {
    // `base` is \"default\" or has passed `checkedBase`, so the lookup finds a theme.
    const ThemeSpec basis = builtInThemes()[base];
    return {.name = name.value_or(fallbackName), .light = overlaid(basis.light, light), .dark = overlaid(basis.dark, dark)};
}

ThemeFileContents readThemeFile(const QString& text) {
    const JsonValue document = readCommentedJson(text.startsWith(QChar::ByteOrderMark) ? text.sliced(1) : text);
    if (!document.object()) throw noTheme();
    ThemeFileContents contents;
    for (auto& [key, value] : *document.object()) {
        if (key == u"light" || key == u"dark") {
            if (!value.object()) {
                throw Error{fill(say("\"%1\" should be an object of colors.", "“%1”应该是一组颜色（一个对象）。"), key)};
            }
            readColors(key, *value.object(), key == u"light" ? contents.light : contents.dark);
        } else if (key == u"name" && value.text()) {
            const QString name = trim(*value.text()).toString();
            // A blank name counts as none, which lets `spec()` use its fallback.
            contents.name = name.isEmpty() ? std::nullopt : std::optional(name);
        } else if (key == u"base" && value.text()) {
            contents.base = checkedBase(*value.text());
        }
    }
    // One known colour on either side is enough; without any, some unrelated JSON file would pass
    // as a copy of the default theme.
    if (contents.light.values.isEmpty() && contents.dark.values.isEmpty()) throw noTheme();
    return contents;
}

QString themeFileText(const ThemeSpec& spec) {
    return fill("{\n  \"name\": %1,\n%2,\n%3\n}\n", quotedJson(spec.name), sectionText("light", spec.light),
                sectionText("dark", spec.dark));
}

std::optional<quint32> parseHexColor(const QString& text) {
    QString digits = trim(text).toString();
    if (!digits.startsWith(u'#')) return {};
    digits.remove(0, 1);
    // The range test must come first, because `isxdigit` is undefined for values beyond an
    // unsigned char.
    if (!std::ranges::all_of(digits, [](QChar c) { return c < u'\x80' && std::isxdigit(c.unicode()); })) return {};
    if (digits.size() == 3 || digits.size() == 4) {
        // Doubles each digit, going from the back so that the insertions don't move digits still
        // to come: F80 becomes F800, F8800, then FF8800.
        for (qsizetype i = digits.size() - 1; i >= 0; i--) digits.insert(i, digits[i]);
    }
    // Without alpha the colour is opaque: FF8800 becomes FF8800FF. Other lengths, such as five
    // digits, give nothing below.
    if (digits.size() == 6) digits += u"FF";
    return digits.size() == 8 ? std::optional(digits.toUInt(nullptr, 16)) : std::nullopt;
}

QString themeFileName(const QString& themeName) {
    // Works on whole code points, so the cut to 64 can't split a surrogate pair. \"..A/B.\"
    // becomes \"..A-B.\" and, without its outer dots, \"A-B\"; \"...\" leaves nothing and gives
    // \"Theme\".
    std::u32string name = scalars(themeName);
    const auto isForbidden = [](char32_t c) { return isControl(c) || std::u32string_view(U"<>:\"/\\|?*").contains(c); };
    std::ranges::replace_if(name, isForbidden, U'-');
    const QString cleaned = text(name);
    QStringView rest = trim(cleaned);
    while (rest.startsWith(u'.')) rest = rest.sliced(1);
    while (rest.endsWith(u'.')) rest.chop(1);
    // 64 code points can take 256 bytes in UTF-8, hence the second limit; the rest leaves room for
    // the number and \".json\" that `importTheme` adds.
    const QString stem = cutBytes(text(scalars(trim(rest)).substr(0, 64)), 200);     // a file name may have 255 bytes
    return stem.isEmpty() ? u"Theme"_qs : stem;
}

}  // namespace qorv
