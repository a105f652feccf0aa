/*
 * Lists the files in which the merge commits between a revision and HEAD differ from what Git
 * makes of the same merges by itself. mergeWork first counts the merges, so that a branch without
 * any needs no log, and then reads the log as pairs of status letter and path.
 */
#include "git/rewriting/MergeWork.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/branches/History.h"
#include "platform/files/paths.h"

#include <QSet>

namespace qorv::Git {

namespace {

FileChange::Kind kindOf(QByteArrayView letter) {
    return letter == "A" ? FileChange::Kind::added : letter == "D" ? FileChange::Kind::deleted : FileChange::Kind::modified;
}

}  // namespace

MergeWork mergeWork(const QString& onto, const Location& repo) {
    const QString range = onto + "..HEAD";
    if (countCommits({"--merges", range}, repo) == 0) return {};
    try {
        // Each merge is made once more, and compared with what was committed: an ordinary one shows nothing.
        const QByteArray output =
            runData({"log", "--merges", "--remerge-diff", "--name-status", "--no-renames", "--format=", "-z", range, "--"}, repo);
        const auto parts = records(output);
        MergeWork work;
        QSet<QString> known;
        for (size_t i = 0; i + 1 < parts.size(); i += 2) {
            const QString path = pathFromBytes(parts[i + 1]);
            // A file may turn up in several merges; it is listed once, with the kind from the
            // merge that the log shows first.
            if (known.contains(path)) continue;
            known.insert(path);
            work.files.append({.path = path, .kind = kindOf(parts[i])});
        }
        sortByPath(work.files);
        return work;
    } catch (const Failure& failure) {
        // A Git that does not know the option names it in its message. Other failures go on to the
        // caller.
        if (!failure.text.contains("--remerge-diff")) throw;
        return {.isUnknown = true};
    }
}

}  // namespace qorv::Git
