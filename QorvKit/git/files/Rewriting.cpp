/*
 * Swaps a file's contents only while it holds what the caller expects, and returns a `Record` from
 * which undo can restore it. `rewrite` makes the backup first, then writes, then stamps the
 * result; `recordOfEdit` builds the same kind of record for a change that is already on disk.
 */
#include "git/files/Rewriting.h"

#include "git/WorkingTree.h"
#include "git/files/Backups.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"

namespace qorv::WorkingTree {

namespace {

using HostFiles::Expected;
using Kind = HostFiles::WriteOutcome::Kind;

// The file and, if there is one, a copy of it.
Record backUp(const QString& path, const Location& root, const Expected& expected, const Location& repo) {
    Record record{.root = root, .entries = {{.path = path}}, .directory = makeUndoFolder(repo)};
    // The entry without a backup tells undo that there was no file, so it deletes the new one.
    if (expected.kind == Expected::Kind::absent) return record;
    try {
        record.entries.first().backup = copy({path}, *record.directory, true, root).first();
        return record;
    } catch (...) {
        // The record is lost with the exception, and nobody else knows its folder.
        record.discard();
        throw;
    }
}

// What stopped half-way may have cut the file short. Then the copy stays.
Failure failedWrite(const QString& message, const Record& record, const Expected& expected) {
    const Entry& entry = record.entries.first();
    const auto onDisk = HostFiles::read(record.root.child(entry.path));
    // An unreadable or missing file counts as damaged, so its copy is kept.
    if (!entry.backup || (onDisk && posixChecksum(*onDisk) == expected.text)) {
        record.discard();
        return {{message}};
    }
    return {{message + ' ' + fill(say("A copy of the file is in “%1”.", "该文件的副本在“%1”。"), displayLocation(*entry.backup))}};
}

}  // namespace

std::optional<Record> rewrite(const QString& path, const Location& root, const QByteArray& bytes, const Expected& expected,
                              const Location& repo) {
    Record record = backUp(path, root, expected, repo);
    const Shield shield;
    const HostFiles::WriteOutcome outcome = HostFiles::writeInPlace(bytes, root.child(path), expected);
    if (outcome.kind == Kind::failed) throw failedWrite(outcome.message, record, expected);
    if (outcome.kind != Kind::written) {
        record.discard();
        return {};
    }
    // The write has happened, so an error here must not cost the caller the record.
    record.entries.first().after = quietly([&] { return stamps({path}, root).first(); });
    return record;
}

std::optional<Record> recordOfEdit(const QString& path, const Location& repo, const QByteArray& before, const QByteArray& after) {
    const auto edited = Expected::checksum(posixChecksum(after));
    const auto stamp = stamps({path}, repo).first();         // first, as what is written meanwhile must count as a later change
    Record record = backUp(path, repo, edited, repo);        // with its mode and owner
    const Entry& entry = record.entries.first();
    // The copy holds the edited text and gets the earlier one. If the editor turned "a" into "b",
    // the copy goes from "b" to "a"; had the file become "c" meanwhile, the checksum would not
    // match.
    if (!entry.backup || HostFiles::writeInPlace(before, *entry.backup, edited).kind != Kind::written) {
        record.discard();
        return {};
    }
    record.entries.first().after = stamp;
    return record;
}

}  // namespace qorv::WorkingTree
