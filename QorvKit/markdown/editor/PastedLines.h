// How lines leave a Markdown text by the clipboard, and how they come in again: as part of the list, table or code that they are
// put into. Pasted at once where they were cut out, they restore the text.

#pragma once

#include "markdown/MarkdownDocument.h"
#include "markdown/editor/MarkdownStep.h"

#include <optional>

namespace qorv {

// The range as it is written; a part of one code block without the marks of the quotes and items around it.
QString copiedLines(const MarkdownDocument& document, QStringView text, const Range& range);

MarkdownStep pastedLines(const MarkdownDocument& document, QStringView text, const Range& selection, const QString& pasted);
// Whole rows of a table, put into a row of it or of another one, go in above that row; behind its words, below it.
// Nothing for any other text.
std::optional<MarkdownStep> pastedRows(const MarkdownDocument& document, QStringView text, int caret, const QString& pasted);

}  // namespace qorv
