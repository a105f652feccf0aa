// An open `git log`, read as far as somebody scrolls. Git waits in its full pipe, holds no lock, and goes on at the next call:
// neither the first commits nor later ones wait for it to walk the whole history.
//
// Belongs on workers, one call at a time; letting go of it never blocks.

#pragma once

#include "git/Git.h"
#include "git/history/Commit.h"
#include "git/history/SearchedText.h"

#include <QMap>

#include <chrono>
#include <memory>

namespace qorv::Git {

class CommitStream {
   public:
    enum class Kind {
        dense,                                     // nearly every commit is shown
        sparse,                                    // Git leaves most of them out: each one is worth telling at once
        ofFile,                                    // the same, with the name that the file had in each commit
    };
    // `arguments` choose the commits, as after `git log`. Without a commit, and for a revision that is gone, there are none.
    CommitStream(const QStringList& arguments, Kind, const Location& repo);
    static CommitStream ofFile(const QString& path, const QStringList& revisions, const Location& repo);   // beyond its renames
    // Those with a text in their message, or in their author's name or address.
    static CommitStream matching(const QString& text, const QStringList& arguments, const Location& repo);
    static CommitStream none();

    // The next ones, newest first. Fewer are the end, or all that came while `patience` lasted.
    QList<Commit> next(int count, std::optional<std::chrono::milliseconds> patience = {});
    bool isOver() const { return ended && ready.isEmpty(); }
    const std::optional<Error>& problem() const { return failed; }     // a damaged history ends too early, and says why
    const QMap<QString, QString>& names() const { return fileNames; }  // by hash

    void rest();                                   // ends Git; the next call starts it again where this one stopped

   private:
    void read(std::chrono::milliseconds wait);
    void readHost(int count);
    void readHitsOfHost(int count);
    QStringList hitsOfHost();
    void take(bool isEnd);
    bool isWanted(QByteArrayView record);
    void finish(const process::Output&);
    QStringList command() const;

    QStringList arguments;
    Kind kind;
    Location repo;
    QString text;                                  // that is looked for
    std::optional<SearchedText> wanted;            // the same, on this computer
    std::optional<QStringList> hits;               // the same, on a host: their hashes
    std::unique_ptr<process::Child> git;
    QByteArray pending;                            // from an unfinished record on
    QList<Commit> ready;
    QMap<QString, QString> fileNames;
    int given = 0;                                 // commits that were handed out, are ready or lack the text
    int repeated = 0;                              // to be dropped, since Git cannot skip them
    bool ended = false;
    std::optional<Error> failed;
};

}  // namespace qorv::Git
