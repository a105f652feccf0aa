#include "git/files/MovedByOthers.h"

#include "git/committing/IndexEntries.h"
#include "git/history/Changes.h"
#include "platform/files/files.h"
#include "platform/tasks/quietly.h"

#include <chrono>
#include <thread>

namespace qorv::WorkingTree {

namespace {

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
    // A host would take as long to look for each of them as to tell of all that was renamed.
    const auto isThere = [&](const KnownFile& file) {
        return !repo.isRemote() && files::info(repo.child(file.path).path()).has_value();
    };
    QList<KnownFile> gone = files;
    gone.removeIf(isThere);
    if (gone.isEmpty()) return {};

    QHash<QString, QString> moved;
    const bool isOtherCommit = before && now.headOID && before != now.headOID;
    if (isOtherCommit) {
        const auto renamed = quietly([&] { return Git::renamesBetween(*before, *now.headOID, repo); });
        for (const KnownFile& file : gone)
            if (renamed.contains(file.path)) moved.insert(file.path, renamed[file.path]);
    }
    gone.removeIf([&](const KnownFile& file) { return moved.contains(file.path) || file.contents.isEmpty(); });
    if (gone.isEmpty() || repo.isRemote()) return moved;

    QStringList changed;
    if (isOtherCommit) {
        const auto between = quietly([&] { return changesBetween(*before, *now.headOID, repo); });
        for (const auto& [path, change] : between.asKeyValueRange())
            if (!change.from) changed.append(path);
    }
    for (const FileChange& change : now.changes) changed.append(change.path);
    QHash<QString, QString> found;
    for (const KnownFile& file : gone)
        if (const auto place = fileWith(file.contents, changed, repo)) found.insert(file.path, *place);
    // Many editors only put the old version aside, or have written the new one beside it, and the file is back at once.
    for (int looks = 0; looks < 25 && !found.isEmpty(); ++looks) {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        found.removeIf([&](const auto& entry) { return isThere({entry.key()}); });
    }
    moved.insert(found);
    return moved;
}

}  // namespace qorv::WorkingTree
