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

    // The next ones, until there are `count` in all. Where commits are rare they are told as they come:
    // then more calls are needed.
    LogRows::Page read(int count);
    LogRows readAll(int count);                    // the same in one go

    // When the history of a file that was moved has been read to its end: all of it again, with what other branches did to the
    // file under its former names. Once; nothing when there is nothing to add.
    std::optional<LogRows> readAcrossMoves();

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
    QStringList fileStart() const;
    LogRows::Page rowsOf(const QList<Commit>& commits);

    LogQuery query;
    Location repo;
    bool hasBegun = false;
    Git::CommitStream stream = Git::CommitStream::none();
    QList<Commit> found;                           // was read from it already
    std::optional<Commit> onTop;                   // or the one whose hash was typed
    QMap<QString, QString> fileNames;
    bool followsFile = false;                      // by one name at a time
    QList<Commit> followed;
    GraphLayout layout;
    int given = 0;                                 // rows
};

}  // namespace qorv
