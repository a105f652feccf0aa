// What is drawn around the text of a source line: indents, quote bars, list markers, panels and rules.

#pragma once

#include "markdown/MarkdownDocument.h"
#include "markdown/editor/MarkdownTheme.h"
#include "richtext/TextLook.h"

#include <memory>
#include <vector>

namespace qorv {

class MarkdownTable;

struct MarkdownMarker {
    enum class Kind : uchar { none, bullet, number, task };
    Kind kind = Kind::none;
    int number = 0;                                // as shown; of a bullet the number of lists around it
    bool isChecked = false;
    bool operator==(const MarkdownMarker&) const = default;
};

// Where a line stands because of the quotes and lists around it.
struct MarkdownPlace {
    double indent = 0;
    std::vector<double> quoteBars;                 // the left edge of each, the outermost first
    MarkdownMarker marker;
    double markerX = 0;
    bool operator==(const MarkdownPlace&) const = default;
};
// One for each line. Numbered items count on from the first one's number, whatever the source says.
class MarkdownPlaces {
   public:
    MarkdownPlaces(const MarkdownDocument& document, const MarkdownMetrics& metrics);
    const MarkdownPlace& operator[](int line) const { return all[size_t(ofLine[size_t(line)])]; }

   private:
    std::vector<MarkdownPlace> all{1};             // the first is that of most lines, at the edge
    std::vector<int> ofLine;
};

// The room between a line and the one above it where another block begins.
double markdownGap(const MarkdownDocument& document, int line, const MarkdownMetrics& metrics);

struct MarkdownLineLook {
    MarkdownPlace place;
    int quoteBarsAbove = 0;                        // that come down from the line above
    double gap = 0;                                // above the line; a part of the free room over its text
    double after = 0;                              // free below its text
    bool hasPanel = false;                         // the whole construct has: a code block, a table or HTML shown as source
    bool hasUnderline = false, isRule = false;
    bool isCollapsed = false;                      // a fence that only pads its panel, or a line drawn as part of another
    bool isWidthDependent = false;                 // made for the width of the column, not only broken to it
    bool flowsOn = false;                          // of HTML: the next line goes on in the same paragraph
    std::shared_ptr<const TextBox> preview = {};   // below the source of what is being edited
    std::shared_ptr<MarkdownTable> table = {};
    bool isDrawnLater = false;                     // the drawing is still being made
    bool isFigure = false;                         // the line shows the whole construct as one drawing
};

}  // namespace qorv
