// Marks around words: bold, italic, struck through, code and links, put on and taken off again.

#pragma once

#include "markdown/MarkdownDocument.h"
#include "markdown/editor/MarkdownStep.h"

#include <optional>

namespace qorv::Emphasis {

using Style = MarkdownDocument::Span::Style;

// Selected words get marks in each paragraph, item, heading and cell by itself, or lose them when all have them. At the end of
// marked text the caret leaves it, between two empty marks they go.
MarkdownStep toggle(const MarkdownDocument& document, const QString& text, const Range& selection, Style style);

// "*", "_", "~" and "`" typed over selected words go around them. Nothing for any other text.
std::optional<MarkdownStep> wrap(const QString& text, const Range& selection, const QString& typed);

// An address pasted over selected words makes them a link; not inside code, and not over another address.
std::optional<MarkdownStep> link(const MarkdownDocument& document, const QString& text, const Range& selection,
                                 const QString& pasted);

// Where Return breaks a line whose caret stands at an edge of marked words: outside of the marks.
int breakPlace(const MarkdownDocument& document, const QString& text, int caret);
// A line break inside marked words: each part keeps the marks that don't go on over it.
MarkdownStep keptOverBreak(const MarkdownDocument& document, const QString& text, const MarkdownStep& step);

}  // namespace qorv::Emphasis
