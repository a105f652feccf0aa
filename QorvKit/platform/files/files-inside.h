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

FileInfo describe(const struct stat&);

// Up to `most` bytes from where the descriptor stands; nothing on an error, which `errno` then tells.
std::optional<QByteArray> readAll(int descriptor, qint64 most);
bool writeAll(int descriptor, QByteArrayView);

// The working folders of processes that have ended without removing them.
QStringList foldersOfDeadProcesses();

// An unused name in the folder of `path`, for what will be renamed over it.
QString nameBeside(const QString& path);

}  // namespace qorv::files
