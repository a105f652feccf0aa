#include "diff/TextBuffer.h"

#include "diff/splice.h"
#include "platform/text/text.h"

namespace qorv {

TextBuffer::TextBuffer(QStringList text) : lines(std::move(text)) {
    // A tab is the widest character: shorter lines than a quarter of the maximum need no measuring.
    for (const QString& line : lines)
        if (4 * line.size() > maxColumns) maxColumns = std::max(maxColumns, columnWidth(line));
}

const std::shared_ptr<TextBuffer>& TextBuffer::empty() {
    static const auto buffer = std::make_shared<TextBuffer>();
    return buffer;
}

Replacement TextBuffer::replace(LinePosition from, LinePosition to, const QString& text) {
    const qsizetype oldCount = lines.size();
    Replacement result = EditableText::replace(lines, from, to, text);
    const LineEdit& edit = result.whole;

    for (int i = edit.start; i < edit.start + edit.inserted; ++i) maxColumns = std::max(maxColumns, columnWidth(lines[i]));

    if (oldCount > 0 && spans.size() == oldCount)
        splice(spans, edit.start, edit.removed, QList<QList<SyntaxSpan>>(edit.inserted));
    else
        spans.clear();

    // The state before the first edited line still holds; those between the new lines are found when they are coloured.
    if (oldCount > 0 && states && states->size() == oldCount + 1)
        splice(*states, edit.start + 1, edit.removed - 1, QList<Highlighter::State>(edit.inserted - 1));
    else
        states.reset();
    return result;
}

}  // namespace qorv
