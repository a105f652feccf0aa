// What the Find in Files popup shows: the lines of all files that hold a text, as Git finds them, and the file of the selected
// one. A new search ends the running one at once. Each opening searches anew: files, project and the viewer's text may be others.

#pragma once

#include "git/Grep.h"
#include "platform/tasks/error.h"
#include "platform/tasks/errand.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/taskslot.h"
#include "platform/tasks/timers.h"
#include "platform/text/pattern.h"
#include "platform/text/text.h"
#include "view/focustoken.h"

#include <QPointer>
#include <QSet>
#include <QUuid>

#include <memory>
#include <optional>

namespace qorv {

class AppStore;
class CodeScrollContainer;
class DiffDocument;
class Project;

class FindInPathModel : public std::enable_shared_from_this<FindInPathModel> {
   public:
    struct Hit {
        QUuid projectID;
        QString path;
        LineNumber line;
        QString text;                              // without its indentation, and without much of what stands before a late match
        std::optional<TextRange> match;            // in `text`
        int column = 0;                            // where the first match begins in the line
    };

    std::weak_ptr<AppStore> store;

    Observed<QString> query;                       // written by `setQuery`
    Observed<GrepOptions> options;                 // written by `setOptions`; the mask alone starts no search
    Observed<bool> allProjects = false;
    Observed<FocusToken> focusToken;               // of the search field

    Observed<QList<Hit>, Always> hits;             // at most 3,000
    Observed<int> fileCount = 0;
    Observed<int> selected = 0;
    Observed<int> generation = 0;                  // grows with each search
    Observed<bool> isSearching = false;
    Observed<bool> isTruncated = false;            // there may be more
    Observed<std::optional<QString>> errorText;    // why there are none
    Observed<QStringList> unsearched;              // projects that could not be searched, or not to their end

    Observed<std::shared_ptr<DiffDocument>> previewDocument;
    Observed<QString> previewPath;

    void open(const std::optional<QString>& query);      // the store shows it. None: the last one again, at the hit chosen then
    void close();                                  // ends the search

    bool canSearch() const;                        // the text is long enough
    void setQuery(const QString&);                 // searches a moment later
    void setOptions(const GrepOptions&);           // at once
    void setAllProjects(bool);                     // at once
    void search();

    void moveSelection(int step);                  // not around the ends
    void select(int hit);
    void openSelected();                           // as soon as there is a hit, unless its user goes on in the search

    void attachPreview(CodeScrollContainer&);      // tells the popup's canvas what to show

   private:
    using Projects = QList<std::shared_ptr<Project>>;
    Task<> searchIn(Projects, QString text, GrepOptions);
    Task<> searchOnMachine(Projects, QString text, GrepOptions);         // one after the other
    void append(const QList<Hit>&);
    void tell();                                   // what was appended
    bool findAgain(int from);
    void answerReturn();
    void searchAgain();                            // and select the same hit
    Projects searchedProjects() const;

    void updatePreview();
    void revealHit();
    void clearPreview();

    Timer delayed, telling;
    TaskSlot searching, loading, marking;
    std::optional<Pattern> matcher;                // of the last search
    std::optional<Error> problem;                  // the first one of the last search
    std::optional<Location> unreached;             // a host that did not answer in it: once it does, everything is searched again
    QSet<QString> files;                           // those with hits
    QList<Hit> untold;                             // the popup is built anew some 20 times a second, however fast they come
    std::optional<Hit> lastChosen;                 // in the search before; to be selected again unless the user moves
    bool isViewerSaved = false;                    // since the popup has opened
    std::optional<Errand> returned;                // Return waits for the first hit, or the one last chosen

    QPointer<CodeScrollContainer> container;
    struct Shown {
        QUuid projectID;
        QString path;
        int generation = -1;                       // a file may have changed since the last search
        bool operator==(const Shown&) const = default;
    };
    Shown shown;                                   // in `previewDocument`
};

}  // namespace qorv
