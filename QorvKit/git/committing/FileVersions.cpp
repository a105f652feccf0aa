#include "git/committing/FileVersions.h"

#include "diff/EditableText.h"
#include "git/Files.h"
#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/comparing/Conversions.h"
#include "git/comparing/LineDiff.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/untouched.h"
#include "platform/tasks/parallel.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"

#include <chrono>
#include <thread>

namespace qorv::WorkingTree {

namespace {

using Kind = FileChange::Kind;

bool isNew(const FileChange& change) { return change.kind == Kind::added || change.kind == Kind::untracked; }

// What a person is told when a file does not serve.
struct Refusals {
    QString isMissing, onlyWhole, notCompared;
};

Refusals refusalsToCommit(const QString& name) {
    return {fill(say("HEAD has no “%1”.", "HEAD 里没有“%1”。"), name),
            fill(say("“%1” can only be committed whole.", "“%1”只能整个提交。"), name),
            fill(say("Could not compare “%1” with HEAD.", "无法把“%1”和 HEAD 比较。"), name)};
}

Refusals refusalsToStage(const QString& name) {
    return {fill(say("“%1” changed. Look at it again.", "“%1”变了，请再看一眼。"), name),
            fill(say("“%1” can only be staged whole.", "“%1”只能整个暂存。"), name),
            fill(say("Could not compare “%1”.", "无法比较“%1”。"), name)};
}

QByteArray readStored(const QString& revision, const QString& path, const Refusals& refusals, const Location& repo) {
    auto bytes = Git::blobOrNone(revision, path, repo);
    if (!bytes) throw Failure{{refusals.isMissing}};
    return *bytes;
}

struct OnDisk {
    std::optional<QByteArray> bytes;
    bool isHalf = false;
};

// While it is read here nobody else begins to write it. Most programs write for milliseconds, and are waited for.
OnDisk readWhole(const Location& file) {
    using namespace std::chrono;
    if (file.isRemote()) return {HostFiles::readRegularFile(file)};
    for (const auto limit = steady_clock::now() + 3s;;) {
        const files::Untouched untouched(file.path(), files::Untouched::Purpose::Read);
        auto bytes = HostFiles::readRegularFile(file);
        // Asked afterwards: one that has kept it open for long may have begun to write it anew.
        const bool isHalf = untouched.isBeingWritten();
        if (!isHalf || steady_clock::now() > limit) return {bytes, isHalf};
        std::this_thread::sleep_for(4ms);
    }
}

OnDisk readFromDisk(const FileChange& change, const Refusals& refusals, const Location& repo) {
    if (change.kind == Kind::deleted) return {QByteArray()};
    OnDisk read = readWhole(repo.child(change.path));
    if (!read.bytes) throw Failure{{refusals.onlyWhole}};
    read.isHalf |= read.bytes->isEmpty();          // some programs empty a file first, and open it once more to write
    return read;
}

Sides compared(const QByteArray& oldBytes, const QByteArray& newBytes, const FileChange& change, const Refusals& refusals) {
    if (isUTF16(oldBytes) || isUTF16(newBytes)) throw Failure{{refusals.onlyWhole}};
    Sides sides{.oldBytes = oldBytes, .newBytes = newBytes};
    auto split = [](const QByteArray& bytes) { return EditableText::decodeLines(bytes); };
    auto [oldText, newText, hunks] = inParallel([&] { return split(oldBytes); }, [&] { return split(newBytes); },
                                                [&] { return Git::diff(oldBytes, newBytes, false); });
    if (!hunks) throw Failure{{refusals.notCompared}};
    sides.oldText = oldText;
    sides.newText = newText;
    sides.hunks = *hunks;
    if (isNew(change) || change.kind == Kind::deleted) {
        sides.hunks.clear();
        if (!oldText.isEmpty() || !newText.isEmpty()) sides.hunks = {{0, int(oldText.size()), 0, int(newText.size())}};
    }
    return sides;
}

// `stored` reads the version that Git keeps.
FileVersions againstDisk(const auto& stored, const FileChange& change, const Refusals& refusals, const Location& repo) {
    const auto [read, isHalf] = readFromDisk(change, refusals, repo);
    const QByteArray& onDisk = *read;
    const auto [kept, conversions] = inParallel(stored, [&] { return Git::conversionsOf(change.path, repo); });
    // Lines of both versions in one file would not go together.
    if (conversions.recodes || conversions.filters) throw Failure{{refusals.onlyWhole}};
    // Git never converts the endings of a file that was stored with CR LF, but would do so with bytes that have no history.
    return {.sides = compared(Git::asOnDisk(kept, onDisk, change.path, repo), onDisk, change, refusals),
            .keepsBytes = kept.contains("\r\n") && !conversions.expands,
            .isHalf = isHalf};
}

}  // namespace

FileVersions versionsToCommit(const FileChange& change, const Location& repo) {
    const Refusals refusals = refusalsToCommit(lastName(change.path));
    auto committed = [&] {
        return isNew(change) ? QByteArray() : readStored("HEAD", change.committedPath(), refusals, repo);
    };
    return againstDisk(committed, change, refusals, repo);
}

FileVersions versionsToMerge(const FileChange& change, const Location& repo) {
    const Refusals refusals = refusalsToCommit(lastName(change.path));
    const auto staged = [&] { return readStored(":0", change.path, refusals, repo); };
    return againstDisk(staged, {.path = change.path}, refusals, repo);
}

std::optional<Sides> besideCommit(const QString& commit, const QString& path, const QByteArray& onDisk, const Location& repo) {
    const auto stored = Git::blobOrNone(commit, path, repo);
    if (!stored) return {};
    return compared(Git::asOnDisk(*stored, onDisk, path, repo), onDisk, {.path = path}, refusalsToCommit(lastName(path)));
}

std::optional<QByteArray> withoutLeftOut(const SeenChange& seen, const Sides& sides) {
    return compose(sides, seen.in(sides).leftOut(sides));
}

std::optional<QByteArray> toCommit(const SeenChange& seen, const Sides& sides, const Location& repo) {
    if (seen.besideTakenBack.isEmpty()) return withoutLeftOut(seen, sides);
    std::optional bytes = sides.newBytes;
    for (const SeenChange& part : seen.besideTakenBack) {
        const auto beside = besideCommit(part.head, part.committedPath, *bytes, repo);
        if (!beside) return withoutLeftOut(seen, sides);
        bytes = withoutLeftOut(part, *beside);
        if (!bytes) return {};
    }
    return bytes;
}

FileVersions versionsToStage(const FileChange& change, const Location& repo) {
    const Refusals refusals = refusalsToStage(lastName(change.path));
    auto staged = [&] { return readStored(":0", change.path, refusals, repo); };
    if (change.stage != FileChange::Stage::staged)
        return againstDisk([&] { return isNew(change) ? QByteArray() : staged(); }, change, refusals, repo);

    const auto committed = [&] {
        return isNew(change) ? QByteArray() : readStored("HEAD", change.committedPath(), refusals, repo);
    };
    const auto stagedIfAny = [&] { return change.kind == Kind::deleted ? QByteArray() : staged(); };
    const auto [before, after, conversions] =
        inParallel(committed, stagedIfAny, [&] { return Git::conversionsOf(change.path, repo); });
    if (conversions.filters) throw Failure{{refusals.onlyWhole}};
    return {compared(before, after, change, refusals), true};
}

QString storeVersion(const QByteArray& bytes, const QString& path, bool keepsBytes, const Location& repo) {
    const QStringList command = {"hash-object", "-w", "--stdin", keepsBytes ? "--no-filters" : "--path=" + path};
    return Git::run(command, repo, {.input = bytes}).trimmed();
}

QHash<QString, QString> modesOnDisk(const QStringList& paths, const Location& repo) {
    const QString looks = Git::run({"config", "--type=bool", "--get", "core.fileMode"}, repo, {.okStatuses = {0, 1}});
    if (looks.trimmed() == "false") return {};
    QHash<QString, QString> modes;
    for (const QString& path : paths)
        if (const auto file = HostFiles::attributes(repo.child(path))) modes[path] = file->executable ? "100755" : "100644";
    return modes;
}

std::optional<QString> ordinaryMode(const QString& entry) {
    const QString mode = entry.section(',', 0, 0);
    return mode == "100644" || mode == "100755" ? std::optional(mode) : std::nullopt;
}

}  // namespace qorv::WorkingTree
