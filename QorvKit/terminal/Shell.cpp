/*
 * Works out which shell a terminal starts, with what arguments and in what environment. The login
 * shell is looked up once; it is the answer when a setting gives no words to run, and it also
 * fills SHELL for whatever program is started.
 */
#include "terminal/Shell.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "settings/ExternalEditor.h"

#include <QLocale>

namespace qorv::Shell {

namespace {

// Other terminals leave these behind when we are started from one of them.
const QStringList foreign = {"TERM_SESSION_ID", "OLDPWD", "VTE_VERSION", "WINDOWID",
                             "TMUX", "TMUX_PANE", "STY", "COLUMNS", "LINES"};

QString systemLocale() {
    QString name = QLocale::system().name() + ".UTF-8";
    return hasLocale(name) ? name : QStringLiteral("C.UTF-8");
}

}  // namespace

QString loginShell() {
    // Kept from the first call on, so a later change of SHELL is not seen. The first candidate
    // that can be run wins; /bin/sh is taken unchecked.
    static const QString found = [] {
        for (const QString& shell : {userShell(), pathFromBytes(qgetenv("SHELL")), QStringLiteral("/bin/bash")}) {
            if (files::isExecutableFile(shell)) return shell;
        }
        return QStringLiteral("/bin/sh");
    }();
    return found;
}

QStringList availableShells() {
    QStringList shells, places;
    for (const QString& shell : userShells()) {
        QString place = realPath(shell);           // /bin/bash and /usr/bin/bash are often one
        if (places.contains(place) || !files::isExecutableFile(shell)) continue;
        places += place;
        shells += shell;
    }
    return shells;
}

QStringList names() {
    QStringList names{"sh", "tmux", "screen"};
    for (const QString& shell : userShells()) names += lastName(shell);
    return names;
}

Launch launch(const std::optional<QString>& setting) {
    auto words = setting ? ExternalEditor::splitWords(*setting) : std::nullopt;
    if (!words || words->isEmpty()) return {loginShell()};
    QString program = words->takeFirst();
    // A program that isn't found is still passed on as it was written, after expandHome.
    QString found = findExecutable(program, processEnvironment()).value_or(expandHome(program));
    // Any argument turns the login shell off: "bash" starts as one, "bash --norc" does not.
    return {found, *words, words->isEmpty()};
}

// Gives "-zsh" for /bin/zsh, the sign by which shells know that they start a session.
QString firstArgument(const Launch& launch) { return (launch.login ? "-" : "") + lastName(launch.executable); }

Environment environment(const QString& folder, double waitSeconds) {
    Environment result = processEnvironment(waitSeconds);
    std::erase_if(result,
                  [](const auto& variable) { return variable.first.startsWith("QORV_") || foreign.contains(variable.first); });
    result["TERM"] = "xterm-256color";
    result["COLORTERM"] = "truecolor";
    result["TERM_PROGRAM"] = "Qorvel";
    result["TERM_PROGRAM_VERSION"] = QORV_VERSION;
    result["SHELL"] = loginShell();
    result["PWD"] = folder;
    // Only if none of the three is there; one that is there but empty counts as set.
    if (!result.contains("LANG") && !result.contains("LC_ALL") && !result.contains("LC_CTYPE")) result["LANG"] = systemLocale();
    return result;
}

}  // namespace qorv::Shell
