#include "remote/HooksThere.h"

#include "platform/files/paths.h"
#include "platform/processes/eventthread.h"
#include "platform/tasks/background.h"
#include "platform/tasks/mainthread.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"
#include "remote/SSHSession.h"

#include <chrono>

namespace qorv {

// The descriptors 8 and 9 are the line to the host. `ssh` closes what it inherits, and hooks don't get them.
//
// A hook that is interrupted still brings back what it has put aside, so `door` waits for its end whatever signal comes. An
// answer that comes too late is read by the shell, as a comment. Where Git can't start our script, as in a temporary folder
// that allows no programs, or hands on no descriptors, as on Windows, `door` starts Git itself, and the repository is still until
// that has ended.
const QString HooksThere::preparation = R"sh({ __qv_h=
if __qv_k=$(git rev-parse --git-path hooks 2>/dev/null); [ -x "$__qv_k/pre-push" ] || [ -x "$__qv_k/reference-transaction" ]; then
  export PWD
  rm -rf "$__qv_d/h"; mkdir "$__qv_d/h"
  cat >"$__qv_d/h/door" <<'@@QV-END' && __qv_h=$__qv_d/h/door
say() { { printf '\n@@QV-HOOK %s\n' "$*" >&9; } 2>/dev/null; }
trap : HUP PIPE TERM
trap 'rmdir "$0.asks"; kill -9 $limit $! 2>/dev/null; exit 130' INT
for try in 1 2 3 4 5 6 7 8 9 10; do mkdir "$0.asks" 2>/dev/null && break; sleep 1; done
say $$ "$PWD"
sleep 60 </dev/null >/dev/null 2>&1 8<&- 9>&- &
limit=$!
{ while read -r line; do case $line in *"hook $$ begins"*) break;; esac; done <&8; kill -9 $limit; } </dev/null >/dev/null 2>&1 &
{ wait $limit; kill -9 $!; wait $!; } 2>/dev/null
rmdir "$0.asks"
trap : INT
"$@" 8<&- 9>&-
status=$?
say
exit $status
@@QV-END
  cat >"$__qv_d/h/pre-push" <<'@@QV-END'
#!/bin/sh
unset GIT_TRACE2_EVENT
exec 7>&-
settings=${GIT_CONFIG_PARAMETERS#"'core.hooksPath=${0%/*}'"}
export GIT_CONFIG_PARAMETERS="${settings# }"
hook=$(git rev-parse --git-path hooks </dev/null)/${0##*/}
[ "$hook" != "$0" ] || exit
case $* in which) echo "$hook";; *) [ ! -x "$hook" ] || exec sh "${0%/*}/door" "$hook" "$@";; esac
@@QV-END
  chmod +x "$__qv_d/h/pre-push"
  for __qv_n in reference-transaction pre-auto-gc; do ln -s pre-push "$__qv_d/h/$__qv_n"; done
  export GIT_CONFIG_PARAMETERS="'core.hooksPath=$__qv_d/h'"
  case ${OSTYPE-} in
    msys*|cygwin*) false;;
    *) [ "$("$__qv_d/h/pre-auto-gc" which 2>/dev/null)" = "$__qv_k/pre-auto-gc" ];;
  esac && __qv_h= || unset GIT_CONFIG_PARAMETERS
fi; } && )sh";

const QString HooksThere::start = R"sh(${__qv_h:+sh "$__qv_h"} )sh";

HooksThere::~HooksThere() {
    if (hook > 0) holdUntilEnded(std::move(still), hook, host);
}

QByteArray HooksThere::answer(QByteArrayView line) {
    const QByteArray told = line.sliced(qstrlen(says)).trimmed().toByteArray();
    still.reset();
    hook = told.split(' ').first().toInt();
    if (hook <= 0) return {};
    still = keepStill(host.location(pathFromBytes(told.sliced(told.indexOf(' ') + 1))));
    if (stopRequested()) return {};                // it will be interrupted at the door
    return fill("#### hook %1 begins\n", hook).toUtf8();
}

static void lookForEnd(std::shared_ptr<void> held, pid_t program, const SSHTarget& host) {
    // In a container one that has ended may be listed for good, since nobody there asks for its end.
    const QString asks = fill("kill -0 %1 && ! grep -qs '^State:.Z' /proc/%1/status", program);
    const auto look = [held = std::move(held), program, host, asks] {
        bool lives = true;
        try {
            lives = SSHSession::run(asks, host).status == 0;
        } catch (const Error&) {                   // nobody else can change anything there either
        }
        if (lives) lookForEnd(held, program, host);
    };
    ioThread().after(std::chrono::seconds(1), [look] { runOnWorker(Lane::Work, nullptr, look); });
}

void holdUntilEnded(std::shared_ptr<void> held, pid_t program, const SSHTarget& host) {
    const auto letGo = [held = std::move(held)](void*) mutable { onMain([held = std::move(held)] {}); };
    lookForEnd({nullptr, letGo}, program, host);
}

}  // namespace qorv
