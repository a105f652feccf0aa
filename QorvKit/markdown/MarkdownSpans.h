// The second pass over a Markdown text: finds emphasis, links, code and the like in the runs that MarkdownBlocks left,
// and adds them to the document in their final order.

#pragma once

#include "markdown/MarkdownBlocks.h"

#include <unordered_map>

namespace qorv {

class MarkdownSpans {
   public:
    MarkdownSpans(QStringView text, const MarkdownBlocks& blocks, MarkdownDocument& document);    // reads all runs

   private:
    using Style = MarkdownDocument::Span::Style;

    // A run of "*", "_" or "~" that may still open or close something. The living ones are linked, so that nobody
    // walks over those that are used up.
    struct Delimiter {
        int at, count, length;                         // the units that are left, and how many there were
        int previous, next;
        char16_t unit;
        bool canOpen, canClose;
    };
    struct Bracket {
        int at;                                        // of the "[" or "!"
        int delimiters;                                // as many stood before it
        bool isImage;
        bool holdsBracket = false;                     // then its text is no label
    };

    void readRun(std::span<const Range> segments);
    void readWords();
    void readTags();
    int readUnit(int at);                              // these return where reading goes on
    int readEscape(int at);
    int readCode(int at);
    int readFormula(int at);
    int readDelimiters(int at);
    int openBracket(int at);
    int closeBracket(int at);
    int readAngle(int at);
    int readTag(int at);
    int readAddress(int at, int prefix, bool hasScheme);
    void pairDelimiters(int bottom);

    int startOf(int position) const;                   // in the whole text
    int endOf(int position) const;
    void add(Style, Range opening, Range closing, int link = -1);
    void sortFrom(size_t first);

    const char16_t* text;
    const MarkdownBlocks& blocks;
    MarkdownDocument& document;

    // The run that is being read. It is a piece of the text wherever its segments are whole lines; else it is put
    // together in `joined`, and positions are mapped by its segments.
    const char16_t* s = nullptr;
    int size = 0;
    int offset = 0;
    bool isJoined = false;
    std::span<const Range> segments;
    std::u16string joined;
    std::vector<int> joinedStarts;

    int done = 0;                                      // before it everything belongs to something
    std::vector<Delimiter> delimiters;
    std::vector<Bracket> brackets;
    int deadBrackets = 0;                              // so many at the bottom hold a link, so they cannot become one
    bool hasTickPlaces = false;
    std::unordered_map<int, int> lastTicks;            // by length, once a run of backticks found no partner
    int noCommentFrom = -1;                            // no "-->" follows from there on
};

}  // namespace qorv
