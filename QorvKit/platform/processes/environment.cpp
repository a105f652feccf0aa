/*
 * Puts together the variables for child processes and finds programs by their search path. A
 * background thread runs the login shell once and leaves its answer in a shared `LoginPath`,
 * guarded by a mutex. Each request for an environment copies and filters the current variables,
 * then merges in that answer or, while there is none, the usual tool folders. The probe has to be
 * started separately, since asking for an environment does not start it. If it fails or never
 * runs, the tool folders remain the fallback.
 */
#include "platform/processes/environment.h"

#include "platform/desktop/edition.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/ownvariables.h"
#include "platform/processes/process.h"
#include "platform/tasks/mainthread.h"
#include "platform/text/text.h"

#include <condition_variable>
#include <mutex>
#include <set>
#include <thread>

#include <locale.h>
#include <unistd.h>

namespace qorv {

namespace {

using namespace std::chrono_literals;

// The answer of the login shell, which is asked at most once.
struct LoginPath {
    enum State { Idle, Running, Finished };

    std::mutex mutex;
    std::condition_variable finished;
    State state = Idle;
    std::optional<QString> path;

    // Never destroyed: the thread that asks may outlive everything else.
    static LoginPath& instance() {
        static LoginPath& answer = *new LoginPath;
        return answer;
    }
    std::optional<QString> wait(double seconds) {
        std::unique_lock lock(mutex);
        // Only a running probe is waited for: before it has started, or in a sandbox where it
        // never does, this returns at once without a path.
        finished.wait_for(lock, std::chrono::duration<double>(seconds), [this] { return state != Running; });
        return path;
    }
};

Environment inheritedEnvironment() {
    Environment result;
    std::lock_guard lock(ownVariables());
    for (char** entry = environ; entry && *entry; entry++) {
        QByteArrayView variable(*entry);
        qsizetype equals = variable.indexOf('=');
        // Split at the first '=', so `A=b=c` gives `A` the value `b=c`. Entries without '=' or
        // with nothing before it are left out.
        if (equals > 0) result[pathFromBytes(variable.first(equals))] = pathFromBytes(variable.sliced(equals + 1));
    }
    return result;
}

QStringList toolFolders() {
    QString home = realHomeDirectory();
    return {"/usr/local/bin", home + "/.local/bin", home + "/bin"};
}

}  // namespace

std::recursive_mutex& ownVariables() {
    static auto& lock = *new std::recursive_mutex; // never destroyed: a worker may be reading them when the program ends
    return lock;
}

Environment filteredEnvironment(Environment environment) {
    // What `git rev-parse --local-env-vars` lists, but for the settings that the user passes on (GIT_CONFIG_COUNT and so on).
    static const std::set<QString> dropped = {
        "GIT_ALTERNATE_OBJECT_DIRECTORIES", "GIT_CONFIG", "GIT_OBJECT_DIRECTORY", "GIT_DIR", "GIT_WORK_TREE",
        "GIT_IMPLICIT_WORK_TREE", "GIT_GRAFT_FILE", "GIT_INDEX_FILE", "GIT_NO_REPLACE_OBJECTS", "GIT_REPLACE_REF_BASE",
        "GIT_PREFIX", "GIT_INTERNAL_SUPER_PREFIX", "GIT_SHALLOW_FILE", "GIT_COMMON_DIR", "MallocSpaceEfficient"};
    std::erase_if(environment, [](const auto& variable) { return dropped.contains(variable.first); });
    return environment;
}

QString mergePathLists(const QStringList& lists) {
    // An entry may itself be a list with colons, so all are joined and split anew: `/a:/b` and
    // `/b::/c` become `/a:/b:/c`.
    QStringList folders = lists.join(':').split(':', Qt::SkipEmptyParts);
    folders.removeDuplicates();
    return folders.join(':');
}

std::optional<QString> resolveLoginPath(const QString& shell, Environment environment, std::chrono::milliseconds limit) {
    const QString begin = "__QORVEL_PATH_BEGIN__", end = "__QORVEL_PATH_END__";
    environment["QORVEL_RESOLVING_ENVIRONMENT"] = "1";
    QByteArray printed;
    try {
        printed = process::run({
            .program = shell,
            .args = {"-l", "-i", "-c", "echo " + begin + "; /usr/bin/printenv PATH; echo " + end},
            .environment = environment,
            .limit = 2 * limit,
            .silence = limit,                      // what its start-up files run can tidy up: killed, some keep locks for ever
        }).out;
    } catch (const Error&) {
        return std::nullopt;
    }
    // Start-up files may print anything before.
    QString text = pathFromBytes(printed);
    // The exit status is not looked at. Both markers must be there with something between them,
    // else there is no path.
    qsizetype from = text.lastIndexOf(begin);
    if (from < 0) return std::nullopt;
    from += begin.size();
    qsizetype to = text.indexOf(end, from);
    if (to < 0) return std::nullopt;
    QString path = trim(QStringView(text).sliced(from, to - from)).toString();
    if (path.isEmpty()) return std::nullopt;
    return path;
}

void startLoginPathProbe() {
    if (isSandboxed()) return;
    LoginPath& login = LoginPath::instance();
    {
        std::lock_guard lock(login.mutex);
        // Checked and set under one lock, so two callers cannot both start a shell.
        if (login.state != LoginPath::Idle) return;
        login.state = LoginPath::Running;
    }
    std::thread([&login, environment = filteredEnvironment(inheritedEnvironment())] {
        // The shell runs without the lock held, or callers that do not want to wait would be stuck
        // behind it for seconds.
        auto path = resolveLoginPath(userShell(), environment, 5s);
        std::lock_guard lock(login.mutex);
        login.path = path;
        login.state = LoginPath::Finished;
        login.finished.notify_all();
    }).detach();
}

Environment processEnvironment(double waitSeconds) {
    Environment environment = filteredEnvironment(inheritedEnvironment());
    auto inherited = environment.find("PATH");
    QString path = inherited == environment.end() ? "/usr/bin:/bin:/usr/sbin:/sbin" : inherited->second;
    if (auto login = LoginPath::instance().wait(isMainThread() ? 0 : waitSeconds)) {
        // With `/opt/x:/usr/bin` from the shell and `/usr/bin:/bin` inherited, this gives
        // `/opt/x:/usr/bin:/bin`: the shell's order wins, and nothing inherited is lost.
        environment["PATH"] = mergePathLists({*login, path});
    } else {
        QStringList folders = toolFolders();
        folders.removeIf([](const QString& folder) { return !files::isFolder(folder); });
        environment["PATH"] = mergePathLists({path, folders.join(':')});
    }
    return environment;
}

std::optional<QString> findExecutable(const QString& name, const Environment& environment) {
    // A slash makes it a path, which is checked as it stands and not looked up in the folders.
    if (name.contains('/')) {
        QString path = expandHome(name);
        return files::isExecutableFile(path) ? std::optional(path) : std::nullopt;
    }
    auto path = environment.find("PATH");
    QStringList folders = path == environment.end() ? QStringList() : path->second.split(':');
    // The tool folders come last, so PATH wins over them, and they are searched even when there is
    // no PATH.
    for (const QString& folder : folders + toolFolders()) {
        if (!folder.startsWith('/')) continue;     // a relative one would find programs in a cloned repository
        QString candidate = join(folder, name);
        if (files::isExecutableFile(candidate)) return candidate;
    }
    return std::nullopt;
}

bool hasLocale(const QString& name) {
    // Null when the system cannot provide such a locale. One that was created belongs to us and
    // has to be freed.
    locale_t locale = newlocale(LC_ALL_MASK, name.toUtf8().constData(), nullptr);
    if (locale) freelocale(locale);
    return locale != nullptr;
}

}  // namespace qorv
