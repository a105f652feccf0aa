/*
 * Adds and removes worktrees, and leads to one that has a branch checked out. askNew reads
 * branches and worktrees into Known, and the checks and proposals of its dialog work on that one
 * snapshot until create runs. Removal goes round between removeNow and confirmRemoval: the first
 * try agrees to no loss, and if Git::removeWorktree returns one, the question shows it and a
 * confirmation tries again with it. Much here depends on mainRepository, which leads from a
 * worktree to the listed project it belongs to.
 */
#include "store/branches/Worktrees.h"

#include "git/branches/Branches.h"
#include "git/branches/GitRef.h"
#include "git/branches/RemovingWorktrees.h"
#include "git/branches/Worktrees.h"
#include "git/remotes/Remotes.h"
#include "git/remotes/Upstream.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/briefly.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "remote/SSHLocation.h"
#include "store/AddingProjects.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/GoneOn.h"
#include "store/RemovingProjects.h"
#include "store/Viewing.h"
#include "store/branches/Checkout.h"
#include "store/graph/GraphPopup.h"
#include "store/hosts/AddingOverSSH.h"
#include "store/sync/Activity.h"
#include "store/sync/Outgoing.h"

#include <QRegularExpression>

namespace qorv::Worktrees {

namespace {

// A snapshot of the repository's branches, taken before the dialog opens. Typing in the dialog is
// checked against it without running Git for each letter.
struct Known {
    QSet<QString> branches;
    QMap<QString, QString> places;                 // of those that are checked out
    QMap<QString, QStringList> onRemotes;          // "review": "origin/review"
};

Known known(const Location& repo) {
    // Three separate lookups, run side by side so that the dialog waits for the slowest and not
    // for their sum.
    const auto [refs, worktrees, remotes] = inParallel(
        [&] { return quietly([&] { return Git::refs(repo); }); },
        [&] { return quietly([&] { return Git::worktrees(repo); }); },
        [&] { return Git::remoteNames(repo); });
    Known found;
    for (const GitRef& ref : refs) {
        if (ref.kind == GitRef::Kind::local) found.branches.insert(ref.shortName);
        // Splitting needs the list of remotes, because both a remote and a branch may have a slash
        // in their names, so the first slash doesn't always divide them.
        const auto place = ref.kind == GitRef::Kind::remote ? Git::splitRemoteBranch(ref.shortName, remotes) : std::nullopt;
        // HEAD on a remote points to its default branch and is no branch itself.
        if (place && place->branch != "HEAD") found.onRemotes[place->branch].append(ref.shortName);
    }
    for (const Git::Worktree& worktree : worktrees) {
        // A worktree with a detached HEAD has no branch and blocks none.
        if (worktree.branch) found.places[shortRefName(*worktree.branch)] = worktree.path;
    }
    return found;
}

// What the typed name comes down to: the local branch to check out, and whether it must be made
// first.
struct Chosen {
    QString branch;
    bool isNew = true;
    std::optional<QString> tracking = {};          // the branch of a remote that it begins at, and follows
};

// "review" means the branch of the server, unless there is a local one. So does "origin/review", which can also tell it from the
// one of a fork.
Chosen chosen(const QString& typed, const Known& known) {
    const QString name = trimBlanks(typed).toString();
    // A local branch goes before all else, so its name never means one on a remote.
    if (known.branches.contains(name)) return {name, false};
    // With only “origin/review”, typing “review” gives a new branch “review” that tracks it. With
    // “fork/review” as well, “review” fits neither test and is returned without tracking, for
    // branchProblem to turn down, while “fork/review” still picks that one.
    for (const auto& [branch, places] : known.onRemotes.asKeyValueRange()) {
        if (places.contains(name) && !known.branches.contains(branch)) return {branch, true, name};
        if (branch == name && places.size() == 1) return {branch, true, places.first()};
    }
    return {name};
}

// Returns what is wrong with the typed name, or nothing. It judges what chosen makes of the name,
// so “origin/review” is checked as “review” where it stands for that branch.
std::optional<QString> branchProblem(const QString& typed, const Known& known) {
    const Chosen wanted = chosen(typed, known);
    // Comes first because it also holds for existing branches: Git refuses by default to check out
    // one branch in two worktrees.
    if (known.places.contains(wanted.branch)) {
        return fill(say("“%1” is checked out in %2", "“%1” 已在 %2 检出"), wanted.branch,
                    displayLocation(Location::folder(known.places[wanted.branch])));
    }
    // An existing branch that is checked out nowhere can be used as it is.
    if (!wanted.isNew) return {};
    // If nothing is tracked, the name is on no remote or on at least two, since chosen would have
    // followed a single one. Two or more need the full name.
    const QStringList places = known.onRemotes.value(wanted.branch);
    if (!wanted.tracking && !places.isEmpty())
        return fill(say("There are several: type %1", "有好几个，请输入 %1"), places.join(say(" or ", " 或 ")));
    return Git::validateBranchName(wanted.branch, known.branches);
}

// Returns what is wrong with the folder, or nothing. The text is checked first, so the disk is
// looked at only for a whole path. A folder that doesn't exist yet, or is empty, is fine.
std::optional<QString> folderProblem(const QString& typed) {
    const QString path = expandHome(trimBlanks(typed).toString());
    if (path.isEmpty()) return say("Type a folder", "请填写位置");
    if (!path.startsWith('/')) return say("Type the whole path, from /", "请填写完整路径（从 / 开始）");
    // If the look at the disk gives no answer, value_or makes that “no problem”, so that the
    // dialog isn't held up. Git::addWorktree then has the last word.
    return briefly([path]() -> std::optional<QString> {
        if (!files::exists(path)) return {};
        if (!files::isFolder(path)) return say("A file of that name is there", "那里已有同名文件");
        if (!files::isEmptyFolder(path)) return say("That folder is there and not empty", "这个文件夹已存在，而且不是空的");
        return {};
    }).value_or(std::nullopt);
}

// Beside the repository. One beside it may have a worktree for a branch of the same name.
QString proposedFolder(const QString& branch, const QString& repository) {
    // For the repository /work/app and the branch “fix/login” this proposes /work/fix-login, or
    // /work/app-fix-login if the first can't be used. The slash is replaced to keep it to one
    // folder. The second isn't checked here; it is a proposal, and the field has its own check.
    const QString name = trimBlanks(branch).toString().replace('/', '-');
    if (name.isEmpty()) return {};
    const QString folder = join(parentPath(repository), name);
    return displayLocation(Location::folder(folderProblem(folder) ? repository + '-' + name : folder));
}

// The listed project that this worktree belongs to. It is the project itself if that is no
// worktree, or if its main one isn't in the list, so a result equal to the argument doesn't prove
// that it is the main one.
Project& mainRepository(AppStore& store, Project& project) {
    const auto& id = project.worktreeOf.peek();
    Project* main = id ? store.project(*id) : nullptr;
    return main ? *main : project;
}

// Selects the new worktree. The refresh of the main one finds it, but that may not be in the list, or not exist, as beside a bare
// repository.
void showNew(AppStore& store, Project& project, const QString& folder) {
    Project& main = mainRepository(store, project);
    // Git keeps the data of a linked worktree under “worktrees” in the main repository's
    // directory. Such a path means that the project found here is itself a linked one, whose
    // refresh wouldn't list the new folder, so the folder is added directly.
    const bool isLinked = main.gitDirectory && main.gitDirectory->path().contains("/worktrees/");
    if (isLinked) return AddingProjects::addFolders(store, {Location::folder(folder)});
    // Git takes a while to check out a large one, and a refresh may have found it by now.
    const auto listed = AddingProjects::listedProject(store, Location::folder(folder));
    if (listed) return Viewing::select(store, *listed);
    // Set before the refresh starts, so that the wish is already there when the new worktree turns
    // up.
    store.awaitedSelection = {folder, Errand::current()};
    Activity::refresh(main);
}

// Makes the worktree and then leads to it through showNew. A stop is refused while Git fills the
// folder.
void create(AppStore& store, Project& project, const Chosen& wanted, const QString& folder) {
    const QString title = fill(say("Creating worktree %1…", "正在新建 worktree %1…"), wanted.branch);
    Activity::run(store, project, title, Activity::Stop::refused, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto created = co_await Activity::attemptWhole(
            kept, [=, repo = kept->url] { return Git::addWorktree(folder, wanted.branch, wanted.isNew, repo, wanted.tracking); });
        if (!created) co_return store.showError(say("Could not create the worktree", "无法新建 worktree"), *created.problem);
        const QString done = fill(say("Created worktree %1", "已新建 worktree %1"), shownPath(lastName(folder)));
        leadThere(store, done, [=, &store] { showNew(store, *kept, folder); });
        // If the user has gone on to something else, the main repository is refreshed here, so
        // that the new worktree is listed even if nobody goes to it.
        if (hasGoneOn(store)) Activity::refresh(mainRepository(store, *kept));       // lists it
        // created holds the outcome, and *created what addWorktree returned. That is told in
        // either case; the plain message is left out here once the user has gone on.
        if (*created || !hasGoneOn(store)) Checkout::tellDone(store, done, *created);
    });
}

// ---------------------------------------------------------------------------------------------------- Removing

using Git::WorktreeLoss;

// Declared ahead because removeNow and confirmRemoval call each other.
void confirmRemoval(AppStore& store, std::shared_ptr<Project> worktree, const WorktreeLoss& loss);

// Tries the removal with the loss that was agreed to. If a loss comes back, it asks again with
// that one, which may happen more than once.
void removeNow(AppStore& store, std::shared_ptr<Project> worktree, const WorktreeLoss& agreed) {
    // The activity runs for the main repository, since the worktree's own folder is what goes
    // away. kept is therefore the main one below.
    Project& main = mainRepository(store, *worktree);
    const QString name = shownPath(worktree->url.name());
    const QString title = fill(say("Removing worktree %1…", "正在删除 worktree %1…"), name);
    Activity::run(store, main, title, Activity::Stop::refused, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        // Read before the removal, as the closing message names the branch and the worktree's
        // folder is gone by then.
        const auto branch = worktree->status.peek().branch;
        const auto removed = co_await Activity::change(*worktree, [=, path = worktree->url.path(), repo = kept->url] {
            return Git::removeWorktree(path, agreed, repo);
        });
        if (!removed)
            co_return store.showError(fill(say("Could not remove worktree %1", "无法删除 worktree %1"), name), *removed.problem);
        if (*removed) co_return confirmRemoval(store, worktree, **removed);
        // The worktree may have left the list while Git was working, for example through a
        // refresh.
        if (store.projects.peek().contains(worktree)) RemovingProjects::remove(store, *worktree);
        store.showToast(branch ? fill(say("Removed worktree %1; branch %2 stays", "已删除 worktree %1，分支 %2 仍保留"), name, *branch)
                               : fill(say("Removed worktree %1", "已删除 worktree %1"), name));
    });
}

struct Question {
    QString title, message;
};

// Picks one question, the gravest loss first: commits in submodules, commits on no branch,
// changes, and else ignored files. With two commits and three changes it asks about the commits,
// and that text also covers what isn't committed. The title keeps its %1 for confirmRemoval to
// fill in.
Question questionOf(const WorktreeLoss& loss) {
    const QString withCommits = say("Remove worktree %1 and its commits?", "删除 worktree %1 和其中的提交？");
    if (!loss.submodules.isEmpty()) {
        return {withCommits,
                say("The commits below are nowhere else: no server has those of its submodules. "
                    "They go with its folder, and so does all that is not committed there.",
                    "下面的提交在别处都没有：子模块里的提交还没有推送到任何服务器。它们会和文件夹一起丢掉，里面没有提交的内容也一样。")};
    }
    if (loss.commits.count > 0) {
        return {withCommits,
                say("The commits below are on no branch. They go with its folder, and so does all that is not committed there.",
                    "下面的提交不在任何分支上，会和文件夹一起丢掉，里面没有提交的内容也一样。")};
    }
    if (!loss.changes.isEmpty()) {
        return {say("Remove worktree %1 and its changes?", "删除 worktree %1 和其中的改动？"),
                say("Its folder is deleted with the changes not committed there. The branch stays.",
                    "会删除它的文件夹，里面没有提交的改动也会一起丢掉。分支仍会保留。")};
    }
    return {say("Remove worktree %1 and its ignored files?", "删除 worktree %1 和其中被忽略的文件？"),
            say("Its folder is deleted with the files that Git ignores there. The branch stays.",
                "会删除它的文件夹，里面被 Git 忽略的文件也会一起丢掉。分支仍会保留。")};
}

// Lists what would be lost, commits before files, and counts what isn't shown.
DialogRequest::FileItems itemsOf(const WorktreeLoss& loss) {
    constexpr int most = 6;
    auto [files, hidden] = DialogRequest::fileItems(loss.changes, most);
    // Ignored files share the limit with the changes. After four changes, two of five ignored
    // files are listed and three are added to hidden.
    for (const QString& name : loss.ignored) {
        const auto* symbol = name.endsWith('/') ? "folder" : "doc";
        if (files.size() < most) files.append({.title = shownPath(name), .detail = say("ignored", "被忽略"), .symbol = symbol});
        else hidden++;
    }
    QList<DialogRequest::Item> commits;
    const auto add = [&](const Git::CommitRange& range) {
        commits += Outgoing::commitItems(range.commits);
        // A range may hold fewer commits than it counts. With a count of 30 and 10 at hand, 20 are
        // added to hidden.
        hidden += range.count - int(range.commits.size());
    };
    add(loss.commits);
    for (const auto& submodule : loss.submodules) {
        commits.append({.title = shownPath(submodule.name), .isHeader = true});
        add(submodule.commits);
        for (const QString& message : submodule.stashes) commits.append({.title = message, .detail = "stash", .symbol = "tray"});
    }
    // After the headers of submodules, the files need one too, or they would seem to belong to the
    // last submodule.
    if (!loss.submodules.isEmpty() && !files.isEmpty()) commits.append({.title = say("Files", "文件"), .isHeader = true});
    return {commits + files, hidden};
}

// Shows the loss and hands a copy of the same one to removeNow, so that what is agreed to is what
// was on display.
void confirmRemoval(AppStore& store, std::shared_ptr<Project> worktree, const WorktreeLoss& loss) {
    const auto [items, hidden] = itemsOf(loss);
    const auto [title, message] = questionOf(loss);
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "trash",
        .title = fill(title, shownPath(worktree->url.name())),
        .message = message,
        .items = items,
        .hiddenCount = hidden,
        .confirmTitle = say("Remove", "删除"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [=, &store] { removeNow(store, worktree, loss); },
    });
}

}  // namespace

void askNew(AppStore& store, Project& project) {
    AwaitedDialog::withField(store, [&store, kept = project.shared_from_this()]() -> Task<> {
        const auto found = co_await background([repo = kept->url] { return known(repo); });
        // The main repository's path, so that a worktree made from another worktree is proposed
        // beside the main one and not named after the other.
        const QString repository = mainRepository(store, *kept).url.path();
        const QString message =
            say("A new name makes the branch from %1. One that is already here or on a remote is checked out as it is.",
                "输入新的分支名会从 %1 新建分支；本地或远程已有的分支会直接检出。");
        store.presentDialog({
            .symbol = "square.on.square",
            .title = say("New Worktree", "新建 worktree"),
            .message = fill(message, kept->status.peek().branch.value_or("HEAD")),
            .confirmTitle = say("Create", "创建"),
            .cancelTitle = say("Cancel", "取消"),
            .input = DialogRequest::Input{.placeholder = say("Branch name", "分支名"),
                                          .label = say("Branch", "分支"),
                                          .problem = [found](const QString& name) { return branchProblem(name, found); }},
            .secondInput = DialogRequest::Input{
                .placeholder = say("Folder", "文件夹"),
                .label = say("Folder", "位置"),
                .problem = folderProblem,
                .follows = [=](const QString& branch) { return proposedFolder(chosen(branch, found).branch, repository); },
                .pickParent = say("Choose the folder the worktree goes in", "选择 worktree 放在哪个文件夹里")},
            .onConfirm = [=, &store](const DialogRequest::Answer& answer) {
                // The name is resolved again from the same snapshot that its check used, so create
                // gets the branch that the dialog accepted.
                create(store, *kept, chosen(answer.text, found), expandHome(answer.secondText));
            },
            .width = 520,
        });
    });
}

// Turns Git's refusal to use a branch that is checked out elsewhere into an offer to go there.
// Returns false if the error is a different one, so that the caller can report it, and true as
// soon as the dialog is presented.
bool offerToShow(AppStore& store, const Project& project, const QString& title, const QString& reason, const Error& problem) {
    // Matches both wordings that Git has for this. The greedy group runs to the last quote on the
    // line, so a path with an apostrophe, such as /work/it's, is taken whole.
    static const QRegularExpression place("(?:checked out|used by worktree) at '(.*)'");
    const auto found = place.match(problem.text);
    if (!found.hasMatch()) return false;
    const QString path = found.captured(1);
    // Git names a path on the machine it ran on. For a project over SSH the path is therefore
    // placed on the same host and not looked for here.
    const auto host = project.url.sshTarget();
    const Location folder = host ? host->location(path) : Location::folder(path);
    store.presentDialog({
        .symbol = "square.on.square",
        .title = title,
        .message = fill(say("It is checked out in %1. ", "它在 %1 中检出。"), displayLocation(folder)) + reason,
        .confirmTitle = say("Show Worktree", "显示 worktree"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [=, &store] {
            GraphPopup::close(store);
            // A worktree that is already listed is selected; otherwise it is added first, over SSH
            // or as a local folder.
            if (const auto listed = AddingProjects::listedProject(store, folder)) return Viewing::select(store, *listed);
            host ? AddingOverSSH::add(store, {*host, path}) : AddingProjects::addFolders(store, {folder});
        },
    });
    return true;
}

void remove(AppStore& store, Project& worktree) {
    // A project that is its own main one can't be removed as a worktree. This also stops for a
    // worktree whose main repository isn't listed.
    if (&mainRepository(store, worktree) == &worktree) return;
    // Text typed in the viewer is saved before the removal starts, so that it can count as a
    // change that would be lost.
    store.viewer->typed->save();
    // The empty loss means that nothing has been agreed to yet, so a worktree with something to
    // lose leads to the question first.
    removeNow(store, worktree.shared_from_this(), {});
}

}  // namespace qorv::Worktrees
