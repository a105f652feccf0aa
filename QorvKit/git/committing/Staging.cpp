#include "git/committing/Staging.h"

#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/committing/FileVersions.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv::WorkingTree {

namespace {

// The mode of a file that the index does not hold: that of the last commit, else that on disk. Empty: no ordinary file.
QString modeOutsideIndex(const FileChange& change, const Location& repo) {
    if (change.stage == FileChange::Stage::staged) {
        const QStringList arguments = {Git::literalPathspecs, "ls-tree", "HEAD", "--", change.committedPath()};
        const QString mode = Git::run(arguments, repo).section(' ', 0, 0);
        if (!mode.isEmpty()) return ordinaryMode(mode).value_or(QString());
    }
    return modesOnDisk({change.path}, repo).value(change.path, "100644");
}

// The lines are staged (or unstaged) already, since they were picked twice before the viewer had shown the first time.
bool haveMoved(const QSet<ChangeLine>& lines, FileChange change, const Location& repo) {
    const bool unstages = change.stage == FileChange::Stage::staged;
    change.stage = unstages ? FileChange::Stage::unstaged : FileChange::Stage::staged;
    change.kind = !unstages && change.indexState == u'A' ? FileChange::Kind::added : FileChange::Kind::modified;
    return quietly([&] {
        const Sides sides = versionsToStage(change, repo).sides;
        return remap(lines, sides.oldText, sides.newText, sides.hunks).lost == 0;
    });
}

}  // namespace

QStringList touchedPaths(const QList<FileChange>& changes) {
    QStringList paths;
    QSet<QString> known;
    auto add = [&](QString path) {
        if (path.endsWith('/')) path.chop(1);      // a repository inside this one, as Git lists it
        if (known.contains(path)) return;
        known.insert(path);
        paths.append(path);
    };
    for (const FileChange& change : changes) {
        add(change.path);
        if (change.oldPath) add(*change.oldPath);        // also where the old name is staged as deleted
    }
    return paths;
}

bool isAnnounced(const FileChange& change) {
    // The last two: it looks like a file that is gone or has a twin. Git compares no other new file with those.
    const bool isNewOnDisk = QStringView(u"ARC").contains(change.worktreeState);
    return isNewOnDisk || (change.kind == FileChange::Kind::added && change.stage == FileChange::Stage::unstaged);
}

IndexSnapshot stage(const QList<FileChange>& changes, const Location& repo) {
    const QStringList paths = touchedPaths(changes);
    if (const auto done = repo.isRemote() ? addOnHost(paths, repo) : std::nullopt) return *done;
    IndexSnapshot snapshot{.before = indexState(paths, repo)};
    const IndexEntryMap madeWay = addToIndex(paths, repo);
    snapshot.before.insert(madeWay);
    snapshot.after = indexState(snapshot.before.keys(), repo);
    return snapshot;
}

IndexSnapshot unstage(const QList<FileChange>& changes, const Location& repo) { return resetIndex(touchedPaths(changes), repo); }

IndexSnapshot stageLines(const QSet<ChangeLine>& lines, const FileChange& change, const Location& repo) {
    const bool unstages = change.stage == FileChange::Stage::staged;
    const QString name = lastName(change.path);
    const Failure hasChanged{{fill(say("“%1” changed. Look at it again.", "“%1”变了，请再看一眼。"), name)}};

    auto [versions, before] =
        inParallel([&] { return versionsToStage(change, repo); }, [&] { return indexState({change.path}, repo); });
    const Sides& sides = versions.sides;
    const auto [chosen, lost] = remap(lines, sides.oldText, sides.newText, sides.hunks);
    if (chosen.isEmpty() && haveMoved(lines, change, repo)) return {};
    if (lost > 0 || chosen.isEmpty()) throw hasChanged;
    const QSet<ChangeLine> all = changeLines(sides);
    if (chosen.size() == all.size()) return unstages ? unstage({change}, repo) : stage({change}, repo);
    const auto bytes = compose(sides, unstages ? chosen : all - chosen);
    if (!bytes) throw hasChanged;

    const std::optional<QString> entry = before.value(change.path);
    const auto mode = ordinaryMode(entry ? *entry : modeOutsideIndex(change, repo));
    if (!mode) throw Failure{{fill(say("“%1” can only be staged whole.", "“%1”只能整个暂存。"), name)}};
    const auto [object, now] = inParallel([&] { return storeVersion(*bytes, change.path, versions.keepsBytes, repo); },
                                          [&] { return indexState({change.path}, repo); });
    if (now != before) throw hasChanged;           // another window or a terminal has staged more of the file meanwhile
    const IndexEntryMap after = {{change.path, *mode + ',' + object}};
    writeIndexEntries(after, repo);
    return {before, after};
}

}  // namespace qorv::WorkingTree
