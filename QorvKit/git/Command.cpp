#include "git/Command.h"

#include "git/HookDoor.h"
#include "git/remotes/NetworkPrograms.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"
#include "remote/PasswordRelay.h"
#include "remote/ProxyRelay.h"

#include <mutex>

namespace qorv::Git {

using namespace std::chrono_literals;

namespace {

constexpr auto mostSilence = 3min;

struct Proxy {
    std::mutex lock;
    std::optional<QString> address;
};
Proxy& proxy() {
    static Proxy one;
    return one;
}

std::optional<QString> currentProxy() {
    std::lock_guard guard(proxy().lock);
    return proxy().address;
}

using Commands = QSet<QString>;

bool startsHooks(const QString& command) {
    static const Commands commands = {"am",   "checkout", "cherry-pick", "clone",  "commit", "commit-own-index", "merge",
                                      "pull", "push",     "rebase",      "revert", "switch", "worktree"};
    return commands.contains(command);
}

// Hooks, editors and filters belong to the user, and expect the usual search path.
bool startsPrograms(const QString& command) {
    static const Commands filtering = {"add", "hash-object", "update-index"};
    return startsHooks(command) || filtering.contains(command);
}

// All others merely look, as far as anybody knows.
bool changesSomething(const QString& command) {
    static const Commands commands = {
        "add", "apply", "branch", "checkout-index", "fetch", "mv", "notes", "read-tree", "remote", "reset",
        "restore", "rm", "stash", "submodule", "symbolic-ref", "tag", "update-index", "update-ref"};
    return startsHooks(command) || commands.contains(command);
}

// Git gives up at once where another program holds the index, and asks nobody before it starts a hook, unless this library is
// loaded into it. Its path can't have what separates several.
QString waitingLibrary() {
    const QString path = join(parentPath(parentPath(programPath())), "lib/qorvel/gitwaits.so");
    return !path.contains(' ') && !path.contains(':') && files::isFile(path) ? path : QString();
}

void waitForOthers(Environment& environment) {
    const QString library = waitingLibrary();
    if (library.isEmpty()) return;
    QString& loaded = environment["LD_PRELOAD"];
    loaded = loaded.isEmpty() ? library : library + ':' + loaded;
    environment.merge(variablesForHooks());
}

// A program that tells Git which files have changed, or "true" for Git's own.
QString usersFileMonitor() {
    static const QString setting = [] {
        try {
            const process::Output output = process::run({.program = executablePath(),
                                                         .args = {"config", "--get", "core.fsmonitor"},
                                                         .folder = "/",
                                                         .environment = processEnvironment()});
            return trimmedText(output.out);
        } catch (const Error&) {
            return QString();
        }
    }();
    return setting.isEmpty() ? "false" : setting;
}

bool isConfigured(const char* setting, const QString& folder, const Environment& environment) {
    const process::Output output = process::run({.program = executablePath(),
                                                 .args = {"config", "--get", setting},
                                                 .folder = folder,
                                                 .environment = environment});
    return output.exit == process::Exit() && !output.out.trimmed().isEmpty();
}

// Git takes its way over HTTP through the proxy by itself. For SSH, this program leads it there, unless the user has a say.
QStringList sshThroughProxy(const QString& proxy, const QStringList& arguments, const QString& folder,
                            const Environment& environment) {
    if (!isNetworkCommand(arguments) || environment.contains("GIT_SSH_COMMAND") || environment.contains("GIT_SSH")) return {};
    if (!ProxyRelay::parseAddress(proxy) || isConfigured("core.sshCommand", folder, environment)) return {};
    return {"-c", "core.sshCommand=" + ProxyRelay::proxyCommand(programPath())};
}

// Lets Git and `ssh` ask this program for passwords. Who has set up another one for `ssh` is asked by that, as in a
// terminal; but not when nobody waits for the answer.
void askHere(bool startsByItself, Environment& environment) {
    for (const auto& [name, value] : PasswordRelay::variables()) environment[name] = value;
    const bool hasOther = environment.contains("SSH_ASKPASS") && !environment.at("SSH_ASKPASS").isEmpty();
    if (!startsByItself && (hasOther || files::exists("/usr/bin/ssh-askpass"))) return;
    for (const auto& [name, value] : PasswordRelay::variablesForSSH()) environment[name] = value;
}

}  // namespace

// The user's own Git may only be on the search path of the login shell, which answers later. Another one serves until then;
// without another one it is waited for.
QString executablePath() {
    constexpr double untilGivenUp = 15;
    static std::mutex lock;
    static QString searched, found;
    Environment environment = processEnvironment();
    {
        std::lock_guard guard(lock);
        if (!found.isEmpty() && searched == environment["PATH"]) return found;
    }
    auto git = findExecutable("git", environment);
    if (!git) git = findExecutable("git", environment = processEnvironment(untilGivenUp));
    if (!git) return "/usr/bin/git";
    std::lock_guard guard(lock);
    searched = environment["PATH"];
    return found = *git;
}

void setProxy(const std::optional<QString>& address) {
    const QString trimmed = trim(address.value_or(QString())).toString();
    std::lock_guard guard(proxy().lock);
    proxy().address = trimmed.isEmpty() ? std::nullopt : std::optional(trimmed);
}

QStringList leadingOptions() { return {"--no-pager", "-c", "core.quotepath=false", "-c", "color.ui=false"}; }

QList<Setting> ownSettings(const QString& command, bool isHere, bool startsByItself) {
    if (startsHooks(command) && !startsByItself) return {};        // they would hold for whatever Git a hook starts
    QList<Setting> settings = {
        // A cloned folder may look like a bare repository whose configuration names programs to run.
        {"safe.bareRepository", "explicit"},
        {"log.showSignature", "false"},
        {"log.showRoot", "true"},                  // or the history of a file lacks its first commit
        {"log.diffMerges", "separate"},            // or a merge has no files
        {"i18n.logOutputEncoding", "UTF-8"},
        {"diff.orderFile", "/dev/null"},           // an unpacked folder may name one without end
    };
    // Whoever merely looks at an unpacked archive runs no monitor and no hook of its configuration, and keeps nobody from the
    // index. Its filters do run, as without them all their files look changed.
    if (startsByItself || !changesSomething(command)) {
        settings += {{"core.fsmonitor", isHere ? usersFileMonitor() : "false"},
                     {"core.hooksPath", "/dev/null"},
                     {"diff.autoRefreshIndex", "false"}};
    }
    if (command == "update-index") settings.append(Setting{"index.sparse", "false"});          // see committing/OwnIndex.cpp
    if (startsByItself) settings += {{"maintenance.auto", "false"}, {"gc.auto", "0"}};  // it would go on for minutes, and lock
    return settings;
}

Environment ownVariables(const QStringList& arguments, const Location& folder, const RunOptions& run) {
    Environment variables = run.environment;
    const QString command = subcommand(arguments).value_or(QString());
    // A clone without contents fetches what is read, by whatever program it names.
    if ((run.startsByItself || !changesSomething(command)) && !mayFetchMissing(folder)) variables["GIT_NO_LAZY_FETCH"] = "1";
    if (run.startsByItself && isNetworkCommand(arguments)) {
        // An empty name of a program is not the same as none: then Git would go on looking for one.
        variables.merge(Environment{{"GIT_ASKPASS", ""},
                                    {"SSH_ASKPASS_REQUIRE", "never"},
                                    {"GCM_INTERACTIVE", "never"},
                                    {"GIT_TERMINAL_PROMPT", "0"},
                                    {"GIT_HTTP_LOW_SPEED_LIMIT", "1"},              // Git itself gives up, even when we are gone
                                    {"GIT_HTTP_LOW_SPEED_TIME", "60"}});
    }
    return variables;
}

Environment withSettings(const QList<Setting>& settings, Environment environment) {
    const QString before = environment.contains("GIT_CONFIG_COUNT") ? environment.at("GIT_CONFIG_COUNT") : "0";
    qint64 count = qMax(parseInt(before).value_or(0), qint64(0));
    for (const auto& [name, value] : settings) {
        environment[fill("GIT_CONFIG_KEY_%1", count)] = name;
        environment[fill("GIT_CONFIG_VALUE_%1", count)] = value;
        count++;
    }
    environment["GIT_CONFIG_COUNT"] = QString::number(count);
    environment["GIT_DIFF_OPTS"] = "";             // would add unchanged lines to a comparison, whatever the arguments say
    return environment;
}

std::optional<QString> subcommand(const QStringList& arguments) {
    for (qsizetype i = 0; i < arguments.size(); i++) {
        if (arguments[i] == "-c" || arguments[i] == "-C")
            i++;
        else if (!arguments[i].startsWith('-'))
            return arguments[i];
    }
    return {};
}

bool isNetworkCommand(const QStringList& arguments) {
    static const QSet<QString> commands = {"fetch", "pull", "push", "ls-remote", "clone", "remote", "submodule"};
    const auto name = subcommand(arguments);
    return name && commands.contains(*name);
}

bool locksIndexOnce(const QStringList& arguments) {
    static const Commands commands = {"add",   "apply",   "checkout", "checkout-index", "mv",          "read-tree",
                                      "reset", "restore", "rm",       "switch",         "update-index"};
    return commands.contains(subcommand(arguments).value_or(QString()));
}

bool locksIndexInSteps(const QStringList& arguments) {
    static const Commands commands = {"cherry-pick", "commit", "merge", "rebase", "revert"};
    const QString command = subcommand(arguments).value_or(QString());
    return commands.contains(command) || (command == "stash" && (arguments.contains("push") || arguments.contains("apply")));
}

bool isChange(const QStringList& arguments) {
    static const Commands ofTwoWords = {"notes", "remote", "stash", "submodule", "worktree"},
                          looking = {"-v", "get-url", "list", "show", "status"};
    const QString command = subcommand(arguments).value_or(QString());
    if (ofTwoWords.contains(command) && looking.contains(arguments.value(arguments.indexOf(command) + 1))) return false;
    return changesSomething(command);
}

process::Spawn localCommand(const QStringList& arguments, const QString& folder, const RunOptions& run) {
    const QString command = subcommand(arguments).value_or(QString());
    Environment environment = processEnvironment(startsPrograms(command) ? 5 : 0);
    environment["GIT_OPTIONAL_LOCKS"] = "0";
    environment["GIT_TERMINAL_PROMPT"] = "0";
    environment["GIT_PAGER"] = "cat";
    environment["GIT_EDITOR"] = "true";            // takes the message that Git has prepared, and a rebase as it is
    environment["GIT_SEQUENCE_EDITOR"] = "true";
    environment["GIT_MERGE_AUTOEDIT"] = "no";
    // Hooks count characters, not bytes. Git itself speaks English, since we look for its words.
    static const QString locale = hasLocale("C.UTF-8") ? "C.UTF-8" : "C";
    environment["LC_ALL"] = locale;
    environment.erase("LANGUAGE");
    // Else these send every commit by itself. Others may start hooks, whose own Git must answer at once.
    if (command == "log" || command == "rev-list") environment["GIT_FLUSH"] = "0";
    if (changesSomething(command)) waitForOthers(environment);
    for (const auto& [name, value] : ownVariables(arguments, Location::folder(folder), run)) environment[name] = value;
    askHere(run.startsByItself, environment);

    const std::optional<QString> proxy = currentProxy();
    QList<Setting> settings = ownSettings(command, true, run.startsByItself) + run.settings + PasswordRelay::settings();
    if (proxy) settings.append({"http.proxy", *proxy});
    environment = withSettings(settings, std::move(environment));
    // To look asks for no password, but uses those that are known: a clone without contents may fetch them.
    const bool mayDisturb = !run.startsByItself && (isNetworkCommand(arguments) || changesSomething(command));
    QStringList options = leadingOptions();
    if (proxy) {
        options += sshThroughProxy(*proxy, arguments, folder, environment);
        environment["QORVEL_PROXY_RELAY"] = *proxy;
    }
    return {.program = executablePath(),
            .args = options + arguments,
            .folder = folder,
            .environment = std::move(environment),
            .input = run.input.value_or(QByteArray()),
            .silence = run.startsByItself ? mostSilence : 0min,
            .companion = std::make_shared<AskingCommand>(folder, command, mayDisturb),
            .mayHaveHooks = changesSomething(command) && !run.startsByItself};
}

}  // namespace qorv::Git
