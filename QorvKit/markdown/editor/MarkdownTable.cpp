#include "markdown/editor/MarkdownTable.h"

#include "markdown/editor/MarkdownStyler.h"
#include "platform/text/numbers.h"
#include "platform/drawing/shapes.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace qorv {

namespace {

using Align = TextFrame::Align;

constexpr double beside = 12, above = 7;           // between a cell's edge and its text
constexpr double leastText = 24, longestWord = 180, widestPicture = 420;

Align alignOf(MarkdownDocument::Alignment alignment) {
    using Alignment = MarkdownDocument::Alignment;
    return alignment == Alignment::center ? Align::Centre : alignment == Alignment::right ? Align::Right : Align::Natural;
}

double sum(const std::vector<double>& sizes) { return std::accumulate(sizes.begin(), sizes.end(), 0.0); }

// Narrow columns keep their width, the wide ones share what is left. None gets so narrow that it breaks words; if that is too
// much, the table is wider than its room.
std::vector<double> sharedColumns(const std::vector<double>& natural, const std::vector<double>& least, double width) {
    const auto columns = [&](double share) {
        std::vector<double> result(natural.size());
        for (size_t i = 0; i < natural.size(); ++i) result[i] = std::clamp(share, least[i], natural[i]);
        return result;
    };
    double low = 0, high = width;
    for (int step = 0; step < 30 && high - low > 0.5; ++step) {
        const double middle = (low + high) / 2;
        (sum(columns(middle)) <= width ? low : high) = middle;
    }
    return columns(std::floor(low));
}

std::vector<double> sums(const std::vector<double>& sizes) {
    std::vector<double> result{0};
    for (const double size : sizes) result.push_back(result.back() + size);
    return result;
}

// The part that holds the place; the outermost ones reach on.
int partAt(const std::vector<double>& edges, double place) {
    const auto next = std::upper_bound(edges.begin(), edges.end(), place);
    return std::clamp(int(next - edges.begin()) - 1, 0, int(edges.size()) - 2);
}

}  // namespace

std::shared_ptr<const MarkdownTable> MarkdownTable::make(const MarkdownStyler& styler, int index, const MarkdownReveal& reveal, double width,
                                                         const MarkdownTable* former) {
    auto table = std::make_shared<MarkdownTable>();
    for (const auto alignment : styler.document.alignments(styler.document.tables[size_t(index)])) table->alignments.push_back(alignOf(alignment));
    if (table->alignments.empty()) table->alignments.push_back(Align::Natural);
    table->readCells(styler, index, reveal, former);
    table->layOut(styler, index, width);
    return table;
}

MarkdownTable::Cell MarkdownTable::makeCell(const MarkdownStyler& styler, const Range& text, int lineStart, Place place, bool isOpen,
                                            double room) const {
    const double height = rounded(1.35 * styler.metrics.base);
    const FontSizes sizes = measure(styler.metrics.body);
    const TextFrame frame{.width = room, .height = height, .baseline = rounded((height - sizes.height()) / 2 + sizes.ascent), .align = alignments[size_t(place.column)]};
    const QString source = styler.text.sliced(text.from, text.length());
    return {text.from - lineStart, std::make_shared<TextBlock>(source, styler.cellLooks(text, place.row == 0, isOpen, room), frame), source, isOpen};
}

void MarkdownTable::readCells(const MarkdownStyler& styler, int index, const MarkdownReveal& reveal, const MarkdownTable* former) {
    const auto& table = styler.document.tables[size_t(index)];
    const int rows = table.rows(), moved = former ? former->rowCount() - rows : 0;
    // What a link of a cell leads to may stand elsewhere in the text.
    const auto known = [&](Place place, const QString& source) -> const Cell* {
        if (!former || source.contains(u'[') || source.contains(u'<')) return nullptr;
        for (const int row : {place.row, place.row + moved}) {
            const Cell* cell = row < 0 || (row == 0) != (place.row == 0) ? nullptr : former->cell({row, place.column});
            if (cell && !cell->isOpen && cell->source == source && cell->block->frame().align == alignments[size_t(place.column)]) return cell;
        }
        return nullptr;
    };
    for (int row = 0; row < rows; ++row) {
        const int lineStart = styler.document.lines[size_t(table.lines.from + (row == 0 ? 0 : row + 1))].range.from;
        const auto texts = styler.document.cells(table, row);
        std::vector<Cell>& own = cells.emplace_back();
        for (int column = 0; column < int(std::min(texts.size(), alignments.size())); ++column) {
            const bool isOpen = reveal.cell && reveal.cell->table == index && reveal.cell->row == row && reveal.cell->column == column;
            const Range text = isOpen ? reveal.cell->text : texts[size_t(column)];
            const Cell* kept = isOpen ? nullptr : known({row, column}, styler.text.sliced(text.from, text.length()));
            own.push_back(kept ? *kept : makeCell(styler, text, lineStart, {row, column}, isOpen, widestPicture));
            own.back().start = text.from - lineStart;
        }
    }
}

std::vector<double> MarkdownTable::columnsFor(double width) const {
    const auto widest = [&](auto widthOf) {
        std::vector<double> result(alignments.size(), leastText + 2 * beside);
        for (const auto& row : cells) {
            for (size_t column = 0; column < row.size(); ++column)
                result[column] = std::max(result[column], std::ceil(widthOf(*row[column].block)) + 1 + 2 * beside);
        }
        return result;
    };
    const auto natural = widest([](const TextBlock& block) { return block.naturalWidth(); });
    if (sum(natural) <= width) return natural;
    return sharedColumns(natural, widest([](const TextBlock& block) { return std::min(block.widestWord(), longestWord); }), width);
}

void MarkdownTable::layOut(const MarkdownStyler& styler, int index, double width) {
    columns = columnsFor(width);
    for (int row = 0; row < rowCount(); ++row) {
        double tallest = 0;
        bool isEmpty = true;
        for (int column = 0; column < columnCount(row); ++column) {
            Cell& cell = cells[size_t(row)][size_t(column)];
            const double room = columns[size_t(column)] - 2 * beside;
            const auto isTooWide = [&](const TextLooks::Run& run) { return run.look->show == TextLook::Show::Box && run.look->box->size.width() > room; };
            if (std::ranges::any_of(cell.block->looks().runs(), isTooWide)) {
                const auto& table = styler.document.tables[size_t(index)];
                const int lineStart = styler.document.lines[size_t(table.lines.from + (row == 0 ? 0 : row + 1))].range.from;
                const int from = lineStart + cell.start;
                cell = makeCell(styler, {from, from + int(cell.source.size())}, lineStart, {row, column}, cell.isOpen, room);
            }
            cell.block->setWidth(room);
            if (!cell.source.isEmpty()) tallest = std::max(tallest, cell.block->height());
            isEmpty = isEmpty && cell.source.isEmpty() && !cell.isOpen;
        }
        heights.push_back(row == 0 && isEmpty && rowCount() > 1 ? 0 : std::max(tallest, rounded(1.35 * styler.metrics.base)) + 2 * above);
    }
    lefts = sums(columns);
    tops = sums(heights);
    total = {lefts.back(), tops.back()};
}

std::shared_ptr<const TextBox> MarkdownTable::box() const { return std::make_shared<const TextBox>(TextBox{.size = total, .isOpaque = true}); }

// ---------------------------------------------------------------------------------------------------- Places

const MarkdownTable::Cell* MarkdownTable::cell(Place place) const {
    if (place.row < 0 || place.row >= rowCount() || place.column < 0 || place.column >= columnCount(place.row)) return nullptr;
    return &cells[size_t(place.row)][size_t(place.column)];
}

QRectF MarkdownTable::rowRect(int row) const { return {0, tops[size_t(row)], total.width(), heights[size_t(row)]}; }

QRectF MarkdownTable::cellRect(Place place) const {
    return {lefts[size_t(place.column)], tops[size_t(place.row)], columns[size_t(place.column)], heights[size_t(place.row)]};
}

QPointF MarkdownTable::textCorner(Place place) const { return cellRect(place).topLeft() + QPointF(beside, above); }

MarkdownTable::Place MarkdownTable::at(QPointF point) const {
    int row = partAt(tops, point.y());
    while (row + 1 < rowCount() && !isShown(row)) ++row;
    return {row, std::min(partAt(lefts, point.x()), std::max(0, columnCount(row) - 1))};
}

// ---------------------------------------------------------------------------------------------------- Drawing

void MarkdownTable::drawGround(QPainter& painter, QPointF corner, const MarkdownTheme& theme) const {
    constexpr double radius = 6;
    const QRectF all(corner, total);
    painter.save();
    QPainterPath frame;
    frame.addRoundedRect(all.adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.setClipPath(frame, Qt::IntersectClip);
    for (int row = 0; row < rowCount(); ++row) {
        const QRectF rect = rowRect(row).translated(corner);
        if (row == 0) painter.fillRect(rect, theme.tableHeader);
        if (row > 0 && row % 2 == 0) painter.fillRect(rect, theme.tableStripe);
        if (row + 1 < rowCount() && isShown(row)) painter.fillRect(QRectF(rect.left(), rounded(rect.bottom()) - 1, rect.width(), 1), theme.hairline);
    }
    for (size_t column = 1; column < columns.size(); ++column)
        painter.fillRect(QRectF(rounded(corner.x() + lefts[column]) - 1, all.top(), 1, all.height()), theme.hairline);
    painter.restore();
    drawBorder(painter, all, radius, theme.border);
}

void MarkdownTable::drawCells(QPainter& painter, QPointF corner, const MarkdownTheme& theme, double top, double bottom) const {
    for (int row = 0; row < rowCount(); ++row) {
        if (!isShown(row) || tops[size_t(row) + 1] <= top || tops[size_t(row)] >= bottom) continue;
        for (int column = 0; column < columnCount(row); ++column) {
            const Cell& cell = cells[size_t(row)][size_t(column)];
            const QPointF text = textCorner({row, column});
            cell.block->drawGround(painter, corner + text, top - text.y(), bottom - text.y());
            cell.block->draw(painter, corner + text, top - text.y(), bottom - text.y());
            if (cell.isOpen) drawBorder(painter, cellRect({row, column}).translated(corner), 3, theme.accent, 2);
        }
    }
}

}  // namespace qorv
