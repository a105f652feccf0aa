// What a command does to a Markdown text: some replacements as one step of undo, and what is selected afterwards.

#pragma once

#include "diff/TextPosition.h"

#include <QString>

#include <vector>

namespace qorv {

struct MarkdownStep {
    struct Piece {
        Range range;                               // in the text as it is
        QString text;
        bool operator==(const Piece&) const = default;
    };
    std::vector<Piece> pieces;                     // ascending, without overlap; none: only the selection moves
    Range selection;                               // in the text as it is then; empty for a caret
    bool operator==(const MarkdownStep&) const = default;

    static MarkdownStep replacing(const Range& range, const QString& text) {
        const int caret = range.from + int(text.size());
        return {{{range, text}}, {caret, caret}};
    }
    static MarkdownStep moving(int caret) { return {{}, {caret, caret}}; }

    // One step that does what several have done to a text.
    static MarkdownStep between(const QString& before, const QString& after, const Range& selection);
    QString appliedTo(QString text) const;

    // What brings the old text back after a step of one piece; the caret stands behind it then.
    MarkdownStep undone(const QString& before) const {
        const auto& [range, text] = pieces.front();
        return replacing({range.from, range.from + int(text.size())}, before.sliced(range.from, range.length()));
    }
};

// Where a place of the old text stands after the pieces; one inside a piece goes to its start, one at an insertion behind it.
int placeAfter(const std::vector<MarkdownStep::Piece>& pieces, int place);

}  // namespace qorv
