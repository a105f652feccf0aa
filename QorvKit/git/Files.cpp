/*
 * Asks Git which paths a repository has, and for the bytes or size of a file at a revision. The
 * lists come from NUL-separated output, so that unusual names arrive unquoted. What is asked at a
 * revision goes through checkRevisions first, which keeps options out.
 */
#include "git/Files.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/text/numbers.h"

#include <algorithm>

namespace qorv::Git {

namespace {

// The status is the same for many troubles, so the English wording has to tell a missing file from
// the rest.
bool meansNoSuchFile(const Failure& failure) {
    for (const char* text : {"does not exist", "exists on disk, but not in", "is in the index, but not", "invalid object name",
                             "Not a valid object name"})                 // all that versions before 2.31 say
        if (failure.text.contains(text)) return true;
    return false;
}

// "H path", with an "S" for a file that is not checked out. By hand people mark files so that are there,
// to have their changes overlooked.
QStringList taggedNamesIn(QByteArrayView output, bool isSparse) {
    const std::vector<QByteArrayView> all = records(output);
    QStringList names;
    names.reserve(qsizetype(all.size()));
    for (const QByteArrayView record : all)
        if (record.size() > 2 && (!isSparse || record[0] != 'S')) names.append(pathFromBytes(record.sliced(2)));
    return names;
}

}  // namespace

QStringList treePaths(const Location& repo) {
    // The last question fails where the setting is missing; its output is empty then, which counts
    // as not sparse. Only a failure of the first one is thrown.
    const auto answers = runTogether({{"ls-files", "-t", "-z", "--cached", "--others", "--exclude-standard"},
                                      {"diff", "--cached", "--name-only", "--diff-filter=D", "-M", "-z"},
                                      {"config", "--type=bool", "--get", "core.sparseCheckout"}},
                                     repo);
    if (answers[0].exit != process::Exit()) throw failure(answers[0]);
    QStringList paths = taggedNamesIn(answers[0].out, answers[2].out.trimmed() == "true");
    // Dropping neighbours is enough, as the stages of a path follow each other.
    paths.erase(std::unique(paths.begin(), paths.end()), paths.end());       // a path in conflict stands there once a stage

    // With "-M" a staged rename is no deletion, so the former name stays out.
    const QStringList deleted = answers[1].exit == process::Exit() ? namesIn(answers[1].out) : QStringList();
    if (deleted.isEmpty()) return paths;
    const QSet<QString> known(paths.begin(), paths.end());                   // the file itself may still be there, untracked
    for (const QString& path : deleted)
        if (!known.contains(path)) paths.append(path);
    return paths;
}

QStringList ignoredPaths(const Location& repo) {
    // A rename would add its former path as a record without a status in front; "--no-renames"
    // prevents that.
    const QByteArray output = runData({"status", "--porcelain", "-z", "--ignored=matching", "--untracked-files=normal",
                                       "--no-renames", "--ignore-submodules=all"},
                                      repo);
    QStringList paths;
    for (const QByteArrayView record : records(output))
        if (record.startsWith("!! ")) paths.append(pathFromBytes(record.sliced(3)));
    return paths;
}

QByteArray blob(const QString& revision, const QString& path, const Location& repo) {
    checkRevisions({revision});
    return runData({"cat-file", "blob", revision + ':' + path}, repo);
}

std::optional<QByteArray> blobOrNone(const QString& revision, const QString& path, const Location& repo) {
    try {
        return blob(revision, path, repo);
    } catch (const Failure& failure) {
        // Any other failure goes on to the caller, who would otherwise take it for a missing file.
        if (!meansNoSuchFile(failure)) throw;
        return {};
    }
}

std::optional<qint64> blobSize(const QString& revision, const QString& path, const Location& repo) {
    checkRevisions({revision});
    const QByteArray name = pathToBytes(revision + ':' + path);
    QStringList arguments = {"cat-file", "--batch-check=%(objecttype) %(objectsize)"};
    if (name.contains('\n')) arguments.append("-z");        // newer than the command itself
    // A line break normally ends the name, so a path that contains one is ended by a NUL instead.
    const QString answer = run(arguments, repo, {.input = name + (name.contains('\n') ? '\0' : '\n')}).trimmed();
    // "blob 0" gives 0, an empty file, while "tree 310" or a name followed by "missing" gives
    // none.
    return answer.startsWith("blob ") ? parseInt(answer.sliced(5)) : std::nullopt;
}

}  // namespace qorv::Git
