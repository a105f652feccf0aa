// Which repositories a folder stands for, and why Git may refuse to open one.

#pragma once

#include "platform/files/location.h"

#include <QList>
#include <QString>

#include <optional>

namespace qorv::Git {

std::optional<Location> topLevel(const Location& folder);                    // of the repository around the folder, if any

std::optional<Location> gitDirectory(const Location& repo);                  // "…/.git", or elsewhere for a linked worktree
QString gitFolder(const QString& folder);                                    // the same on this machine, without asking Git

constexpr qsizetype mostRepositories = 60;         // that one folder may stand for

// The repository around the folder with those nested in it, or those found below the folder, `depth` levels deep.
QList<Location> discoverRepositories(const Location& folder, int depth);

QList<Location> repositoriesBelow(const Location& localFolder, int depth);   // those found so, without what is nested in them

bool hasRepositoryAt(const Location& localFolder, int level);            // so many levels down, outside of those above it

struct RepositoryProblem {
    QString message;
    std::optional<QString> command = {};           // makes Git trust a repository of another user
    bool operator==(const RepositoryProblem&) const = default;
};
std::optional<RepositoryProblem> repositoryProblem(const Location& folder);  // nothing: it opens, or is no repository at all
std::optional<RepositoryProblem> unsafeDirectoryHint(const QString& message, const Location& folder);      // from what Git said

}  // namespace qorv::Git
