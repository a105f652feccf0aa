#include "git/files/MovedByOthers.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/history/Changes.h"
#include "platform/files/files.h"
#include "platform/tasks/quietly.h"
#include "remote/HostFiles.h"

namespace qorv::WorkingTree {

namespace {

QStringList addedBetween(const QString& before, const QString& now, const Location& repo) {
    const QStringList command{"diff", "--name-only", "-z", "--no-renames", "--diff-filter=A", before, now, "--"};
    return quietly([&] { return Git::namesIn(Git::runData(command, repo, {.startsByItself = true})); });
}

// None also where there are several: it could be any of them.
std::optional<QString> fileWith(const QByteArray& contents, const QStringList& paths, const Location& repo) {
    std::optional<QString> found;
    for (const QString& path : paths) {
        const QString place = repo.child(path).path();
        const auto info = files::info(place);
        if (!info || info->size != contents.size()) continue;
        if (files::read(place, contents.size(), files::Links::Refuse).bytes != contents) continue;
        if (found && found != path) return {};
        found = path;
    }
    return found;
}

}  // namespace

QHash<QString, QString> movedByOthers(const QList<KnownFile>& files, const std::optional<QString>& before, const RepoStatus& now,
                                      const Location& repo) {
    QList<KnownFile> gone = files;
    gone.removeIf([&](const KnownFile& file) { return HostFiles::attributes(repo.child(file.path)).has_value(); });
    if (gone.isEmpty()) return {};

    QHash<QString, QString> renamed, moved;
    QStringList candidates;
    for (const FileChange& change : now.changes) candidates.append(change.path);
    if (before && now.headOID && before != now.headOID) {
        renamed = quietly([&] { return Git::renamesBetween(*before, *now.headOID, repo); });
        candidates += addedBetween(*before, *now.headOID, repo);
    }
    for (const auto& [path, contents] : gone) {
        std::optional<QString> found;
        if (renamed.contains(path)) found = renamed[path];
        else if (!contents.isEmpty() && !repo.isRemote()) found = fileWith(contents, candidates, repo);
        if (found) moved.insert(path, *found);
    }
    return moved;
}

}  // namespace qorv::WorkingTree
