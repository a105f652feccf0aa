// The themes that come with the program, side by side.

#include "themes/ThemeSpec.h"

#include "platform/text/language.h"

#include <algorithm>
#include <array>

namespace qorv {

namespace {

using enum ThemeSlot;

// One slot's colours in the built-in themes, as red, green, blue and alpha from the highest byte
// down: 0x3574F029 is 3574F0 with an alpha of 0x29, 41 of 255, so about a sixth shows. An alpha of
// FF is opaque. A colour written without its last two digits would still compile, but each part
// would slip by a byte.
struct Row {
    // Has to equal the row's own place in the table. The functions below find rows by place and do
    // not read this; it is here for the check after the table, and to let a reader see which slot
    // a row is for.
    ThemeSlot slot;
    // A plain pointer, so that the table can be built at compile time. It is read as Latin-1, and
    // no two rows may share one, because themeSlotNamed() stops at the first that fits.
    const char* key;                               // in theme files
    // Rows are filled by position, light before dark for each theme. All six have the same type,
    // so swapping two names here without swapping the values in each row would exchange their
    // colours with no complaint from the compiler. Another theme needs its pair here, two values
    // in each row, an entry in builtInThemes() and in builtInThemeIDs(), and a look at
    // builtInThemeTitle().
    quint32 defaultLight, defaultDark, solarizedLight, solarizedDark, draculaLight, draculaDark;
};
// clang-format off
constexpr std::array<Row, themeSlotCount> rows{{
    {window,             "ui.window",                  0xFFFFFFFF, 0x1E1F22FF, 0xFDF6E3FF, 0x002B36FF, 0xFFFBEBFF, 0x282A36FF},
    {sidebar,            "ui.sidebar",                 0xF0F1F4FF, 0x232428FF, 0xEEE8D5FF, 0x03303BFF, 0xEFEDDCFF, 0x191A21FF},
    {panel,              "ui.panel",                   0xF7F8FAFF, 0x2B2D30FF, 0xF5EFDCFF, 0x073642FF, 0xF7F4E4FF, 0x21222CFF},
    {elevated,           "ui.elevated",                0xFFFFFFFF, 0x2F3136FF, 0xFDF6E3FF, 0x0A3A46FF, 0xFFFBEBFF, 0x343746FF},
    {border,             "ui.border",                  0xE1E3E8FF, 0x14151AFF, 0xDDD6C1FF, 0x00212BFF, 0xDEDCCFFF, 0x191A21FF},
    {hairline,           "ui.hairline",                0xEBECF0FF, 0x393B40FF, 0xE6DFCBFF, 0x1C454FFF, 0xE6E4D5FF, 0x44475AFF},
    {text,               "ui.text",                    0x1F2329FF, 0xDFE1E5FF, 0x073642FF, 0xEEE8D5FF, 0x1F1F1FFF, 0xF8F8F2FF},
    {textSecondary,      "ui.textSecondary",           0x6C707EFF, 0x9DA0A8FF, 0x657B83FF, 0x93A1A1FF, 0x6C664BFF, 0xADB5CBFF},
    {textTertiary,       "ui.textTertiary",            0xA2A6B3FF, 0x868A91FF, 0x93A1A1FF, 0x657B83FF, 0xA7A28BFF, 0x6272A4FF},
    {accent,             "ui.accent",                  0x3574F0FF, 0x548AF7FF, 0x268BD2FF, 0x268BD2FF, 0x644AC9FF, 0xBD93F9FF},
    {onAccent,           "ui.onAccent",                0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFBEBFF, 0x282A36FF},
    {hover,              "ui.hover",                   0x0000000D, 0xFFFFFF0F, 0x586E7514, 0x93A1A114, 0x6C664B14, 0x6272A429},
    {pressed,            "ui.pressed",                 0x00000017, 0xFFFFFF1A, 0x586E7524, 0x93A1A124, 0x6C664B24, 0x6272A440},
    {selection,          "ui.selection",               0x3574F029, 0x548AF747, 0x268BD22E, 0x268BD24C, 0xCFCFDECC, 0x44475ACC},
    {chip,               "ui.chip",                    0x0000000F, 0xFFFFFF17, 0x586E751A, 0x93A1A11F, 0x6C664B1A, 0x6272A433},
    {warning,            "ui.warning",                 0xB7791FFF, 0xE5B567FF, 0xB58900FF, 0xB58900FF, 0xA34D14FF, 0xFFB86CFF},
    {gitAdded,           "git.added",                  0x1E8A34FF, 0x73BD79FF, 0x859900FF, 0x859900FF, 0x14710AFF, 0x50FA7BFF},
    {gitRemoved,         "git.removed",                0xC7392FFF, 0xE5736BFF, 0xDC322FFF, 0xDC322FFF, 0xCB3A2AFF, 0xFF5555FF},
    {gitModified,        "git.modified",               0x1F5FD0FF, 0x6CA6F5FF, 0x268BD2FF, 0x268BD2FF, 0x036A96FF, 0x8BE9FDFF},
    {gitDeleted,         "git.deleted",                0x7A7E87FF, 0x8C9199FF, 0x839496FF, 0x839496FF, 0x918B73FF, 0x8793BBFF},
    {gitRenamed,         "git.renamed",                0x17858AFF, 0x4EC9B0FF, 0x2AA198FF, 0x2AA198FF, 0xA3144DFF, 0xFF79C6FF},
    {gitUntracked,       "git.untracked",              0xB3402EFF, 0xE0766BFF, 0xCB4B16FF, 0xCB4B16FF, 0xA34D14FF, 0xFFB86CFF},
    {gitConflicted,      "git.conflicted",             0xD12F2FFF, 0xF26C6CFF, 0xDC322FFF, 0xDC322FFF, 0xCB3A2AFF, 0xFF5555FF},
    {gitIgnored,         "git.ignored",                0x7D7E0AFF, 0xA3A33FFF, 0xB58900FF, 0xB58900FF, 0x846E15FF, 0xB3B873FF},
    {lane1,              "graph.lane1",                0x5C92F7FF, 0x5C92F7FF, 0x268BD2FF, 0x268BD2FF, 0x644AC9FF, 0xBD93F9FF},
    {lane2,              "graph.lane2",                0x57B46FFF, 0x57B46FFF, 0x859900FF, 0x859900FF, 0x14710AFF, 0x50FA7BFF},
    {lane3,              "graph.lane3",                0xE5A04BFF, 0xE5A04BFF, 0xCB4B16FF, 0xCB4B16FF, 0xA34D14FF, 0xFFB86CFF},
    {lane4,              "graph.lane4",                0xB57BEEFF, 0xB57BEEFF, 0x6C71C4FF, 0x6C71C4FF, 0xA3144DFF, 0xFF79C6FF},
    {lane5,              "graph.lane5",                0xEF6F8EFF, 0xEF6F8EFF, 0xD33682FF, 0xD33682FF, 0x036A96FF, 0x8BE9FDFF},
    {lane6,              "graph.lane6",                0x3DBFC6FF, 0x3DBFC6FF, 0x2AA198FF, 0x2AA198FF, 0x846E15FF, 0xF1FA8CFF},
    {lane7,              "graph.lane7",                0xD9B43BFF, 0xD9B43BFF, 0xB58900FF, 0xB58900FF, 0xCB3A2AFF, 0xFF5555FF},
    {lane8,              "graph.lane8",                0xE5736BFF, 0xE5736BFF, 0xDC322FFF, 0xDC322FFF, 0x6C664BFF, 0x6272A4FF},
    {editorText,         "editor.text",                0x1F2329FF, 0xBCBEC4FF, 0x657B83FF, 0x839496FF, 0x1F1F1FFF, 0xF8F8F2FF},
    {lineNumber,         "editor.lineNumber",          0xB4B8C2FF, 0x4E525AFF, 0x93A1A1FF, 0x586E75FF, 0xADA890FF, 0x6272A4FF},
    {gutterIcon,         "editor.gutterIcon",          0x5A5E69FF, 0xA1A5ADFF, 0x586E75FF, 0x93A1A1FF, 0x6C664BFF, 0xADB5CBFF},
    {editorSelection,    "editor.selection",           0x3574F047, 0x2F65CA8C, 0x268BD247, 0x268BD266, 0xCFCFDECC, 0x44475ACC},
    {searchMatch,        "editor.searchMatch",         0xF5C54273, 0xE8B33959, 0xB5890047, 0xB5890059, 0xA34D1433, 0xF1FA8C40},
    {searchCurrent,      "editor.searchCurrent",       0xF59E0BE6, 0xF5A623D9, 0xB589009E, 0xB58900B2, 0xA34D1473, 0xFFB86C8C},
    {currentLine,        "editor.currentLine",         0x0000000B, 0xFFFFFF0F, 0x586E7512, 0x93A1A112, 0x6C664B14, 0x6272A42E},
    {separator,          "editor.separator",           0xEBECF0FF, 0x393B40FF, 0xE6DFCBFF, 0x1C454FFF, 0xE6E4D5FF, 0x44475AFF},
    {rulerThumb,         "editor.rulerThumb",          0x0000001A, 0xFFFFFF1F, 0x586E7529, 0x93A1A12E, 0x1F1F1F1A, 0xF8F8F21F},
    {modifiedLine,       "diff.modifiedLine",          0x3574F021, 0x3574F033, 0x268BD226, 0x268BD238, 0x036A9621, 0x8BE9FD1F},
    {modifiedWord,       "diff.modifiedWord",          0x3574F047, 0x3574F066, 0x268BD252, 0x268BD26B, 0x036A9647, 0x8BE9FD2E},
    {modifiedMark,       "diff.modifiedMark",          0x3574F0FF, 0x5C92F7FF, 0x268BD2FF, 0x268BD2FF, 0x036A96FF, 0x8BE9FDFF},
    {addedLine,          "diff.addedLine",             0x2DA44E26, 0x3FA65A33, 0x8599002E, 0x85990038, 0x14710A21, 0x50FA7B1F},
    {addedWord,          "diff.addedWord",             0x2DA44E52, 0x3FA65A6B, 0x85990061, 0x8599006B, 0x14710A47, 0x50FA7B2E},
    {addedMark,          "diff.addedMark",             0x2DA44EFF, 0x57B46FFF, 0x859900FF, 0x859900FF, 0x14710AFF, 0x50FA7BFF},
    {deletedLine,        "diff.deletedLine",           0x6E748124, 0x868A9333, 0x93A1A142, 0x586E7557, 0x6C664B24, 0x6272A433},
    {deletedWord,        "diff.deletedWord",           0x6E748147, 0x868A9366, 0x93A1A17A, 0x586E758F, 0x6C664B47, 0x6272A459},
    {deletedMark,        "diff.deletedMark",           0x868B97FF, 0x8E929BFF, 0x93A1A1FF, 0x657B83FF, 0x918B73FF, 0x6272A4FF},
    {removedLine,        "diff.removedLine",           0xE5534B1F, 0xE5534B2B, 0xDC322F1F, 0xDC322F33, 0xCB3A2A1F, 0xFF555526},
    {removedWord,        "diff.removedWord",           0xE5534B47, 0xE5534B61, 0xDC322F47, 0xDC322F66, 0xCB3A2A47, 0xFF55554D},
    {removedMark,        "diff.removedMark",           0xE5534BFF, 0xE5534BFF, 0xDC322FFF, 0xDC322FFF, 0xCB3A2AFF, 0xFF5555FF},
    {keyword,            "syntax.keyword",             0x0033B3FF, 0xCF8E6DFF, 0x859900FF, 0x859900FF, 0xA3144DFF, 0xFF79C6FF},
    {string,             "syntax.string",              0x067D17FF, 0x6AAB73FF, 0x2AA198FF, 0x2AA198FF, 0x846E15FF, 0xF1FA8CFF},
    {comment,            "syntax.comment",             0x8C8C8CFF, 0x7A7E85FF, 0x93A1A1FF, 0x586E75FF, 0x6C664BFF, 0x6272A4FF},
    {number,             "syntax.number",              0x1750EBFF, 0x2AACB8FF, 0xD33682FF, 0xD33682FF, 0x644AC9FF, 0xBD93F9FF},
    {annotation,         "syntax.annotation",          0x9E880DFF, 0xB3AE60FF, 0xCB4B16FF, 0xCB4B16FF, 0x14710AFF, 0x50FA7BFF},
    {function,           "syntax.function",            0x00627AFF, 0x56A8F5FF, 0x268BD2FF, 0x268BD2FF, 0x14710AFF, 0x50FA7BFF},
    {constant,           "syntax.constant",            0x871094FF, 0xC77DBBFF, 0x6C71C4FF, 0x6C71C4FF, 0x644AC9FF, 0xBD93F9FF},
    {tag,                "syntax.tag",                 0x0033B3FF, 0xD5B778FF, 0x268BD2FF, 0x268BD2FF, 0xA3144DFF, 0xFF79C6FF},
    {attribute,          "syntax.attribute",           0x174AD4FF, 0xBABABAFF, 0xB58900FF, 0xB58900FF, 0x14710AFF, 0x50FA7BFF},
    {terminalBackground, "terminal.background",        0xFFFFFFFF, 0x1E1F22FF, 0xFDF6E3FF, 0x002B36FF, 0xFFFBEBFF, 0x282A36FF},
    {terminalForeground, "terminal.foreground",        0x1F2329FF, 0xBCBEC4FF, 0x657B83FF, 0x839496FF, 0x1F1F1FFF, 0xF8F8F2FF},
    {terminalCursor,     "terminal.cursor",            0x3574F0FF, 0x548AF7FF, 0x586E75FF, 0x93A1A1FF, 0x1F1F1FFF, 0xF8F8F2FF},
    {terminalSelection,  "terminal.selection",         0x3574F047, 0x2F65CA8C, 0x268BD247, 0x268BD266, 0xCFCFDECC, 0x44475ACC},
    {ansiBlack,          "terminal.ansiBlack",         0x1F2329FF, 0x2B2D30FF, 0x073642FF, 0x073642FF, 0xFFFBEBFF, 0x21222CFF},
    {ansiRed,            "terminal.ansiRed",           0xC7392FFF, 0xF75464FF, 0xDC322FFF, 0xDC322FFF, 0xCB3A2AFF, 0xFF5555FF},
    {ansiGreen,          "terminal.ansiGreen",         0x1E8A34FF, 0x6AAB73FF, 0x859900FF, 0x859900FF, 0x14710AFF, 0x50FA7BFF},
    {ansiYellow,         "terminal.ansiYellow",        0x9A7300FF, 0xD6BF55FF, 0xB58900FF, 0xB58900FF, 0x846E15FF, 0xF1FA8CFF},
    {ansiBlue,           "terminal.ansiBlue",          0x1F5FD0FF, 0x56A8F5FF, 0x268BD2FF, 0x268BD2FF, 0x644AC9FF, 0xBD93F9FF},
    {ansiMagenta,        "terminal.ansiMagenta",       0x9A3FA6FF, 0xC77DBBFF, 0xD33682FF, 0xD33682FF, 0xA3144DFF, 0xFF79C6FF},
    {ansiCyan,           "terminal.ansiCyan",          0x17858AFF, 0x2AACB8FF, 0x2AA198FF, 0x2AA198FF, 0x036A96FF, 0x8BE9FDFF},
    {ansiWhite,          "terminal.ansiWhite",         0x8C8F99FF, 0xBCBEC4FF, 0xEEE8D5FF, 0xEEE8D5FF, 0x1F1F1FFF, 0xF8F8F2FF},
    {ansiBrightBlack,    "terminal.ansiBrightBlack",   0x5A5E69FF, 0x6F737AFF, 0x002B36FF, 0x002B36FF, 0x6C664BFF, 0x6272A4FF},
    {ansiBrightRed,      "terminal.ansiBrightRed",     0xE5534BFF, 0xFA6675FF, 0xCB4B16FF, 0xCB4B16FF, 0xD74C3DFF, 0xFF6E6EFF},
    {ansiBrightGreen,    "terminal.ansiBrightGreen",   0x2DA44EFF, 0x7EC482FF, 0x586E75FF, 0x586E75FF, 0x198D0CFF, 0x69FF94FF},
    {ansiBrightYellow,   "terminal.ansiBrightYellow",  0xB8860BFF, 0xE0CE6BFF, 0x657B83FF, 0x657B83FF, 0x9E841AFF, 0xFFFFA5FF},
    {ansiBrightBlue,     "terminal.ansiBrightBlue",    0x3574F0FF, 0x70B7FFFF, 0x839496FF, 0x839496FF, 0x7862D0FF, 0xD6ACFFFF},
    {ansiBrightMagenta,  "terminal.ansiBrightMagenta", 0xB85CC4FF, 0xD897CEFF, 0x6C71C4FF, 0x6C71C4FF, 0xBF185AFF, 0xFF92DFFF},
    {ansiBrightCyan,     "terminal.ansiBrightCyan",    0x1BA3A8FF, 0x4FC4CFFF, 0x93A1A1FF, 0x93A1A1FF, 0x047FB4FF, 0xA4FFFFFF},
    {ansiBrightWhite,    "terminal.ansiBrightWhite",   0xA2A6B3FF, 0xF0F1F2FF, 0xFDF6E3FF, 0xFDF6E3FF, 0x2C2B31FF, 0xFFFFFFFF},
}};
// clang-format on
static_assert([] {
    // The array has room for themeSlotCount rows, and too many do not compile. Too few would leave
    // zeroed rows at the end; their key is null, which the first test catches. The second catches
    // rows out of order: with window and sidebar swapped, place 0 would hold slot 1. So a new
    // ThemeSlot needs its row at the same place, or the build stops here. Keys that occur twice
    // are not looked for.
    for (size_t i = 0; i < rows.size(); i++)
        if (!rows[i].key || rows[i].slot != ThemeSlot(i)) return false;
    // From here on a slot can be turned into a place and back by a mere cast, which the functions
    // below rely on.
    return true;
}(), "each slot has a row, in the order of ThemeSlot");

// Takes a pointer to one of the colour members, so the same loop serves each light and dark half.
// column(&Row::solarizedDark), for instance, reads 0x03303BFF for the sidebar, from place 1 of the
// table.
ThemeColors column(quint32 Row::* colors) {
    ThemeColors all;
    // The number serves as both slot and place. As the loop runs through all slots, a built-in
    // theme has no gaps, and each slot finds a colour in both halves. The index binds before .*,
    // so the row is chosen first and then its member.
    for (int slot = 0; slot < themeSlotCount; slot++) all.values.insert(ThemeSlot(slot), rows[size_t(slot)].*colors);
    return all;
}

}  // namespace

// The way from a slot to its name, without a search: sidebar is place 1, so "ui.sidebar". The
// index is not checked, so the slot has to be one of the themeSlotCount that have a row; a number
// cast from elsewhere must be tested before.
QString themeSlotKey(ThemeSlot slot) { return QLatin1String(rows[size_t(slot)].key); }

// The way back from a name. Keys from a theme file may be unknown, so the answer can be empty and
// callers have to be ready for that. Names have to match exactly, including their case:
// "UI.window" finds nothing.
std::optional<ThemeSlot> themeSlotNamed(const QString& key) {
    // Goes through the rows one after the other, as they are ordered by slot and not by key. That
    // is cheap for a table this small, but it is a search for each name.
    const auto found = std::ranges::find_if(rows, [&](auto& row) { return key == QLatin1String(row.key); });
    // The distance from the start is the slot: "git.added" is found at place 16, which is
    // gitAdded. The end has to be ruled out first, since its distance, themeSlotCount, would make
    // a slot that has no row.
    return found == rows.end() ? std::nullopt : std::optional(ThemeSlot(found - rows.begin()));
}

// A list of its own because the order counts: the map in builtInThemes() sorts by key and would
// put dracula before solarized. Both have to name the same themes, with the same spelling.
const QStringList& builtInThemeIDs() {
    // Made at the first call and kept until the program ends, so callers may hold on to the
    // reference.
    static const QStringList ids{"default", "solarized", "dracula"};
    return ids;
}

// Builds the colours of all themes at the first call; later calls get the same map. It is handed
// out as const, so a theme that is to be altered has to be copied first.
const QMap<QString, ThemeSpec>& builtInThemes() {
    // The key is the lasting id, in small letters; inside are the name, the light colours and the
    // dark ones, by position. Both halves have the same type, so a swapped pair would compile and
    // show dark colours in light mode.
    static const QMap<QString, ThemeSpec> themes{
        {"default", {"Default", column(&Row::defaultLight), column(&Row::defaultDark)}},
        {"solarized", {"Solarized", column(&Row::solarizedLight), column(&Row::solarizedDark)}},
        {"dracula", {"Dracula", column(&Row::draculaLight), column(&Row::draculaDark)}},
    };
    return themes;
}

// The title for people, in contrast to the id. It is worked out at each call and not stored in the
// map, because the word for the default theme depends on the language.
QString builtInThemeTitle(const QString& id) {
    // Solarized and Dracula are proper names and stay the same in each language. Any other id,
    // even an unknown one, gets the word for the default theme, so a further built-in theme has to
    // be added to this condition to show its own name. Looking up the const map does not add an
    // entry.
    return id == u"solarized" || id == u"dracula" ? builtInThemes()[id].name : say("Default", "默认");
}

}  // namespace qorv
