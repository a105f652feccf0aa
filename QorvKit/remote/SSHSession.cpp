/*
 * Wraps shell scripts and Git command lines for a host's shell and turns what comes back into
 * replies with status, output and errors. Requests pass through `send`, which first lets the
 * queued file writes for that host finish and then uses the host's connection. Git commands and
 * scripts are checked by `requireGit` afterwards. Commands that run side by side keep their
 * results in files on the host, and `repliesIn` cuts the one joined answer apart again. The search
 * for repositories is a script of its own, whose lines are filtered, sorted and limited here.
 */
#include "remote/SSHSession.h"

#include "platform/files/paths.h"
#include "platform/files/realplaces.h"
#include "platform/processes/trace.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/RemoteShell.h"
#include "remote/SSHConnection.h"
#include "remote/SSHLocation.h"
#include "remote/WhoSaid.h"
#include "remote/WriteQueue.h"

#include <algorithm>

namespace qorv {

namespace {

// A full disk there cuts the input short, and the command would make do with what has arrived.
QString checkingInput(const QString& command, qsizetype size) {
    // Both tests end the script before `command` begins. With 5 bytes sent and 3 arrived, `[ 3 -eq
    // 5 ]` fails and the status is `inputCutShort`. `$(wc …)` stands without quotes because some
    // `wc` pad the number with spaces.
    return fill("[ \"$__qv_b\" ] || exit %1\n[ $(wc -c <\"$__qv_d/i\") -eq %2 ] || exit %3\n", RemoteShell::inputNotUnpacked,
                size, RemoteShell::inputCutShort) +
           command;
}

// Ten rounds of 0.2 seconds make two seconds, or ten where `sleep` takes whole seconds only. The
// loop succeeds even when the lock is still there, so the `&&` lets Git start and report the lock
// itself.
const QString waitingForIndex = R"sh({ index=$(git rev-parse --git-path index 2>/dev/null)
for try in 1 2 3 4 5 6 7 8 9 10; do [ -e "$index.lock" ] || break; sleep 0.2 2>/dev/null || sleep 1; done; } && )sh";

// `gitCommand` quotes values but not names. A space or `;` in a name would change the command, so
// such a variable is left out.
bool isVariableName(const QString& name) {
    return std::ranges::all_of(name, [](QChar c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
    });
}

// A shell gives 127 for a command it can't find, but a hook may end with 127 too. So the word
// "git" must also stand in what was said outside of the hooks.
void requireGit(const SSHReply& reply, const SSHTarget& target) {
    if (reply.status != 127 || !whoSaid(reply.error).git.contains("git")) return;
    throw SSHError(SSHError::Kind::remote, target,
                   say("git is not installed there, or not on the PATH.", "那里没有安装 git，或者它不在 PATH 里。"));
}

// The replies to commands that ran together: a line with status and sizes for each, then output and errors of each.
QList<SSHReply> repliesIn(const SSHReply& all, qsizetype count, const SSHTarget& target) {
    const QByteArray& output = all.output;
    const auto incomplete = [&] {
        // Missing bytes are blamed on the full folder when one was reported, as that is something
        // the user can act on.
        return all.fullFolder ? SSHError::noRoom(target, *all.fullFolder)
                              : SSHError(SSHError::Kind::remote, target, say("An answer was cut short.", "回复不完整。"));
    };
    QList<SSHReply> replies;
    QList<std::pair<qint64, qint64>> sizes;
    qsizetype at = 0;
    for (qsizetype i = 0; i < count; i++) {
        const qsizetype end = output.indexOf('\n', at);
        // A command that succeeded with 12 bytes of output and no errors has the line "0 12 0".
        // Without a line end `end` is -1, and the length is held at 0 until the next line throws.
        const QStringList numbers = decode(output.mid(at, std::max(end - at, qsizetype(0)))).split(' ', Qt::SkipEmptyParts);
        if (end < 0 || numbers.size() != 3) throw incomplete();
        replies.append({.status = numbers[0].toInt()});
        // On a full disk a failure may come from the disk and not from the command, so its status
        // can't be relied on.
        if (replies.last().status != 0 && all.fullFolder) throw incomplete();
        sizes.append({numbers[1].toLongLong(), numbers[2].toLongLong()});
        at = end + 1;
    }
    // The contents follow after the last of the size lines, output before errors for each command,
    // in the order that `runTogether` gives to `cat`.
    for (qsizetype i = 0; i < count; i++) {
        const auto [outputSize, errorSize] = sizes[i];
        replies[i].output = output.mid(at, outputSize);
        replies[i].error = output.mid(at + outputSize, errorSize);
        at += outputSize + errorSize;
    }
    // `mid` shortens silently. If 12 bytes were announced and 10 came, `at` ends 2 past the end,
    // and that is the only sign of it.
    if (at > output.size()) throw incomplete();
    return replies;
}

// "./libs/core/.git" gives "libs/core"; nothing for the searched folder itself and what lies in a hidden folder.
std::optional<QString> repositoryIn(const QString& found) {
    if (!found.startsWith("./") || !found.endsWith("/.git")) return {};
    // Cutting one character in front and five behind leaves "/libs/core". For "./.git" it leaves
    // nothing, which is how the searched folder itself drops out.
    const QStringList parts = found.sliced(1).chopped(5).split('/', Qt::SkipEmptyParts);
    if (parts.isEmpty() || std::ranges::any_of(parts, [](const QString& part) { return part.startsWith('.'); })) return {};
    return parts.join('/');
}

}  // namespace

QString SSHReply::errorText() const { return trimmedText(error); }

static SSHReply send(const QString& command, const SSHTarget& target, const std::optional<QByteArray>& input,
                     std::optional<std::chrono::milliseconds> patience, HooksThere* hooks, bool waitsForServer) {
    checkStop();
    // Otherwise the command could still find a file as it was before a write that was queued
    // earlier.
    WriteQueue::of(target).finishAll();
    const QString whole = input ? checkingInput(command, input->size()) : command;
    return SSHConnection::connection(target).run(RemoteShell::requestText(whole, input, hooks), patience, hooks, waitsForServer);
}

SSHReply SSHSession::run(const QString& command, const SSHTarget& target, const std::optional<QByteArray>& input,
                         std::optional<std::chrono::milliseconds> patience) {
    return send(command, target, input, patience, nullptr, false);
}

// The parts are joined by `&&`, so Git doesn't run in the wrong folder when `cd` fails; the
// message then goes to the errors, and the status is 1. Waiting for the index comes after `cd`,
// because `git rev-parse` asks about the current folder.
QString SSHSession::gitCommand(const GitCommand& command, const QString& folderPath) {
    const QString missing = fill(say("There is no folder %1.", "没有 %1 这个文件夹。"), shownPath(folderPath));
    QString text = fill("{ cd -- %1 2>/dev/null || { printf '%s\\n' %2 >&2; false; }; } && ", quoteShell(folderPath),
                        quoteShell(missing));
    if (command.waitsForIndex) text += waitingForIndex;
    if (command.keepStill) text += HooksThere::preparation;
    text += "LC_ALL=$__qv_l ";
    for (const auto& [name, value] : command.environment) {
        if (isVariableName(name)) text += name + '=' + quoteShell(value) + ' ';
    }
    if (command.keepStill) text += HooksThere::start;
    text += "git";
    for (const QString& argument : command.arguments) text += ' ' + quoteShell(argument);
    // Adds " 7>&2". Git writes its notes to that descriptor, and unless it is open they are lost
    // and `whoSaid` can't tell a hook's words from Git's.
    if (command.environment.contains("GIT_TRACE2_EVENT")) text += fill(" %1>&2", notesOfHooks);
    return text;
}

SSHReply SSHSession::git(const GitCommand& command, const QString& folderPath, const SSHTarget& target,
                         const std::optional<QByteArray>& input) {
    Trace trace(target.address() + ':' + folderPath, QStringList("git") + command.arguments);
    // Lives until the function returns, so it spans the whole exchange.
    std::optional<SSHConnection::LongWait> wait;
    if (command.waitsForServer) wait.emplace(SSHConnection::connection(target));
    HooksThere hooks(target, command.keepStill);
    const SSHReply reply = send(gitCommand(command, folderPath), target, input, {}, command.keepStill ? &hooks : nullptr,
                                command.waitsForServer);
    requireGit(reply, target);
    trace.ended(reply.status);
    return reply;
}

SSHReply SSHSession::runGitScript(const QString& script, const SSHTarget& target, const std::optional<QByteArray>& input) {
    const SSHReply reply = run(script, target, input);
    requireGit(reply, target);
    return reply;
}

// Every script runs in a background subshell, so an `exit` or `cd` in one doesn't touch the
// others. Output, errors and status go to files such as "t0o", "t0e" and "t0s", which are read
// after `wait`.
QList<SSHReply> SSHSession::runTogether(const QStringList& scripts, const SSHTarget& target) {
    QString text, sizes, contents;
    for (qsizetype i = 0; i < scripts.size(); i++) {
        // The opening quote is closed where the text is used: `%2o"` becomes `"$__qv_d/t0o"`.
        const QString place = fill("\"$__qv_d/t%1", i);
        // The line break before `)` keeps a script that ends in a comment or here-document from
        // swallowing it.
        text += fill("{ ( %1\n) >%2o\" 2>%2e\"; echo $? >%2s\"; } &\n", scripts[i], place);
        sizes += fill("echo $(cat %1s\") $(wc -c <%1o\") $(wc -c <%1e\")\n", place);
        contents += fill(" %1o\" %1e\"", place);
    }
    const SSHReply reply = run(text + "wait\n" + sizes + "cat" + contents, target);
    const QList<SSHReply> replies = repliesIn(reply, scripts.size(), target);
    for (const SSHReply& each : replies) requireGit(each, target);
    return replies;
}

// These go through `run`, without a `LongWait`, so `waitsForServer` has no effect here.
QList<SSHReply> SSHSession::gitTogether(const QList<GitCommand>& commands, const QString& folderPath, const SSHTarget& target) {
    QStringList scripts, words;
    for (const GitCommand& command : commands) {
        scripts.append(gitCommand(command, folderPath));
        words += QStringList("git") + command.arguments + QStringList("&");
    }
    Trace trace(target.address() + ':' + folderPath, words);
    const auto replies = runTogether(scripts, target);
    // Stands for the group; how a single command ended is in its reply.
    trace.ended(0);
    return replies;
}

// A `.git` lies one level below its repository, hence `depth + 1`: depth 2 searches three levels
// and finds "./libs/core/.git". The second search, which lets linked worktrees in, runs only when
// the first found nothing.
QList<Location> SSHSession::findRepositories(const Location& folder, int depth) {
    const auto target = folder.sshTarget();
    if (!target) return {};
    const QString base = hostPath(folder);
    // Submodules and linked worktrees, whose ".git" is a file that leads elsewhere, come with the repository they belong to.
    // Worktrees of a bare one have none to come with, and where there is nothing else, theirs lies outside of the folder.
    const QString command = fill(R"sh(cd -- %1 || exit 1
pwd -P
search() { find . -maxdepth %2 -name .git -prune \( -type d -o ! -exec grep -qE "$1" {} \; \) -print 2>/dev/null; }
submodules='/\.git/modules/|/worktrees/[^/]+/modules/'
found=$(search "$submodules|/\.git/worktrees/")
[ -n "$found" ] || found=$(search "$submodules")
printf '%s\n' "$found")sh", quoteShell(base), depth + 1);
    const SSHReply reply = run(command, *target);
    // The status says nothing: one folder that `find` may not enter is enough to make it 1.
    QStringList lines = pathFromBytes(reply.output).split('\n');
    // The line from `pwd -P`. `split` gives at least one element, so this holds for an empty
    // answer too, as after a failed `cd`.
    const QString realBase = lines.takeFirst();
    QList<Location> repositories;
    for (const QString& line : std::as_const(lines)) {
        const auto found = repositoryIn(line);
        if (!found) continue;
        // The location keeps the path as the caller wrote it. If "/srv" is a link to "/data",
        // "/srv/app" is listed and "/data/app" is remembered as its real place.
        repositories.append(target->location(join(base, *found)));
        if (!hasDriveLetterPrefix(base)) rememberRealPlace(repositories.last(), target->location(join(realBase, *found)));
    }
    std::ranges::stable_sort(repositories, {}, &Location::projectKey);
    // Cut after sorting, so which 60 remain doesn't depend on the order in which `find` met them.
    return repositories.first(qMin(repositories.size(), qsizetype(60)));
}

}  // namespace qorv
