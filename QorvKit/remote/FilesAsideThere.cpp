#include "remote/FilesAsideThere.h"

#include "platform/text/text.h"

#include <QStringList>

namespace qorv {

// A hook manager may have taken the place of the script, but tells its programs which hook it is. A "+" stands before a Git that
// may have put changes aside by itself, and a "=" before one that uses the files and waits for nobody's editor.
const QString& refusalWhileAside() {
    static const QString text = [] {
        QString names;
        for (const char* name : autostashFiles) names += QString(" ") + name;
        QStringList commands;
        for (const char* name : commandsOnFiles) commands.append(name);
        return fill(R"sh(__qv_aside() {
__qv_t=$(cd "$(dirname -- "$f")" 2>/dev/null && pwd -P)
__qv_n=$1
while :; do
  busy=
  for p in $(ps -A -o pid= -o ppid= -o args= 2>/dev/null | awk '
    { id = $1; up[id] = $2; $1 = $2 = ""; line[id] = $0 }
    function isGit(id) { return line[id] ~ /^ *([^ ]*\/)?git( |$)/ }
    function isEditor(id) { return line[id] ~ /COMMIT_EDITMSG|MERGE_MSG|git-rebase-todo/ && line[id] !~ /commit-msg/ }
    function usesFiles(id) { return line[id] ~ /git( -[cC] [^ ]+| -[^ ]+)* (%2)( |$)/ &&
      line[id] !~ / (-p|--patch|stash list|stash show|(add|commit)( .*)? (-i|--interactive))( |$)/ }
    END { for (id in up) if (isEditor(id)) for (git = up[id]; git in up && isGit(git); git = up[git]) waits[git] = 1
      for (id in up) if (isGit(id)) { if (line[id] ~ / (pull|rebase|merge)( |$)/) print "+" id
        if (usesFiles(id) && !(id in waits)) print "=" id }
      else if (isGit(up[id]) && !isEditor(id) && line[id] !~ /-pack/ &&
        line[id] ~ /(pre|post)-(applypatch|checkout|commit|merge|push|rebase|rewrite)|(commit|applypatch)-msg/) print id }')
  do
    here=$(cd "/proc/${p#[+=]}/cwd" 2>/dev/null && pwd -P) || [ ! -d /proc/$$ ] || continue  # it has just ended
    case $__qv_t/ in "$here"/*) ;; *) continue;; esac
    case $p in
    =*) busy=${p#=}; continue;;
    +*) (cd "$__qv_t" && for n in%1; do [ ! -e "$(git rev-parse --git-path "$n" 2>/dev/null)" ] || exit 0; done; exit 1) ||
      continue;;
    esac
    echo "${p#+}"; exit 6
  done
  [ "$busy" ] || break
  __qv_n=$((__qv_n - 1))
  [ "$__qv_n" -gt 0 ] || { echo "$busy"; exit 6; }
  sleep 0.1 2>/dev/null || sleep 1
done
}
)sh",
                    names, commands.join('|'));
    }();
    return text;
}

}  // namespace qorv
