#include "terminal/RemoteLogin.h"

#include "platform/files/paths.h"
#include "platform/processes/process.h"
#include "platform/tasks/quietly.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

namespace qorv {

namespace {

// The usual '\'' is misread by fish.
QString quoted(QString text) { return '\'' + text.replace('\'', "'\"'\"'") + '\''; }

QString entering(const QString& quotedFolder) { return "cd -- " + quotedFolder + " 2>/dev/null; "; }

}  // namespace

// `exec` keeps the number for the user's shell.
QStringList remoteLoginArguments(const Location& folder, const LoginHabits& habits) {
    const QString place = hostPath(folder);
    const QStringList beginning = sshConfigArguments() + QStringList("-t"), host = folder.sshTarget()->sshArguments();
    // Windows' own interpreter reads the line there. It knows only double quotes, so there are none inside.
    if (habits.gitBash)
        return beginning + host +
               QStringList('"' + *habits.gitBash + "\" -c \"" + entering(quoteShell(place)) + "exec bash -l\"");

    const QString number = fill(R"(printf "\033]%1;%s\007" $$; )", shellNumberSequence);
    const auto login = [&](const QString& shell) {
        return "exec /bin/sh -c " + quoted(number + entering(quoted(place)) + "exec \"${SHELL:-/bin/sh}\" " + shell);
    };
    if (!habits.command) return beginning + host + QStringList(login("-l"));
    // `ssh` accepts no command beside the configured one, and expands what it is given in its place.
    return beginning + QStringList{"-o", "RemoteCommand=" + login("-c " + quoted(*habits.command)).replace('%', "%%")} + host;
}

std::optional<QString> ownRemoteCommand(const SSHTarget& host) {
    const auto answer = quietly([&] {
        return process::run({.program = "/usr/bin/ssh",
                             .args = sshConfigArguments() + QStringList("-G") + host.sshArguments(),
                             .environment = processEnvironment(),
                             .limit = std::chrono::seconds(5)});
    });
    for (const QString& line : pathFromBytes(answer.out).split('\n')) {
        if (const QString word = "remotecommand "; line.startsWith(word) && line != word + "none")
            return line.sliced(word.size());
    }
    return {};
}

// `exec vim` keeps the number, but not the name. Closing a tab waits for the answer, so it starts
// no programs where it can.
QList<qint64> shellsAtPrompt(const QList<qint64>& shells, const SSHTarget& host) {
    QString script = R"sh(names=" sh tmux screen ${SHELL##*/} "
[ -r /etc/shells ] && while read -r s; do names="$names${s##*/} "; done </etc/shells
for n in)sh";
    for (const qint64 shell : shells) script += ' ' + QString::number(shell);
    script += R"sh(; do
  if { read -r s <"/proc/$n/stat"; } 2>/dev/null; then p=${s#*(}; p=${p%)*}; set -- ${s##*)}; g=$6
  else g=$(ps -o tpgid= -p "$n" 2>/dev/null); p=$(ps -o comm= -p "$n" 2>/dev/null); fi
  p=${p##*/}; p=${p#-}; p=${p%%:*}
  case $names in *" $p "*) [ "$((g))" = "$n" ] && echo "$n";; esac
done; :)sh";
    QList<qint64> idle;
    for (const QString& line : decode(SSHSession::run(script, host).output).split('\n')) {
        if (const auto number = parseInt(line)) idle.append(*number);
    }
    return idle;
}

}  // namespace qorv
