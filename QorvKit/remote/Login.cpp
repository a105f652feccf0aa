/*
 * Opens a shell by the shortest way that is known to work. A target whose Git Bash is known goes
 * straight to it. Otherwise /bin/sh is tried, and only a failure of kind `remote` leads to a
 * question in the language of the Windows command interpreter. `gitBashPath` reads the answer, and
 * the path that worked is stored by address for later logins. That table is shared between threads
 * and used under its lock.
 */
#include "remote/Login.h"

#include "platform/text/language.h"
#include "platform/text/text.h"

#include <map>
#include <mutex>

namespace qorv {

namespace {

constexpr std::chrono::seconds limit(45);

// For the command interpreter of Windows; any other prints something else.
const QString questionForWindows =
    R"(echo PROBE_%OS% & (if exist "%ProgramFiles%\Git\bin\bash.exe" echo BASH=%ProgramFiles%\Git\bin\bash.exe) & )"
    R"((if exist "%LOCALAPPDATA%\Programs\Git\bin\bash.exe" echo BASH=%LOCALAPPDATA%\Programs\Git\bin\bash.exe) & )"
    R"(for /f "delims=" %G in ('where git') do @if exist "%~dpG..\bin\bash.exe" echo BASH=%~dpG..\bin\bash.exe)";

// Where Git Bash is on the Windows hosts known so far, by address.
struct WindowsHosts {
    std::mutex lock;
    std::map<QString, QString> bashes;
};
WindowsHosts& windowsHosts() {
    static auto& all = *new WindowsHosts;          // never destroyed: a worker may log in when the program ends
    return all;
}

// The quotes hold a path with spaces together, as in "C:\Program Files\Git\bin\bash.exe" -s. With
// -s, bash reads its commands from standard input.
std::unique_ptr<RemoteShell> openGitBash(const QString& bash, const SSHTarget& target) {
    return std::make_unique<RemoteShell>(target, '"' + bash + "\" -s", limit);
}

// Resolves ".." by the text alone: "C:\Program Files\Git\cmd\..\bin\bash.exe" loses "cmd" and
// becomes "C:\Program Files\Git\bin\bash.exe".
QString normalizedWindowsPath(QString path) {
    QStringList parts;
    for (const QString& part : path.replace('/', '\\').split('\\')) {
        if (part == "..") {
            if (!parts.isEmpty()) parts.removeLast();
        } else if (!part.isEmpty() || parts.isEmpty()) {
            parts.append(part);
        }
    }
    return parts.join('\\');
}

std::unique_ptr<RemoteShell> logInToWindows(const SSHTarget& target, const SSHError& posixFailure) {
    const auto answer = runOnce(questionForWindows, target);
    const auto bash = answer ? gitBashPath(*answer) : std::nullopt;
    // No answer, or no Windows: then the caller learns why /bin/sh failed, not that a second
    // attempt did too.
    if (!bash) throw posixFailure;
    if (bash->isEmpty()) {
        throw SSHError(SSHError::Kind::remote, target,
                       say("This computer runs Windows, but no Git Bash was found there. Install Git for Windows first.",
                           "这台电脑是 Windows，但没有找到 Git Bash，请先安装 Git for Windows。"));
    }
    auto shell = openGitBash(*bash, target);
    // If opening the shell throws, nothing is stored. The lock is not held while connecting, so
    // other logins need not wait for this one.
    std::lock_guard guard(windowsHosts().lock);
    windowsHosts().bashes[target.address()] = *bash;
    return shell;
}

}  // namespace

std::unique_ptr<RemoteShell> logIn(const SSHTarget& target) {
    if (const auto bash = knownGitBash(target)) return openGitBash(*bash, target);
    std::optional<SSHError> failure;
    try {
        return std::make_unique<RemoteShell>(target, "exec /bin/sh", limit);
    } catch (const SSHError& error) {
        if (error.kind != SSHError::Kind::remote) throw;
        failure = error;
    }
    return logInToWindows(target, *failure);
}

std::optional<QString> knownGitBash(const SSHTarget& target) {
    std::lock_guard guard(windowsHosts().lock);
    const auto found = windowsHosts().bashes.find(target.address());
    return found == windowsHosts().bashes.end() ? std::nullopt : std::optional(found->second);
}

std::optional<QString> gitBashPath(const QString& answer) {
    // The Windows interpreter replaces %OS% by Windows_NT; a POSIX shell does not.
    if (!answer.contains("PROBE_Windows_NT")) return {};
    for (const QStringView line : lines(answer, Breaks::All)) {
        if (!line.startsWith(u"BASH=")) continue;
        // The first line with a path wins, so the order of the question is the order of
        // preference.
        const QString path = trimBlanks(line.sliced(5)).toString();
        if (!path.isEmpty()) return normalizedWindowsPath(path);
    }
    return "";
}

}  // namespace qorv
