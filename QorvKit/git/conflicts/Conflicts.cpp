/*
 * Describes and resolves the conflicts that Git keeps in its index as stages 1 (base), 2 (ours)
 * and 3 (theirs). conflict() gathers what is needed to show one: the length of the markers, the
 * texts of both sides, or the reason why markers cannot be expected to help. takeSide settles
 * paths for one side, sorting them by what that side has and running a different command for each
 * group. Both build on sidesOf, which reads the stages from the entries of a path.
 */
#include "git/conflicts/Conflicts.h"

#include "diff/EditableText.h"
#include "diff/TextFormat.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "git/Revisions.h"
#include "git/WorkingTree.h"
#include "git/committing/IndexEntries.h"
#include "git/comparing/SideBytes.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"

namespace qorv::Git {

namespace {

// The modes under which Git stores these two. Versions are written "mode,hash", so a comparison
// with the start of the text is enough.
const QString submodule = "160000", link = "120000";

struct MergeAttributes {
    int markerLength = 0;                          // 0: as usual
    bool isLeftAlone = false;                      // Git keeps HEAD's version and only says that there is a conflict
};
MergeAttributes mergeAttributes(const QString& path, const Location& repo) {
    const QByteArray output = runData({"check-attr", "-z", "merge", "conflict-marker-size", "--", path}, repo);
    const auto all = fields(output, '\0');
    MergeAttributes found;
    for (size_t i = 0; i + 2 < all.size(); i += 3) {           // path, attribute, value
        // "unset" is the answer for an attribute line such as "*.svg -merge", and "binary" the one
        // for "merge=binary".
        if (all[i + 1] == "merge") found.isLeftAlone = all[i + 2] == "unset" || all[i + 2] == "binary";
        // An attribute that is not set is answered with "unspecified". toInt makes 0 of it, which
        // stands for the usual length.
        if (all[i + 1] == "conflict-marker-size") found.markerLength = all[i + 2].toInt();
    }
    return found;
}

// None means that both sides have a version, and conflict() relies on that. Without a base, a file
// on one side only comes from a rename or an addition; with a base, the other side has deleted it.
std::optional<QString> missingSide(const ConflictSides& sides) {
    if (sides.ours && sides.theirs) return {};
    if (!sides.ours && !sides.theirs) return say("Renamed or deleted on both sides", "双方都重命名或删除了它");
    if (!sides.base) return sides.ours ? say("Only HEAD has a file of this name", "只有 HEAD 有这个名字的文件")
                                       : say("Only the incoming version has a file of this name", "只有传入的版本有这个名字的文件");
    return sides.ours ? say("Deleted in the incoming version", "在传入的版本中已删除") : say("Deleted in HEAD", "在 HEAD 中已删除");
}

// What kind of things are in conflict. None: ordinary files.
std::optional<QString> kindOf(const QString& ours, const QString& theirs) {
    const auto is = [&](const QString& mode) { return ours.startsWith(mode) || theirs.startsWith(mode); };
    if (is(submodule)) return say("Both changed this submodule", "双方都改了这个子模块");
    if (is(link)) return say("Both changed this symbolic link", "双方都改了这个符号链接");
    return {};
}

}  // namespace

static ConflictSides sidesOf(const std::optional<QString>& entries) {
    ConflictSides sides;
    for (const QString& entry : entries.value_or(QString()).split(' ', Qt::SkipEmptyParts)) {
        // "100644,422c2b7…,2" is split into the stage "2" and the version "100644,422c2b7…".
        // Entries of any other stage are passed over, so a path without conflict leaves all sides
        // empty.
        const QString stage = entry.section(',', 2);
        const QString version = entry.section(',', 0, 1);
        if (stage == "1") sides.base = version;
        if (stage == "2") sides.ours = version;
        if (stage == "3") sides.theirs = version;
    }
    return sides;
}

// Those of the files that this commit has under the same name.
static QStringList committedOf(const QStringList& paths, const QString& commit, const Location& repo) {
    QStringList found =
        namesIn(runData(QStringList{"ls-tree", "-r", "--full-tree", "--name-only", "-z", commit, "--"} + paths, repo));
    found.removeIf([&](const QString& path) { return !paths.contains(path); });          // what lies in a folder of that name
    return found;
}

static std::optional<QString> commitOf(ConflictSide side, const Location& repo) {
    if (side == ConflictSide::ours) return "HEAD";
    // The first name that resolves tells which operation is under way. A revert takes a commit
    // back, so its incoming version is the parent of that commit.
    for (const char* name : {"MERGE_HEAD", "REBASE_HEAD", "CHERRY_PICK_HEAD", "REVERT_HEAD^"})
        if (const auto commit = resolveCommit(name, repo)) return commit;
    return {};
}

ConflictSides conflictSides(const QString& path, const Location& repo) {
    return sidesOf(WorkingTree::indexState({path}, repo).value(path));
}

// `paths` must not be empty, as the message below names the first one. Paths that are no longer in
// conflict are skipped, and it fails only if none is left.
void takeSide(ConflictSide side, const QStringList& paths, const Location& repo) {
    const bool isOurs = side == ConflictSide::ours;
    WorkingTree::IndexEntryMap submodules;
    QStringList taken, deleted, renamed;
    const auto entries = WorkingTree::indexState(paths, repo);
    for (const QString& path : paths) {
        const ConflictSides sides = sidesOf(entries.value(path));
        if (sides == ConflictSides()) continue;
        const auto& version = isOurs ? sides.ours : sides.theirs;
        // Of a submodule only the number of a commit is stored. What is in its folder is left to the user.
        const auto& any = version ? version : sides.ours ? sides.ours : sides.theirs;
        // If the chosen side has deleted the submodule, the other side still tells that it is one.
        // Without this it would land among the deleted files and go to `git rm`.
        const bool isSubmodule = any && any->startsWith(submodule);
        if (isSubmodule) submodules.insert(path, version);
        else (version ? taken : deleted).append(path);
        // These files are in `taken` as well. The version from the index is checked out first and
        // then replaced by the one from the commit, so if no commit is found the first one stays.
        if (version && !sides.base && !isSubmodule) renamed.append(path);
    }
    if (submodules.isEmpty() && taken.isEmpty() && deleted.isEmpty())
        throw WorkingTree::Failure{{fill(say("“%1” is no longer in conflict.", "“%1”已经没有冲突了。"), shownPath(paths.first()))}};

    const Shield shield;
    const auto run = [&](QStringList command, const QStringList& files) {
        // Must not run without names: `git checkout` with a commit and no path moves HEAD instead
        // of fetching files.
        if (files.isEmpty()) return;
        QByteArray names;
        // Each name ends with a zero byte, as `--pathspec-file-nul` expects. Through the input, a
        // long list does not meet the limit on the length of a command.
        for (const QString& file : files) names += pathToBytes(file) + '\0';
        runData(QStringList(literalPathspecs) + command + QStringList{"--pathspec-from-file=-", "--pathspec-file-nul"}, repo,
                {.input = names});
    };
    if (!submodules.isEmpty()) WorkingTree::writeIndexEntries(submodules, repo);
    // `git rm` can read names from its input only since Git 2.26.
    for (const QStringList& some : batches(deleted)) runData(QStringList{literalPathspecs, "rm", "--quiet", "--"} + some, repo);
    run({"checkout", isOurs ? "--ours" : "--theirs"}, taken);
    // If both sides have renamed a file, the index has the joined text with markers for both of them, so the side's version has
    // to come from its commit.
    if (const auto commit = renamed.isEmpty() ? std::nullopt : commitOf(side, repo))
        run({"checkout", *commit}, committedOf(renamed, *commit, repo));
    // Has to come last. `git checkout --ours` writes only the working tree and leaves the stages
    // in the index, so the files would still count as in conflict.
    if (!taken.isEmpty()) markResolved(taken, repo);
}

int countWithMarkers(const QStringList& paths, const Location& repo) {
    // Looks for the outer markers only, because a line of seven "=" may well underline a heading.
    // It counts files, not the conflicts in them.
    const QStringList search = {literalPathspecs, "grep", "--files-with-matches", "-z", "-I",
                                "-E", "-e", "^(<{7}|>{7})( |$)", "--"};
    // `git grep` exits with 1 when nothing matches, which here is the answer 0 and no failure.
    return quietly([&] { return int(namesIn(runData(search + paths, repo, {.okStatuses = {0, 1}}), '\0').size()); });
}

void markResolved(const QStringList& paths, const Location& repo) { WorkingTree::addToIndex(paths, repo); }

Conflict conflict(const QString& path, const Location& repo) {
    Conflict found;
    try {
        const auto [sides, attributes] =
            inParallel([&] { return conflictSides(path, repo); }, [&] { return mergeAttributes(path, repo); });
        if (attributes.markerLength > 0) found.texts.markerLength = attributes.markerLength;
        // The order matters: kindOf is given both versions without a check, and it is reached only
        // when missingSide has found both.
        found.problem = missingSide(sides).or_else([&] { return kindOf(*sides.ours, *sides.theirs); });
        // If both sides have renamed a file, Git makes the markers longer by one.
        if (found.problem && !sides.base) found.texts.markerLength++;
        // Ends without the texts. With no base and the usual length, 7 has become 8 by now.
        if (found.problem) return found;

        // ":2" and ":3" name the stages of the index, so these are the versions as they went into
        // the merge, whatever the file holds now.
        const auto [ours, theirs] = inParallel([&] { return readBlob(":2", path, repo, HostFiles::mostBytes); },
                                               [&] { return readBlob(":3", path, repo, HostFiles::mostBytes); });
        if (ours.isBinary() || theirs.isBinary())
            found.problem = say("Both changed this binary file", "双方都改了这个二进制文件");
        else if (isUTF16(ours.bytes) || isUTF16(theirs.bytes))
            found.problem = say("Both changed this UTF-16 file", "双方都改了这个 UTF-16 文件");
        else if (attributes.isLeftAlone)
            found.problem = say("Both changed this file, which Git does not merge", "双方都改了这个文件，而 Git 不会合并它");
        // The texts are filled in even if a problem was found just above. ConflictBlock::parse
        // uses them to tell the dividing marker from a similar line.
        found.texts.ours = EditableText::decodeLines(ours.bytes);
        found.texts.theirs = EditableText::decodeLines(theirs.bytes);
    } catch (const Error&) {                       // without the texts, the markers alone tell
    }
    return found;
}

QString conflictsText(int count) {
    if (count == 0) return say("No conflicts left", "冲突已全部处理");
    return counted(count, say("1 conflict", "1 处冲突"), say("%1 conflicts", "%1 处冲突"));
}

// Tests the start of each line for an opening or closing marker of exactly this length. With 7,
// "<<<<<<< HEAD" counts, while eight "<" do not, as the character after the seventh is another
// "<".
bool hasConflictMarkers(QByteArrayView bytes, int markerLength) {
    const QByteArray begin(markerLength, '<'), end(markerLength, '>');
    // One byte has to follow the marker, so that reading `after` stays within the data.
    for (qsizetype line = 0; line + markerLength < bytes.size();) {
        const QByteArrayView start = bytes.sliced(line, markerLength);
        const char after = bytes[line + markerLength];
        if ((start == begin || start == end) && (after == ' ' || after == '\n' || after == '\r')) return true;
        const qsizetype next = bytes.indexOf('\n', line);
        if (next < 0) break;
        line = next + 1;
    }
    return false;
}

}  // namespace qorv::Git
