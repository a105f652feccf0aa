// A table as it is shown: a grid of cells, each a small text of its own. The cell that is being edited shows its source.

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
    static std::shared_ptr<const MarkdownTable> make(const MarkdownStyler& styler, int table, const MarkdownReveal& reveal, double width,
                                                     const MarkdownTable* former);

    struct Place {
        int row = 0, column = 0;                   // row 0 is the header
        bool operator==(const Place&) const = default;
    };
    struct Cell {
        int start = 0;                             // of its text in the source line
        std::shared_ptr<TextBlock> block;
        QString source;
        bool isOpen = false;
    };

    QSizeF size() const { return total; }
    std::shared_ptr<const TextBox> box() const;    // only its room: whoever shows the table draws it
    int rowCount() const { return int(cells.size()); }
    bool isShown(int row) const { return heights[size_t(row)] > 0; }       // a header without any text is not
    const Cell* cell(Place place) const;           // none where the row is shorter
    int columnCount(int row) const { return int(cells[size_t(row)].size()); }

    // From the table's upper left corner.
    QRectF rowRect(int row) const;
    QRectF cellRect(Place place) const;
    QPointF textCorner(Place place) const;
    Place at(QPointF point) const;                 // the nearest cell that is there

    void drawGround(QPainter& painter, QPointF corner, const MarkdownTheme& theme) const;
    void drawCells(QPainter& painter, QPointF corner, const MarkdownTheme& theme, double top, double bottom) const;

   private:
    void readCells(const MarkdownStyler& styler, int table, const MarkdownReveal& reveal, const MarkdownTable* former);
    Cell makeCell(const MarkdownStyler& styler, const Range& text, int lineStart, Place place, bool isOpen, double room) const;
    std::vector<double> columnsFor(double width) const;
    void layOut(const MarkdownStyler& styler, int table, double width);

    std::vector<std::vector<Cell>> cells;
    std::vector<TextFrame::Align> alignments;
    std::vector<double> columns, heights;
    std::vector<double> lefts, tops;               // sums of the sizes before
    QSizeF total;
};

}  // namespace qorv
