// The two versions of a file between which lines are picked, and storing the version that the picked lines make. Serves commits
// and the staging of single lines.

#pragma once

#include "git/committing/PickedLines.h"
#include "git/committing/SeenChange.h"
#include "git/status/FileChange.h"
#include "platform/files/location.h"

namespace qorv::WorkingTree {

struct FileVersions {
    Sides sides;
    bool keepsBytes = false;                       // whatever Git converts in other files, it stores this one as it is
    bool isHalf = false;                           // a program is about to write more: what is missing has not gone
};

// They refuse, with a `Failure`, files whose lines cannot be picked: links, submodules, UTF-16, and what
// Git keeps in another form than the disk has it.
FileVersions versionsToCommit(const FileChange& change, const Location& repo);         // the last commit and the disk
// What Git has staged for the commit of a merge or the like, and the disk. Nothing that is staged can be left out.
FileVersions versionsToMerge(const FileChange& change, const Location& repo);
FileVersions versionsToStage(const FileChange& change, const Location& repo);          // or, of a staged change, commit and index

// The version on the disk beside that of another commit. None: it has no such file.
std::optional<Sides> besideCommit(const QString& commit, const QString& path, const QByteArray& onDisk, const Location& repo);

// The version on the disk without the changes that are left out. None: it is no longer clear where these stand.
std::optional<QByteArray> withoutLeftOut(const SeenChange& seen, const Sides& sides);
// The same for the next commit. Lines that commits had changed before they were taken back are in it as those had them, also
// where the user has changed them again and leaves that out.
std::optional<QByteArray> toCommit(const SeenChange& seen, const Sides& sides, const Location& repo);

// Makes the bytes a version of the file that Git keeps, converted as Git would convert the file itself. Answers with the
// name of the object.
QString storeVersion(const QByteArray& bytes, const QString& path, bool keepsBytes, const Location& repo);

// "100755" or "100644", as Git would have it from the disk. Without files that are gone, and without any where it doesn't look.
QHash<QString, QString> modesOnDisk(const QStringList& paths, const Location& repo);

// "100644" or "100755" of an index entry; nothing for links and submodules, whose lines nobody can pick.
std::optional<QString> ordinaryMode(const QString& entry);

}  // namespace qorv::WorkingTree
