/*
 * Stacks the blocks of a document's lines and turns their heights into places. A change to lines
 * or heights notes the topmost line it touches in `changedFrom`, and `settle` works out `tops`
 * anew from there. Lines that share a block are a group: the first holds block and height, the
 * others hold neither and are not estimated. Asking for an estimated line calls `layOut`, which
 * must be set and has to leave a block there. Replaced blocks gather in `gone` until `settle` or
 * the destructor lets them go.
 */
#include "richtext/TextStack.h"

#include "platform/tasks/background.h"

#include <algorithm>

namespace qorv {

namespace {

using Blocks = std::vector<std::shared_ptr<TextBlock>>;

constexpr size_t many = 1000;                      // they take a while to free, and to move

// Drawings die here, a text may do so anywhere once nothing of it is typeset.
void letGo(Blocks& gone) {
    if (gone.size() >= many) {
        std::erase_if(gone, [](const auto& block) { return block->forget(), block->hasDrawings(); });
        freeOnWorker(std::make_shared<Blocks>(std::move(gone)));
    }
    gone.clear();
}

}  // namespace

TextStack::~TextStack() {
    for (Line& line : lines) {
        if (line.block) gone.push_back(std::move(line.block));
    }
    letGo(gone);
}

// ---------------------------------------------------------------------------------------------------- Changes

void TextStack::follow(const LineEdit& edit, const std::vector<double>& heights) {
    const int end = edit.start + edit.removed;
    // A group cut by either edge of the edit loses its block as a whole, since lines parted from
    // their first one would go on in a wrong block.
    for (const int edge : {edit.start, end}) {
        if (edge < lineCount() && lines[size_t(edge)].goesOn()) forget(edge);
    }
    gone.reserve(gone.size() + size_t(edit.removed));
    for (int line = edit.start; line < end; ++line) {
        if (auto& block = lines[size_t(line)].block) gone.push_back(std::move(block));
    }
    const size_t count = lines.size() + size_t(std::max(edit.growth(), 0));
    if (lines.capacity() < count) {                // more than now, or the next new line would move them all again
        lines.reserve(count + count / 8);
        tops.reserve(lines.capacity() + 1);
    }
    const auto first = lines.begin() + edit.start;
    // Only the difference in count is inserted or erased; the loop below overwrites the rest. With
    // 2 lines removed and 5 inserted, 3 are added and 5 overwritten.
    if (edit.growth() > 0)
        lines.insert(first, size_t(edit.growth()), Line());
    else
        lines.erase(first, first - edit.growth());
    for (int line = 0; line < edit.inserted; ++line)
        lines[size_t(edit.start + line)] = {.height = heights[size_t(line)], .isEstimated = true};
    changedFrom = std::min(changedFrom, edit.start);
    if (!asked.isEmpty()) asked = {std::min(asked.from, edit.start), std::max(asked.to, edit.start) + std::max(edit.growth(), 0)};
}

void TextStack::forget(int line) {
    const int first = groupStart(line), end = groupEnd(line);
    auto& own = lines[size_t(first)];
    if (!own.block) return;
    if (gone.size() == many) gone.reserve(lines.size());       // all go, it seems
    gone.push_back(std::move(own.block));
    const double height = own.height / (end - first);
    for (int each = first; each < end; ++each) lines[size_t(each)] = {.height = height, .isEstimated = true};
    changedFrom = std::min(changedFrom, first);
}

void TextStack::setWidth(double next) {
    width = next;
    // Only lines with a block are marked here. One that goes on must stay unmarked, or it would
    // fall out of its group.
    for (Line& line : lines) line.isEstimated = line.isEstimated || line.block;
}

bool TextStack::fit(int line) {
    Line& own = lines[size_t(line)];
    if (!own.block) return false;
    own.block->setWidth(width);
    own.height = own.block->height();
    own.isEstimated = false;
    changedFrom = std::min(changedFrom, line);
    return true;
}

void TextStack::put(int line, std::shared_ptr<TextBlock> block, const std::vector<int>& starts) {
    changedFrom = std::min(changedFrom, line);
    const double height = block->height();
    for (size_t each = 0; each < starts.size(); ++each) {
        Line& own = lines[size_t(line) + each];
        if (own.block) gone.push_back(std::move(own.block));
        own = {.start = starts[each]};
    }
    lines[size_t(line)].block = std::move(block);
    lines[size_t(line)].height = height;
}

// The line above must hold a block itself. Both lines then point to one block but remain two
// groups, each with its own top.
void TextStack::repeat(int line) { put(line, lines[size_t(line) - 1].block, {0}); }

void TextStack::settle() {
    const int from = std::exchange(changedFrom, unchanged);
    if (from == unchanged) return;
    tops.resize(lines.size() + 1);
    // The height is kept at the first line of a group, so the sum resumes from there; lines that
    // go on add 0 and take the top above them.
    const int above = from > 0 ? groupStart(from - 1) : 0;
    double next = from > 0 ? tops[size_t(above)] + lines[size_t(above)].height : 0;
    for (size_t line = size_t(from); line < lines.size(); ++line) {
        tops[line] = lines[line].goesOn() ? tops[line - 1] : next;
        next += lines[line].height;
    }
    tops.back() = next;
    letGo(gone);
}

void TextStack::forgetOutside(double top, double bottom) {
    const Range near{lineAt(top), groupEnd(lineAt(bottom))};
    for (int line = asked.from; line < std::min(asked.to, lineCount()); ++line) {
        if (lines[size_t(line)].block && !near.contains(line)) lines[size_t(line)].block->forget();
    }
    asked = near;
}

// ---------------------------------------------------------------------------------------------------- Places

int TextStack::groupStart(int line) const {
    while (line > 0 && lines[size_t(line)].goesOn()) --line;
    return line;
}

int TextStack::groupEnd(int line) const {
    ++line;
    while (line < lineCount() && lines[size_t(line)].goesOn()) ++line;
    return line;
}

Range TextStack::sharing(int line) const { return {groupStart(line), groupEnd(line)}; }

int TextStack::lineAt(double y) const {
    const auto next = std::upper_bound(tops.begin(), tops.end() - 1, y);
    return groupStart(std::max(0, int(next - tops.begin()) - 1));
}

int TextStack::firstLine(int line) const {
    if (isEstimated(line)) layOut(line);
    // Looked up only after laying out, which may join the line to others.
    return groupStart(line);
}

int TextStack::endLine(int line) const {
    if (isEstimated(line)) layOut(line);
    return groupEnd(line);
}

const TextBlock& TextStack::block(int line) const {
    const int first = firstLine(line);
    asked = asked.isEmpty() ? Range{first, first + 1} : Range{std::min(asked.from, first), std::max(asked.to, first + 1)};
    return *lines[size_t(first)].block;
}

int TextStack::positionInBlock(LinePosition at) const {
    if (isEstimated(at.line)) layOut(at.line);
    return lines[size_t(at.line)].start + at.column;
}

LinePosition TextStack::fromBlock(int line, int position) const {
    // With starts 0, 12 and 30, position 17 is column 5 of the second line, and 12 itself is its
    // column 0.
    line = firstLine(line);
    while (line + 1 < groupEnd(line) && lines[size_t(line) + 1].start <= position) ++line;
    return {line, position - lines[size_t(line)].start};
}

}  // namespace qorv
