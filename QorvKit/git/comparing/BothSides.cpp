/*
 * Reads both sides of a comparison and brings them into forms that can be compared. Two kept
 * versions are read as blobs; with a working file, its conversions are looked up as well, and both
 * ways end in a `Raw`. `BothSides::read` then puts in the index version of a file that is not
 * checked out, replaces pointers by large files, or turns the stored side into the form on disk. A
 * diff by Git may start before all the bytes are here, and it must be dropped when the bytes it
 * compared are replaced.
 */
#include "git/comparing/BothSides.h"

#include "git/Git.h"
#include "git/committing/IndexEntries.h"
#include "git/comparing/Conversions.h"
#include "git/comparing/FileFormat.h"
#include "git/comparing/LargeFiles.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"

namespace qorv {

namespace {

using State = SideBytes::State;
using Kind = FileChange::Kind;

// Filled by position and unpacked by position in `BothSides::read`, so the order of the members
// matters.
struct Raw {
    SideBytes left = {}, right = {};
    Git::Conversions conversions = {};             // of the file in the working tree
    std::unique_ptr<Git::EarlyDiff> early = {};
};

// Null where no diff is started: on a host, with one side missing, or for pictures and known
// binary files. An empty right revision means the working file, which Git takes as a path after
// "--"; two stored versions are both named before it.
std::unique_ptr<Git::EarlyDiff> beginToCompare(const DiffRequest& request, const ComparedVersions& versions, qint64 size) {
    const ComparedVersion &left = versions.left, &right = versions.right;
    if (request.root.isRemote() || !versions.hasBoth() || isPicture(request.path) || isKnownBinary(request.path)) return {};
    const QString before = left.place().name();
    const QStringList names = right.revision.isEmpty() ? QStringList{before, "--", right.path}
                                                       : QStringList{before, right.place().name(), "--"};
    return std::make_unique<Git::EarlyDiff>(names, size, request.ignoreWhitespace, request.root);
}

// Both sides are read under one limit, so after a rename between kinds of files the smaller one
// holds for both.
qint64 mostBytes(const ComparedVersions& versions) {
    return std::min(mostShownBytes(versions.left.path), mostShownBytes(versions.right.path));
}

// The conversions stay at their defaults here, so two stored versions are never brought into the
// form on disk. The diff is started before the blobs are read, so that it need not wait for them.
Raw readKept(const DiffRequest& request, const ComparedVersions& versions) {
    const ComparedVersion &left = versions.left, &right = versions.right;
    if (!versions.hasBoth()) return {left.read(request.root), right.read(request.root)};
    auto early = beginToCompare(request, versions, 0);
    auto [before, after] = readBlobs(left.place(), right.place(), request.root, mostBytes(versions));
    return {std::move(before), std::move(after), {}, std::move(early)};
}

Raw readWithWorkingFile(const DiffRequest& request, const ComparedVersions& versions) {
    if (request.root.isRemote() && versions.hasBoth()) {
        WorkingSides sides = readFromHost(versions.left.place(), request.path, request.root, mostBytes(versions));
        return {std::move(sides.kept), std::move(sides.onDisk), sides.conversions};
    }
    Raw sides;
    // Runs beside the reading of the left side and starts the diff without waiting for it. The two
    // tasks write to different members of `sides`, which has to stay so.
    const auto readFile = [&] {
        std::tie(sides.right, sides.conversions) =
            inParallel([&] { return versions.right.read(request.root); },
                       [&] { return quietly([&] { return Git::conversionsOf(request.path, request.root); }); });
        const SideBytes& file = sides.right;
        // Only bytes that Git stores unchanged may be compared early. `Conversions` says nothing
        // of line endings, so a single CR is enough to hold the diff back.
        const bool isKeptAsItIs = sides.conversions == Git::Conversions() && file.state == State::read &&
                                  !file.bytes.contains('\r');
        return isKeptAsItIs ? beginToCompare(request, versions, file.size) : nullptr;
    };
    std::tie(sides.left, sides.early) = inParallel([&] { return versions.left.read(request.root); }, readFile);
    return sides;
}

// A file that is not checked out is not deleted.
bool isSkipped(const DiffRequest& request, const SideBytes& onDisk) {
    // The index is asked only when the file is absent and its kind does not already explain that.
    if (onDisk.state != State::absent || request.kind == Kind::deleted || request.kind == Kind::untracked) return false;
    const auto state = quietly([&] { return WorkingTree::indexState({request.path}, request.root); });
    return WorkingTree::isSkipped(state.value(request.path));
}

// The file as it would be on the disk if Git had stored it and written it again, without what a filter strips. None: the same as
// now.
std::optional<QByteArray> withoutStripped(const QByteArray& onDisk, const DiffRequest& request) {
    const QString path = "--path=" + request.path;
    // `-w` is needed because `cat-file` reads the object back from the repository. The index stays
    // as it is, but the object remains in the store.
    const QString object = Git::run({"hash-object", "-w", "--stdin", path}, request.root, {.input = onDisk}).trimmed();
    const QByteArray again = Git::runData({"cat-file", "--filters", path, object}, request.root);
    return again == onDisk ? std::nullopt : std::optional(again);
}

// Git may keep a file in another form. Reverting a change would write that to the disk.
void takeFormOnDisk(BothSides& sides, const Git::Conversions& conversions, const DiffRequest& request,
                    const ComparedVersion& kept) {
    const qint64 most = mostShownBytes(kept.path);
    // If there is no form for the disk, the stored bytes stay on the left.
    sides.left = readBlobForDisk(kept.revision, kept.path, request.path, request.root, most).value_or(sides.left);
    // What a filter strips when Git stores the file doesn't count as a change.
    if (!conversions.filters || sides.right.isBinary()) return;
    // On failure or without a difference, the right side keeps the bytes from the disk and the
    // form stays `converted`.
    const auto rest = quietly([&] { return withoutStripped(sides.right.bytes, request); });
    if (!rest) return;
    sides.right = {State::read, *rest, rest->size()};
    sides.form = DiffDocument::Form::stripped;
}

}  // namespace

BothSides BothSides::read(const DiffRequest& request, const ComparedVersions& versions) {
    const bool isWorkingFile = std::holds_alternative<DiffRequest::Worktree>(request.source);
    auto [left, right, conversions, early] = isWorkingFile ? readWithWorkingFile(request, versions) : readKept(request, versions);
    const qint64 mostAtRight = mostShownBytes(request.path);
    if (isWorkingFile && isSkipped(request, right)) right = readBlob(":0", request.path, request.root, mostAtRight);

    // Expanding "$Id$" prevents an early diff but does not count here: with nothing else set, the
    // form stays `kept`.
    const bool isConverted = conversions.filters || conversions.recodes;
    const auto form = isConverted ? DiffDocument::Form::converted : DiffDocument::Form::kept;
    BothSides sides{std::move(left), std::move(right), form, std::move(early)};
    // If the pointer itself is on the disk, that is what the user edits.
    const bool isLarge = isWorkingFile ? isPointer(sides.left) && !isPointer(sides.right)
                                       : isPointer(sides.left) || isPointer(sides.right);
    if (isLarge) {
        sides.left = withLargeFile(sides.left, request.root, mostShownBytes(versions.left.path));
        sides.right = withLargeFile(sides.right, request.root, mostAtRight);
        sides.early.reset();                       // it has compared the pointers
    } else if (isWorkingFile && isConverted && sides.left.state == State::read && sides.right.state == State::read) {
        // No early diff can be left over here: on a host none is started, and locally conversions
        // like these prevent it.
        takeFormOnDisk(sides, conversions, request, versions.left);
    }
    return sides;
}

}  // namespace qorv
