/*
 * Looks at a file on a host in a single script, which answers with four parts between zero bytes:
 * the file's text, the end of the stash log, the end of the HEAD log, and a line of words. `look`
 * takes them off from the end, and the words decide the state. An `SSHError` comes back as a state
 * with a problem, not as an exception.
 */
#include "remote/SeenThere.h"

#include "platform/text/hash.h"
#include "platform/text/text.h"
#include "remote/FilesAsideThere.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

namespace qorv {

namespace {

// In this order: what comes after the look at the stashes puts another version into the file, which is then not written over. The
// file itself may hold any byte, so the rest is found from the end.
const QString script = R"sh(%1f=%2
cd -- %3 || exit 3
k=refused
if [ ! -e "$f" ] && [ ! -L "$f" ]; then k=gone
elif [ -f "$f" ] && [ ! -L "$f" ]; then
  set -- $(cksum <"$f")
  if [ "$1 $2" = %4 ]; then k=known
  elif [ "${2:-0}" -le %5 ] && cat -- "$f"; then k=text; fi
fi
t=$($__qv_m "$f" 2>/dev/null)
g=$(git rev-parse --git-dir 2>/dev/null)
printf '\0'
tail -n 8 "$(git rev-parse --git-path logs/refs/stash 2>/dev/null)" 2>/dev/null
printf '\0'
w=
if { [ -e "$g/commondir" ] || [ -e "$g/worktrees" ]; } && grep -q ^ref: "$g/HEAD"; then
  w=1; tail -n 8 "$g/logs/HEAD" 2>/dev/null
fi
p=$(__qv_aside 1) || w="${w:-0} $p"
printf '\0%s\n' "$k ${t:-0} $(date +%s) ${w:-0}"
exit 0)sh";

}  // namespace

SeenThere SeenThere::look(const QString& path, const Location& repo, const QByteArray& known, qint64 most) {
    constexpr std::chrono::seconds patience(60);
    try {
        // `known` travels only as checksum and size, in the form `cksum` prints. If they match,
        // the script sends no text.
        const QString text = fill(script, refusalWhileAside(), quoteShell(hostPath(repo.child(path))), quoteShell(hostPath(repo)),
                                  quoteShell(posixChecksum(known)), most);
        const SSHReply reply = SSHSession::run(text, *repo.sshTarget(), {}, patience);
        // The script's `cd` failed: without the repository's folder there is no file either.
        if (reply.status == 3) return {.state = State::Gone};
        QByteArrayView rest = reply.output;
        const auto takeLast = [&rest] {
            // Without a zero byte `start` is -1: the whole rest is the part, and nothing remains.
            const qsizetype start = rest.lastIndexOf('\0');
            const QByteArray part = rest.sliced(start + 1).toByteArray();
            rest = rest.first(std::max<qsizetype>(start, 0));
            return part;
        };
        const QList<QByteArray> words = takeLast().trimmed().split(' ');
        // The script didn't get to its last line; the state stays `Unanswered`.
        if (words.size() < 4) return {.problem = reply.errorText()};
        SeenThere seen{.changed = words[1].toLongLong(), .now = words[2].toLongLong()};
        const QByteArray log = takeLast();
        // "1" means several working trees and a HEAD on a branch. An empty log thus differs from
        // one that wasn't asked for.
        if (words[3] == "1") seen.log = log;
        // "text 100 105 0 4711" has a fifth word, so `git` becomes 4711.
        if (words.size() > 4) seen.git = pid_t(words[4].toInt());
        seen.stashes = takeLast();
        // "known" and "text" both end as `Text`. If `cat` fails midway the word stays "refused",
        // and the bytes already sent are dropped.
        seen.state = words[0] == "gone" ? State::Gone : words[0] == "refused" ? State::Refused : State::Text;
        if (seen.state == State::Text) seen.bytes = words[0] == "known" ? known : rest.toByteArray();
        return seen;
    } catch (const SSHError& problem) {
        return {.state = problem.wasAnswered ? State::Refused : State::Unanswered, .problem = problem.text};
    }
}

}  // namespace qorv
