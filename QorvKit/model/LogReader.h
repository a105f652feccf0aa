// Reads what a log shows from Git, as far as it is wanted. Belongs on workers, one call at a time.

#pragma once

#include "git/history/CommitStream.h"
#include "git/history/GraphLayout.h"
#include "model/LogQuery.h"
#include "model/LogRows.h"

namespace qorv {

class LogReader {
   public:
    // `onTop` stands above all others, wherever its own place is.
    LogReader(const LogQuery&, const Location& repo, const std::optional<Commit>& onTop = {});

    // The next ones, until there are `count` in all. Where commits are rare they are told as they come: then more calls are needed.
    LogRows::Page read(int count);
    LogRows readAll(int count);                    // the same in one go

    bool has(int count) const;                     // so many rows were read, or all that there are
    bool isOver() const;
    std::optional<QString> problem() const;        // why Git stopped too early
    QMap<QString, QString> names() const;          // by hash: what the file of a history was called there
    void rest();                                   // for a log that nobody scrolls: ends its Git until it is needed again

   private:
    void begin();
    QStringList start() const;
    void followFile(const HistoryFilter&);
    void followLines(const HistoryFilter&);
    LogRows::Page rowsOf(const QList<Commit>& commits);

    LogQuery query;
    Location repo;
    bool hasBegun = false;
    Git::CommitStream stream = Git::CommitStream::none();
    QList<Commit> found;                           // was read from it already
    std::optional<Commit> onTop;                   // or the one whose hash was typed
    QMap<QString, QString> fileNames;
    GraphLayout layout;
    int given = 0;                                 // rows
};

}  // namespace qorv
