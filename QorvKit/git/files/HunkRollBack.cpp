/*
 * Takes one hunk of a shown diff back out of the file on disk. A link is rolled back whole. For
 * other files rollBackHunk reads the base and the disk, compares both with the lines that were
 * shown, and has the new bytes written under a checksum. There, nothing is written before all
 * comparisons have passed, and an empty result says that one did not.
 */
#include "git/files/HunkRollBack.h"

#include "diff/EditableText.h"
#include "git/Files.h"
#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/committing/PickedLines.h"
#include "git/comparing/Conversions.h"
#include "git/comparing/SideBytes.h"
#include "git/files/Rewriting.h"
#include "git/files/RollBack.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"

namespace qorv::WorkingTree {

namespace {

// None: there is no such file.
std::optional<QByteArray> readFile(const Location& file) {
    const SideBytes contents = readWorkingFile(file, LinkContents::None, HostFiles::mostBytes);
    // Any state but absent and read throws, so that a file that can't be read does not pass for a
    // stale one.
    if (contents.state == SideBytes::State::absent) return {};
    if (contents.state == SideBytes::State::read) return contents.bytes;
    throw Failure{{fill(say("“%1” could not be read.", "无法读取“%1”。"), shownPath(file.name()))}};
}

// The base as Git would write it to the disk: with its line endings, its encoding and all that filters do.
QByteArray baseOnDisk(const QString& base, const DiffRequest& request) {
    // For base ":0" and path "a.txt" this is ":0:a.txt", the staged version. After a rename the
    // base is found under the old name, while --path picks the filters by the new one.
    const QString name = base + ':' + request.oldPath.value_or(request.path);
    return Git::runData({"cat-file", "--filters", "--path=" + request.path, name}, request.root);
}

bool reads(const QByteArray& bytes, const QStringList& lines) {
    if (bytes.isEmpty() && lines == QStringList(QString())) return true;       // as an editor has it
    return EditableText::decodeLines(bytes) == lines && byteLines(bytes).size() == lines.size();
}

bool isLink(const Location& file) {
    const auto found = HostFiles::attributes(file);
    return found && found->kind == files::Kind::Link;
}

// Its one line is the path that it holds.
HunkResult rollBackLink(const DiffRequest::Worktree& source, const DiffRequest& request) {
    const bool isStaging = source.base == ":0";
    FileChange change{
        .path = request.path, .oldPath = request.oldPath, .kind = request.kind.value_or(FileChange::Kind::modified)};
    if (isStaging) change.stage = FileChange::Stage::unstaged;
    const RolledBack done = isStaging ? rollBackByStage({change}, request.root) : rollBackToHead({change}, request.root);
    if (done.error) throw *done.error;
    return done.record;
}

// A file that is as in the last commit again need not stay staged.
void resetEntry(Record& record, const QString& path) {
    const IndexSnapshot step = resetIndex({path}, record.root);
    if (step.before != step.after) record.index = step;
}

}  // namespace

HunkResult rollBackHunk(const DiffRequest& request, const Hunk& hunk, const QStringList& left, const QStringList& right) {
    const auto* source = std::get_if<DiffRequest::Worktree>(&request.source);
    if (!source) throw Failure{{say("Only local changes can be rolled back.", "只有本地变更可以回滚。")}};
    if (isLink(request.root.child(request.path))) return rollBackLink(*source, request);
    const auto stored = Git::blobOrNone(source->base, request.oldPath.value_or(request.path), request.root);
    const auto onDisk = readFile(request.root.child(request.path));
    if (!stored || !onDisk) return {};
    if (isUTF16(*stored) || isUTF16(*onDisk))
        throw Failure{{say("UTF-16 files can only be rolled back as a whole.", "UTF-16 文件只能整个回滚。")}};
    const QByteArray base = Git::asOnDisk(baseOnDisk(source->base, request), *onDisk, request.path, request.root);
    // The left side may have been shown as Git stores it or as the filters write it, so either
    // will do. The right side must be the file as it is now.
    if (!(reads(*stored, left) || reads(base, left)) || !reads(*onDisk, right)) return {};
    const auto bytes = revertingHunk(hunk, base, *onDisk);
    // The hunk counts lines as in `left`, so a base that the filters turned into another number of
    // lines can't be used.
    if (byteLines(base).size() != left.size() || !bytes || *bytes == *onDisk) return {};
    // The checksum ties the write to the bytes compared above, in case the file changes in
    // between.
    auto record =
        rewrite(request.path, request.root, *bytes, HostFiles::Expected::checksum(posixChecksum(*onDisk)), request.root);
    // Only a file that equals the last commit as a whole is unstaged. It is already written here,
    // so a failure must not cost the caller the record.
    if (record && !request.oldPath && *bytes == base && source->base == "HEAD")
        quietly([&] { resetEntry(*record, request.path); });
    return record;
}

}  // namespace qorv::WorkingTree
