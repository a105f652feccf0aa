// What the index holds for the next commit. The repository's own index changes at once, and the lists follow it.

#include "store/Staging.h"

#include "git/committing/Staging.h"
#include "model/ChangeList.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/Undo.h"

namespace qorv::Staging {

static void inTurn(AppStore&, const QList<std::shared_ptr<Project>>&, MakeTask);

namespace {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;
using WorkingTree::IndexSnapshot;

UndoableChange::Step indexStep(Project& project, const QString& summary, std::function<IndexSnapshot(const Location&)> run) {
    const QString head = project.status.peek().headOID.value_or(QString());
    return {project.shared_from_this(), [repo = project.url, head, summary, run = std::move(run)]() -> UndoableChange::Done {
        const IndexSnapshot snapshot = run(repo);
        if (snapshot.before == snapshot.after) return {};
        return {WorkingTree::Record{.root = repo, .index = snapshot, .stagedUpon = head}, summary};
    }};
}

UndoableChange indexChange(const QList<UndoableChange::Step>& steps, const QString& summary, bool isQuiet) {
    return {.steps = steps,
            .failureTitle = say("Could not change the staging area", "无法修改暂存区"),
            .summary = summary,
            .isQuiet = isQuiet};
}

// The file differs from what was staged, so the list alone does not show what has become of it.
bool hasLaterEdits(const FileChange& change) { return change.worktreeState != u' '; }

// Each path once: a file that is staged and changed again stands in the list twice. What is on its way
// already goes by where it will be.
QList<FileChange> movable(const QList<FileChange>& changes, bool stage, const TickRules& rules) {
    const auto isMovable = [&](const FileChange& change) {
        return change.stage && rules.includes(change) != stage && change.kind != Kind::conflicted;
    };
    const auto isOfSection = [&](const FileChange& change) { return change.stage == changes.first().stage && isMovable(change); };
    // The same list, without a copy.
    if (changes.size() >= ChangeList::many && std::ranges::all_of(changes, isOfSection)) return changes;
    QList<FileChange> picked;
    QSet<QString> paths;
    for (const FileChange& change : changes) {
        if (!isMovable(change) || paths.contains(change.path)) continue;
        paths.insert(change.path);
        picked.append(change);
    }
    return picked;
}

// The change as the list has it now: an earlier tick may have staged some of it.
std::optional<FileChange> asListed(const FileChange& change, const Project& project) {
    const bool isStaged = change.stage == Stage::staged;
    const auto isSame = [&](const FileChange& listed) {
        return listed.path == change.path && (listed.stage == Stage::staged) == isStaged;
    };
    const auto& all = project.allChanges();
    const auto found = std::ranges::find_if(all, isSame);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

QList<Location> placesOf(const QList<std::shared_ptr<Project>>& projects) {
    QList<Location> places;
    for (const auto& project : projects) places.append(project->url);
    return places;
}

}  // namespace

void stageFiles(AppStore& store, const QList<ProjectChanges>& groups, bool stage) {
    QList<ProjectChanges> picked;
    QList<std::shared_ptr<Project>> projects;
    QList<FileChange> files;
    bool hasConflict = false;
    for (const auto& [project, changes] : groups) {
        hasConflict |= std::ranges::any_of(changes, [](const auto& change) { return change.kind == Kind::conflicted; });
        const auto movables = movable(changes, stage, project->changes.asked.peek().rules());
        if (movables.isEmpty()) continue;
        picked.append({project, movables});
        projects.append(project->shared_from_this());
        files = files.isEmpty() ? movables : files + movables;
    }
    if (files.isEmpty()) {
        if (hasConflict) store.showToast(say("Resolve the conflict, then Mark as Resolved", "先解决冲突，再“标记为已解决”"));
        return;
    }
    if (Undo::isInLongWork(store, placesOf(projects))) return;

    const QString summary = stage ? aboutFiles(files, say("Staged %1", "已暂存 %1"), say("Staged %1 files", "已暂存 %1 个文件"))
                                  : aboutFiles(files, say("Unstaged %1", "已取消暂存 %1"), say("Unstaged %1 files", "已取消暂存 %1 个文件"));
    QList<UndoableChange::Step> steps;
    for (const auto& [project, changes] : picked) {
        steps.append(indexStep(*project, summary, [changes, stage](const Location& repo) {
            return stage ? WorkingTree::stage(changes, repo) : WorkingTree::unstage(changes, repo);
        }));
    }
    const bool isQuiet =
        stage || std::ranges::none_of(files, [](const auto& file) { return file.stage == Stage::staged && hasLaterEdits(file); });
    for (const auto& [project, changes] : picked) project->changes.tick({stage, changes});     // at once, however long Git takes
    inTurn(store, projects, [&store, stage, projects, what = indexChange(steps, summary, isQuiet)]() -> Task<> {
        const bool isSaved = !stage || co_await store.viewer->typed->saveAndWait(placesOf(projects));
        if (isSaved) co_return void(co_await Undo::apply(store, what));
        for (const auto& project : projects) project->following.refresh();  // which shows them where they are
    });
}

void stageLines(AppStore& store, const QSet<ChangeLine>& lines, const FileChange& change, Project& project, bool wholeHunk) {
    if (lines.isEmpty() || Undo::isInLongWork(store, {project.url})) return;
    const bool unstages = change.stage == Stage::staged;
    const QString summary = wholeHunk
        ? unstages ? say("Unstaged a change in %1", "已取消暂存 %1 里的一处变更") : say("Staged a change in %1", "已暂存 %1 里的一处变更")
        : unstages ? say("Unstaged lines of %1", "已取消暂存 %1 的部分行") : say("Staged lines of %1", "已暂存 %1 的部分行");
    const QString named = aboutFiles({change}, summary, {});
    inTurn(store, {project.shared_from_this()}, [=, &store, kept = project.shared_from_this()]() -> Task<> {
        if (!co_await store.viewer->typed->saveAndWait({kept->url})) co_return;
        co_await kept->following.upToDate();
        const auto now = asListed(change, *kept);
        if (!now) co_return;                       // a tick before this one has taken all of it
        const auto step =
            indexStep(*kept, named, [=](const Location& repo) { return WorkingTree::stageLines(lines, *now, repo); });
        co_await Undo::apply(store, indexChange({step}, named, true));
    });
}

// Each tick waits for the one before, so that the last one decides however fast they follow.
static void inTurn(AppStore& store, const QList<std::shared_ptr<Project>>& projects, MakeTask body) {
    for (const auto& project : projects) project->ticks.onTheirWay++;
    Undo::edit(store, [projects, body = std::move(body)]() mutable -> Task<> {
        const ScopeGuard ended([projects] {
            for (const auto& project : projects) project->ticks.onTheirWay--;
        });
        const auto alone = co_await RepositoryWork::enter(placesOf(projects));
        co_await body();
    });
}

// ---------------------------------------------------------------------------------------------------- New files and their ticks

// The new files as the list has them now, as long as their ticks still are what was asked for.
static QList<FileChange> stillWanted(bool ticked, const QList<FileChange>& changes, const Project& project) {
    QSet<QString> paths;
    for (const auto& change : changes) paths.insert(change.path);
    QList<FileChange> now = project.allChanges();
    const TickRules rules = project.changes.asked.peek().rules();
    now.removeIf([&](const FileChange& change) {
        const bool isNew = change.kind == Kind::untracked || change.kind == Kind::added;
        return !isNew || !paths.contains(change.path) || rules.includes(change) != ticked;
    });
    return now;
}

// Whatever the default is by the time that the status is read: it may show a file that is about to leave the index again.
static void holdTicks(bool ticked, const QList<FileChange>& changes, Project& project) {
    CommitChoices choices = project.ticks.choices();
    for (const auto& change : changes) choices.ticks[change.path] = ticked;
    project.ticks.choose(choices);
}

static void forgetTicks(const QList<FileChange>& changes, Project& project) {
    CommitChoices choices = project.ticks.choices();
    for (const auto& change : changes) choices.ticks.remove(change.path);
    project.ticks.choose(choices);
}

void setTracked(AppStore& store, bool add, const QList<FileChange>& changes, Project& project) {
    holdTicks(add, changes, project);
    inTurn(store, {project.shared_from_this()}, [&store, add, changes, kept = project.shared_from_this()]() -> Task<> {
        const auto files = stillWanted(add, changes, *kept);
        if (files.isEmpty()) co_return;
        if (add && !co_await store.viewer->typed->saveAndWait({kept->url})) co_return forgetTicks(files, *kept);

        const QString summary = add ? aboutFiles(files, say("Added %1 to Git", "已将 %1 添加到 Git"),
                                                 say("Added %1 files to Git", "已将 %1 个文件添加到 Git"))
                                    : aboutFiles(files, say("Took %1 out of Git", "已取消添加 %1"),
                                                 say("Took %1 files out of Git", "已取消添加 %1 个文件"));
        const auto step = indexStep(*kept, summary, [add, files](const Location& repo) {
            return add ? WorkingTree::stage(files, repo) : WorkingTree::unstage(files, repo);
        });
        const auto isEditedSince = [](const auto& file) { return file.kind == Kind::added && hasLaterEdits(file); };
        const bool isQuiet = add || std::ranges::none_of(files, isEditedSince);
        if (!co_await Undo::apply(store, indexChange({step}, summary, isQuiet))) forgetTicks(files, *kept);
    });
}

}  // namespace qorv::Staging
