#include "git/status/CheckedOut.h"

#include "git/Command.h"
#include "git/Git.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

namespace qorv::Git {

// The index keeps the time of each file that it knows. What is added or committed is stored after that, also when Git had it
// already. What is checked out was stored before.
static qint64 lastCheckoutHere(const QString& path, const Location& repo) {
    const QByteArray entry = runData({literalPathspecs, "ls-files", "--stage", "--debug", "-z", "--", path}, repo);
    if (entry.isEmpty()) return 0;
    const QByteArray label = "  mtime: ";          // seconds, ":", nanoseconds
    const qsizetype start = entry.indexOf(label, entry.indexOf('\0')) + label.size();
    const QList<QByteArray> time = entry.sliced(start, entry.indexOf('\n', start) - start).split(':');
    const qint64 written = time[0].toLongLong() * 1'000'000'000 + time.value(1).toLongLong();
    const QString name = QString::fromLatin1(entry.split(' ').value(1));
    const QByteArray folder = runData({"rev-parse", "--path-format=absolute", "--git-path", "objects"}, repo);
    const auto stored = files::info(join(dropLineEnd(pathFromBytes(folder)), name.first(2) + '/' + name.sliced(2)));
    return !stored || stored->mtime < written ? written : 0;   // none: it was packed long ago
}

// False where another has written it since.
static bool isStoredBeforeThere(const QString& path, const Location& repo) {
    const QString script = fill(R"sh(%1 && n=$(%2) && o=$(%3) && cd -- %4 &&
o=$o/$(echo "$n" | cut -c1-2)/$(echo "$n" | cut -c3-) &&
{ [ ! -e "$o" ] || [ %5 -nt "$o" ]; })sh",
                                hostCommand({literalPathspecs, "diff", "--quiet", "--", path}, repo),
                                hostCommand({"rev-parse", ":0:" + path}, repo),
                                hostCommand({"rev-parse", "--git-path", "objects"}, repo), quoteShell(hostPath(repo)),
                                quoteShell("./" + path));
    return SSHSession::runGitScript(script, *repo.sshTarget()).status == 0;
}

qint64 lastCheckout(qint64 written, const QString& path, const Location& repo) {
    return quietly([&]() -> qint64 {
        if (!repo.isRemote()) return lastCheckoutHere(path, repo);
        return isStoredBeforeThere(path, repo) ? written : 0;
    });
}

}  // namespace qorv::Git
