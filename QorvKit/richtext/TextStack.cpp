#include "richtext/TextStack.h"

#include <algorithm>

namespace qorv {

void TextStack::replace(const LineEdit& edit, std::vector<Line> added) {
    const auto first = lines.begin() + edit.start;
    const size_t common = std::min(added.size(), size_t(edit.removed));
    std::move(added.begin(), added.begin() + qsizetype(common), first);
    if (added.size() > common)
        lines.insert(first + qsizetype(common), std::move_iterator(added.begin() + qsizetype(common)), std::move_iterator(added.end()));
    else
        lines.erase(first + qsizetype(common), first + edit.removed);
    sumUp(edit.start);
}

void TextStack::sumUp(int from) {
    tops.resize(lines.size() + 1);
    tops[0] = 0;
    // A line without a block of its own stands where that of the first begins.
    for (size_t line = size_t(from); line < lines.size();) {
        size_t next = line + 1;
        while (next < lines.size() && !lines[next].block) tops[next++] = tops[line];
        tops[next] = tops[line] + (lines[line].block ? lines[line].block->height() : 0);
        line = next;
    }
}

void TextStack::setWidth(double width) {
    for (const Line& line : lines) {
        if (line.block) line.block->setWidth(width);
    }
    sumUp(0);
}

void TextStack::forgetOutside(double top, double bottom) {
    for (size_t line = 0; line < lines.size(); ++line) {
        if (lines[line].block && (tops[line] + lines[line].block->height() < top || tops[line] > bottom)) lines[line].block->forget();
    }
}

int TextStack::lineAt(double y) const {
    const auto next = std::upper_bound(tops.begin(), tops.end() - 1, y);
    return firstLine(std::max(0, int(next - tops.begin()) - 1));
}

int TextStack::firstLine(int line) const {
    while (line > 0 && !lines[size_t(line)].block) --line;
    return line;
}

int TextStack::endLine(int line) const {
    ++line;
    while (line < lineCount() && !lines[size_t(line)].block) ++line;
    return line;
}

LinePosition TextStack::fromBlock(int line, int position) const {
    line = firstLine(line);
    while (line + 1 < lineCount() && !lines[size_t(line) + 1].block && lines[size_t(line) + 1].start <= position) ++line;
    return {line, position - lines[size_t(line)].start};
}

}  // namespace qorv
