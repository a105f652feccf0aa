// How lines with HTML are shown: which of their characters are tags to be hidden, how the text between them looks, and where
// pictures stand. Only a small set of tags is known, those that Markdown files really carry; a block with any other is shown
// as source.

#pragma once

#include "markdown/MarkdownDocument.h"
#include "richtext/TextBlock.h"

#include <optional>
#include <vector>

namespace qorv {

// What the open tags around a text ask for.
struct HtmlStyle {
    bool bold = false, italic = false, code = false, underline = false, strike = false, marked = false;
    bool below = false, above = false, small = false;                      // sub, sup
    int heading = 0;
    std::optional<TextFrame::Align> align = {};
    QString link = {};
    bool operator==(const HtmlStyle&) const = default;
};

struct HtmlOpenTag {
    QString name;
    HtmlStyle style;                               // of what stands in it
};

struct HtmlPiece {
    enum class Kind { text, picture, tag };
    Kind kind = Kind::text;
    Range range;                                   // in the whole text
    HtmlStyle style = {};
    HtmlTag tag = {};                              // of a picture
    bool besideChip = false;                       // a tag that opens or closes code
    bool endsRow = false;                          // a line break with text behind it
};

struct HtmlLine {
    std::vector<HtmlPiece> pieces;                 // one after another
    TextFrame::Align align = TextFrame::Align::Natural;
    int heading = 0;
    bool isVisible = false;                        // it shows text or a picture
    bool isRule = false;
    bool endsBlock = true, startsBlock = false;
    bool flowsOn = false;                          // into the next line, as one paragraph
};

struct HtmlBlock {
    Range lines;                                   // of line numbers
    bool isKnown = true;                           // all of its tags are
    std::vector<HtmlLine> plans;                   // one for each line
};

// The spans of a line are handed in by their indices.
using SpansOfLine = std::function<std::span<const int>(int line)>;
// `around`: the tags that are open before the block, then those behind it. Markdown stands between them,
// and is centred as they are.
HtmlBlock htmlBlock(const MarkdownDocument& document, QStringView text, const Range& lines, const SpansOfLine& spans,
                    std::vector<HtmlOpenTag>& around);
HtmlLine inlineHtml(const MarkdownDocument& document, QStringView text, int line, const Range& within, const SpansOfLine& spans);

}  // namespace qorv
