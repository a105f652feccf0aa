// Saving an edited file so that nothing is lost, whatever happens on the way.

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/FilesAsideThere.h"
#include "remote/FullDisk.h"
#include "remote/HostFiles.h"
#include "remote/LostAnswers.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"
#include "remote/WriteQueue.h"

#include <QRegularExpression>

namespace qorv::HostFiles {

namespace {

using Kind = WriteOutcome::Kind;

WriteOutcome failed(const QString& message) {
    return {.kind = Kind::failed, .message = message.isEmpty() ? say("It could not be written.", "无法写入。") : message};
}

// "/bin/sh: 219: cannot create notes.txt: Permission denied" begins where the user's own file does.
QString withoutShell(const QString& said) {
    static const QRegularExpression shell("^\\S*sh: ((line )?\\d+: )?", QRegularExpression::MultilineOption);
    return QString(said).remove(shell);
}

WriteOutcome isFolder() { return failed(say("It is a folder.", "那是一个文件夹。")); }

WriteOutcome createLocal(const QByteArray& bytes, const QString& path) {
    files::makeFolders(parentPath(path));
    if (files::info(path)) {
        files::writeAtomic(path, bytes);           // a link to nothing yet
    } else {
        files::createFile(path, bytes);
    }
    return {.kind = Kind::written};
}

WriteOutcome replaceLocal(const QByteArray& bytes, const QString& path, const Expected& expected) {
    const files::Contents old = files::read(path, mostBytes);
    if (expected.kind == Expected::Kind::absent) return {.kind = Kind::changed, .bytes = old.bytes};
    if (expected.kind == Expected::Kind::checksum) {
        if (old.state != files::ReadState::Read) return {.kind = Kind::gone};
        if (posixChecksum(old.bytes) != expected.text) return {.kind = Kind::changed, .bytes = old.bytes};
    }
    const files::InPlaceResult result = files::writeInPlace(path, bytes, sha256(old.bytes), mostBytes);
    switch (result.state) {
        case files::InPlace::Written: return {.kind = Kind::written};
        case files::InPlace::Changed: return {.kind = Kind::changed, .bytes = result.onDisk};
        case files::InPlace::Gone: return {.kind = Kind::gone};
        case files::InPlace::Failed: break;
    }
    return failed(result.problem);
}

WriteOutcome writeLocal(const QByteArray& bytes, const QString& path, const Expected& expected) {
    try {
        const auto found = files::target(path);
        if (found && found->kind == files::Kind::Folder) return isFolder();
        if (found) return replaceLocal(bytes, path, expected);
        return expected.kind == Expected::Kind::checksum ? WriteOutcome{.kind = Kind::gone} : createLocal(bytes, path);
    } catch (const Error& problem) {
        return failed(problem.text);
    }
}

// Before the file is opened, which may make it, and after that.
struct Expectation {
    QString before, after;
};

Expectation expectation(const Expected& expected) {
    switch (expected.kind) {
        case Expected::Kind::any: break;
        case Expected::Kind::absent:
            return {R"sh(if [ -e "$f" ] || [ -L "$f" ]; then cat -- "$f" 2>/dev/null; exit 9; fi)sh", "true"};
        case Expected::Kind::checksum:
            return {R"sh([ -f "$f" ] || exit 3)sh", fill(R"sh(set -- $(cksum <"$f")
  [ "$1 $2" = %1 ] || { cat -- "$f"; exit 9; })sh",
                                                         quoteShell(expected.text))};
    }
    return {"true", "true"};
}

// It tells the time there, and whether a Git may write over the file: one that works there now, or has just put another one in
// its place.
//
// Writes over the file from its start and cuts it to the new length. What the file grows by is written first: on a full disk
// that fails while the old text is still whole, and is taken back. Another file that takes its place meanwhile stays as it is.
QString writeScript(qsizetype size, const QString& path, const Expected& expected) {
    const auto [before, after] = expectation(expected);
    return fill(R"sh(f=%1
[ -d "$f" ] && exit 5
%5__qv_aside 10
__qv_i=$(ls -di -- "$f" 2>/dev/null)
%2
d=$(dirname -- "$f"); [ -d "$d" ] || mkdir -p -- "$d" || exit 4
{
  %3
  s=$(($(wc -c <"$f")))
  if [ "$s" -lt %4 ] && ! tail -c +$((s + 1)) "$__qv_d/i" >&3; then
    if [ "$__qv_i" ]; then dd if=/dev/null of="$f" bs=1 seek="$s" count=0 2>/dev/null; else rm -f -- "$f"; fi
    exit 4
  fi
  cat >&4 || exit 4
} 4<>"$f" 3>>"$f" || exit 4
__qv_same() { [ "$(ls -di -- "$f" 2>/dev/null)" = "${__qv_i:-$(ls -di -- "$f")}" ]; }
if [ "$s" -gt %4 ] && __qv_same; then dd if=/dev/null of="$f" bs=1 seek=%4 count=0 2>/dev/null || exit 4; fi
(__qv_aside 1) >/dev/null && __qv_same && q=quiet || q=busy
echo "$(date +%s) $q")sh",
                quoteShell(path), before, after, size, refusalWhileAside());
}

// Everything else on that host waits for the write, which a disk there may keep from ending. The slowest
// line sends 10 kB a second.
std::chrono::seconds patienceFor(const QByteArray& bytes) { return std::chrono::seconds(60 + bytes.size() / 10'000); }

WriteOutcome writeRemote(const QByteArray& bytes, const Location& location, const Expected& expected) {
    try {
        const QString script = writeScript(bytes.size(), hostPath(location), expected);
        const SSHReply reply = SSHSession::run(script, *location.sshTarget(), bytes, patienceFor(bytes));
        switch (reply.status) {
            case 0: {
                LostAnswers::settle(location);
                const auto told = reply.output.trimmed().split(' ');
                return {.kind = Kind::written, .time = told[0].toLongLong(), .isInDoubt = told.value(1) == "busy"};
            }
            case 3: return {.kind = Kind::gone};
            case 5: return isFolder();
            case 6: {
                WriteOutcome outcome = failed(say("Git is at work there.", "Git 正在那里运行。"));
                outcome.hook = reply.output.trimmed().toInt();
                return outcome;
            }
            case 9: break;
            default: {
                const QString said = reply.errorText();
                return failed(fullDiskIn(said, location).value_or(withoutShell(said)));
            }
        }
        return {.kind = Kind::changed, .bytes = reply.output};
    } catch (const SSHError& problem) {
        if (problem.wasAnswered) return failed(problem.text);
        LostAnswers::add(location, expected.bytes, bytes);
        WriteOutcome outcome = failed(problem.text);
        outcome.isUnanswered = true;
        return outcome;
    }
}

}  // namespace

WriteOutcome writeInPlace(const QByteArray& bytes, const Location& location, const Expected& expected) {
    WriteOutcome outcome;
    WriteQueue& queue = WriteQueue::of(location.sshTarget());
    queue.finish(queue.add([&] {
        const bool isRemote = location.isRemote();
        outcome = isRemote ? writeRemote(bytes, location, expected) : writeLocal(bytes, location.path(), expected);
    }));
    return outcome;
}

}  // namespace qorv::HostFiles
