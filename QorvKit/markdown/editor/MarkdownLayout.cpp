#include "markdown/editor/MarkdownLayout.h"

#include "markdown/editor/TableCells.h"
#include "platform/text/text.h"

#include <algorithm>
#include <cmath>

namespace qorv {

namespace {

// What runs beside the lines follows an edit; entries of lines that were only changed stay.
template <class T>
void follow(std::vector<T>& list, const LineEdit& edit) {
    const auto common = list.begin() + edit.start + std::min(edit.removed, edit.inserted);
    if (edit.inserted > edit.removed)
        list.insert(common, size_t(edit.inserted - edit.removed), T());
    else
        list.erase(common, common + edit.removed - edit.inserted);
}

}  // namespace

MarkdownLayout::MarkdownLayout() { load({QString()}, {}); }

// ---------------------------------------------------------------------------------------------------- Following the text

void MarkdownLayout::read(const QStringList& words) {
    source = words.join(u'\n');
    source.replace(u'\r', u' ');                   // one that stands alone ends no line here
    styles.reset();
    parsed = MarkdownDocument(source);
    styles = std::make_unique<MarkdownStyler>(parsed, source, colors, measures, boxes, column);
}

void MarkdownLayout::load(const QStringList& words, const MarkdownReveal& reveal) {
    const int before = lineCount();
    read(words);
    revealed = reveal;
    const LineEdit all{0, before, int(parsed.lines.size())};
    lines.assign(parsed.lines.size(), {});
    for (int line = 0; line < lineCount(); ++line) {
        lines[size_t(line)].signature = styles->signature(line);
        lines[size_t(line)].revealKey = styles->revealKey(line, reveal);
    }
    Stale stale(lines.size(), true);
    restyle(stale, all);
}

void MarkdownLayout::change(const QStringList& words, const LineEdit& edit, const std::function<MarkdownReveal()>& next) {
    read(words);
    follow(lines, edit);
    Stale stale(lines.size(), false);
    std::fill_n(stale.begin() + edit.start, edit.inserted, true);
    for (int line = 0; line < lineCount(); ++line) {
        const size_t signature = styles->signature(line);
        if (std::exchange(lines[size_t(line)].signature, signature) != signature) stale[size_t(line)] = true;
    }
    reveal(next(), stale);
    restyle(stale, edit);
}

void MarkdownLayout::setReveal(const MarkdownReveal& next) {
    if (next == revealed) return;
    Stale stale(lines.size(), false);
    reveal(next, stale);
    restyle(stale, {});
}

void MarkdownLayout::reveal(const MarkdownReveal& next, Stale& stale) {
    const Range touched = styles->revealedLines(next);
    const int table = next.cell ? parsed.tables[size_t(next.cell->table)].lines.from : -1;
    for (int line = 0; line < lineCount(); ++line) {
        size_t& key = lines[size_t(line)].revealKey;
        if (key == 0 && !touched.contains(line) && line != table) continue;
        const size_t now = styles->revealKey(line, next);
        if (std::exchange(key, now) != now) stale[size_t(line)] = true;
    }
    revealed = next;
}

void MarkdownLayout::setWidth(double width) {
    if (std::abs(width - column) <= 0.5) return;
    column = width;
    styles = std::make_unique<MarkdownStyler>(parsed, source, colors, measures, boxes, column);
    blocks.setWidth(width);
    restyle([](const MarkdownLineLook& look) { return look.isWidthDependent; });
}

void MarkdownLayout::setLook(const MarkdownTheme& theme, const MarkdownMetrics& metrics) {
    if (theme == colors && metrics == measures) return;
    colors = theme;
    measures = metrics;
    boxes.theme = theme;
    boxes.metrics = metrics;
    styles = std::make_unique<MarkdownStyler>(parsed, source, colors, measures, boxes, column);
    for (int line = 0; line < lineCount(); ++line) lines[size_t(line)] = {{}, styles->signature(line), lines[size_t(line)].revealKey, {}};
    restyle([](const MarkdownLineLook&) { return true; });
}

void MarkdownLayout::restyle(const std::function<bool(const MarkdownLineLook&)>& isConcerned) {
    Stale stale(lines.size(), false);
    for (size_t line = 0; line < lines.size(); ++line) {
        if (!isConcerned(lines[line].look)) continue;
        stale[line] = true;
        lines[line].look.table.reset();            // its cells are made anew as well
    }
    restyle(stale, {});
}

// ---------------------------------------------------------------------------------------------------- Styling and laying out

void MarkdownLayout::restyle(Stale& stale, const LineEdit& edit) {
    // Lines that flow together have one block, so they are made together.
    const auto together = [&](int line) {
        const bool isHtml = parsed.lines[size_t(line)].kind == MarkdownDocument::Kind::html;
        return isHtml ? *styles->construct(line) : styles->isJoined(line, revealed) ? styles->paragraph(line) : Range{line, line + 1};
    };
    const int behind = edit.start + edit.inserted;
    if (edit.removed + edit.inserted > 0) {
        if (edit.start > 0 && together(edit.start - 1).contains(behind)) stale[size_t(behind)] = true;
    }
    for (int line = 0; line < lineCount(); ++line) {
        if (!stale[size_t(line)]) continue;
        const Range lines = together(line);
        std::fill(stale.begin() + lines.from, stale.begin() + lines.to, true);
        line = lines.to - 1;
    }
    const auto first = std::ranges::find(stale, true);
    const int delta = edit.inserted - edit.removed;
    if (first == stale.end() && edit.removed == 0) return;
    Range range{first == stale.end() ? edit.start : int(first - stale.begin()), edit.start + edit.inserted};
    if (edit.removed + edit.inserted == 0) range.to = range.from;
    range.from = edit.removed + edit.inserted > 0 ? std::min(range.from, edit.start) : range.from;

    std::vector<MarkdownStyler::Styled> styled;
    styleLines(stale, range, styled);
    const auto last = std::find(stale.rbegin(), stale.rend(), true);
    range.to = std::max(range.to, int(stale.rend() - last));
    blocks.replace({range.from, range.length() - delta, range.length()}, blocksOf(range, stale, styled, edit));
}

// A comment or a string that is left open colours what follows, so a line may make the next one stale.
void MarkdownLayout::styleLines(Stale& stale, const Range& range, std::vector<MarkdownStyler::Styled>& styled) {
    for (int line = range.from; line < lineCount(); ++line) {
        if (!stale[size_t(line)]) continue;
        Line& own = lines[size_t(line)];
        styled.push_back(styles->style(line, revealed, line > 0 ? lines[size_t(line) - 1].state : Highlighter::State(), &own.look));
        own.look = styled.back().look;
        const bool opensOther = !(std::exchange(own.state, styled.back().state) == styled.back().state);
        if (opensOther && line + 1 < lineCount() && styles->construct(line + 1) == styles->construct(line)) stale[size_t(line) + 1] = true;
    }
}

TextLook::Show MarkdownLayout::breakBefore(int line) const {
    const bool hasNone = joinsWithoutBlank(source, parsed.lines[size_t(line) - 1].range.to, styles->firstVisible(line));
    return hasNone ? TextLook::Show::Nothing : TextLook::Show::Sign;
}

std::vector<TextStack::Line> MarkdownLayout::blocksOf(const Range& range, const Stale& stale, std::vector<MarkdownStyler::Styled>& styled,
                                                      const LineEdit& edit) {
    std::vector<TextStack::Line> result;
    auto next = styled.begin();
    for (int line = range.from; line < range.to; ++line) {
        if (!stale[size_t(line)]) {
            result.push_back(blocks.line(line < edit.start + edit.inserted ? line : line - edit.inserted + edit.removed));
            continue;
        }
        const int first = line, start = parsed.lines[size_t(line)].range.from;
        auto& own = *next++;
        std::vector<int> starts{0};
        while (lines[size_t(line)].look.flowsOn && line + 1 < range.to) {
            const bool showsNothing = std::ranges::all_of(next->looks.runs(), [](const auto& run) { return run.look->show == TextLook::Show::Nothing; });
            const auto lineBreak = showsNothing ? TextLook::Show::Nothing : breakBefore(line + 1);
            own.looks.append(TextLooks(1, std::make_shared<TextLook>(TextLook{.show = lineBreak, .font = measures.body})));
            own.looks.append(next->looks);
            own.frame.after = next->frame.after;
            ++next;
            starts.push_back(parsed.lines[size_t(++line)].range.from - start);
        }
        const QString words = source.sliced(start, parsed.lines[size_t(line)].range.to - start);
        result.push_back({std::make_shared<TextBlock>(words, std::move(own.looks), own.frame), 0});
        for (int joined = first + 1; joined <= line; ++joined) result.push_back({nullptr, starts[size_t(joined - first)]});
    }
    return result;
}

// ---------------------------------------------------------------------------------------------------- Places

int MarkdownLayout::offset(LinePosition at) const {
    const Range& range = parsed.lines[size_t(std::clamp(at.line, 0, int(parsed.lines.size()) - 1))].range;
    return std::clamp(range.from + at.column, range.from, range.to);
}

LinePosition MarkdownLayout::position(int offset) const {
    const int line = parsed.lineIndex(offset);
    return inLine(line, offset - parsed.lines[size_t(line)].range.from);
}

LinePosition MarkdownLayout::inLine(int line, int position) const {
    return {line, std::clamp(position, 0, parsed.lines[size_t(line)].range.length())};
}

QRectF MarkdownLayout::boxRect(int line) const {
    const TextBlock& block = blocks.block(line);
    const Range text{styles->firstVisible(line) - parsed.lines[size_t(line)].range.from, parsed.lines[size_t(line)].range.length()};
    const auto boxes = block.boxes(text);
    return boxes.empty() ? QRectF(0, blocks.top(line), column, block.height()) : boxes.front().rect.translated(0, blocks.top(line));
}

std::optional<MarkdownLayout::TableSpot> MarkdownLayout::tableAt(int line) const {
    const auto index = tableOfLine(parsed, line);
    if (!index) return {};
    const int first = parsed.tables[size_t(*index)].lines.from;
    const auto& table = look(first).table;
    return table ? std::optional(TableSpot{table, *index, boxRect(first).topLeft()}) : std::nullopt;
}

std::optional<MarkdownLayout::TableSpot> MarkdownLayout::tableAt(QPointF point) const {
    auto spot = tableAt(blocks.lineAt(point.y()));
    return spot && QRectF(spot->corner, spot->table->size()).contains(point) ? spot : std::nullopt;
}

MarkdownLayout::Spot MarkdownLayout::spot(LinePosition at) const {
    if (const auto table = tableAt(at.line)) {
        const int start = parsed.lines[size_t(at.line)].range.from;
        if (const auto holder = cellHolding(parsed, source, {start + at.column, start + at.column})) {
            const MarkdownTable::Place place{holder->row, holder->column};
            if (const auto* cell = table->table->cell(place))
                return {cell->block.get(), table->corner + table->table->textCorner(place), std::max(0, at.column - cell->start)};
        }
    }
    return {&blocks.block(at.line), {0, blocks.top(at.line)}, blocks.positionInBlock(at)};
}

QRectF MarkdownLayout::caret(LinePosition at, bool atRowEnd) const {
    const Spot where = spot(at);
    return where.block->caret({where.position, atRowEnd}).translated(where.corner);
}

MarkdownLayout::Hit MarkdownLayout::at(QPointF point) const {
    const int line = blocks.lineAt(point.y());
    if (const auto table = tableAt(line)) {
        const auto place = table->table->at(point - table->corner);
        if (const auto* cell = table->table->cell(place)) {
            const TextPlace found = cell->block->at(point - table->corner - table->table->textCorner(place));
            return {inLine(lineOfTableRow(parsed, table->index, place.row), cell->start + found.position), found.atRowEnd};
        }
    }
    const TextPlace found = blocks.block(line).at(point - QPointF(0, blocks.top(line)));
    const LinePosition place = blocks.fromBlock(line, found.position);
    return {inLine(place.line, place.column), found.atRowEnd};
}

std::optional<MarkdownLayout::Hit> MarkdownLayout::entering(int line, bool fromAbove, double x) const {
    if (!styles->isJoined(line, revealed)) return {};
    const int own = fromAbove ? styles->paragraph(line).from : styles->paragraph(line).to - 1;
    const Range& range = parsed.lines[size_t(own)].range;
    auto styled = styles->style(own, {.selection = Range{range.from, range.from}}, {});
    const TextBlock block(source.sliced(range.from, range.length()), std::move(styled.looks), styled.frame);
    const auto& row = fromAbove ? block.rows().front() : block.rows().back();
    const TextPlace found = block.at({x, row.top + row.height / 2});
    return Hit{inLine(own, found.position), found.atRowEnd};
}

std::optional<LinePosition> MarkdownLayout::characterAt(QPointF point) const {
    if (point.y() < 0 || point.y() >= blocks.height()) return {};
    const int line = blocks.lineAt(point.y());
    if (const auto table = tableAt(point)) {
        const auto place = table->table->at(point - table->corner);
        const auto* cell = table->table->cell(place);
        const auto found = cell ? cell->block->characterAt(point - table->corner - table->table->textCorner(place)) : std::nullopt;
        return found ? std::optional(LinePosition{lineOfTableRow(parsed, table->index, place.row), cell->start + *found}) : std::nullopt;
    }
    const auto found = blocks.block(line).characterAt(point - QPointF(0, blocks.top(line)));
    return found ? std::optional(blocks.fromBlock(line, *found)) : std::nullopt;
}

const TextLook* MarkdownLayout::lookAt(QPointF point) const {
    const auto character = characterAt(point);
    if (!character) return nullptr;
    const Spot where = spot(*character);
    return &where.block->looks().at(where.position);
}

std::vector<QRectF> MarkdownLayout::rects(LinePosition from, LinePosition to) const {
    std::vector<QRectF> result;
    const auto add = [&](std::vector<QRectF> rects, QPointF corner) {
        for (const QRectF& rect : rects) result.push_back(rect.translated(corner));
    };
    if (from.line == to.line && tableAt(from.line)) {              // within a cell, or from one to another
        const Spot start = spot(from), end = spot(to);
        if (start.block == end.block) {
            add(start.block->rects({start.position, end.position}), start.corner);
            return result;
        }
    }
    for (int line = blocks.firstLine(from.line); line <= to.line; line = blocks.endLine(line)) {
        const int last = blocks.endLine(line) - 1;
        const int start = line <= from.line ? blocks.positionInBlock(from) : 0;
        const int end = last >= to.line ? blocks.positionInBlock(to) : blocks.positionInBlock({last, parsed.lines[size_t(last)].range.length()});
        add(blocks.block(line).rects({start, end}), {0, blocks.top(line)});
    }
    return result;
}

QRectF MarkdownLayout::rectOfLine(int line) const {
    if (const auto table = tableAt(line)) {
        QRectF row = table->table->rowRect(tableRowOfLine(parsed, line)).translated(table->corner);
        const int first = parsed.tables[size_t(table->index)].lines.from;
        if (line <= first + 1) {                   // the header and the line below it share a row
            row.setHeight(row.height() / 2);
            if (line == first + 1) row.translate(0, row.height());
        }
        return row;
    }
    const auto lines = styles->construct(line);
    if (lines && look(lines->from).isFigure) {
        const QRectF all = boxRect(lines->from);
        const double share = all.height() / lines->length();
        return {all.left(), all.top() + share * (line - lines->from), all.width(), share};
    }
    const int first = blocks.firstLine(line);
    const double share = blocks.block(line).height() / (blocks.endLine(line) - first);
    return {0, blocks.top(line) + share * (line - first), column, share};
}

}  // namespace qorv
