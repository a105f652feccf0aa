/*
 * Asks for a computer and a folder, looks there over SSH and adds the repository around the folder
 * or, if there is none, those found below it. `ask` checks the typed text and hands it to `add`,
 * which runs the blocking `look` off the main thread and gets a `Found` back. From that `addFound`
 * fills the store, and the dialogs tell of an old Git, a search that reached its limit, deeper
 * repositories or nothing found. A connection that fails is an error thrown in `look`, whereas a
 * host that answers but has no repository is an ordinary `Found` with a `problem`.
 */
#include "store/hosts/AddingOverSSH.h"

#include "git/Repositories.h"
#include "model/Following.h"
#include "platform/files/paths.h"
#include "platform/files/prefs.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHConnection.h"
#include "remote/SSHSession.h"
#include "settings/ProjectSettings.h"
#include "store/AddingProjects.h"
#include "store/AppStore.h"
#include "store/GoneOn.h"
#include "store/SavedProjects.h"
#include "store/Viewing.h"
#include "store/sync/Activity.h"

namespace qorv::AddingOverSSH {

using namespace std::chrono_literals;

namespace {

constexpr char lastPlace[] = "lastSSHLocation";
constexpr std::pair oldestGit(2, 25);              // that stages what `git commit` is to take from lists of any length

// Without `folder`, `repositories` holds the one around the place or is empty. With `folder`,
// `problem` is filled in even if the search found something, so test `repositories` and not
// `problem`.
struct Found {
    QList<Location> repositories;
    std::optional<Location> folder = {};           // that was searched: it is no repository itself
    QString problem = {}, output = {};             // why there are none
    QString oldGit = {};                           // its version, if it can't make our commits
};

// The first two are the exit codes that the script in `lookThere` sets itself. 127 is the shell's
// for a command it cannot find, and 128 is what git ends with on a fatal error. Change the script
// and these together.
enum Status { noFolder = 3, noEntry = 4, noCommand = 127, refused = 128 };

QString nothingAt(const SSHLocation& place) {
    return fill(say("No Git repository at %1.", "%1 没有 Git 仓库。"), place.displayText());
}

// Of the output "git version 2.20.1"; empty if that is new enough.
QString oldVersion(const QByteArray& told) {
    // The third word is the version, so anything behind it is ignored. "2.20.1" gives (2, 20),
    // which is less than (2, 25), and is returned; (3, 0) is not less, since the major number is
    // compared first. Text without a number gives major 0 and counts as new enough, so no warning
    // rests on output that could not be read.
    const QString version = decode(told).section(' ', 2, 2).trimmed();
    const int major = version.section('.', 0, 0).toInt(), minor = version.section('.', 1, 1).toInt();
    return major > 0 && std::pair(major, minor) < oldestGit ? version : QString();
}

// Blocks; throws `SSHError`.
Found lookThere(const SSHLocation& place, int depth) {
    // Put into the script as it is, so it must already be in a form that the shell reads as one
    // word.
    const QString folder = place.shellPath();
    // Outside of a repository the folder tells its own full name, on Windows the one with a drive.
    const QString script = fill("[ -d %1 ] || exit 3; cd -- %1 2>/dev/null || exit 4\n"
                                "git rev-parse --show-toplevel || { s=$?; pwd -W 2>/dev/null || pwd -P; exit $s; }", folder);
    const SSHReply reply = SSHSession::run(script, place.target);
    const QString top = dropLineEnd(pathFromBytes(reply.output));
    // Only an absolute path counts as an answer, with a slash or a drive letter in front. Other
    // output, even with status 0, ends as "no repository here".
    const bool isNamed = top.startsWith('/') || hasDriveLetterPrefix(top);
    const auto failed = [](const QString& problem, const QString& output = {}) {
        return Found{.repositories = {}, .problem = problem, .output = output};
    };
    switch (reply.status) {
        case 0:
            if (isNamed) return {{place.target.location(top)}};
            break;
        case noFolder: return failed(fill(say("There is no folder %1.", "没有文件夹 %1。"), place.displayText()));
        case noEntry: return failed(fill(say("No permission to open the folder %1.", "没有权限打开文件夹 %1。"), place.displayText()));
        case noCommand:
            return failed(fill(say("git is not installed on %1, or not on the PATH.", "%1 上没有安装 git，或者它不在 PATH 里。"),
                               place.target.address()),
                          reply.errorText());
        case refused: {
            if (!isNamed) break;
            const Location start = place.target.location(top);
            // One that Git refuses to open is what was meant, not what lies in it.
            if (const auto problem = Git::unsafeDirectoryHint(reply.errorText(), start))
                return failed(fill(say("Git can't open %1: %2", "Git 无法打开 %1：%2"), place.displayText(), problem->message),
                              problem->command.value_or(QString()));
            // The problem is given along in case the search comes back empty.
            return {SSHSession::findRepositories(start, depth), start, nothingAt(place)};
        }
        default: break;
    }
    return failed(nothingAt(place));
}

Found look(const SSHLocation& place, int depth) {
    Found found = lookThere(place, depth);
    // A second command on the host, so it is run only if there is something to commit to.
    if (!found.repositories.isEmpty()) found.oldGit = oldVersion(SSHSession::run("git version", place.target).output);
    return found;
}

// Blocks. Further down than was searched, and outside of what was found.
bool hasDeeper(const Found& found, int depth) {
    // Needs `found.folder`, which the caller checks. It repeats the search one level deeper, so it
    // takes at least as long as the first.
    const auto all = quietly([&] { return SSHSession::findRepositories(*found.folder, depth + 1); });
    return std::ranges::any_of(all, [&](const Location& deeper) {
        // The slash on both keys makes the comparison end at a folder's name: with "/srv/app"
        // listed, "/srv/app" itself and "/srv/app/lib" are covered, but "/srv/app2" is not and
        // counts as deeper.
        return std::ranges::none_of(found.repositories, [key = deeper.projectKey() + '/'](const Location& listed) {
            return key.startsWith(listed.projectKey() + '/');
        });
    });
}

// ---------------------------------------------------------------------------------------------------- Reports

QString loginCommand(const SSHTarget& target) {
    QStringList words{"ssh"};
    // Only words with a space are quoted, which keeps the usual command short enough to read on
    // the button.
    for (const QString& word : target.sshArguments()) words << (word.contains(' ') ? quoteShell(word) : word);
    return words.join(' ');
}

// `unreached` is given only if the host could not be asked. The dialog then offers the matching
// `ssh` command to copy, so that the login can be tried in a terminal.
void reportProblem(AppStore& store, const QString& message, const QString& output,
                   const std::optional<SSHTarget>& unreached = {}) {
    DialogRequest request{
        .style = DialogRequest::Style::caution,
        .symbol = "network.slash",
        .title = say("Could not add the repository", "无法添加这个仓库"),
        .message = message,
        .output = output.isEmpty() ? std::nullopt : std::optional(output),
        .confirmTitle = say("OK", "确定"),
    };
    if (unreached) {
        const QString command = loginCommand(*unreached);
        request.alternateTitle = fill(say("Copy “%1”", "复制“%1”"), command);
        request.onAlternate = [&store, command] { store.copyToPasteboard(command); };
    }
    store.presentDialog(std::move(request));
}

// Only a warning: the repositories have been added by then, as reading them still works.
void warnOfOldGit(AppStore& store, const QString& version, const SSHTarget& host) {
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = fill(say("Git on %1 is too old for commits", "%1 上的 Git 太旧，无法提交"), host.address()),
        .message = fill(say("It is version %1. Repositories can be read there; to commit, stage and check out, "
                            "Qorvel needs Git %2.%3 or later.",
                            "它的版本是 %1。可以查看那里的仓库；要提交、暂存和检出，Qorvel 需要 Git %2.%3 或更新的版本。"),
                        version, oldestGit.first, oldestGit.second),
        .confirmTitle = say("OK", "确定"),
    });
}

// Expects at least one repository, as the first is used for the message and for the selection. A
// folder that was searched also becomes a group, unless it is one already or the store is
// `single`.
void addFound(AppStore& store, const SSHLocation& place, const Found& found) {
    if (found.folder && !store.single && !store.projectGroups.peek().contains(found.folder->projectKey())) {
        store.projectGroups.modify([&](auto& groups) { groups.append(found.folder->projectKey()); });
    }
    std::shared_ptr<Project> first;
    int added = 0;
    for (const Location& repository : found.repositories) {
        // A repository that is already listed is not added twice and not counted, but can still be
        // the one to select. Of three found with one listed, the message says that 2 were added.
        auto project = AddingProjects::listedProject(store, repository);
        if (!project) {
            project = AddingProjects::addProject(store, repository);
            added++;
        }
        if (!first) first = project;
    }
    SavedProjects::saveProjects(store);
    const QString message =
        added == 0     ? say("Already in the list", "已经在列表里了")
        : found.folder ? fill(added == 1 ? say("Added %1 repository in %2", "已添加 %2 里的 %1 个仓库")
                                         : say("Added %1 repositories in %2", "已添加 %2 里的 %1 个仓库"),
                              added, place.displayText())
                       : fill(say("Added %1", "已添加 %1"), displayLocation(found.repositories.first()));
    leadThere(store, message, [&store, first] { Viewing::select(store, *first); });
    if (!hasGoneOn(store)) store.showToast(message);
}

}  // namespace

void ask(AppStore& store) {
    const auto problem = [](const QString& text) {
        return SSHLocation::parse(text) ? std::nullopt
                                        : std::optional(say("Type a computer and a folder: me@server:/srv/app",
                                                            "请写电脑和文件夹：me@server:/srv/app"));
    };
    store.presentDialog({
        .symbol = "network",
        .title = say("Add a Repository over SSH", "通过 SSH 添加仓库"),
        .message = say("The computer and the folder, as for scp: me@server:/srv/app (on Windows, me@pc:D:/code/app). "
                       "A port goes in an address: ssh://me@server:2222/srv/app. "
                       "A folder holding several repositories adds them all. "
                       "Qorvel logs in with your SSH keys and agent and ~/.ssh/config.",
                       "电脑和文件夹，写法和 scp 一样：me@server:/srv/app（Windows 电脑写成 me@pc:D:/code/app）。"
                       "带端口时写成 ssh://me@server:2222/srv/app。"
                       "填一个装着几个仓库的文件夹，会把它们都加进来。"
                       "Qorvel 用你的 SSH 密钥、agent 和 ~/.ssh/config 登录。"),
        .confirmTitle = say("Add", "添加"),
        .cancelTitle = say("Cancel", "取消"),
        .input = DialogRequest::Input{.placeholder = "me@server:/srv/app",
                                      .text = preferences().text(lastPlace).value_or(QString()),
                                      .problem = problem},
        .onConfirm = [&store](const DialogRequest::Answer& answer) {
            // Kept before the attempt, so a place that could not be reached stands in the field
            // again next time.
            preferences().set(lastPlace, answer.text);
            if (const auto place = SSHLocation::parse(answer.text)) add(store, *place);
        },
    });
}

void add(AppStore& store, const SSHLocation& place) {
    const auto tell = [&store, address = place.target.address()] {
        store.showToast(fill(say("Connecting to %1…", "正在连接 %1…"), address));
    };
    // No matter of the repository that happens to be selected.
    const ErrandScope part(Errand::current().about({place.displayText(), say("Connecting…", "正在连接…")}));
    tell();
    SSHConnection::connection(place.target).clearFailure();      // of an attempt that was made a moment ago
    // The coroutine copies what it needs, and the depth is read here, before the work leaves this
    // thread.
    spawn(store.weak_from_this(), [=, &store, depth = store.settings.projects.scanDepth.peek()]() -> Task<> {
        auto connecting = every(2s, 100ms, weakly(store.shared_from_this(), tell));      // a login may take its time
        const auto found = co_await Activity::attempt([place, depth] { return look(place, depth); });
        // Stopped before the toast is dismissed; otherwise a late tick could bring "Connecting"
        // back after the end.
        connecting.stop();
        store.dismissToast();
        if (!found) co_return reportProblem(store, found.problem->text, {}, place.target);
        const bool hasFound = !found->repositories.isEmpty();
        // `addFound` skips what is listed, so the number really added is the difference in the
        // list's length and not the number found.
        const auto before = store.projects.peek().size();
        if (hasFound) addFound(store, place, *found);
        if (!found->oldGit.isEmpty()) warnOfOldGit(store, found->oldGit, place.target);
        // As many as the limit is taken to mean that the search stopped there. This returns before
        // the deeper search, which could tell nothing more useful.
        if (found->repositories.size() == Git::mostRepositories)
            co_return AddingProjects::tellOfLimit(store, int(store.projects.peek().size() - before));
        // The test for `folder` comes first because `hasDeeper` dereferences it. The copies let
        // the search run in the background independently of this frame.
        if (found->folder && co_await background([found = *found, depth] { return hasDeeper(found, depth); }))
            co_return AddingProjects::tellOfDeeper(store, hasFound);
        // Reached only if nothing was found and nothing lies deeper either; the host did answer,
        // so no login command is offered.
        if (!hasFound) reportProblem(store, found->problem, found->output);
    });
}

}  // namespace qorv::AddingOverSSH
