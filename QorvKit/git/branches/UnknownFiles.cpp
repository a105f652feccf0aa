#include "git/branches/UnknownFiles.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/WorkingTree.h"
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

// `writing` is a command that lists the files to be written.
void refuseLoss(const QStringList& writing, const Location& repo, const QStringList& kind = ignored) {
    const auto filesOf = [&](const QString& form) {
        const QStringList command = QStringList{writing.first(), "--name-only", "--no-renames", "-z", form} + writing.sliced(1);
        // If this fails, the command that follows fails as well, and tells the reason.
        return quietly([&] { return namesIn(runData(command + QStringList("--"), repo)); });
    };
    QStringList written = filesOf("--ignore-submodules=none");
    written.removeDuplicates();
    if (!repo.isRemote()) written.removeIf([&](const QString& path) { return !files::info(repo.child(path).path()); });
    QStringList unknown = unknownAmong(written, repo, kind);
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

void refuseLossByMerging(const QString& other, const Location& repo) {
    refuseLoss({"diff", "--diff-filter=A", "HEAD..." + other}, repo);
}

void refuseLossByReplaying(const QString& after, const QString& onto, const Location& repo) {
    refuseLossByMoving(onto, repo);
    // commit by commit: a file may be added by one and be gone in a later one
    refuseLoss({"log", "--format=", "--diff-filter=A", after + "..HEAD"}, repo);
}

void refuseLossByPicking(const QStringList& commits, const Location& repo) {
    refuseLoss(QStringList{"log", "--no-walk", "--format=", "--diff-filter=A"} + commits, repo);
}

void refuseLossByReverting(const QStringList& commits, const Location& repo) {
    refuseLoss(QStringList{"log", "--no-walk", "--format=", "--diff-filter=D"} + commits, repo);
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
