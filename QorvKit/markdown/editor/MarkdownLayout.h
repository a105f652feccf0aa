// A Markdown text laid out: lines styled and broken into rows, each with its place. It follows edits and the caret by styling
// again only what looks different, so that a key costs a long document hardly more than a short one.
//
// A long text is laid out where somebody looks, the rest in portions when there is time. What is in sight stays in its place
// while the heights above it become known.
//
// Lines and columns are those of the source. Points count from the upper left corner of the text column.

#pragma once

#include "markdown/editor/MarkdownStyler.h"
#include "markdown/editor/MarkdownTable.h"
#include "richtext/TextStack.h"

#include <QStringList>

#include <memory>
#include <vector>

namespace qorv {

class MarkdownLayout {
   public:
    MarkdownLayout();

    // What is shown. Each of these lays out anew what depends on it.
    void load(const QStringList& lines, const MarkdownReveal& reveal);
    // `reveal` is asked when the new text has been read.
    void change(const QStringList& lines, const LineEdit& edit, const std::function<MarkdownReveal()>& reveal);
    void setReveal(MarkdownReveal reveal);
    void setWidth(double width);
    void setLook(const MarkdownTheme& theme, const MarkdownMetrics& metrics);
    void restyle(const std::function<bool(const MarkdownLineLook&)>& isConcerned);         // pictures have arrived

    void forgetOutside(double top, double bottom) { blocks.forgetOutside(top, bottom); }

    double sight = 0;                              // the upper edge of what is in sight
    std::function<void(double moved)> onMeasured;  // heights have become known, and with them what is in sight has moved
    // So that the line stands right among what is as near as `reach`. False: all that was laid out before.
    bool layOutAround(int line, double reach);
    // What lies between two heights, counted from `sight`. False: all was laid out before.
    bool layOutSight(double above, double below);
    bool layOutMore();                             // the next portion; false: nothing was left

    MarkdownBoxes boxes;
    const MarkdownDocument& document() const { return parsed; }
    const QString& text() const { return source; }
    const MarkdownTheme& theme() const { return colors; }
    const MarkdownMetrics& metrics() const { return measures; }
    const MarkdownReveal& reveal() const { return revealed; }
    const MarkdownStyler& styler() const { return *styles; }
    const TextStack& stack() const { return blocks; }
    const MarkdownLineLook& look(int line) const;
    double widestTable() const;                    // of those that are laid out, with what is free at its left
    double width() const { return column; }
    int lineCount() const { return int(lines.size()); }

    int offset(LinePosition at) const;             // in the whole text
    LinePosition position(int offset) const;

    // Where a place stands: in a line, or in the cell of a table.
    struct Spot {
        const TextBlock* block = nullptr;
        QPointF corner;                            // of the block
        int position = 0;                          // in the block
    };
    Spot spot(LinePosition at) const;
    QRectF caret(LinePosition at, bool atRowEnd) const;

    struct Hit {
        LinePosition at;
        bool atRowEnd = false;
    };
    Hit at(QPointF point) const;
    std::optional<LinePosition> characterAt(QPointF point) const;          // the one that covers the point
    std::vector<QRectF> rects(LinePosition from, LinePosition to) const;   // what a range covers
    const TextLook* lookAt(QPointF point) const;                           // of the character there

    // What stands for a source line: a row of the table, a share of the figure, or the line itself. The lines of a construct
    // that is one drawing have equal parts of it, so that scrolling by lines moves evenly.
    QRectF rectOfLine(int line) const;

    struct TableSpot {
        std::shared_ptr<const MarkdownTable> table;
        int index = 0;                             // in the document
        QPointF corner;
    };
    std::optional<TableSpot> tableAt(int line) const;                      // none while its source is shown
    std::optional<TableSpot> tableAt(QPointF point) const;
    QRectF boxRect(int line) const;                // of the table or figure that begins on the line

   private:
    struct Line {
        std::shared_ptr<MarkdownLineLook> look;    // once it was laid out
        size_t signature = 0, revealKey = 0;
        Highlighter::State before, behind;         // the colours of code go on from line to line
    };

    void read(const QStringList& lines, const LineEdit& edit);
    void parse(int writtenLine);
    int lineWrittenIn(const MarkdownReveal& reveal) const;
    std::vector<double> estimates(const Range& lines) const;
    using Stale = std::vector<char>;               // one for each line: whether it has to be styled again
    void findChanged(Stale& stale);
    void reveal(const MarkdownReveal& next, Stale& stale);
    void renew(Stale& stale);
    Range together(int line) const;                // lines of HTML may flow together in one block, so they are made together

    Highlighter::State stateBefore(int line) const;
    bool isDue(int line) const;                    // to be laid out
    int nextDue(Range among) const;                // its end: there is none
    int start(int line) const;
    Range portion(int line, int letters) const;
    Range nextPortion();
    void measure(const Range& lines);              // lays out, with what is in sight kept in its place
    void layOut(const Range& lines);
    int layOutBlock(int line);                     // gives the line behind it
    MarkdownStyler::Styled styled(int line);
    bool repeatsLineAbove(int line) const;
    bool layOutTables(double above, double below);
    const MarkdownTable::Cell* cell(const TableSpot& table, MarkdownTable::Place place) const;
    void layOutRows(int table, const Range& rows);
    LinePosition inLine(int line, int position) const;

    MarkdownTheme colors;
    MarkdownMetrics measures{{}, 13};
    double column = 600;
    QString source;
    MarkdownDocument parsed;
    int writtenLine = -1;                          // see MarkdownDocument::read
    std::unique_ptr<MarkdownStyler> styles;
    MarkdownReveal revealed;
    std::vector<Line> lines;
    int firstDue = 0;                              // none before it is
    std::function<void(int table, const Range& rows)> askRows;             // somebody asks for rows that are not yet
    TextStack blocks;
};

}  // namespace qorv
