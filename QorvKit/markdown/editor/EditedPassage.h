// The part of a text that an edit can reach, parsed by itself: so one can try in a long text what would become of its lines.
//
// It begins and ends at blank lines outside of all lists, quotes and blocks. What stands beyond them is the same whatever happens
// between, as long as the last one stays such a line.

#pragma once

#include "markdown/MarkdownDocument.h"

namespace qorv {

class EditedPassage {
   public:
    EditedPassage(const MarkdownDocument& document, QStringView text, const Range& edited);

    Range lines;                                   // of the whole document

    struct Tried {
        QString text;
        MarkdownDocument document;
        int offset = 0, line = 0;                  // of the whole text's first unit and line: add them to its places
        bool endsOpen = false;                     // what follows would be something else
    };
    // With another text in the place of a range.
    Tried with(const Range& range, QStringView written) const;

   private:
    const MarkdownDocument& document;
    const QStringView text;
    Range range;
    QString before, behind;                        // addresses that links in it may name
};

}  // namespace qorv
