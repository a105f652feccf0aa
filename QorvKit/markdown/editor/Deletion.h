// What a deletion takes from a Markdown text: the letters that are shown in its range, not the marks between them.
//
// Where the source shows, as it does around a caret, a mark is a letter like any other. A hidden one stays as long as its
// partner does; a pair that has lost its words goes, and so does one that no longer works beside its new neighbours. Lines that
// were no part of the deletion stay what they are: where they would become something else, a blank line comes between them, and
// where that doesn't help, nothing is joined.

#pragma once

#include "markdown/MarkdownDocument.h"
#include "markdown/editor/MarkdownStep.h"

#include <optional>

namespace qorv::Deletion {

// A range gives way to a text, which may be empty. Without any piece: it can't.
MarkdownStep replace(const MarkdownDocument& document, const QString& text, const Range& gone, const QString& by);
// The same, but words go in any case, and what is typed comes: below a fence that nothing closes the rest may become text.
MarkdownStep replaceWords(const MarkdownDocument& document, const QString& text, const Range& gone, const QString& by);

// A step that was made by other rules, with its neighbours kept apart. Without any piece: it can't.
MarkdownStep apart(const MarkdownDocument& document, const QString& text, const MarkdownStep& step);

// The blank lines that a line needs around it when it gets its first word, lest its neighbours become something else: a note
// between two steps would swallow the second. Most need none.
std::optional<MarkdownStep> roomFor(const MarkdownDocument& document, const QString& text, int caret, QStringView coming);

// What a key takes that deletes a letter or a word beside the caret.
enum class Reach { letter, word };
Range before(const MarkdownDocument& document, const QString& text, int caret, Reach reach);
Range behind(const MarkdownDocument& document, const QString& text, int caret, Reach reach);

}  // namespace qorv::Deletion
