/*
 * Applies the difference between two revisions to the index or the files, path by path, and
 * returns the paths that failed.
 */
#include "git/branches/Patches.h"

#include "git/Git.h"

namespace qorv::Git {

QStringList patch(const QStringList& paths, const QString& from, const QString& to, PatchPlace place, const Location& repo) {
    QStringList command = {"apply", "--whitespace=nowarn"};
    if (place == PatchPlace::index) command << "--cached" << "--3way";
    QStringList clashing;
    // One patch for all would be refused as a whole if a single file did not fit.
    for (const QString& path : paths) {
        const QStringList difference = {literalPathspecs, "diff-tree", "--patch", "--binary", "--full-index", "--no-renames",
                                        from, to, "--", path};
        try {
            runData(command + QStringList("-"), repo, {.input = runData(difference, repo)});
        } catch (const Error&) {
            clashing.append(path);
        }
    }
    return clashing;
}

}  // namespace qorv::Git
