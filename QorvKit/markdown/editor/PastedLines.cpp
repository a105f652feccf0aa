#include "markdown/editor/PastedLines.h"

#include "markdown/MarkdownMarkers.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/TableCells.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

using Kind = MarkdownDocument::Kind;
using Prefix = MarkdownDocument::Prefix;

bool isCode(const MarkdownDocument& document, int line) { return document.lines[size_t(line)].kind == Kind::code; }

// Where the marks of an item or a heading begin. None: the line is ordinary text.
std::optional<int> marksOf(const MarkdownDocument& document, QStringView text, int index) {
    const auto& line = document.lines[size_t(index)];
    const auto prefixes = document.prefixes(index);
    if (!prefixes.empty() && prefixes.back().kind == Prefix::Kind::item) return prefixes.back().marker.from;
    const int start = firstShown(document, text, index);
    const bool isMarked = line.kind == Kind::heading && start < line.contentStart && line.contentStart < line.contentEnd;
    return isMarked ? std::optional(start) : std::nullopt;
}

// Lines that go beyond the code were copied with all that stands in front of them.
bool endsCode(const MarkdownDocument& document, QStringView text, int fenceLine, const QString& start, const QString& pasted) {
    const auto& line = document.lines[size_t(fenceLine)];
    const auto fence = markers::fence(text.utf16(), std::min(line.contentStart, line.range.to), line.range.to);
    const auto isEnd = [&](QStringView each) {
        const int from = markers::afterBlanks(each.utf16(), 0, int(each.size()));
        return each.startsWith(start) && markers::closesFence(each.utf16(), from, int(each.size()), fence->unit, fence->length);
    };
    return fence && std::ranges::any_of(QStringView(pasted).split(u'\n'), isEnd);
}

// Each further line gets the marks of the items and quotes around the code; the fence's own indentation is the text's.
MarkdownStep intoCode(const MarkdownDocument& document, QStringView text, Range place, const QString& pasted) {
    const int first = document.lineIndex(place.from), last = document.lineIndex(place.to);
    const int block = document.codeBlocks[size_t(document.lines[size_t(first)].index)].lines.from;
    const QString start = furtherLine(document, text, block);
    if (endsCode(document, text, block, start, pasted)) return MarkdownStep::replacing(place, pasted);
    place = {std::max(place.from, document.prefixEnd(first)), std::max(place.to, document.prefixEnd(last))};
    const bool hasStart = document.prefixEnd(first) > document.lines[size_t(first)].range.from;
    const bool goesOn = place.to < document.lines[size_t(last)].range.to;

    const QStringList lines = pasted.split(u'\n');
    if (lines.size() > 1 && lines.first().isEmpty() && place.from == document.prefixEnd(first))
        place.from = document.lines[size_t(first)].range.from + int(withoutEndBlanks(start).size());       // no blanks stay on an empty line
    QString result = hasStart || lines.first().isEmpty() ? QString() : start;
    for (qsizetype index = 0; index < lines.size(); ++index) {
        if (index > 0) result += u'\n' + (lines[index].isEmpty() && (index + 1 < lines.size() || !goesOn) ? withoutEndBlanks(start) : start);
        result += lines[index];
    }
    return MarkdownStep::replacing(place, result);
}

// The lines as they are written behind `start`, in place of their own first marks' indentation.
QString moved(const QString& pasted, qsizetype indentation, const QString& start) {
    const QStringView own = QStringView(pasted).first(indentation);
    QString result;
    for (const QString& line : pasted.split(u'\n')) {
        if (result.isNull()) {
            result = line.sliced(indentation);
            continue;
        }
        qsizetype from = line.startsWith(own) ? own.size() : 0;
        while (from == 0 && from < std::min(line.size(), own.size()) && line[from] == u' ') ++from;
        result += u'\n' + (line.size() == from ? withoutEndBlanks(start) : start + line.sliced(from));
    }
    return result;
}

}  // namespace

QString copiedLines(const MarkdownDocument& document, QStringView text, const Range& range) {
    const int first = document.lineIndex(range.from), end = document.lineIndex(range.to);
    const int last = end > first && range.to <= firstShown(document, text, end) ? end - 1 : end;
    const bool isInCode = isCode(document, first) && isCode(document, last) && document.lines[size_t(first)].index == document.lines[size_t(last)].index;
    if (!isInCode) return text.sliced(range.from, range.length()).toString();
    QStringList lines;
    for (int line = first; line <= end; ++line) {
        const int from = std::max(range.from, document.prefixEnd(line)), to = std::min(range.to, document.lines[size_t(line)].range.to);
        lines.append(text.sliced(from, std::max(0, to - from)).toString());
    }
    return lines.join(u'\n');
}

MarkdownStep pastedLines(const MarkdownDocument& document, QStringView text, const Range& selection, const QString& pasted) {
    const bool isWhole = pasted.endsWith(u'\n');
    const Range place = isWhole ? selection : typedOver(document, text, selection);
    const int index = document.lineIndex(place.from);
    const auto& line = document.lines[size_t(index)];
    const bool isAboveFence = line.kind == Kind::fenceClose && place.from == line.range.from;
    if (line.kind == Kind::code || isAboveFence) return intoCode(document, text, place, pasted);

    const MarkdownDocument coming(pasted);
    const auto marks = marksOf(document, text, index), comingMarks = marksOf(coming, pasted, 0);
    const auto rest = text.sliced(place.to, document.lines[size_t(document.lineIndex(place.to))].range.to - place.to);
    const bool hasRest = !trimBlanks(rest).isEmpty(), isAtEnd = !hasRest && !isAtStart(document, text, place.from);
    if (!comingMarks || (!isAtEnd && !marks) || (isAtEnd && !isWhole)) return MarkdownStep::replacing(place, pasted);
    if (place.from == line.range.from) return MarkdownStep::replacing(place, isWhole || !hasRest ? pasted : pasted + u'\n');        // as after cutting lines

    const QString start = furtherLine(document, text, index, marks.value_or(document.prefixEnd(index)));
    const QString lines = moved(isWhole ? pasted.chopped(1) : pasted, *comingMarks, start);
    if (isAtEnd) return MarkdownStep::replacing(place, u'\n' + start + lines);
    if (!hasRest) return MarkdownStep::replacing({*marks, place.to}, lines);         // a line without words gives way
    const QString above = lines + u'\n' + start;
    const int caret = place.from + int(above.size());
    std::vector<MarkdownStep::Piece> pieces{{{*marks, *marks}, above}};
    if (!place.isEmpty()) pieces.push_back({place, {}});
    return {std::move(pieces), {caret, caret}};
}

std::optional<MarkdownStep> pastedRows(const MarkdownDocument& document, QStringView text, int caret, const QString& pasted) {
    const int index = document.lineIndex(caret);
    const auto table = tableOfLine(document, index);
    QStringList rows = pasted.chopped(pasted.endsWith(u'\n') ? 1 : 0).split(u'\n');
    for (QString& row : rows) row = trimBlanks(row).toString();
    const auto isRow = [](const QString& line) { return line.size() > 1 && line.startsWith(u'|') && line.endsWith(u'|'); };
    if (!table || !pasted.endsWith(u'\n') || !std::ranges::all_of(rows, isRow)) return {};
    const int delimiter = document.tables[size_t(*table)].lines.from + 1;
    const QStringView rest = trimBlanks(text.sliced(caret, document.lines[size_t(index)].range.to - caret));
    const bool isBehind = rest.isEmpty() || rest == u"|";
    const int at = document.lines[size_t(std::max(delimiter, isBehind ? index : index - 1))].range.to;
    const QString start = u'\n' + furtherLine(document, text, delimiter);
    return MarkdownStep::replacing({at, at}, start + rows.join(start));
}

}  // namespace qorv
