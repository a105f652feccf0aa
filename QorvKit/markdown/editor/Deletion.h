// Deleting and replacing in a Markdown text whose marks are hidden: the letters that the user sees go, and the marks between them
// are put right.
//
// Where the source shows, as it does around the caret, a mark that is deleted alone is a letter like any other. Where words go,
// marks stay with their partners; a pair around nothing goes, and so does one that would no longer work beside its new
// neighbours. Lines that the deletion doesn't touch stay what they are: if one would turn into a heading or a list, a blank line
// comes between, and where that doesn't help, the lines are not joined.

#pragma once

#include "markdown/MarkdownDocument.h"
#include "markdown/editor/MarkdownStep.h"

#include <optional>

namespace qorv::Deletion {

// Replaces a range by a text, which may be empty. A step without any piece: it can't be done.
MarkdownStep replace(const MarkdownDocument& document, const QString& text, const Range& gone, const QString& by);
// The same, but visible words are replaced in any case, even if that changes what other lines are: below an open fence the rest
// may become text.
MarkdownStep replaceWords(const MarkdownDocument& document, const QString& text, const Range& gone, const QString& by);

// A step that was made elsewhere, with blank lines that keep its neighbours what they are. Without any piece: it can't be done.
MarkdownStep apart(const MarkdownDocument& document, const QString& text, const MarkdownStep& step);

// A line that gets its first word may swallow its neighbours: a note typed between two numbered steps would take in the second.
// This puts blank lines around it where they are needed.
std::optional<MarkdownStep> roomFor(const MarkdownDocument& document, const QString& text, int caret, QStringView coming);

// How much of the text a key deletes beside the caret.
enum class Reach { letter, word };
Range before(const MarkdownDocument& document, const QString& text, int caret, Reach reach);
Range behind(const MarkdownDocument& document, const QString& text, int caret, Reach reach);

}  // namespace qorv::Deletion
