// The passage around an edit, parsed by itself: so that even in a long text it can be tried out what an edit would make of its
// lines.
//
// It begins and ends at blank lines outside of all lists, quotes and blocks. The edit changes nothing beyond them, unless the
// last one becomes part of a block (`endsOpen`).

#pragma once

#include "markdown/MarkdownDocument.h"

namespace qorv {

class EditedPassage {
   public:
    EditedPassage(const MarkdownDocument& document, QStringView text, const Range& edited);

    Range lines;                                   // in the whole document

    struct Tried {
        QString text;
        MarkdownDocument document;
        int offset = 0, line = 0;                  // add these to places in the whole text to get the ones here
        bool endsOpen = false;                     // the edit would change what stands behind the passage
    };
    // The passage with another text in place of a range.
    Tried with(const Range& range, QStringView written) const;

   private:
    const MarkdownDocument& document;
    const QStringView text;
    Range range;
    QString before, behind;                        // definitions of links that the passage may use, from the text around it
};

}  // namespace qorv
