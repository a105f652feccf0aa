/*
 * Cuts the whole lines around an edit out of the text and parses them alone with the edit made.
 * The constructor widens the edit up and down to lines that isBorder accepts, and gathers the link
 * definitions outside. After that, with can try one replacement after another, since it changes
 * nothing in the object; document and text are only referred to and must outlive it.
 */
#include "markdown/editor/EditedPassage.h"

namespace qorv {

namespace {

using Kind = MarkdownDocument::Kind;

constexpr int farthest = 200;                      // lines below a "$$" in which its end is looked for

// A blank line behind which everything begins anew.
bool isBorder(const MarkdownDocument& document, int index) {
    const auto isBlank = [&](int line) { return document.lines[size_t(line)].kind == Kind::blank; };
    if (!isBlank(index) || !document.prefixes(index).empty()) return false;
    const int count = int(document.lines.size());
    while (index < count && isBlank(index)) ++index;
    if (index == count) return false;
    // An indented line may still belong to a list item above the blank one, so the next line must
    // start at its very first letter.
    const auto& next = document.lines[size_t(index)];
    return document.prefixes(index).empty() && next.quoteDepth + next.listDepth == 0 && next.contentStart == next.range.from;
}

}  // namespace

EditedPassage::EditedPassage(const MarkdownDocument& document, QStringView text, const Range& edited)
    : document(document), text(text) {
    const int count = int(document.lines.size());
    lines = {document.lineIndex(edited.from) - 1, document.lineIndex(edited.to) + farthest};
    // The line below a border stays as it is.
    while (lines.from > 0 && document.lines[size_t(lines.from)].kind == Kind::blank) --lines.from;
    while (lines.from > 0 && !isBorder(document, lines.from)) --lines.from;
    while (lines.to < count && !isBorder(document, lines.to - 1)) ++lines.to;
    lines = {std::max(0, lines.from), std::min(lines.to, count)};
    range = {document.lines[size_t(lines.from)].range.from, document.lines[size_t(lines.to) - 1].range.to};
    // In front of the text they would keep its first lines from being its front matter.
    QString& addresses = lines.from > 0 ? before : behind;
    for (int index = 0; index < count; ++index) {
        const auto& line = document.lines[size_t(index)];
        if (line.kind != Kind::definition || (lines.from <= index && index < lines.to)) continue;
        addresses += text.sliced(line.contentStart, line.range.to - line.contentStart);
        addresses += u'\n';
    }
    // The passage ends without a line break, so the first definition would otherwise run on in its
    // last line.
    if (!behind.isEmpty()) behind.prepend(u'\n');
}

EditedPassage::Tried EditedPassage::with(const Range& place, QStringView written) const {
    QString passage = before;
    passage += text.sliced(range.from, place.from - range.from);
    passage += written;
    passage += text.sliced(place.to, range.to - place.to);
    const int length = int(passage.size());
    passage += behind;
    // With 30 letters of definitions before a passage that begins at 500, the offset is -470:
    // place 510 is found at 40.
    Tried tried{.text = passage, .document = MarkdownDocument(passage),
                .offset = int(before.size()) - range.from, .line = int(before.count(u'\n')) - lines.from};
    // The last line was a blank border. If it is blank no longer, a block such as an open fence
    // took it in and would go on below.
    tried.endsOpen = lines.to < int(document.lines.size()) &&
                     tried.document.lines[size_t(tried.document.lineIndex(length))].kind != Kind::blank;
    return tried;
}

}  // namespace qorv
