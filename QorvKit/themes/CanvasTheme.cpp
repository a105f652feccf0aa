/*
 * Turns the packed RGBA numbers of one appearance into colours ready for painting. The constructor
 * looks up each slot it needs once and keeps the result in a plain member, so drawing code needs
 * no lookup of its own. `initial()` serves a canvas that has been given no theme yet.
 */
#include "themes/CanvasTheme.h"

#include "platform/drawing/shapes.h"
#include "themes/ThemeSpec.h"

namespace qorv {

CanvasTheme::CanvasTheme(const ThemeColors& colors, bool isDark, int revision) : revision(revision), isDark(isDark) {
    const auto of = [&](ThemeSlot slot) { return colorFromRgba(colors[slot]); };
    background = of(ThemeSlot::window);
    text = of(ThemeSlot::editorText);
    gutterText = of(ThemeSlot::lineNumber);
    gutterTextStrong = of(ThemeSlot::gutterIcon);
    syntax << text;                                // plain
    // Relies on these slots standing in the enum without a gap and in the order of TokenKind: a
    // slot put between them shifts the later syntax colours.
    for (int kind = int(ThemeSlot::keyword); kind <= int(ThemeSlot::attribute); kind++) syntax << of(ThemeSlot(kind));
    modified = of(ThemeSlot::modifiedLine);
    modifiedWord = of(ThemeSlot::modifiedWord);
    modifiedMark = of(ThemeSlot::modifiedMark);
    added = of(ThemeSlot::addedLine);
    addedWord = of(ThemeSlot::addedWord);
    addedMark = of(ThemeSlot::addedMark);
    deleted = of(ThemeSlot::deletedLine);
    deletedWord = of(ThemeSlot::deletedWord);
    deletedMark = of(ThemeSlot::deletedMark);
    removedLine = of(ThemeSlot::removedLine);
    removedWord = of(ThemeSlot::removedWord);
    removedMark = of(ThemeSlot::removedMark);
    selection = of(ThemeSlot::editorSelection);
    searchMatch = of(ThemeSlot::searchMatch);
    searchCurrent = of(ThemeSlot::searchCurrent);
    focusLine = of(ThemeSlot::currentLine);
    separator = of(ThemeSlot::separator);
    rulerThumb = of(ThemeSlot::rulerThumb);
    accent = of(ThemeSlot::accent);
    onAccent = of(ThemeSlot::onAccent);
}

const CanvasTheme& CanvasTheme::initial() {
    // Revision -1 differs from those of ThemeLibrary, which count up from 0.
    static const CanvasTheme theme(builtInThemes()["default"].dark, true, -1);
    return theme;
}

}  // namespace qorv
