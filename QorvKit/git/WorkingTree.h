// What the program does to a working tree, its index and its branch on the user's behalf. Each subject has a header of its own;
// here is what they share.
//
// All functions of the namespace block and belong on workers, hold nothing between calls and take local repositories and those
// on hosts alike. Two of them at the same time on one repository get in each other's way, as two `git` commands do.

#pragma once

#include "git/Git.h"
#include "platform/files/location.h"
#include "platform/processes/environment.h"
#include "platform/tasks/error.h"

#include <QSet>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv::WorkingTree {

// A refusal of our own: `text` is the whole message. Trouble with Git is `Git::Failure`, with a host `SSHError`.
struct Failure : Error {};

// Runs "git --literal-pathspecs <arguments> -- <paths>" as often as long command lines demand; not at all without paths.
void git(const QStringList& arguments, const QStringList& paths, const Environment& environment, const Location& repo);

// The commit that is checked out. None means that there is no commit yet and nothing else: whatever keeps us from knowing is
// thrown, since "none" would make a commit of a few files delete all others.
std::optional<QString> head(const Location& repo);

QStringList trackedPaths(const QString& path, const Location& repo);       // the files that the index has there, or below
QSet<QString> headPaths(const QStringList& paths, const Location& repo);    // the files that the last commit has there, or below

}  // namespace qorv::WorkingTree
