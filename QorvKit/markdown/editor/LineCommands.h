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
// A "}" typed alone on a line of code is indented one level less. In a list or quote it stays inside; outside of code it is a
// letter.
std::optional<MarkdownStep> closeBrace(const MarkdownDocument& document, const QString& text, int caret);
// Somebody types another mark, such as "*", right after Return or Tab has written "-": with the blank behind it, it replaces that
// one, as the mark of a heading does. A second ">" changes nothing. `typed`: how many letters were typed since.
std::optional<MarkdownStep> changeMarker(const MarkdownDocument& document, const QString& text, int caret, int typed);
// Backspace right behind the marks of a line takes them away, those of a heading, too. A paragraph or block leaves its quote as a
// whole. An item becomes part of the one above, with all that belongs to it.
std::optional<MarkdownStep> deleteMarker(const MarkdownDocument& document, const QString& text, int caret);
// Delete on a line without words takes only this line away; the next one keeps its marks.
std::optional<MarkdownStep> deleteEmptyLine(const MarkdownDocument& document, const QString& text, int caret);

// Items move with all that belongs to them. A step without any piece: an item can't be indented here.
std::optional<MarkdownStep> indent(const MarkdownDocument& document, const QString& text, const Range& selection);
std::optional<MarkdownStep> outdent(const MarkdownDocument& document, const QString& text, const Range& selection);

}  // namespace qorv::LineCommands
