#include "git/status/CheckedOut.h"

#include "git/Command.h"
#include "git/Git.h"
#include "git/comparing/Conversions.h"
#include "git/comparing/EditLimits.h"
#include "git/comparing/SideBytes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

namespace qorv::Git {

// What is added or committed is stored at that moment, also when Git had it already. What is checked out was stored before.
static bool isStoredBefore(const QByteArray& onDisk, qint64 written, const QString& path, const Location& repo) {
    const auto staged = readBlob(":0", path, repo, mostEditedBytes).ifRead();
    if (!staged || !isStoredAs(*staged, onDisk, path, repo)) return false;
    const QStringList question = {"rev-parse", "--path-format=absolute", ":0:" + path, "--git-path", "objects"};
    const QList<QByteArray> answer = runData(question, repo).split('\n');
    const QString name = QString::fromLatin1(answer[0]), folder = pathFromBytes(answer.value(1));
    const auto stored = files::info(join(folder, name.first(2) + '/' + name.sliced(2)));
    return !stored || stored->mtime < written;     // none: it was packed long ago
}

// The same in one exchange.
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

// False too where a filter fails.
bool isCheckedOut(const QByteArray& onDisk, qint64 written, const QString& path, const Location& repo) {
    return quietly([&] {
        return repo.isRemote() ? isStoredBeforeThere(path, repo) : isStoredBefore(onDisk, written, path, repo);
    });
}

}  // namespace qorv::Git
