// The blocks of a whole document, one below the other. A line is laid out when somebody asks for it, or there is time; until
// then its height is estimated.
//
// Mostly a line has a block of its own. Where a text flows on over a line's end, the lines share the block of the first.

#pragma once

#include "diff/EditableText.h"
#include "richtext/TextBlock.h"

#include <functional>
#include <limits>
#include <memory>
#include <vector>

namespace qorv {

class TextStack {
   public:
    ~TextStack();

    std::function<void(int line)> layOut;          // somebody asks for a line that is not yet: gives it its block

    // Changes. Places are right again after `settle`.
    void follow(const LineEdit& edit, const std::vector<double>& heights);             // estimated, one for each inserted line
    void forget(int line);                         // with those that share its block: they are to be laid out anew
    void setWidth(double width);                   // of all blocks, when somebody asks for them
    bool fit(int line);                            // to that width; false: it has no block yet
    // One for as many lines as there are starts: of each line's text in the block.
    void put(int line, std::shared_ptr<TextBlock> block, const std::vector<int>& starts);
    void repeat(int line);                         // what the line above it has, where both show nothing
    void settle();

    void forgetOutside(double top, double bottom); // what was typeset there

    int lineCount() const { return int(lines.size()); }
    bool isEstimated(int line) const { return lines[size_t(groupStart(line))].isEstimated; }
    Range sharing(int line) const;                 // the lines that have one block with it
    double height() const { return tops.back(); }
    double top(int line) const { return tops[size_t(line)]; }              // of its block
    int lineAt(double y) const;                    // the first one of the block there; before and after all: the outermost

    // These lay out the line.
    int firstLine(int line) const;                 // of the lines that share its block
    int endLine(int line) const;                   // behind the last of them
    const TextBlock& block(int line) const;
    int positionInBlock(LinePosition at) const;
    LinePosition fromBlock(int line, int position) const;                  // the line may be any of the block's

   private:
    struct Line {
        std::shared_ptr<TextBlock> block;          // none: it goes on in that of the line before, or is still to be laid out
        int start = 0;                             // where its text begins in the block
        double height = 0;                         // of the block
        bool isEstimated = false;                  // there is no block yet, or one for another width
        bool goesOn() const { return !block && !isEstimated; }
    };
    int groupStart(int line) const;
    int groupEnd(int line) const;

    std::vector<Line> lines;
    std::vector<double> tops{0};                   // of each line, and the end
    std::vector<std::shared_ptr<TextBlock>> gone;
    double width = 0;
    static constexpr int unchanged = std::numeric_limits<int>::max();
    int changedFrom = unchanged;
    mutable Range asked;                           // among these lines some may be typeset
};

}  // namespace qorv
