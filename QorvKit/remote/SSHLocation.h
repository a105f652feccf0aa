// Folders on hosts as people type and read them, and as the host itself calls them.

#pragma once

#include "platform/files/location.h"

#include <optional>

namespace qorv {

struct SSHLocation {
    SSHTarget target;
    QString path;                                  // "/srv/app", "D:/code"; from the home folder: "code/app" or empty
    bool fromHome = false;

    // "me@server:code/app" or "ssh://me@server:2222/srv/app"; nothing when it is neither.
    static std::optional<SSHLocation> parse(const QString& text);
    QString displayText() const;                   // "me@server:~/code/app"
    QString shellPath() const;                     // one word for a POSIX shell, which puts in the home folder
    bool operator==(const SSHLocation&) const = default;
};

QString displayLocation(const Location& location);                       // "me@server:/srv/app"; a local path as it is
QString hostPath(const Location& location);                              // "D:/code" where the location has "/D:/code"
bool hasDriveLetterPrefix(const QString& path);                          // "d:\code"
QString windowsDrivePath(const QString& path);                           // "/D:/code" without its slash; others unchanged

}  // namespace qorv
