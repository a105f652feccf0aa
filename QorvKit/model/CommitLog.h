// One history as a list shows it: its commits page by page with their lanes, which are selected, and what those say and changed.
// The Log of a project is one, the commit graph has another.
//
// Git is read on as far as somebody scrolls, from one `git log` that stays open. Main thread only.

#pragma once

#include "git/history/CombinedChanges.h"
#include "git/status/FileChange.h"
#include "model/CommitPlaces.h"
#include "model/LogReader.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"

#include <QMap>
#include <QSet>

#include <limits>

namespace qorv {

struct CommitDetails {
    QString hash;                                  // of the selected commit; of several, the one picked last
    QString message = {};                          // as it is shown; of several commits a line each
    QList<FileChange> files = {};
    std::optional<QString> problem = {};           // why they could not be read
    std::optional<QStringList> branches = {};      // that hold it; none: not known yet
    std::optional<QMap<QString, Git::CombinedFile>> combined = {};       // by path, of several commits

    bool operator==(const CommitDetails&) const = default;
};

class CommitLog {
   public:
    CommitLog(const Location& repo, int page, std::optional<int> most = {});         // `most`: it shows no more commits
    ~CommitLog();
    CommitLog(const CommitLog&) = delete;
    CommitLog& operator=(const CommitLog&) = delete;

    // ---- The commits ----

    Observed<LogQuery> query;                      // `show` and `search` change it
    Observed<LogRows, Always> commits;
    Observed<bool> isLoading = false;
    Observed<bool> hasMore = false;
    Observed<bool> isCapped = false;               // there are more than `most`
    Observed<std::optional<QString>> problem;      // why Git stopped reading too early, or could not begin
    bool isStale = false;                          // something has changed since it was read; for the owner, who calls `refresh`
    std::function<void()> onRead;                              // after each reading from the top

    // From the top, at least so many. Rows of another query go at once; otherwise they stay until the new ones are there.
    // `then` is not called when something else is shown, searched or put on top before; a `refresh` takes it over.
    void show(const LogQuery&, int atLeast = 0, std::function<void()> then = {});
    void refresh();                                // as far as it was read, or is being read
    // Selects a commit above all others, as long as it stays selected: its own place is too far down to be read.
    void putOnTop(const Commit&, std::function<void()> then);
    void search(const QString& text);              // once the typing has paused
    void more();                                   // the next page; called early, so that nobody waits for it
    void showRows(const LogRows&, bool isCut);     // found by the owner itself; `isCut`: there are more
    void clear();                                  // as if it had never been read
    bool wasRead() const { return reader != nullptr; }

    const GraphRow* row(int place) const;          // none while the query leaves commits out
    int lanes() const;                             // of the widest row
    std::optional<int> place(const QString& hash) const;
    QList<Commit> downTo(const QStringList& hashes) const;        // from the top to the last of them that is there
    QString pathAt(const QString& hash) const;     // what the file of a history was called in that commit

    // ---- Whose commits ----

    Observed<QList<LogAuthor>> authors;            // the busiest first
    Observed<std::optional<LogAuthor>> me;
    Task<> loadAuthors();                          // ends early where they take long: then they are there the next time

    // ---- The selection ----

    Observed<std::optional<QString>> selected;     // the commit whose details are shown
    Observed<QSet<QString>> selectedAll;           // when several are selected
    Observed<std::optional<CommitDetails>> details;
    void loadDetails(std::function<void()> then = {});
    std::optional<Commit> selectedCommit() const;
    QList<Commit> selectedCommits() const;         // two or more, else none
    std::function<std::optional<QString>()> choose;        // what to select when the selected commit is gone; none: the first

   private:
    struct Wish {
        int rows = 0;
        std::function<void()> then = {};
    };
    void read(std::shared_ptr<LogReader> from, Wish);
    void stopReading();
    Task<> readOn(std::shared_ptr<LogReader> from, int count);
    Task<> readAnew(std::shared_ptr<LogReader> from, int count);
    void replace(LogRows, CommitPlaces);
    void keepSelection();
    void loadBranches();

    const Location repo;
    const int page;
    const int most;

    std::shared_ptr<LogReader> reader;
    Wish wish;                                     // of the reading that goes on
    std::optional<Commit> onTop;
    CommitPlaces places;
    QMap<QString, QString> names;
    std::optional<qsizetype> endSeen;              // of so many rows, while more were being read
    bool wasCut = false;                           // the reading before this one
    TaskSlot reading;
    Timer typing;
    Timer idle;

    TaskSlot readingAuthors;
    Observed<bool> isReadingAuthors = false;
    struct History {
        QStringList revisions;
        QString tip;                               // its latest commit
    };
    std::optional<History> authorsOf;              // what they were read for

    TaskSlot readingDetails, readingBranches;
    double detailsAskedAt = -std::numeric_limits<double>::infinity();
};

}  // namespace qorv
