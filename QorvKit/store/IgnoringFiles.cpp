// Files that Git is to leave out: by a line in an ignore file, and tracked ones by being forgotten.

#include "store/IgnoringFiles.h"

#include "git/files/IgnoreFile.h"
#include "git/files/Untracking.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/Undo.h"
#include "store/sync/Activity.h"

namespace qorv::IgnoringFiles {

void addIgnoreItems(AppStore& store, Menu& menu, const QList<IgnoreTarget>& targets, Project& project) {
    if (targets.isEmpty()) return;
    // Only shown from two on, so one file gives the plain title and three give “Add to .gitignore
    // (3)”.
    const QString count = targets.size() > 1 ? fill(say(" (%1)", "（%1 项）"), int(targets.size())) : QString();
    const auto item = [&](const QString& title, bool exclude) {
        // The targets are copied and the project is shared, because the item runs after this
        // function has returned.
        menu.push_back({.title = title + count, .run = [=, &store, kept = project.shared_from_this()] {
            addToIgnoreFile(store, targets, exclude, *kept);
        }});
    };
    item(say("Add to .gitignore", "添加到 .gitignore"), false);
    item(say("Add to .git/info/exclude (This Clone Only)", "添加到 .git/info/exclude（仅本机）"), true);
}

static void append(AppStore& store, const QStringList& patterns, const Location& place, const QString& file, Project& project) {
    const QString summary = patterns.size() == 1
        ? fill(say("Added %1 to %2", "已把 %1 添加到 %2"), shownPath(patterns.first()), file)
        : fill(say("Added %1 paths to %2", "已把 %1 个路径添加到 %2"), int(patterns.size()), file);
    // Works with copies only, so it does not depend on this call or on the project while it runs.
    // A record means that something was written and can be undone; an empty one comes with a
    // message that the patterns were there already.
    const auto run = [=, repo = project.url]() -> UndoableChange::Done {
        if (const auto record = WorkingTree::appendPatterns(patterns, place, repo)) return {*record, summary};
        return {{}, fill(say("Already in %1", "已经在 %1 里了"), file)};
    };
    Undo::change(store, {.steps = {{project.shared_from_this(), run}},
                         .failureTitle = fill(say("Could not add to %1", "无法添加到 %1"), file)});
}

// Asks before it writes into a file outside the repository.
static Task<> appendToExclude(AppStore& store, QStringList patterns, std::shared_ptr<Project> project) {
    // The usual name of the file, used in messages only. Where it really lies is asked of Git
    // first, and if that fails the error is shown and nothing is written.
    const QString file = ".git/info/exclude";
    const auto found = co_await Activity::attempt([repo = project->url] { return WorkingTree::excludeFile(repo); });
    if (!found) co_return store.showError(fill(say("Could not add to %1", "无法添加到 %1"), file), *found.problem);
    if (!found->isElsewhere) co_return append(store, patterns, found->place, file, *project);
    // Names the real file in the question and, once the user has agreed, also in the messages of
    // `append`, so that they do not speak of a file inside the repository.
    const QString target = shownPath(found->place.path());
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = say("Write to a file outside this repository?", "要写入这个仓库之外的文件吗？"),
        .message = fill(say("%1 is a link to %2. Go on only if you have set it up that way.",
                            "%1 是一个链接，指向 %2。只有当这是你自己设置的时才继续。"), file, target),
        .confirmTitle = say("Add There", "添加到那里"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [=, &store, place = found->place] { append(store, patterns, place, target, *project); },
    });
}

void addToIgnoreFile(AppStore& store, const QList<IgnoreTarget>& targets, bool exclude, Project& project) {
    if (targets.isEmpty()) return;
    QStringList patterns;
    for (const auto& target : targets) patterns.append(ignorePattern(target.path, target.isDirectory));
    // The place of .gitignore follows from the project's folder, so it can be written right away.
    // The exclude file may lie elsewhere and has to be looked up first, which takes a task.
    if (!exclude) return append(store, patterns, project.url.child(".gitignore"), ".gitignore", project);
    // The task gets the patterns and a shared pointer to the project, since the caller's
    // references may not last as long as it does.
    spawn(store.weak_from_this(),
          [&store, patterns, kept = project.shared_from_this()] { return appendToExclude(store, patterns, kept); });
}

// Changes nothing by itself: only the confirm button calls `stopTracking`. The dialog may stay
// open for long, so its closure copies the path and shares ownership of the project.
void confirmStopTracking(AppStore& store, const QString& path, bool isDirectory, Project& project) {
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "eye.slash",
        .title = fill(say("Stop tracking “%1”?", "停止跟踪“%1”？"), shownPath(lastName(path))),
        .message = say("Git stops tracking it and leaves it out with a line in .gitignore. The files stay on disk. "
                       "Their removal shows in the Changes list: commit it with .gitignore.\n\n"
                       "Whoever pulls that commit has these files deleted from their copy.",
                       "Git 将不再跟踪它，并在 .gitignore 里加一行忽略它，磁盘上的文件保留不动。"
                       "变更列表里会出现这些文件的删除，和 .gitignore 一起提交即可。\n\n"
                       "其他人拉取这次提交后，他们那里的这些文件会被删除。"),
        .confirmTitle = say("Stop Tracking", "停止跟踪"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [=, &store, kept = project.shared_from_this()] { stopTracking(store, path, isDirectory, *kept); },
    });
}

void stopTracking(AppStore& store, const QString& path, bool isDirectory, Project& project) {
    const QString name = shownPath(lastName(path));
    // Whether the project is staging is read now and kept for the step, which then need not touch
    // the project while it runs. The ignore file is staged along only if the project is not
    // staging.
    const auto run = [=, repo = project.url, stagesIgnoreFile = !project.isStaging()]() -> UndoableChange::Done {
        const auto untracked = WorkingTree::untrack(path, isDirectory, stagesIgnoreFile, repo);
        // As in `append`, an empty record with a message tells that there was nothing to do and so
        // nothing to undo.
        if (!untracked) return {{}, fill(say("Git does not track “%1”", "Git 没有跟踪“%1”"), name)};
        // One file gives “Stopped tracking a.txt”; a folder named build with 12 tracked files
        // gives “Stopped tracking build (12 files)”. The count decides and not `isDirectory`, so a
        // folder with a single tracked file gets the short form.
        const QString summary = untracked->files == 1
            ? fill(say("Stopped tracking %1", "已停止跟踪 %1"), name)
            : fill(say("Stopped tracking %1 (%2 files)", "已停止跟踪 %1（%2 个文件）"), name, untracked->files);
        return {untracked->record, summary};
    };
    // The removal and the line in the ignore file are made by one step with one record, so that
    // undoing takes back both together.
    Undo::change(store, {.steps = {{project.shared_from_this(), run}},
                         .failureTitle = fill(say("Could not stop tracking “%1”", "无法停止跟踪“%1”"), name)});
}

}  // namespace qorv::IgnoringFiles
