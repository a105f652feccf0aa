// The blocks of a whole document, one below the other. Every line's height is known at any time; nothing is estimated.
//
// Mostly a line has a block of its own. Where a text flows on over a line's end, the lines share the block of the first.

#pragma once

#include "diff/EditableText.h"
#include "richtext/TextBlock.h"

#include <functional>
#include <memory>
#include <vector>

namespace qorv {

class TextStack {
   public:
    struct Line {
        std::shared_ptr<TextBlock> block;          // none: it goes on in that of the line before
        int start = 0;                             // where its text begins in the block
    };

    // The new lines bring whole blocks: none reaches over an end of the edit.
    void replace(const LineEdit& edit, std::vector<Line> lines);
    void setWidth(double width);
    void forgetOutside(double top, double bottom); // what was typeset there

    int lineCount() const { return int(lines.size()); }
    const Line& line(int index) const { return lines[size_t(index)]; }
    double height() const { return tops.back(); }
    double top(int line) const { return tops[size_t(line)]; }              // of its block
    int lineAt(double y) const;                    // the first one of the block there; before and after all: the outermost

    int firstLine(int line) const;                 // of the lines that share its block
    int endLine(int line) const;                   // behind the last of them
    TextBlock& block(int line) const { return *lines[size_t(firstLine(line))].block; }
    int positionInBlock(LinePosition at) const { return lines[size_t(at.line)].start + at.column; }
    LinePosition fromBlock(int line, int position) const;                  // the line may be any of the block's

   private:
    void sumUp(int from);

    std::vector<Line> lines;
    std::vector<double> tops{0};                   // of each line, and the end
};

}  // namespace qorv
