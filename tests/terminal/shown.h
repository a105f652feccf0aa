// The screen as text, for comparisons.

#pragma once

#include "terminal/Emulator.h"

#include <QStringList>

namespace qorv::test {

// Spaces at the end of a row are cut, so a blank tail doesn't show up in a comparison.
inline QString rowText(const Emulator& terminal, int y) {
    QString text;
    for (const Cell& cell : terminal.screen().row(y).cells) {
        // A cell with the tail flag adds nothing, so it can't put a second piece into the text.
        if (cell.text & Cell::Tail) continue;
        text += cell.text == 0 ? QStringLiteral(" ") : terminal.screen().text(cell);
    }
    while (text.endsWith(' ')) text.chop(1);
    return text;
}

inline QStringList rowsText(const Emulator& terminal, int from = 0) {
    QStringList rows;
    // Empty rows between others stay; those at the end go.
    for (int y = from; y < terminal.screen().rows(); y++) rows += rowText(terminal, y);
    while (!rows.isEmpty() && rows.last().isEmpty()) rows.removeLast();
    return rows;
}

inline QString shown(const Emulator& terminal) { return rowsText(terminal).join('\n'); }

}  // namespace qorv::test
