// Finding text in what the viewer shows: in both sides of a comparison, in a text as it is written, or as it reads.
// It belongs to the viewer. Main thread only.

#pragma once

#include "diff/TextPosition.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/taskslot.h"
#include "view/focustoken.h"

#include <QList>
#include <QString>

#include <optional>

namespace qorv {

class ViewerModel;
struct FoundMatches;

class Find final {
   public:
    explicit Find(ViewerModel& viewer);

    Observed<bool> isVisible = false;              // the bar with the field
    Observed<QString> query;                       // call `update` after setting it
    Observed<int> count = 0;
    Observed<int> index = 0;                       // of the current match, from 1; 0: there is none
    Observed<FocusToken> focusToken;               // of the field
    bool hasKeyboard = false;                      // the field

    void show();                                   // looks for the selected text
    void close();
    void update(bool reveal);
    void step(int delta);                          // from match to match, around the ends

    // For the viewer, whose text has changed or is shown in another way.
    void searchAgain();
    void searchAnew();                             // the matches so far lie elsewhere now

   private:
    void showFound(const FoundMatches&, bool reveal);
    void showMatches(const QList<SearchMatch>& matches, const QList<SearchMatch>& byLine, int current);
    void mirrorMatches(bool reveals);              // into the live view
    void revealMatch();
    void selectMatch();
    bool isInSight(const SearchMatch& match) const;
    bool isForTyping() const;                      // the user edits the text, and goes on with that
    std::optional<SearchMatch> start() const;      // where a search goes on; none: at what is in sight

    ViewerModel& viewer;
    std::optional<SearchMatch> lookedAt;           // last
    QString wordsLookedAt;                         // the query that has led there
    TaskSlot searching;
    bool revealsFound = false;                     // the running search was typed
};

}  // namespace qorv
