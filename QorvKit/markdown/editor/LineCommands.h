// What Return, Tab and Backspace do in lists, quotes and code: they keep the structure around the caret. Nothing is changed
// here; where a function answers nothing, the key does what it does in any text.

#pragma once

#include "markdown/MarkdownDocument.h"
#include "markdown/editor/MarkdownStep.h"

#include <optional>

namespace qorv::LineCommands {

// Return goes on with the list or quote, and ends it on an empty line. `keepsGoing`: Shift+Return adds another empty one.
MarkdownStep lineBreak(const MarkdownDocument& document, const QString& text, const Range& selection, bool keepsGoing);
// A fence typed right above the one that Return has written takes its place.
std::optional<MarkdownStep> closeFence(const MarkdownDocument& document, const QString& text, int caret, const QString& typed);
// In the code of a list or quote a "}" alone on its line steps back, but not out of them; in their text it is a letter.
std::optional<MarkdownStep> closeBrace(const MarkdownDocument& document, const QString& text, int caret);
// A blank behind the mark of an item that was typed right after Return or Tab had written one: it takes that one's place.
// `typed`: how many letters came since then.
std::optional<MarkdownStep> changeMarker(const MarkdownDocument& document, const QString& text, int caret, int typed);
// Backspace behind the marks of a line, those of a heading too: a paragraph or block leaves its quote as a whole, an item takes
// along what belongs to it and goes on with the one above.
std::optional<MarkdownStep> deleteMarker(const MarkdownDocument& document, const QString& text, int caret);
// Delete on a line without words: it goes by itself, and the next one keeps its marks.
std::optional<MarkdownStep> deleteEmptyLine(const MarkdownDocument& document, const QString& text, int caret);

// Items take along what belongs to them. An answer without any piece: there is nothing to indent below.
std::optional<MarkdownStep> indent(const MarkdownDocument& document, const QString& text, const Range& selection);
std::optional<MarkdownStep> outdent(const MarkdownDocument& document, const QString& text, const Range& selection);

}  // namespace qorv::LineCommands
