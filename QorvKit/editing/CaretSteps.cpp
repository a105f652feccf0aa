#include "editing/CaretSteps.h"

#include "diff/EditableText.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::CaretSteps {

int lengthOf(const QStringList& lines, int row) { return int(lines.value(row).size()); }

TextPosition endOfText(const QStringList& lines) { return {int(lines.size()) - 1, int(lines.last().size())}; }

TextPosition before(const QStringList& lines, TextPosition at) {
    if (at.column > 0) return {at.row, int(characterStart(lines[at.row], at.column - 1))};
    return at.row > 0 ? TextPosition{at.row - 1, lengthOf(lines, at.row - 1)} : at;
}

TextPosition after(const QStringList& lines, TextPosition at) {
    if (at.column < lengthOf(lines, at.row)) return {at.row, int(characterEnd(lines[at.row], at.column))};
    return at.row + 1 < lines.size() ? TextPosition{at.row + 1, 0} : at;
}

TextPosition wordBefore(const QStringList& lines, TextPosition at) {
    if (at.column <= 0) return before(lines, at);
    return {at.row, int(characterStart(lines[at.row], wordBoundary(lines[at.row], at.column, false)))};
}

TextPosition wordAfter(const QStringList& lines, TextPosition at) {
    if (at.column >= lengthOf(lines, at.row)) return after(lines, at);
    return {at.row, int(characterEnd(lines[at.row], wordBoundary(lines[at.row], at.column, true) - 1))};
}

TextPosition lineStart(const QStringList& lines, TextPosition at) {
    const int indent = int(leadingIndentation(lines[at.row]).size());
    return {at.row, at.column == indent ? 0 : indent};
}

TextPosition lineEnd(const QStringList& lines, TextPosition at) { return {at.row, lengthOf(lines, at.row)}; }

TextPosition indentBefore(const QStringList& lines, TextPosition at, const QString& indentUnit) {
    const QStringView prefix = QStringView(lines[at.row]).first(at.column);
    const bool isIndent = !prefix.isEmpty() && std::ranges::all_of(prefix, [](QChar c) { return c == u' '; });
    if (!isIndent || indentUnit == u"\t") return before(lines, at);
    return {at.row, (at.column - 1) / int(indentUnit.size()) * int(indentUnit.size())};
}

}  // namespace qorv::CaretSteps
