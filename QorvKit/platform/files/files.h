// Files by path, with the promises that the program's data depends on. Blocks: workers only.
// What throws throws `Error` with a sentence for the user.

#pragma once

#include "platform/tasks/error.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <functional>
#include <optional>
#include <vector>

namespace qorv::files {

enum class Kind { File, Folder, Link, Other };
struct FileInfo {
    Kind kind = Kind::Other;
    qint64 size = 0;
    qint64 mtime = 0;                              // nanoseconds
    qint64 changed = 0;                            // the same, of the item itself: nobody can set it back
    uint mode = 0;
    quint64 device = 0, inode = 0;
};
struct Entry {
    QString name;
    Kind kind = Kind::Other;
};
// Another number for another content, also when size and time were taken over from it.
size_t versionOf(const FileInfo&);
enum class Links { Follow, Refuse };
enum class ReadState { Read, Absent, NotRegular, TooLarge, Failed };
struct Contents {
    ReadState state = ReadState::Failed;
    QByteArray bytes;
    FileInfo info;
    QString problem;                               // a sentence for the user, when the state is Failed
};
enum class InPlace { Written, Changed, Gone, Failed };
struct InPlaceResult {
    InPlace state = InPlace::Failed;
    QByteArray onDisk;                             // what the file holds now, when it is not what was written
    FileInfo info;
    QString problem;
};

std::optional<FileInfo> info(const QString& path);                // the item itself, never behind a link
std::optional<FileInfo> target(const QString& path);              // links followed
std::optional<std::vector<Entry>> list(const QString& folder);    // hidden ones too, links not followed, unsorted

bool exists(const QString& path);                                 // links followed
bool isFolder(const QString& path);                               // links followed
bool isFile(const QString& path);                                 // links followed
bool isExecutableFile(const QString& path);
bool isWritable(const QString& path);
bool isEmptyFolder(const QString& path);                          // hidden entries count
std::optional<QString> linkTarget(const QString& path);
bool sameItem(const QString& a, const QString& b);                // by device and inode

// The only way in the program to read somebody else's file: regular files only, size tested first, at most `limit` bytes.
// A cloned repository may hold `package.json -> /dev/zero` or a FIFO.
Contents read(const QString& path, qint64 limit, Links = Links::Follow);
QByteArray readHead(const QString& path, qint64 most);            // the first bytes; empty when there is nothing to read
QString stamp(const QString& path);                               // modification time and size; "absent" is a value of its own

// All or nothing. An existing file keeps its owner and mode; a new one has the given mode, less what the user's umask takes.
void writeAtomic(const QString& path, const QByteArray&, uint mode = 0666, Links = Links::Follow);
// The same for contents that come in pieces. When `produce` throws, nothing has changed.
using Write = std::function<void(QByteArrayView)>;
void writeAtomic(const QString& path, const std::function<void(const Write&)>& produce, uint mode = 0666, Links = Links::Follow);
void createFile(const QString& path, const QByteArray&, uint mode = 0666);      // fails when anything has the name
// Keeps inode, hard links, owner and mode. Other content than expected gives `Changed` with the bytes found.
InPlaceResult writeInPlace(const QString& path, const QByteArray& now, const QString& expectedSha256, qint64 limit,
                           Links = Links::Follow);

// Those of `writeInPlace` in killed processes; at start, before a file is opened.
void finishInterruptedWrites();

void copyItem(const QString& from, const QString& to);            // never replaces anything; links stay links
void copyContents(const QString& from, const QString& to);        // the bytes behind a link
void moveItem(const QString& from, const QString& to);            // never replaces anything
QStringList makeFolders(const QString& path, uint mode = 0777);   // returns what was missing, deepest first
void replaceItem(const QString& from, const QString& to);         // copy beside the target, then rename over it
void removeItem(const QString& path);                             // whole trees; never through a link; absent is fine
void removeEmptyFolders(const QStringList&);                      // errors are ignored
void touch(const QString& path);                                  // failure is ignored
void setTime(const QString& path, qint64 mtime);

}  // namespace qorv::files

namespace qorv {

// One folder a process below `cacheFolder()`, mode 0700, never a guessable name in /tmp. It holds compared texts, scratch
// folders and the only copies that an undo puts back. Throws when it cannot be made.
QString processTemporaryFolder();
QString newLocalFolder();                          // a fresh folder in it, which its caller removes
void removeProcessTemporaryFolder();               // at the end of the process
void sweepTemporaryFolders();                      // those of dead processes older than seven days; once at start
int unlinkedFile();                                // a descriptor of a nameless temporary file; its caller closes it

}  // namespace qorv
