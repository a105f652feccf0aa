#include "git/branches/UnknownFiles.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Revisions.h"
#include "git/WorkingTree.h"
#include "git/committing/IndexEntries.h"
#include "git/files/Folders.h"
#include "git/history/Changes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Git {

namespace {

void refuse(const QStringList& unknown) {
    if (unknown.isEmpty()) return;
    // The words that Git uses, so that the same dialog explains it.
    throw WorkingTree::Failure{
        {.text = "error: The following untracked working tree files would be overwritten by Git:\n\t" + unknown.join("\n\t"),
         .isOutput = true}};
}

// Throws when there are any among the files. `kind`: options of `ls-files`.
void refuseUnknown(const QStringList& kind, const QStringList& files, const Location& repo) {
    refuse(unknownAmong(files, repo, kind));
}

const QStringList ignored = {"--ignored", "--exclude-standard"};        // Git itself refuses to overwrite all other new files

// What lies in these places, or is a file where a folder above them comes. Of a host's places Git is asked anyway.
QStringList presentAt(const QStringList& places, const Location& repo) {
    QStringList found = places;
    if (!repo.isRemote()) found.removeIf([&](const QString& path) { return !files::info(repo.child(path).path()); });
    return found + WorkingTree::filesInTheWay(places, repo);
}

// `writing` is a command that lists the files to be written. Those that HEAD has renamed since one of `bases` are written under
// their new names.
void refuseLoss(const QStringList& writing, const Location& repo, const QStringList& kind = ignored,
                const QStringList& bases = {}) {
    const auto filesOf = [&](const QString& form) {
        const QStringList command = QStringList{writing.first(), "--name-only", "--no-renames", "-z", form} + writing.sliced(1);
        // If this fails, the command that follows fails as well, and tells the reason.
        return quietly([&] { return namesIn(runData(command + QStringList("--"), repo)); });
    };
    QStringList written = filesOf("--ignore-submodules=none");
    written.removeDuplicates();
    const auto tracked = WorkingTree::indexEntries(written, repo);       // asked for all at once, which is fast
    written.removeIf([&](const QString& path) { return tracked[path].has_value(); });
    QStringList unknown = unknownAmong(presentAt(written, repo), repo, kind);
    if (unknown.isEmpty()) return;
    for (const QString& base : bases) {
        const auto renamed = quietly([&] { return renamesBetween(base, "HEAD", repo); });
        written.removeIf([&](const QString& path) { return renamed.contains(path); });
    }
    if (!bases.isEmpty()) unknown = unknownAmong(presentAt(written, repo), repo, kind);
    // The folder of a submodule stays when its commit goes, and Git takes it over again as it is.
    const auto isRepository = [](const QString& path) { return path.endsWith('/'); };
    if (std::ranges::any_of(unknown, isRepository)) {
        const QStringList ordinary = filesOf("--ignore-submodules=all");
        unknown.removeIf([&](const QString& path) {
            const QString name = path.chopped(1);
            return isRepository(path) && written.contains(name) && !ordinary.contains(name);
        });
    }
    refuse(unknown);
}

}  // namespace

QStringList unknownAmong(const QStringList& files, const Location& repo, const QStringList& options) {
    const QStringList command = QStringList{literalPathspecs, "ls-files", "--others", "-z"} + options + QStringList("--");
    QStringList unknown;
    for (const QStringList& batch : batches(files)) unknown += namesIn(runData(command + batch, repo));
    return unknown;
}

void refuseToOverwrite(const QStringList& files, const Location& repo) { refuseUnknown({}, files, repo); }

// All new files, since `git reset` names only the first of them, in other words.
void refuseLossByMoving(const QString& to, const Location& repo) {
    refuseLoss({"diff", "--diff-filter=A", "HEAD", to}, repo, {});
}

// Also where HEAD no longer has a file that the other side has edited: that becomes a conflict, for which Git writes it.
void refuseLossByMerging(const QString& other, const Location& repo) {
    if (const auto base = mergeBase("HEAD", other, repo))
        refuseLoss({"diff", "--diff-filter=d", *base, other}, repo, ignored, {*base});
}

void refuseLossByReplaying(const QString& after, const QString& onto, const Location& repo) {
    refuseLossByMoving(onto, repo);
    // commit by commit: a file may be added by one and be gone in a later one
    refuseLoss({"log", "--format=", "--diff-filter=d", after + "..HEAD"}, repo);
}

void refuseLossByPicking(const QStringList& commits, const Location& repo) {
    QStringList bases;
    for (const QString& commit : commits) bases.append(commit + '^');
    refuseLoss(QStringList{"log", "--no-walk", "--format=", "--diff-filter=d"} + commits, repo, ignored, bases);
}

void refuseLossByReverting(const QStringList& commits, const Location& repo) {
    refuseLoss(QStringList{"log", "--no-walk", "--format=", "--diff-filter=a"} + commits, repo, ignored, commits);
}

// The operation may have deleted files that HEAD still has.
void refuseLossByGoingBack(const QString& to, const Location& repo) {
    refuseLoss({"diff", "--cached", "--diff-filter=D", to}, repo, {});
}

void refuseLossByApplying(const QString& stash, const Location& repo) {
    const QString base = stash + "^1";
    refuseLoss({"diff", "--diff-filter=d", base, stash}, repo, ignored, {base});
}

void removeUnknown(const QStringList& files, const Location& repo) {
    for (const QStringList& batch : batches(files))
        runData(QStringList{literalPathspecs, "clean", "--quiet", "--force", "-x", "--"} + batch, repo);
}

UnknownFiles unknownFilesInPlaceOf(const std::optional<QString>& revision, const Location& repo) {
    QSet<QString> missing, foldersAbove, tops;
    QStringList arguments = {"diff", "--name-only", "--no-renames", "--diff-filter=D", "-z"};
    if (revision) arguments << *revision;
    const QByteArray output = runData(arguments << "--", repo);
    for (const QByteArrayView record : records(output)) {
        const QString path = pathFromBytes(record);
        missing.insert(path);
        for (const QString& folder : ancestorPaths(path)) foldersAbove.insert(folder);
        tops.insert(path.section('/', 0, 0));
    }

    UnknownFiles found;
    for (const QStringList& batch : batches(tops.values())) {
        const QByteArray others = runData(QStringList{literalPathspecs, "ls-files", "--others", "-z", "--"} + batch, repo);
        for (const QByteArrayView record : records(others)) {
            const QString path = pathFromBytes(record);
            const bool isRepository = path.endsWith('/');
            const QString name = isRepository ? path.chopped(1) : path;
            const bool isSame = missing.contains(name);
            const bool isOther =
                foldersAbove.contains(name) ||
                std::ranges::any_of(ancestorPaths(name), [&](const QString& folder) { return missing.contains(folder); });
            if (isRepository && (isSame || isOther))
                throw WorkingTree::Failure{{fill(say("The repository “%1” is in the way.", "仓库“%1”挡住了操作。"), shownPath(name))}};
            if (isSame) found.sameKind.append(name);
            if (isOther) found.otherKind.append(name);
        }
    }
    return found;
}

void refuseWhatAStashForgets(const Location& repo) {
    const auto [ofCommit, ofIndex] = inParallel([&] { return unknownFilesInPlaceOf("HEAD", repo); },
                                                [&] { return unknownFilesInPlaceOf({}, repo); });
    for (const QStringList& files : {ofCommit.otherKind, ofIndex.otherKind}) {
        if (files.isEmpty()) continue;
        const QString loss = say("“%1” would be lost: Git still has something of another kind in its place. Stage it first.",
                                 "“%1”会丢失：Git 在它的位置上仍记录着另一种内容。请先暂存它。");
        throw WorkingTree::Failure{{fill(loss, shownPath(files.first()))}};
    }
}

void refuseWhatStopsAnAutostash(const Location& repo) {
    refuseUnknown({"--exclude-standard"}, unknownFilesInPlaceOf("HEAD", repo).sameKind, repo);
}

}  // namespace qorv::Git
