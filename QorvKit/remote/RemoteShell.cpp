#include "remote/RemoteShell.h"

#include "platform/files/paths.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"
#include "remote/FullDisk.h"
#include "remote/FullHosts.h"
#include "remote/HooksThere.h"

#include <limits>
#include <map>
#include <mutex>
#include <thread>

namespace qorv {

namespace {

using namespace std::chrono_literals;

constexpr qsizetype mostChatter = 1 << 20;         // before a reply, or the end of a line; no honest host sends more

// The room for a reply while it arrives. All shells of a host share it, or each of them could fill the memory.
class Room {
   public:
    static constexpr qint64 most = 800 << 20;      // an archive of a large repository is one reply

    Room(const QString& host, qint64 size) : host(host), size(size) {
        std::lock_guard guard(all().lock);
        qint64& taken = all().taken[host];
        fits = size <= most - taken;
        if (fits) taken += size;
    }
    ~Room() {
        std::lock_guard guard(all().lock);
        if (fits) all().taken[host] -= size;
    }
    Room(const Room&) = delete;
    Room& operator=(const Room&) = delete;

    explicit operator bool() const { return fits; }

   private:
    struct All {
        std::mutex lock;
        std::map<QString, qint64> taken;           // by host
    };
    static All& all() {
        static auto& one = *new All;               // never destroyed: a worker may be reading when the program ends
        return one;
    }

    const QString host;
    const qint64 size;
    bool fits;
};

// Some hosts swallow the first characters that they are sent.
const QByteArray padding = "# padding: the first two characters of this line are lost on the way in\n";

// Runs once in each shell. It makes a private folder for the input (i), output (o) and errors (e) of the commands, takes over the
// search path of the user's login shell, and finds out how this system decodes base64 ($__qv_b), tells times ($__qv_m) and
// calls UTF-8 ($__qv_l), which hooks expect. After each command, one more file (f) tells whether its disk still has room.
// What goes on in the background, as hooks leave it, keeps the old files: else it would write into the next answer.
// A login shell that hangs is killed by its number (k), which is forgotten when it has ended: it may soon be another's.
// Where a Git there goes on to another server, `ssh` has nobody to ask for a password, and would send empty ones. Programs that
// know the password, as people put them before `ssh`, still give it. By "-G" Git finds out whether this is `ssh` at all.
const QByteArray bootstrap = padding + R"sh(unset CDPATH LANGUAGE
export LC_ALL=C GIT_OPTIONAL_LOCKS=0 GIT_TERMINAL_PROMPT=0 GIT_PAGER=cat GIT_EDITOR=true )sh"
                                       R"sh(GIT_SEQUENCE_EDITOR=true GIT_MERGE_AUTOEDIT=no
__qv_d=$(mktemp -d "${TMPDIR:-/tmp}/qorvel.XXXXXX" 2>/dev/null || mktemp -d) || exit 97
: >"$__qv_d/f"
trap 'rm -rf "$__qv_d"' EXIT
trap 'exit 1' HUP INT TERM PIPE
case ${OSTYPE-} in
  msys*|cygwin*) ;;
  *) ( "${SHELL:-/bin/sh}" -ilc 'printenv PATH' </dev/null >"$__qv_d/p" 2>/dev/null & __qv_k=$!
       echo $__qv_k >"$__qv_d/k"; ( sleep 6; kill -9 $(cat "$__qv_d/k") ) & wait $__qv_k; : >"$__qv_d/k" ) >/dev/null 2>&1
     __qv_p=$(tail -n 1 "$__qv_d/p" 2>/dev/null)
     case $__qv_p in */*) PATH=$__qv_p; export PATH;; esac;;
esac
for __qv_b in 'base64 -d' 'base64 -D' 'openssl base64 -d' 'b64decode -r' ''
do [ "$(echo eA== | $__qv_b 2>/dev/null)" = x ] && break; done
for __qv_l in C.UTF-8 en_US.UTF-8 C; do [ "$(LC_ALL=$__qv_l locale charmap 2>/dev/null)" = UTF-8 ] && break; done
[ "$GIT_SSH$GIT_SSH_COMMAND" ] || export GIT_SSH_COMMAND='__qv_ssh() {
  command=$(git config core.sshCommand || echo ssh)
  case ${command%% *} in ssh|*/ssh)
    [ "$1" = -G ] && exit
    command="$command -o BatchMode=yes";;
  esac
  eval "$command \"\$@\""
}; __qv_ssh'
if stat -c %Y / >/dev/null 2>&1; then __qv_m='stat -c %Y'; else __qv_m='stat -f %m'; fi
__qv_end() {
  __qv_s=$?; { printf %4096s . >"$__qv_d/f"; } 2>/dev/null
  set -- $(cd "$__qv_d" && wc -c o e f); : >"$__qv_d/f"
  printf '\n@@QV %s %s %s %s\n' "$__qv_s" "$1" "$3" "$5"
  cat "$__qv_d/o" "$__qv_d/e"
  rm -f "$__qv_d/o" "$__qv_d/e" "$__qv_d"/t*; : >"$__qv_d/o" >"$__qv_d/e"
}
printf '\n@@QV-READY %s %s\n' "$$" "$__qv_d"
)sh";

const QByteArray ready = "@@QV-READY";

process::Spawn sshCommand(const SSHTarget& target, const QString& command) {
    // What the user has set up for logins by hand stays theirs: their ports, their command, and a
    // connection that others may share. Lists of files and changes are most of what travels, again and again.
    const QStringList options = {"-T", "-o", "BatchMode=yes", "-o", "ConnectTimeout=15", "-o", "ServerAliveInterval=10",
                                 "-o", "ServerAliveCountMax=3", "-o", "ClearAllForwardings=yes", "-o", "RemoteCommand=none",
                                 "-o", "PermitLocalCommand=no", "-o", "ControlMaster=no", "-o", "Compression=yes",
                                 "-o", "LogLevel=ERROR"};            // else a banner stands before the reason of a failure
    return {.program = "/usr/bin/ssh",
            .args = sshConfigArguments() + options + target.sshArguments() + QStringList(command),
            .environment = processEnvironment()};
}

process::Child startSSH(const SSHTarget& target, const QString& program) {
    try {
        return process::Child(sshCommand(target, program));
    } catch (const Error& problem) {
        throw SSHError(SSHError::Kind::network, target, problem.text);
    }
}

QString connectionClosed() { return say("The connection closed.", "连接已断开。"); }

QByteArray base64Lines(const QByteArray& bytes) {
    constexpr qsizetype lineLength = 76, lineBytes = lineLength / 4 * 3;
    QByteArray text;
    text.reserve(bytes.size() / lineBytes * (lineLength + 1) + lineLength);
    for (qsizetype at = 0; at < bytes.size(); at += lineBytes) {
        if (at > 0) text += '\n';
        text += base64(QByteArrayView(bytes).sliced(at, qMin(lineBytes, bytes.size() - at)));
    }
    return text;
}

}  // namespace

RemoteShell::RemoteShell(const SSHTarget& target, const QString& program, std::chrono::milliseconds limit)
    : target(target), child(startSSH(target, program)) {
    const auto deadline = Clock::now() + limit;
    child.write(bootstrap);
    for (qsizetype chatter = 0; chatter < mostChatter;) {      // whatever the login shell prints comes first
        const auto line = readLine(deadline);
        if (!line) throw loginFailure(Clock::now() >= deadline);
        if (line->startsWith(ready)) {
            const QString told = trimmedText(line->sliced(ready.size()));
            process = told.section(' ', 0, 0).toInt();
            folder = parentPath(told.section(' ', 1));
            return;
        }
        chatter += line->size() + 1;
        if (const QString said = trimmedText(*line); !said.isEmpty()) greeting.append(said);
    }
    refuse({});
}

SSHError RemoteShell::loginFailure(bool late) {
    const process::Exit exit = end(late ? 0s : 3s);
    const QString said = trimmedText(child.errTail());
    if (late || exit.signal) {
        return SSHError(SSHError::Kind::network, target, say("The login did not finish.", "登录没有完成。") + ' ' + said);
    }
    if (exit.status == 255) return SSHError::classify(said.isEmpty() ? connectionClosed() : said, target);      // of `ssh` itself
    if (const auto full = fullDiskIn(said, target.location("/tmp"))) return SSHError(SSHError::Kind::remote, target, *full);
    // Its own last words say why; a banner has only greeted.
    if (const QString last = trimmedText(pending); !last.isEmpty()) greeting.append(last);
    const QString words = greeting.isEmpty() ? said : greeting.mid(qMax(greeting.size() - 2, qsizetype(0))).join(' ');
    return SSHError(SSHError::Kind::remote, target,
                    words.isEmpty() ? say("The shell there did not start.", "那里的 shell 没有启动。") : words);
}

SSHReply RemoteShell::exchange(const QByteArray& request, std::optional<std::chrono::milliseconds> patience,
                               std::function<bool()> isAwaited, HooksThere* hooks) {
    usable = false;
    this->isAwaited = std::move(isAwaited);
    std::optional<SSHReply> reply;
    const bool isSent = child.write(request);
    const auto deadline = patience ? std::optional(Clock::now() + *patience) : std::nullopt;
    if (isSent) reply = readReply(deadline, hooks);
    if (!reply) {
        const bool late = child.running() && deadline && Clock::now() >= *deadline;
        end(late ? 0s : 1s);
        const QString said = decode(child.errTail());
        const QString why = late ? say("It took too long.", "等待时间过长。") : said.isEmpty() ? connectionClosed() : said;
        SSHError error = SSHError::unanswered(why, target);
        error.shell = process;
        throw error;
    }
    usable = true;
    if (reply->fullFolder) FullHosts::note(SSHError::noRoom(target, folder));
    // What it has printed may be cut short, and its reasons lost.
    if ((reply->status != 0 && reply->fullFolder) || reply->status == inputCutShort) throw SSHError::noRoom(target, folder);
    if (reply->status == inputNotUnpacked) throw SSHError::notUnpacked(target);
    return *reply;
}

std::optional<SSHReply> RemoteShell::readReply(std::optional<Clock::time_point> deadline, HooksThere* hooks) {
    std::optional<QByteArray> line;
    qsizetype chatter = 0;
    do {
        line = readLine(deadline);
        if (line) chatter += line->size() + 1;
        if (chatter > mostChatter) refuse({});
        if (line && hooks && line->startsWith(HooksThere::says)) child.write(hooks->answer(*line));
    } while (line && !line->startsWith("@@QV "));
    if (!line) return {};

    const QStringList pieces = decode(*line).split(' ', Qt::SkipEmptyParts);
    const auto number = [&](qsizetype at) { return parseInt(pieces.value(at)).value_or(-1); };
    constexpr int enoughRoom = 4096;
    const auto status = parseInt(pieces.value(1));
    const bool isStatus = status && *status >= std::numeric_limits<int>::min() && *status <= std::numeric_limits<int>::max();
    const bool isSize = number(2) >= 0 && number(3) >= 0 && number(2) <= Room::most && number(3) <= Room::most;
    const Room room(target.address(), isSize ? number(2) + number(3) : 0);
    if (pieces.size() != 5 || !isStatus || !isSize || !room) refuse(decode(*line));
    auto output = readBytes(number(2));
    auto error = output ? readBytes(number(3)) : std::nullopt;
    if (!error) return {};
    return SSHReply{int(*status), std::move(*output), std::move(*error),
                    number(4) < enoughRoom ? std::optional(folder) : std::nullopt};
}

void RemoteShell::refuse(const QString& reply) {
    end(0s);
    if (!reply.isEmpty()) throw SSHError(SSHError::Kind::remote, target, say("Unexpected reply: ", "无法理解的回复：") + reply);
    throw SSHError(SSHError::Kind::network, target, say("It sends text without end in place of a reply.", "它不停地发送文字，而不是回复。"));
}

bool RemoteShell::receive(std::optional<Clock::time_point> deadline) {
    constexpr std::chrono::milliseconds glance = 200ms;
    for (;;) {
        auto wait = glance;
        if (deadline) wait = std::clamp(std::chrono::ceil<std::chrono::milliseconds>(*deadline - Clock::now()), 0ms, glance);
        if (const auto bytes = child.readSome(wait)) {
            pending += *bytes;
            return !bytes->isEmpty();
        }
        if (deadline && Clock::now() >= *deadline) return false;
        if (!isAwaited || isAwaited()) continue;
        end(0s);
        throw GivenUp{{}, process};
    }
}

std::optional<QByteArray> RemoteShell::readLine(std::optional<Clock::time_point> deadline) {
    qsizetype seen = 0, end;
    while ((end = pending.indexOf('\n', seen)) < 0) {
        seen = pending.size();
        if (seen > mostChatter) refuse({});
        if (!receive(deadline)) return {};
    }
    const QByteArray line = pending.first(end);
    pending.remove(0, end + 1);
    return line;
}

std::optional<QByteArray> RemoteShell::readBytes(qint64 count) {
    pending.reserve(count);                        // grown bit by bit, it would need twice the room
    while (pending.size() < count) {
        if (!receive()) return {};
    }
    const QByteArray rest = pending.sliced(count);
    pending.truncate(count);
    return std::exchange(pending, rest);
}

// Lets `ssh` say its last words before it is sent away.
process::Exit RemoteShell::end(std::chrono::milliseconds patience) {
    usable = false;
    child.closeInput();
    const auto until = Clock::now() + patience;
    while (child.running() && Clock::now() < until) std::this_thread::sleep_for(5ms);
    child.terminate();
    child.killAfter(2s);
    return child.wait();
}

QByteArray RemoteShell::requestText(const QString& command, const std::optional<QByteArray>& input, bool tellsOfHooks) {
    QByteArray text = padding;
    if (input) text += "$__qv_b >\"$__qv_d/i\" <<'@@QV-INPUT'\n" + base64Lines(*input) + "\n@@QV-INPUT\n";
    text += "( " + pathToBytes(command) + "\n) " + (tellsOfHooks ? "8<&0 9>&1 <" : "<") + (input ? "\"$__qv_d/i\"" : "/dev/null");
    return text + " >\"$__qv_d/o\" 2>\"$__qv_d/e\"; __qv_end\n";
}

QStringList sshConfigArguments() {
    const QString file = qEnvironmentVariable("QORV_SSH_CONFIG");
    return file.isEmpty() ? QStringList() : QStringList{"-F", file};
}

std::optional<QString> runOnce(const QString& command, const SSHTarget& target) {
    const Shield shield;                           // a login that others wait for too is not called off
    process::Spawn spawn = sshCommand(target, command);
    spawn.limit = 60s;
    spawn.keep = mostChatter;
    try {
        return decode(process::run(spawn).out);
    } catch (const Error&) {
        return {};
    }
}

}  // namespace qorv
