#include "git/status/CheckedOut.h"

#include "git/Command.h"
#include "git/Git.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/hash.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

#include <algorithm>

namespace qorv::Git {

// The index keeps the time of each file that it knows. What is added or committed is stored after that, and what is checked out
// was stored before. Git gives an object a new time when it takes in the same once more, as with `git add -A` right after a
// checkout, but not its folder.
static qint64 lastCheckoutHere(const QByteArray& last, const QString& path, const Location& repo) {
    const QByteArray entry = runData({literalPathspecs, "ls-files", "--stage", "--debug", "-z", "--", path}, repo);
    if (entry.isEmpty()) return 0;
    const QByteArray label = "  mtime: ";          // seconds, ":", nanoseconds
    const qsizetype start = entry.indexOf(label, entry.indexOf('\0')) + label.size();
    const QList<QByteArray> time = entry.sliced(start, entry.indexOf('\n', start) - start).split(':');
    const qint64 written = time[0].toLongLong() * 1'000'000'000 + time.value(1).toLongLong();
    const auto placeOf = [&](const char* name) {
        return dropLineEnd(pathFromBytes(runData({"rev-parse", "--path-format=absolute", "--git-path", name}, repo)));
    };
    const QByteArrayList words = entry.first(entry.indexOf('\t')).split(' ');     // mode, name, stage
    if (words.value(2) != "0") {                   // it is in conflict
        const auto merged = files::info(placeOf("AUTO_MERGE"));        // notes what Git has written into such files
        return merged ? merged->mtime : 0;
    }
    const QString name = QString::fromLatin1(words[1]), folder = join(placeOf("objects"), name.first(2));
    if (name == blobName(last, int(name.size()))) return 0;
    const auto stored = files::info(join(folder, name.sliced(2))), lastStored = files::info(folder);
    // None: it was packed long ago.
    return !stored || !lastStored || std::min(stored->mtime, lastStored->mtime) < written ? written : 0;
}

// False where another has written it since. `git stash pop` leaves AUTO_MERGE behind also where nothing is in conflict.
static bool isStoredBeforeThere(const QString& path, const Location& repo) {
    const QString script = fill(R"sh(m=$(%1) && o=$(%2) && cd -- %3 &&
{ { [ -n "$(%7)" ] && [ -e "$m" ] && [ ! %4 -nt "$m" ]; } || {
%5 && n=$(%6) && cd -- %3 && o=$o/$(echo "$n" | cut -c1-2)/$(echo "$n" | cut -c3-) &&
{ [ ! -e "$o" ] || [ %4 -nt "$o" ] || [ %4 -nt "${o%/*}" ]; }; }; })sh",
                                hostCommand({"rev-parse", "--git-path", "AUTO_MERGE"}, repo),
                                hostCommand({"rev-parse", "--git-path", "objects"}, repo), quoteShell(hostPath(repo)),
                                quoteShell("./" + path), hostCommand({literalPathspecs, "diff", "--quiet", "--", path}, repo),
                                hostCommand({"rev-parse", ":0:" + path}, repo),
                                hostCommand({literalPathspecs, "ls-files", "--unmerged", "--", path}, repo));
    return SSHSession::runGitScript(script, *repo.sshTarget()).status == 0;
}

qint64 lastCheckout(qint64 written, const QByteArray& last, const QString& path, const Location& repo) {
    return quietly([&]() -> qint64 {
        if (!repo.isRemote()) return lastCheckoutHere(last, path, repo);
        return isStoredBeforeThere(path, repo) ? written : 0;
    });
}

bool isStagedSince(const QString& stash, const QString& path, const Location& repo) {
    const auto differsFrom = [&](const QString& commit) {
        const QStringList names{literalPathspecs, "diff", "--cached", "--name-only", "--diff-filter=AM", commit, "--", path};
        return !runData(names, repo).isEmpty();
    };
    return quietly([&] { return differsFrom("HEAD") && !differsFrom(stash + "^2"); });
}

}  // namespace qorv::Git
