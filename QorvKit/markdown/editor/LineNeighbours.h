// Keeps the lines around an edit of a Markdown text what they are: without a blank line between them, a paragraph might become
// part of the list above, or a heading.

#pragma once

#include "markdown/editor/EditedPassage.h"

#include <map>
#include <optional>
#include <vector>

namespace qorv {

// An edit as it is to be written: a text in place of a range, and where each character of the range stands in it.
struct WrittenEdit {
    Range range;
    QString text;
    int caret = 0;                                 // counts in the new text, as all places do
    std::vector<int> places;                       // for each character of the range, and for its end

    int placeOf(int old) const;
};

// An edit while it is put together from several ranges that go and several texts that come.
struct EditDraft {
    std::vector<Range> gone;
    std::map<int, QString> coming = {};            // each text comes in front of this place
    // `comingBeforeCaret`: how many characters of the text that comes there stand before it.
    int caret = 0, comingBeforeCaret = 0;

    void put(int at, const QString& words, bool isBeforeCaret);
    bool isGone(Range range) const;
    WrittenEdit written(QStringView text) const;
};

bool isRunningText(MarkdownDocument::Kind kind);   // paragraphs and their like: two such lines can be joined into one
bool beginsItem(const MarkdownDocument& document, int line);
// Whether what is left of the first and the last line of the range can stand in one line.
bool canJoin(const MarkdownDocument& document, QStringView text, const Range& gone);

class LineNeighbours {
   public:
    // `keptLine`: the start of a line inside of the edit that has to stay a line of the same kind.
    LineNeighbours(const MarkdownDocument& document, QStringView text, const Range& edited, std::optional<int> keptLine = {});

    // The edit with the blank lines that it needs around it. None: blank lines don't help.
    std::optional<WrittenEdit> separate(const EditedPassage& passage, const EditDraft& draft) const;

   private:
    bool isWhole() const;                          // the edit takes whole lines, and the line behind them stays
    bool lastIsKept() const;
    QString blankLike(int line) const;
    Range joinedLines() const;                     // of the last paragraph, when only breaks are deleted in front of it
    bool areKept(const EditedPassage& passage, const WrittenEdit& written) const;
    std::vector<int> newUnderlines(const EditedPassage& passage, const WrittenEdit& written) const;

    const MarkdownDocument& document;
    const QStringView text;
    const Range edited;
    const std::optional<int> keptLine;
    const int first, last;                         // the lines that it touches
};

}  // namespace qorv
