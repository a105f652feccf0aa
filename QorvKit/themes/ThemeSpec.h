// A theme: the named colours of the light and of the dark appearance.

#pragma once

#include <QMap>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

// In the order in which theme files list them.
enum class ThemeSlot {
    window, sidebar, panel, elevated, border, hairline, text, textSecondary, textTertiary, accent, onAccent, hover, pressed,
    selection, chip, warning,
    gitAdded, gitRemoved, gitModified, gitDeleted, gitRenamed, gitUntracked, gitConflicted, gitIgnored,
    lane1, lane2, lane3, lane4, lane5, lane6, lane7, lane8,
    editorText, lineNumber, gutterIcon, editorSelection, searchMatch, searchCurrent, currentLine, separator, rulerThumb,
    modifiedLine, modifiedWord, modifiedMark, addedLine, addedWord, addedMark, deletedLine, deletedWord, deletedMark,
    removedLine, removedWord, removedMark,
    keyword, string, comment, number, annotation, function, constant, tag, attribute,
    terminalBackground, terminalForeground, terminalCursor, terminalSelection,
    ansiBlack, ansiRed, ansiGreen, ansiYellow, ansiBlue, ansiMagenta, ansiCyan, ansiWhite,
    ansiBrightBlack, ansiBrightRed, ansiBrightGreen, ansiBrightYellow, ansiBrightBlue, ansiBrightMagenta, ansiBrightCyan,
    ansiBrightWhite,
};
inline constexpr int themeSlotCount = int(ThemeSlot::ansiBrightWhite) + 1;

QString themeSlotKey(ThemeSlot);                   // in theme files: "ui.window"
std::optional<ThemeSlot> themeSlotNamed(const QString& key);

// Of one appearance; 0xRRGGBBAA, which `colorFromRgba` turns into a QColor.
struct ThemeColors {
    QMap<ThemeSlot, quint32> values;
    quint32 operator[](ThemeSlot slot) const { return values.value(slot, 0x000000FF); }
    bool operator==(const ThemeColors&) const = default;
};

struct ThemeSpec {
    QString name;
    ThemeColors light, dark;
    bool operator==(const ThemeSpec&) const = default;
};

const QStringList& builtInThemeIDs();              // "default", "solarized", "dracula"
const QMap<QString, ThemeSpec>& builtInThemes();
QString builtInThemeTitle(const QString& id);

}  // namespace qorv
