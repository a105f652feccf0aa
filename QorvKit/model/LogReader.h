// Reads what a log shows from Git, as far as it is wanted. Belongs on workers, one call at a time.

#pragma once

#include "git/history/CommitStream.h"
#include "git/history/GraphLayout.h"
#include "model/LogQuery.h"

#include <QHash>

#include <vector>

namespace qorv {

// Rows of a log from one place on, ready to be shown.
struct LogRows {
    int from = 0;
    QList<Commit> commits = {};
    QList<GraphRow> graph = {};                    // one for each commit; none when the query leaves commits out
    QHash<QString, int> places = {};               // in the whole log, by hash
    int lanes = 1;                                 // of the widest row

    void append(LogRows next);                     // in place of what is there from `next.from` on
};

class LogReader {
   public:
    // `onTop` stands above all others, wherever its own place is.
    LogReader(const LogQuery&, const Location& repo, const std::optional<Commit>& onTop = {});

    // What is new, until the log has `count` rows. The hits of a search are told as they come: then more calls are needed.
    LogRows read(int count);
    LogRows readAll(int count);                    // the same in one go

    bool has(int count);                           // nothing will change any more in so many rows
    bool isOver() const;
    std::optional<QString> problem() const;        // why Git stopped too early
    QMap<QString, QString> names() const;          // by hash: what the file of a history was called there
    void rest();                                   // for a log that nobody scrolls: ends its Git until it is needed again

   private:
    // One of the walks through the history that together find what is searched for.
    struct Walk {
        Git::CommitStream stream;
        QList<Commit> found = {};
    };
    void begin();
    QStringList start() const;
    void search(const QString& text);
    void followFile(const HistoryFilter&);
    void followLines(const HistoryFilter&);
    LogRows readOn(int count);
    LogRows readSearch(int count);
    Walk* latest();
    bool isSettled(const QList<Commit>& rows, int count);
    QList<Commit> joined(int count) const;
    bool searches() const;
    LogRows rowsOf(const QList<Commit>& commits);

    LogQuery query;
    Location repo;
    bool hasBegun = false;
    std::vector<Walk> walks;
    std::optional<Commit> onTop;                   // or the one whose hash was typed
    QMap<QString, QString> fileNames;
    GraphLayout layout;
    int given = 0;                                 // rows
    QList<Commit> hits;                            // the same, of a search: others may still come between them
};

}  // namespace qorv
