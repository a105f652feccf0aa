// What stands in front of the text of a line, and what that means for a selection: one that takes whole lines takes their marks
// along, any other leaves them where they are.

#pragma once

#include "markdown/MarkdownDocument.h"

namespace qorv {

int firstShown(const MarkdownDocument& document, QStringView text, int line);          // behind indentation, quote and list marks
int firstLetter(const MarkdownDocument& document, QStringView text, int line);         // also behind a heading's, shown at times
bool isAtStart(const MarkdownDocument& document, QStringView text, int place);         // nothing is shown in front of it

// What a further line of the same items and quotes begins with; `upTo`: only of those whose marks stand before that place.
QString furtherLine(const MarkdownDocument& document, QStringView text, int line);
QString furtherLine(const MarkdownDocument& document, QStringView text, int line, int upTo);
// What a line of a code block begins with, however it is written itself.
QString codeStart(const MarkdownDocument& document, QStringView text, int line);
// One level of indentation in the code block of a line, as far as it shows one.
QString codeIndent(const MarkdownDocument& document, QStringView text, int line);
QString withoutEndBlanks(QString line);

// What a selection comes to that somebody makes larger or smaller. It is whole lines when it runs from the start of one to that
// of another, or to the end of one; then it begins in front of the marks.
struct SelectionEnds {
    int anchor = 0, head = 0;
};
SelectionEnds wholeLines(const MarkdownDocument& document, QStringView text, SelectionEnds ends);

// What is typed over whole lines takes the place of their words: the marks of the first stay, and the end of the last. With all
// of the text selected somebody begins anew.
Range typedOver(const MarkdownDocument& document, QStringView text, const Range& selection);

}  // namespace qorv
