/*
 * Lays out a table and draws it, with a text block for each cell. `make` goes from the cells to
 * the column widths, from these to the row heights, and then sums up both; places, hits and
 * drawing read those sums. In a table of many cells only the widest of each column get their texts
 * at first. Rows that still lack some have estimated heights and are not drawn until `prepare` has
 * made them. This can change the size of the whole, so places and the box have to be asked for
 * again afterwards.
 */
#include "markdown/editor/MarkdownTable.h"

#include "markdown/editor/MarkdownStyler.h"
#include "markdown/editor/TableCells.h"
#include "platform/text/numbers.h"
#include "platform/drawing/shapes.h"
#include "richtext/RowBreaks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace qorv {

namespace {

using Align = TextFrame::Align;

constexpr double beside = 12, above = 7;           // between a cell's edge and its text
constexpr double leastText = 24, leastShared = 64, longestWord = 180, widestPicture = 420;
constexpr int cellsAtOnce = 1500;                  // a longer table is made where somebody looks

Align alignOf(MarkdownDocument::Alignment alignment) {
    using Alignment = MarkdownDocument::Alignment;
    return alignment == Alignment::center ? Align::Centre : alignment == Alignment::right ? Align::Right : Align::Natural;
}

// Of the source line of a row.
int startOfRow(const MarkdownStyler& styler, int table, int row) {
    return styler.document.lines[size_t(lineOfTableRow(styler.document, table, row))].range.from;
}

// None of a cell that a short row lacks: it stands at the end of the line.
Range textOfCell(const MarkdownStyler& styler, int table, MarkdownTable::Place place) {
    const auto texts = styler.document.cells(styler.document.tables[size_t(table)], place.row);
    const int end = styler.document.lines[size_t(lineOfTableRow(styler.document, table, place.row))].range.to;
    return place.column < int(texts.size()) ? texts[size_t(place.column)] : Range{end, end};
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
    // Closes in on the widest share that still fits. Natural widths of 50, 300 and 500 in a room
    // of 600 end with `low` near 274.8, so the columns become 50, 274 and 274. If even the least
    // widths do not fit, `low` stays 0 and each column gets its least.
    double low = 0, high = width;
    for (int step = 0; step < 30 && high - low > 0.5; ++step) {
        const double middle = (low + high) / 2;
        (sum(columns(middle)) <= width ? low : high) = middle;
    }
    return columns(std::floor(low));
}

// Gives one entry more than there are sizes: 30, 0, 20 become 0, 30, 30, 50. Part i lies between
// entries i and i + 1, and the last entry is the total.
std::vector<double> sums(const std::vector<double>& sizes) {
    std::vector<double> result{0};
    for (const double size : sizes) result.push_back(result.back() + size);
    return result;
}

// Nearly how wide texts are, without looking at what their characters do to each other.
class Widths {
   public:
    explicit Widths(const Font& font) : wide(font.size) {
        QString all;
        // The string holds one character for each code, so the width of code c is the distance
        // between the places c and c + 1. Control characters are measured as blanks.
        for (char16_t c = 0; c < narrow.size(); ++c) all += c < u' ' ? u' ' : QChar(c);
        std::vector<double> places;
        addPlaces(places, all, font);
        for (size_t c = 0; c < narrow.size(); ++c) narrow[c] = places[c + 1] - places[c];
    }
    double of(QChar c) const { return c.unicode() < narrow.size() ? narrow[c.unicode()] : isWide(c) ? wide : narrow['n']; }
    double of(QStringView text) const {
        return std::accumulate(text.begin(), text.end(), 0.0, [this](double sum, QChar c) { return sum + of(c); });
    }
    double widestWord(QStringView text) const {
        double widest = 0, word = 0;
        for (const QChar c : text) {
            word = c == u' ' || isWide(c) ? 0 : word + of(c);
            widest = std::max(widest, word);
        }
        return widest;
    }

   private:
    static bool isWide(QChar c) { return c.unicode() >= 0x2E80; }

    std::array<double, 128> narrow;
    double wide;
};

// The part that holds the place; the outermost ones reach on.
int partAt(const std::vector<double>& edges, double place) {
    // With the edges 0, 30, 50 the place 35 is in part 1, -5 in part 0 and 70 in part 1. An edge
    // belongs to the part behind it, so a part without size is passed over: with 0, 0, 20 the
    // place 0 is in part 1. There must be at least two edges.
    const auto next = std::upper_bound(edges.begin(), edges.end(), place);
    return std::clamp(int(next - edges.begin()) - 1, 0, int(edges.size()) - 2);
}

}  // namespace

std::shared_ptr<MarkdownTable> MarkdownTable::make(const MarkdownStyler& styler, int index, const MarkdownReveal& reveal,
                                                   double width, const MarkdownTable* former) {
    auto table = std::make_shared<MarkdownTable>();
    for (const auto alignment : styler.document.alignments(styler.document.tables[size_t(index)]))
        table->alignments.push_back(alignOf(alignment));
    if (table->alignments.empty()) table->alignments.push_back(Align::Natural);
    table->readCells(styler, index, reveal, former);
    const int rows = int(table->firstCells.size()) - 1;
    // In a small table `words` stays at 0 and `estimated` empty, as each cell gets its text there
    // and tells its widths itself.
    std::vector<double> words(table->alignments.size()), estimated;
    if (table->cells.size() > cellsAtOnce) {
        estimated = table->estimate(styler, index, words);
        table->fillWidest(styler, index, estimated);
    } else {
        for (int row = 0; row < rows; ++row) table->fillRow(styler, index, row);
    }
    table->columns = table->columnsFor(width, words);
    table->heights.resize(size_t(rows));
    table->ready.resize(size_t(rows));
    for (int row = 0; row < rows; ++row) table->fitRow(styler, index, row, estimated);
    table->placeRows();
    return table;
}

MarkdownTable::Cell MarkdownTable::makeCell(const MarkdownStyler& styler, const Range& text, int lineStart, Place place,
                                            bool isOpen, double room) const {
    const double height = rounded(1.35 * styler.metrics.base);
    const FontSizes sizes = measure(styler.metrics.body);
    const double baseline = rounded((height - sizes.height()) / 2 + sizes.ascent);
    const TextFrame frame{.width = room, .height = height, .baseline = baseline, .align = alignments[size_t(place.column)]};
    const QString source = styler.text.sliced(text.from, text.length());
    auto block = std::make_shared<TextBlock>(source, styler.cellLooks(text, place.row == 0, isOpen, room), frame);
    return {text.from - lineStart, std::move(block), source, isOpen};
}

void MarkdownTable::readCells(const MarkdownStyler& styler, int index, const MarkdownReveal& reveal,
                              const MarkdownTable* former) {
    const auto& table = styler.document.tables[size_t(index)];
    // Rows that are added or taken out shift all those below them. If 5 rows have become 6,
    // `moved` is -1, and a cell of the new row 4 is looked for in rows 4 and 3 of the former
    // table.
    const int rows = table.rows(), moved = former ? former->rowCount() - rows : 0;
    // What a link of a cell leads to may stand elsewhere in the text.
    const auto known = [&](Place place, QStringView source) -> const Cell* {
        for (const int row : {place.row, place.row + moved}) {
            const Cell* cell = !former || row < 0 || (row == 0) != (place.row == 0) ? nullptr : former->cell({row, place.column});
            // An open cell is not kept, as it was styled with all its marks showing. The alignment
            // has to agree because it is part of the block's frame and can change without a change
            // in the cell's own text.
            if (cell && cell->block && !cell->isOpen && cell->source == source &&
                cell->block->frame().align == alignments[size_t(place.column)])
                return source.contains(u'[') || source.contains(u'<') ? nullptr : cell;
        }
        return nullptr;
    };
    firstCells.reserve(size_t(rows) + 1);
    cells.reserve(size_t(rows) * alignments.size());
    for (int row = 0; row < rows; ++row) {
        const int lineStart = startOfRow(styler, index, row);
        const bool hasOpen = reveal.cell && reveal.cell->table == index && reveal.cell->row == row;
        // Cells beyond the last column are dropped, and those that a short row lacks are not made
        // unless the open cell stands there. With two cells written and column 3 open, the row
        // gets four: the one in column 2 is empty and stands at the end of the line.
        const int written = int(std::min(styler.document.cells(table, row).size(), alignments.size()));
        firstCells.push_back(int(cells.size()));
        for (int column = 0; column < std::max(written, hasOpen ? reveal.cell->column + 1 : 0); ++column) {
            const bool isOpen = hasOpen && reveal.cell->column == column;
            const Range text = isOpen ? reveal.cell->text : textOfCell(styler, index, {row, column});
            const Cell* kept = isOpen ? nullptr : known({row, column}, QStringView(styler.text).sliced(text.from, text.length()));
            if (kept)
                cells.push_back(*kept);
            else if (isOpen)
                cells.push_back(makeCell(styler, text, lineStart, {row, column}, true, widestPicture));
            else
                cells.emplace_back();
            // Counted from the start of the line, so it still holds when text above the table
            // changes. A kept cell may have moved within its line, so it gets this anew.
            cells.back().start = text.from - lineStart;
        }
    }
    // Closes the last row: the cells of row r lie from entry r up to entry r + 1.
    firstCells.push_back(int(cells.size()));
}

// Leaves a cell alone that already has its block, be it kept, open or filled before, so asking
// twice costs nothing. The columns may not be known yet, hence the fixed room; `fitRow` makes the
// cell again if a box in it turns out too wide for its column.
void MarkdownTable::fill(const MarkdownStyler& styler, int index, Place place) {
    Cell& own = cells[size_t(firstCells[size_t(place.row)] + place.column)];
    if (own.block) return;
    const Range text = textOfCell(styler, index, place);
    own = makeCell(styler, text, startOfRow(styler, index, place.row), place, false, widestPicture);
}

void MarkdownTable::fillRow(const MarkdownStyler& styler, int index, int row) {
    for (int column = 0; column < columnCount(row); ++column) fill(styler, index, {row, column});
}

// How wide each cell is, and in `words` each column's widest word.
std::vector<double> MarkdownTable::estimate(const MarkdownStyler& styler, int index, std::vector<double>& words) const {
    using Style = MarkdownDocument::Span::Style;
    const auto& document = styler.document;
    const Widths widths(styler.metrics.body);
    const auto widthOf = [&](int from, int to) { return widths.of(QStringView(styler.text).sliced(from, to - from)); };
    std::vector<double> result;
    result.reserve(cells.size());
    // One iterator serves the whole table and does not go back. This works because the cells are
    // visited in the order of the text, and it needs the spans ordered by their start.
    auto span = document.spans.begin() + document.firstSpan(startOfRow(styler, index, 0));
    for (int row = 0; row + 1 < int(firstCells.size()); ++row) {
        for (int column = 0; column < columnCount(row); ++column) {
            const Range text = textOfCell(styler, index, {row, column});
            double width = widthOf(text.from, text.to);
            bool isPlain = true;
            for (; span != document.spans.end() && span->start < text.to; ++span, isPlain = false) {
                if (span->end > text.to || span->start < text.from) continue;
                // Takes off what will not show, the marks and addresses: `**ab**` ends up as wide
                // as its two letters. Where spans lie within each other, each takes off its own
                // marks.
                width -= widthOf(span->start, span->contentStart) + widthOf(span->contentEnd, span->end);
                if (span->style == Style::code) width += 8 + 0.2 * widthOf(span->contentStart, span->contentEnd);
            }
            // Only a cell without spans is asked for its words, since marks and addresses in the
            // others would count as long words.
            if (isPlain) {
                const double widest = widths.widestWord(QStringView(styler.text).sliced(text.from, text.length()));
                words[size_t(column)] = std::max(words[size_t(column)], widest);
            }
            result.push_back(width);
        }
    }
    return result;
}

// Those that may need the most room get their texts, which tell it exactly.
void MarkdownTable::fillWidest(const MarkdownStyler& styler, int index, const std::vector<double>& widths) {
    constexpr size_t many = 20;
    using Candidate = std::pair<double, int>;      // with its row
    for (int column = 0; column < int(alignments.size()); ++column) {
        std::vector<Candidate> widest;             // the least wide one first
        for (int row = 0; row + 1 < int(firstCells.size()); ++row) {
            if (column >= columnCount(row)) continue;
            const double width = widths[size_t(firstCells[size_t(row)] + column)];
            if (widest.size() == many && width <= widest.front().first) continue;
            if (widest.size() == many) {
                std::ranges::pop_heap(widest, std::greater());
                widest.pop_back();
            }
            widest.emplace_back(width, row);
            std::ranges::push_heap(widest, std::greater());
        }
        for (const auto& [width, row] : widest) fill(styler, index, {row, column});
    }
}

std::vector<double> MarkdownTable::columnsFor(double width, const std::vector<double>& words) const {
    const auto widest = [&](auto widthOf) {
        // No column gets below 24 + 2 * 12 = 48. This leaves room for text in each, and `fitRow`
        // divides by that room.
        std::vector<double> result(alignments.size(), leastText + 2 * beside);
        for (int row = 0; row + 1 < int(firstCells.size()); ++row) {
            for (int column = 0; column < columnCount(row); ++column) {
                const auto& block = cells[size_t(firstCells[size_t(row)] + column)].block;
                if (block) result[size_t(column)] = std::max(result[size_t(column)], std::ceil(widthOf(*block)) + 1 + 2 * beside);
            }
        }
        return result;
    };
    const auto natural = widest([](const TextBlock& block) { return block.naturalWidth(); });
    if (sum(natural) <= width) return natural;
    auto least = widest([](const TextBlock& block) { return std::min(block.widestWord(), longestWord); });
    for (size_t column = 0; column < least.size(); ++column) {
        // Chinese can be broken anywhere, but nobody wants to read it downwards.
        const double word = std::ceil(std::min(words[column], longestWord)) + 1 + 2 * beside;
        // The bound by `natural` has to come last: it lets a column that is narrow by nature stay
        // below `leastShared`, and `std::clamp` in `sharedColumns` needs a least width that does
        // not exceed the natural one. A widest word of 300 counts as 180 and asks for 180 + 1 + 24
        // = 205.
        least[column] = std::min(std::max({least[column], word, leastShared}), natural[column]);
    }
    return sharedColumns(natural, least, width);
}

// `widths`: of cells without a text, as estimated.
void MarkdownTable::fitRow(const MarkdownStyler& styler, int index, int row, const std::vector<double>& widths) {
    const double line = rounded(1.35 * styler.metrics.base);
    double tallest = 0;
    bool isEmpty = true, isReady = true;
    for (int column = 0; column < columnCount(row); ++column) {
        const size_t number = size_t(firstCells[size_t(row)] + column);
        Cell& cell = cells[number];
        const double room = columns[size_t(column)] - 2 * beside;
        if (!cell.block) {
            // Holds until the text is made: an estimated width of 500 in a room of 200 takes 3
            // lines. A cell without a block also keeps its row from counting as empty, as nobody
            // has looked at its text yet.
            tallest = std::max(tallest, line * std::ceil(widths[number] / room));
            isEmpty = isReady = false;
            continue;
        }
        // Cells are first made with the room of `widestPicture`. One with a box wider than its
        // column is made again with the true room, which has to happen before its height is read.
        const auto isTooWide = [&](const TextLooks::Run& run) {
            return run.look->show == TextLook::Show::Box && run.look->box->size.width() > room;
        };
        if (std::ranges::any_of(cell.block->looks().runs(), isTooWide)) {
            const int lineStart = startOfRow(styler, index, row), from = lineStart + cell.start;
            cell = makeCell(styler, {from, from + int(cell.source.size())}, lineStart, {row, column}, cell.isOpen, room);
        }
        cell.block->setWidth(room);
        if (!cell.source.isEmpty()) tallest = std::max(tallest, cell.block->height());
        isEmpty = isEmpty && cell.source.isEmpty() && !cell.isOpen;
    }
    ready[size_t(row)] = isReady;
    // A header without any text takes no height if there are other rows, unless one of its cells
    // is open. Any other row is at least one line tall, with 7 above and 7 below: a tallest text
    // of 44 gives 58.
    heights[size_t(row)] = row == 0 && isEmpty && rowCount() > 1 ? 0 : std::max(tallest, line) + 2 * above;
}

// Has to follow each change of `columns` or `heights`. Until then places, hits and the box go by
// the old sums.
void MarkdownTable::placeRows() {
    lefts = sums(columns);
    tops = sums(heights);
    total = {lefts.back(), tops.back()};
}

bool MarkdownTable::isReady(const Range& rows) const {
    return std::all_of(ready.begin() + rows.from, ready.begin() + rows.to, [](char each) { return each != 0; });
}

// Makes the rows that are not ready yet. The columns stay as they are, so finished rows keep their
// layout, but estimated heights become exact and all that lies below may move. `fitRow` gets no
// widths here, because `fillRow` leaves no cell of the row without a block.
void MarkdownTable::prepare(const MarkdownStyler& styler, int index, const Range& rows) {
    for (int row = rows.from; row < rows.to; ++row) {
        if (ready[size_t(row)]) continue;
        fillRow(styler, index, row);
        fitRow(styler, index, row, {});
    }
    placeRows();
}

// Carries the size of this moment, so a new one is needed after `prepare` has changed the heights.
std::shared_ptr<const TextBox> MarkdownTable::box() const {
    return std::make_shared<const TextBox>(TextBox{.size = total, .isOpaque = true});
}

// ---------------------------------------------------------------------------------------------------- Places

const MarkdownTable::Cell* MarkdownTable::cell(Place place) const {
    if (place.row < 0 || place.row >= rowCount() || place.column < 0 || place.column >= columnCount(place.row)) return nullptr;
    return &cells[size_t(firstCells[size_t(place.row)] + place.column)];
}

QRectF MarkdownTable::rowRect(int row) const { return {0, tops[size_t(row)], total.width(), heights[size_t(row)]}; }

QRectF MarkdownTable::cellRect(Place place) const {
    return {lefts[size_t(place.column)], tops[size_t(place.row)], columns[size_t(place.column)], heights[size_t(place.row)]};
}

QPointF MarkdownTable::textCorner(Place place) const { return cellRect(place).topLeft() + QPointF(beside, above); }

MarkdownTable::Place MarkdownTable::placeAt(QPointF point) const {
    // From a row that is not shown it goes down to the next one that is; the last row is taken in
    // any case. The column may be one that a short row lacks, which `at` puts right.
    int row = partAt(tops, point.y());
    while (row + 1 < rowCount() && !isShown(row)) ++row;
    return {row, partAt(lefts, point.x())};
}

MarkdownTable::Place MarkdownTable::at(QPointF point) const {
    const auto [row, column] = placeAt(point);
    // In a short row this takes the last cell that it has. In a row without cells it gives column
    // 0, for which `cell` returns null.
    return {row, std::min(column, std::max(0, columnCount(row) - 1))};
}

// ---------------------------------------------------------------------------------------------------- Drawing

void MarkdownTable::drawGround(QPainter& painter, QPointF corner, const MarkdownTheme& theme, double top, double bottom) const {
    constexpr double radius = 6;
    const QRectF all(corner, total);
    // A frame that ends not far out of sight looks the same, and to cut out a tall one takes long.
    const double from = std::max(0.0, top - 4 * radius), to = std::min(total.height(), bottom + 4 * radius);
    if (from >= to) return;
    const QRectF near(all.left(), all.top() + from, all.width(), to - from);
    const bool hasCorners = from == 0 || to == total.height();
    painter.save();
    if (hasCorners) {
        QPainterPath frame;
        frame.addRoundedRect(near.adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
        painter.setClipPath(frame, Qt::IntersectClip);
    }
    for (int row = partAt(tops, from); row < rowCount() && tops[size_t(row)] < to; ++row) {
        const QRectF rect = rowRect(row).translated(corner);
        if (row == 0) painter.fillRect(rect, theme.tableHeader);
        if (row > 0 && row % 2 == 0) painter.fillRect(rect, theme.tableStripe);
        if (row + 1 < rowCount() && isShown(row))
            painter.fillRect(QRectF(rect.left(), rounded(rect.bottom()) - 1, rect.width(), 1), theme.hairline);
    }
    for (size_t column = 1; column < columns.size(); ++column)
        painter.fillRect(QRectF(rounded(corner.x() + lefts[column]) - 1, near.top(), 1, near.height()), theme.hairline);
    painter.restore();
    if (hasCorners) return drawBorder(painter, near, radius, theme.border);
    // Top and bottom edges are out of sight here, so the two sides are enough.
    for (const double x : {near.left(), near.right() - 1})
        painter.fillRect(QRectF(x, near.top(), 1, near.height()), theme.border);
}

void MarkdownTable::drawCells(QPainter& painter, QPointF corner, const MarkdownTheme& theme, double top, double bottom) const {
    for (int row = partAt(tops, top); row < rowCount() && tops[size_t(row)] < bottom; ++row) {
        // A row that is not ready has a cell without a block, and the lines below use the block
        // unasked. Such a row stays empty on the screen until `prepare` has made it.
        if (!isShown(row) || tops[size_t(row) + 1] <= top || !ready[size_t(row)]) continue;
        for (int column = 0; column < columnCount(row); ++column) {
            const Cell& own = *cell({row, column});
            const QPointF text = textCorner({row, column});
            // The view is counted from the table's corner, but passed on counted from the cell's
            // text: with a view from 100 and a text at 80, the block gets 20 as its top.
            own.block->drawGround(painter, corner + text, top - text.y(), bottom - text.y());
            own.block->draw(painter, corner + text, top - text.y(), bottom - text.y());
            if (own.isOpen) drawBorder(painter, cellRect({row, column}).translated(corner), 3, theme.accent, 2);
        }
    }
}

}  // namespace qorv
