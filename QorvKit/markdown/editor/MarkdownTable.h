// A table as it is shown: a grid of cells, each a small text of its own. The cell that is being edited shows its source.
//
// The rows of a long table get their texts when somebody looks at them. Until then their heights are estimated; its columns
// are as wide as the longest texts need, and stay so.

#pragma once

#include "markdown/MarkdownDocument.h"
#include "markdown/editor/MarkdownReveal.h"
#include "richtext/TextBlock.h"

#include <memory>
#include <optional>
#include <vector>

namespace qorv {

class MarkdownStyler;
struct MarkdownTheme;

class MarkdownTable {
   public:
    // Cells of `former` that read the same are taken over.
    static std::shared_ptr<MarkdownTable> make(const MarkdownStyler& styler, int table, const MarkdownReveal& reveal,
                                               double width, const MarkdownTable* former);

    bool isReady(const Range& rows) const;
    void prepare(const MarkdownStyler& styler, int table, const Range& rows);

    struct Place {
        int row = 0, column = 0;                   // row 0 is the header
        bool operator==(const Place&) const = default;
    };
    struct Cell {
        int start = 0;                             // of its text in the source line
        std::shared_ptr<TextBlock> block;          // once its row is ready
        QString source;
        bool isOpen = false;
    };

    QSizeF size() const { return total; }
    std::shared_ptr<const TextBox> box() const;    // only its room: the view that shows the table draws it
    int rowCount() const { return int(heights.size()); }
    bool isShown(int row) const { return heights[size_t(row)] > 0; }       // a header without any text is not
    const Cell* cell(Place place) const;           // none where the row is shorter, but the one that is edited
    int columnCount(int row) const { return firstCells[size_t(row) + 1] - firstCells[size_t(row)]; }

    // From the table's upper left corner.
    QRectF rowRect(int row) const;
    QRectF cellRect(Place place) const;
    QPointF textCorner(Place place) const;
    Place placeAt(QPointF point) const;
    Place at(QPointF point) const;                 // the nearest cell that is there

    void drawGround(QPainter& painter, QPointF corner, const MarkdownTheme& theme, double top, double bottom) const;
    void drawCells(QPainter& painter, QPointF corner, const MarkdownTheme& theme, double top, double bottom) const;

   private:
    void readCells(const MarkdownStyler& styler, int table, const MarkdownReveal& reveal, const MarkdownTable* former);
    Cell makeCell(const MarkdownStyler& styler, const Range& text, int lineStart, Place place, bool isOpen, double room) const;
    void fill(const MarkdownStyler& styler, int table, Place place);
    void fillRow(const MarkdownStyler& styler, int table, int row);
    std::vector<double> estimate(const MarkdownStyler& styler, int table, std::vector<double>& words) const;
    void fillWidest(const MarkdownStyler& styler, int table, const std::vector<double>& widths);
    std::vector<double> columnsFor(double width, const std::vector<double>& words) const;
    void fitRow(const MarkdownStyler& styler, int table, int row, const std::vector<double>& widths);
    void placeRows();

    std::vector<Cell> cells;                       // row by row
    std::vector<int> firstCells;                   // of each row, and the end
    std::vector<char> ready;                       // each row
    std::vector<TextFrame::Align> alignments;
    std::vector<double> columns, heights;
    std::vector<double> lefts, tops;               // sums of the sizes before
    QSizeF total;
};

}  // namespace qorv
