/*
 * Settles a file in conflict by taking one side as a whole, and tells whether bytes still hold
 * markers. takeSide asks the index first which versions exist; then it removes the file, or checks
 * the side out and adds it, which ends the conflict.
 */
#include "git/Conflicts.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/IndexEntries.h"
#include "git/WorkingTree.h"
#include "platform/files/paths.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv::Git {

namespace {

// Of the versions in conflict, as Git numbers them: "1" the common one, "2" ours, "3" theirs. Where a side has deleted the file,
// its number is missing.
QByteArray versionsOf(const QString& path, const Location& repo) {
    QByteArray numbers;
    const QByteArray output = runData({literalPathspecs, "ls-files", "--unmerged", "-z", "--", path}, repo);
    for (const QByteArrayView record : records(output)) {
        const auto parts = fields(record, '\t', 2);
        // The stage is the last character before the tab. A folder's path would also match the
        // files below it, hence the comparison.
        if (parts.size() == 2 && pathFromBytes(parts[1]) == path) numbers += parts[0].back();
    }
    return numbers;
}

}  // namespace

void takeSide(ConflictSide side, const QString& path, const Location& repo) {
    const bool isOurs = side == ConflictSide::ours;
    const QByteArray versions = versionsOf(path, repo);
    if (versions.isEmpty())
        throw WorkingTree::Failure{{fill(say("“%1” is no longer in conflict.", "“%1”已经没有冲突了。"), shownPath(path))}};

    // A stop between checkout and add would leave the chosen side in the file, but the conflict in
    // the index.
    const Shield shield;
    // If we deleted the file, the versions are "13": taking ours finds no "2" and removes it.
    if (!versions.contains(isOurs ? '2' : '3')) {
        runData({literalPathspecs, "rm", "--quiet", "--", path}, repo);
        return;
    }
    runData({literalPathspecs, "checkout", isOurs ? "--ours" : "--theirs", "--", path}, repo);
    markResolved({path}, repo);
}

void markResolved(const QStringList& paths, const Location& repo) { WorkingTree::addToIndex(paths, repo); }

bool hasConflictMarkers(QByteArrayView bytes) {
    for (qsizetype line = 0; line + 8 <= bytes.size();) {
        const QByteArrayView start = bytes.sliced(line, 8);
        const char after = start[7];
        // A line of "=======" alone does not count, since it may as well underline a heading.
        if ((start.startsWith("<<<<<<<") || start.startsWith(">>>>>>>")) && (after == ' ' || after == '\n' || after == '\r')) return true;
        const qsizetype end = bytes.indexOf('\n', line);
        if (end < 0) break;
        line = end + 1;
    }
    return false;
}

}  // namespace qorv::Git
