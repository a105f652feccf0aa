// A text in several fonts, broken into rows, with boxes among its characters and some characters left out. It knows where each
// character stands and which one lies at a point.
//
// Making one only measures; a row is typeset when somebody looks at it. Blocks can be made on any thread, and are asked for
// places or drawn on the main one. Positions are UTF-16 units of the whole text, left-out characters included. Points count
// from the upper left corner of the block.
//
// The inside counts what is shown: without the left-out characters, each box and blank being one character.

#pragma once

#include "richtext/TextLook.h"

#include <memory>
#include <optional>
#include <vector>

namespace qorv {

// Where the rows of a block stand.
struct TextFrame {
    enum class Align { Natural, Left, Centre, Right };
    double width = 0;                              // of the whole column
    double indent = 0;                             // free where the text begins: at the left of it, or of Hebrew at the right
    double padding = 0;                            // free at both sides besides
    double height = 0, baseline = 0;               // of each row; boxes may need more
    double before = 0, after = 0;                  // free above the first and below the last row
    Align align = Align::Natural;
    double room() const { return std::max(width - indent - 2 * padding, 10.0); }
    bool operator==(const TextFrame&) const = default;
};

// A place between two characters. Where a row ends only for lack of room, the place behind it and the one in front of the next
// are the same position.
struct TextPlace {
    int position = 0;
    bool atRowEnd = false;
    bool operator==(const TextPlace&) const = default;
};

class TextBlock {
   public:
    TextBlock(QStringView text, TextLooks looks, const TextFrame& frame);

    void setWidth(double width);                   // of the column; breaks the rows anew

    struct Row {
        Range shown;                               // its characters, blanks at the end included
        double top = 0, height = 0, baseline = 0;  // with the free room above and below; the baseline counts from `top`
        double before = 0, after = 0;
        bool operator==(const Row&) const = default;
    };
    const std::vector<Row>& rows() const { return lines; }
    int rowOf(TextPlace place) const;
    TextPlace rowStart(int row) const;
    TextPlace rowEnd(int row) const;

    bool isMirrored() const { return runsToLeft && place.align == TextFrame::Align::Natural; }       // it begins at the right
    double height() const { return lines.back().top + lines.back().height; }
    double naturalWidth() const { return widest; } // of the text in a single row
    double widestWord() const;                     // what cannot be broken
    const TextFrame& frame() const { return place; }
    const TextLooks& looks() const { return given; }
    const QString& shownText() const { return shown; }
    bool hasDrawings() const { return isDrawnIn; }  // among its boxes; these belong to the main thread

    QRectF caret(TextPlace at) const;              // as tall as the font there
    TextPlace at(QPointF point) const;             // the nearest edge of a character
    std::optional<int> characterAt(QPointF point) const;                   // the one that covers the point
    std::vector<QRectF> rects(const Range& range) const;                   // what it covers: rows' height, an opaque box as it is
    struct DrawnBox {
        QRectF rect;
        const TextBox* box;
    };
    std::vector<DrawnBox> boxes(const Range& range) const;

    // Whatever lies between two heights; each row at the sides of them is left out.
    void drawGround(QPainter& painter, QPointF corner, double top, double bottom) const;      // chips and coloured grounds
    void draw(QPainter& painter, QPointF corner, double top, double bottom) const;
    void forget() const { typeset.clear(); }       // what was typeset, once it is out of sight

   private:
    // Characters with one look that stand beside each other in the text.
    struct Run {
        int from = 0, length = 0;                  // shown
        int source = 0;
        const TextLook* look = nullptr;            // one of those given
    };
    // What is drawn at once: a box, or text of one kind.
    struct Part {
        Range shown;
        double x = 0, width = 0;
        TextLook::Show show = TextLook::Show::Text;
        const TextLook* look = nullptr;            // of its first character
        TextLine line = {};
        int lead = 0;                              // marks in front that only give it its direction
    };

    void showText(QStringView text);
    void breakRows();
    void placeRows();
    void makeRoomForBoxes(Row& row) const;
    std::vector<double> places(const Range& range) const;                  // of shown characters, from the first one on

    int position(int shownAt) const;
    int shownAt(int position) const;
    const Run& runAt(int shownAt) const;
    int nextRun(int shownAt) const;                // where another look begins

    const std::vector<Part>& parts(int row) const;
    std::vector<Part> typesetRow(const Row& row) const;
    void addParts(std::vector<Part>& parts, const Range& range, bool toLeft) const;
    Part textPart(const Range& range, bool toLeft) const;
    bool endsWithBreak(const Row& row) const;
    Range withoutBlanks(const Row& row) const;
    double edge(const Part& part, int shownAt) const;
    QRectF boxRect(const Part& part, const Row& row) const;
    bool isDrawnBox(const Part& part) const { return part.show == TextLook::Show::Box && part.look->box->size.height() > 0; }
    double startOf(const Row& row, const std::vector<Part>& parts) const;

    TextFrame place;
    TextLooks given;
    QString shown;
    std::vector<Run> runs;
    std::vector<unsigned char> levels;             // of embedding, only where text runs both ways
    int length = 0;
    bool runsToLeft = false, hasBoxes = false, isDrawnIn = false;
    double widest = 0;
    std::vector<Row> lines;
    mutable std::vector<std::vector<Part>> typeset;
};

bool hasLeftwardText(QStringView);                  // some of it is written from right to left

}  // namespace qorv
