// What the sources of `files` share. Not for others.

#pragma once

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/descriptor.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>

namespace qorv::files {

// The error for what just failed with `errno`: "“notes.txt” could not be saved: the disk is full."
inline Error failure(const QString& english, const QString& chinese, const QString& path, int code = errno) {
    return {fill(say(english, chinese), shownPath(lastName(path)), systemReason(code)), code};
}

Error notSaved(const QString& path, int code = errno);

FileInfo describe(const struct stat&);

// Doesn't wait for the writer of a FIFO, but for whoever has borrowed the file, as this program does while it compares and saves.
Descriptor openFile(const QString& path, int flags);

// Up to `most` bytes from where the descriptor stands; nothing on an error, which `errno` then tells.
std::optional<QByteArray> readAll(int descriptor, qint64 most);
bool writeAll(int descriptor, QByteArrayView);

// Puts `now` in the place of `old`, all that the open file holds, or brings that back.
// `isLeased`: others have to wait for the file, and whoever does so by now goes first.
InPlaceResult overwrite(int file, const QString& path, const QByteArray& old, const QByteArray& now, bool isLeased = false);
void syncLater(int file);                          // opens it once more, so nobody may hold it
bool awaitSync(int file);                          // true: that was going on, and has ended

// The working folders of processes that have ended without removing them.
QStringList foldersOfDeadProcesses();

// An unused name in the folder of `path`, for what will be renamed over it.
QString nameBeside(const QString& path);

}  // namespace qorv::files
