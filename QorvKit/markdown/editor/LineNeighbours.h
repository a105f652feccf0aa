// An edit on its way into a Markdown text, and the lines around it, which have to stay what they are.

#pragma once

#include "markdown/editor/EditedPassage.h"

#include <map>
#include <optional>
#include <vector>

namespace qorv {

// A text in the place of a range, and where the units of that range stand in it.
struct WrittenEdit {
    Range range;
    QString text;
    int caret = 0;                                 // in the new text, as all places
    std::vector<int> places;                       // of each unit of the range, and of its end

    int placeOf(int old) const;
};

// What goes and what comes, until it is written down from left to right.
struct EditDraft {
    std::vector<Range> gone;
    std::map<int, QString> coming = {};            // in front of these places
    int caret = 0, comingBeforeCaret = 0;          // of what comes at its place

    void put(int at, const QString& words, bool isBeforeCaret);
    bool isGone(Range range) const;
    WrittenEdit written(QStringView text) const;
};

bool isRunningText(MarkdownDocument::Kind kind);   // which two lines can share
bool beginsItem(const MarkdownDocument& document, int line);
// What is left of the first and the last line of a range can stand in one.
bool canJoin(const MarkdownDocument& document, QStringView text, const Range& gone);

class LineNeighbours {
   public:
    // `keptLine`: where the first line begins that stays one inside the edit.
    LineNeighbours(const MarkdownDocument& document, QStringView text, const Range& edited, std::optional<int> keptLine = {});

    // With blank lines between where they are needed. None: they don't help.
    std::optional<WrittenEdit> separate(const EditedPassage& passage, const EditDraft& draft) const;

   private:
    bool isWhole() const;                          // whole lines go, and the last one stays
    bool lastIsKept() const;
    QString blankLike(int line) const;
    bool areKept(const EditedPassage& passage, const WrittenEdit& written) const;
    std::optional<int> newUnderline(const EditedPassage& passage, const WrittenEdit& written) const;

    const MarkdownDocument& document;
    const QStringView text;
    const Range edited;
    const std::optional<int> keptLine;
    const int first, last;                         // the lines that it touches
};

}  // namespace qorv
