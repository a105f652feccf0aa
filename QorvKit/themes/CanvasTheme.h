// The colours of the code canvas for one appearance. Get them from `ThemeLibrary::canvasTheme`.

#pragma once

#include <QColor>
#include <QList>

namespace qorv {

struct ThemeColors;

struct CanvasTheme {
    CanvasTheme(const ThemeColors&, bool isDark, int revision);
    static const CanvasTheme& initial();           // until the owner of a canvas gives it one: dark, revision -1

    int revision;                                  // together with `isDark` it tells whether any colour has changed
    bool isDark;
    QColor background, text;
    QColor gutterText, gutterTextStrong;           // line numbers; signs in the gutter
    QList<QColor> syntax;                          // by TokenKind
    QColor modified, modifiedWord, modifiedMark;   // ground of a line, of a word in it, mark beside it
    QColor added, addedWord, addedMark;
    QColor deleted, deletedWord, deletedMark;
    QColor removedLine, removedWord, removedMark;
    QColor selection, searchMatch, searchCurrent, focusLine, separator, rulerThumb;
    QColor accent, onAccent;
};

}  // namespace qorv
