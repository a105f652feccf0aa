// Turns the lines of a document into the rows that the canvas draws and scrolls, when long lines wrap or runs of unchanged
// lines are folded.
//
// "Line" means: side by side a text line of the given side; in the other modes an entry of the single column (a unified row,
// or a line of the right text), whatever side is given. Side by side both panes scroll through common, aligned rows: each
// segment of the document takes as many as its taller side, and each pane moves through its own rows in proportion.

#pragma once

#include "diff/DiffDocument.h"

#include <QHash>
#include <QList>
#include <QString>

#include <array>
#include <functional>
#include <optional>
#include <utility>

namespace qorv {

enum class CanvasMode { sideBySide, unified, single };

class WrapLayout {
   public:
    // The columns at which the further rows of a line begin; none: it takes one row.
    using Breaks = std::optional<QList<int>>;

    // A run of unchanged lines that is drawn as one bar, in the row of its first line.
    struct Fold {
        std::array<Range, 2> rows;                 // the hidden lines of each side; in one column the same twice
        Range lines;                               // the hidden lines of the right text: what identifies the fold
        bool operator==(const Fold&) const = default;
    };

    // Where lines break. Widths are in pixels; rows after the first have `indent` less room.

    static Breaks asciiBreaks(const QString& text, double width, double indent, double tabWidth, double charWidth);
    // For any text by its caret positions: one more than it has units; negative inside a user-perceived character, where no
    // row may begin, with the place of that character's end as magnitude.
    static Breaks unitBreaks(const QString& text, const QList<float>& positions, double width, double indent);
    static double hangingIndent(const QString& text, double charWidth, double width);

    // What stands for a line that is too long to be drawn: its beginning and " …".
    static QString shownText(const QString& line);
    static qsizetype shownLength(const QString& line);         // how much of the line that is

    // Tells nearly all lines of code; none: the text has to be measured. Any thread.
    static std::optional<Breaks> breaksWithoutMeasuring(const QString& line, double width, double charWidth);

    using Measure = std::function<QList<float>(const QString& text)>;      // gives caret positions
    // For lines of which the quick way tells nothing.
    static Breaks measuredBreaks(const QString& line, double width, double charWidth, const Measure& measure);
    // Wraps one line the cheapest way. Measured positions are kept, since both sides share most lines.
    Breaks wrapLine(const QString& line, double width, double charWidth, const Measure& measure);

    // Upkeep. Call `layout` when `needsLayout` says so.

    using WrapNumbered = std::function<Breaks(int line)>;                  // kept, to be asked again for the lines in sight
    using WrapAnywhere = std::function<std::optional<Breaks>(int line)>;   // asked first, in parallel; none: ask `WrapNumbered`
    void reset();                                  // another font, or wrapping turned on or off: forgets every break
    void startDocument(const DiffDocument* document);          // forgets the breaks, but not what was measured for shared lines
    // Wraps the lines of a side, unless they are wrapped so already.
    void wrapSide(Side side, int lineCount, double width, const WrapNumbered& wrap, const WrapAnywhere& wrapAnywhere = {});
    void rewrapEdited(const LineEdit& edit, const WrapNumbered& wrap);                     // only the new lines of the right text
    void layout(const DiffDocument& document, CanvasMode mode, const QList<Fold>& folds);

    // `expansions` are the `lines` of folds that were opened.
    static QList<Fold> computeFolds(const DiffDocument& document, CanvasMode mode, int context, const QList<Range>& expansions);

    // Lines and rows. Out of range is clamped.

    int rowTop(int line, Side side) const;         // first row of a line; the line count gives the number of all rows
    int lineAtRow(int row, Side side) const;

    // Rows of one line, which counts in the text of the given side in every mode.
    int subrowCount(int line, Side side) const;
    int subrowOfColumn(int column, int line, Side side) const;
    std::pair<int, int> columnsOfSubrow(int subrow, int line, Side side) const;            // the last one has no end: INT_MAX

    // "Unwrapped" is a virtual row of the document side by side, else a line. Fractions are kept.
    double rowAtUnwrapped(double position, const QList<Segment>& segments) const;
    double unwrappedAtRow(double row, const QList<Segment>& segments) const;
    std::pair<double, double> sideRows(double row, const QList<Segment>& segments) const;  // left and right row at an aligned one
    std::pair<int, int> rowSpanOfHunk(int hunk, int unifiedStart, const DiffDocument& document) const;     // first row, count

    std::optional<int> foldContainingLine(int rightLine) const;
    std::optional<int> foldCovering(int line, Side side) const;
    const Range& hiddenRows(int fold, Side side) const { return folds[fold].rows[slot(side)]; }

    bool needsLayout = true;
    int total = 0;                                 // rows of the scrollable height
    QList<Fold> folds;

   private:
    size_t slot(Side side) const { return sideBySide && side == Side::left ? 0 : 1; }
    QList<int> breaksOf(int line, Side side) const;
    int topInSlot(size_t slot, int line) const;
    void stackRows(size_t slot, QList<int> counts);
    void alignSegments(const DiffDocument& document);
    bool isAligned(const QList<Segment>& segments) const;
    int segmentAtRow(double row) const;
    double partOfSegment(int segment, double row) const;
    std::optional<int> findFold(int line, const std::function<Range(const Fold&)>& rangeOf) const;

    std::array<double, 2> widths = {-1, -1};       // what each side was wrapped at; -1: never
    std::array<QList<int>, 2> rowCounts;           // of the lines of each side
    std::array<WrapNumbered, 2> wraps;
    bool sideBySide = false;
    std::array<QList<int>, 2> tops = {QList<int>{0}, QList<int>{0}};       // first row of each line, and the number of rows
    QList<int> segmentStarts = {0};                // first aligned row of each segment, and the number of rows
    QList<int> hunkSegments;                       // the segment of each hunk

    QHash<QString, QList<float>> laidOut;
    qsizetype laidOutCount = 0;
};

}  // namespace qorv
