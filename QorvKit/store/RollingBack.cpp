// Throwing local changes away: of whole files after a question, of a single change in the viewer at once.
// All of it can be undone.

#include "store/RollingBack.h"

#include "git/WorkingTree.h"
#include "git/files/HunkRollBack.h"
#include "git/files/Rewriting.h"
#include "git/files/RollBack.h"
#include "model/ChangeList.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/RowIds.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/ChangeTargets.h"
#include "store/ProjectNames.h"
#include "store/Undo.h"
#include "store/Viewing.h"
#include "store/groups/GroupChanges.h"
#include "store/terminals/TerminalManager.h"

namespace qorv::RollingBack {

static void rollBackHunkInText(AppStore&, int hunk, Project&);

namespace {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;

// What becomes of the files, with the keys that undo it.
QString consequence(const QList<FileChange>& changes, const Project& project, const QString& keys) {
    // An operation under way decides alone: its text replaces those about staging, and the note on
    // added files is left out.
    if (const auto& operation = project.status.peek().operation)
        return fill(say("Back to what the %1 made of it. %2 brings your edits back.",
                        "恢复到%1得出的内容。可以用 %2 找回你的修改。"),
                    operationName(*operation), keys);
    const auto isStaged = [](const FileChange& change) { return change.stage == Stage::staged; };
    QString text = changes.size() == 1
        ? say("Its local changes will be discarded. %1 brings them back.", "本地修改会被丢弃，可以用 %1 撤销。")
        : say("Their local changes will be discarded. %1 brings them back.", "这些文件的本地修改会被丢弃，可以用 %1 撤销。");
    // With staging, the stage of each file decides where it goes back to, so a staged and an
    // unstaged file together get the third text. The list must not be empty, or all_of would hold
    // and choose the first; confirmRollBack sees to that.
    if (project.isStaging()) {
        text = std::ranges::all_of(changes, isStaged)
            ? say("Staged and unstaged changes are discarded: back to the last commit. %1 brings them back.",
                  "已暂存和未暂存的修改都会丢弃，回到上次提交的样子。可以用 %1 撤销。")
            : std::ranges::none_of(changes, isStaged)
            ? say("Unstaged changes are discarded; what is staged stays. %1 brings them back.", "未暂存的修改会被丢弃，暂存区里的保留。可以用 %1 撤销。")
            : say("Staged files go back to the last commit, the others to what is staged. %1 brings it all back.",
                  "已暂存的文件回到上次提交的样子，其余的回到暂存区里的样子。可以用 %1 撤销。");
    }
    text = fill(text, keys);
    const bool hasNew = std::ranges::any_of(changes, [](const FileChange& change) { return change.kind == Kind::added; });
    return hasNew ? text + ' ' + say("Newly added files stay on disk, unversioned.", "新增的文件会保留在磁盘上，变为未跟踪。") : text;
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- What a command means

std::optional<FileChange> viewerChange(const AppStore& store, const Project& project) {
    const auto& shown = store.viewer->request.peek();
    return shown ? project.changeShownBy(*shown) : std::nullopt;
}

// The keyboard decides which files a command means: the viewer comes first, then the tree, then
// the list of changes. The first two give one change at most, the list may give several.
QList<FileChange> fileActionChanges(const AppStore& store, const Project& project) {
    if (store.viewer->isKeyboardInViewer()) {
        const auto change = viewerChange(store, project);
        return change ? QList{*change} : QList<FileChange>();
    }
    if (store.focusedListID() == "tree") {
        // The staged half of a file comes first, and rolling it back takes the other half along.
        const QString id = project.files.selectedID.peek().value_or(QString());
        const auto isSelected = [&](const FileChange& change) { return RowIds::file(change.path) == id; };
        const auto& changes = project.allChanges();
        const auto found = std::ranges::find_if(changes, isSelected);
        return found == changes.end() ? QList<FileChange>() : QList{*found};
    }
    // With another tab in front or a comparison shown, a selection among the local changes is not
    // what the user has in view, so it does not count.
    if (project.tab.peek() != ProjectTab::changes || project.comparison.peek()) return {};
    return selectedChanges(project);
}

// The first file below those that go, else the nearest one above.
static std::optional<QString> neighbour(const QList<ChangeRow>& open, const QSet<QString>& going) {
    const auto isGoing = [&](const ChangeRow& row) { return going.contains(row.id); };
    const auto stays = [&](const ChangeRow& row) { return row.file() && !isGoing(row); };
    // Searching backwards finds the lowest row that goes, and base() is the row right after it.
    // With A, B, C, D of which B and C go, the search starts at D and answers D. If D goes too,
    // nothing is below, and the way up from D passes C and B and ends at A. Rows without a file
    // are skipped.
    const auto last = std::find_if(open.rbegin(), open.rend(), isGoing);
    if (last == open.rend()) return {};
    if (const auto below = std::find_if(last.base(), open.end(), stays); below != open.end()) return below->id;
    const auto above = std::find_if(last, open.rend(), stays);
    return above == open.rend() ? std::nullopt : std::optional(above->id);
}

// Has to run while the leaving files are still in the shown list, for the neighbour is found by
// their rows there. That is why rollBack calls it before the steps are run.
void moveSelection(AppStore& store, const QList<FileChange>& leaving, Project& project) {
    if (leaving.isEmpty()) return;
    QSet<QString> going;
    for (const auto& change : leaving) going.insert(ChangeTree::rowID(change));
    const auto selected = project.selectedChangeID.peek();
    // A selected row that is no file moves on as well, even if it is not among those that go.
    // While a file is being browsed, the selection stays where it is.
    const bool mustMove = selected && (going.contains(*selected) || !RowIds::isFile(*selected)) && !project.browsedPath.peek();
    if (const auto next = mustMove ? neighbour(project.changes.shown.peek().open, going) : std::nullopt) {
        project.selectedChangeID.set(next);
        Viewing::followSelectedChange(store, project);
    }
    // Runs even when nothing has moved: a selection of several rows shrinks to the one that is
    // current, so that rows about to go do not linger in it.
    const auto& shown = project.selectedChangeID.peek();
    project.selectedChangeIDs.set(shown ? QSet<QString>{*shown} : QSet<QString>());
}

// ---------------------------------------------------------------------------------------------------- Files

void rollBackSelection(AppStore& store) {
    // Tries the narrowest meaning first: the change focused in the viewer, which goes without a
    // question, then a group, then whole files. With the keyboard in a terminal it does nothing.
    auto* project = store.selectedProject();
    if (!project || store.terminals->focusedID.peek()) return;
    const auto hunk = store.viewer->focusedHunk.peek();
    if (store.viewer->isKeyboardInViewer() && store.viewer->canRevertChanges() && hunk) return rollBackHunk(store, *hunk);
    if (Groups::actsOnGroup(store)) return Groups::confirmRollBack(Groups::selectedChanges(store), store);
    const auto chosen = fileActionChanges(store, *project);
    const auto changes = rollable(chosen);
    // The reason is looked up when nothing at all can be rolled back. If there is none, the
    // general hint below is shown.
    if (const auto reason = changes.isEmpty() ? keptByOperation(chosen, *project) : std::nullopt) return store.showToast(*reason);
    if (changes.isEmpty()) return store.showToast(say("Select changed files to roll back", "先选中要回滚的变更文件"));
    confirmRollBack(store, changes, *project);
}

void confirmRollBack(AppStore& store, const QList<FileChange>& chosen, Project& project) {
    const auto changes = rollable(chosen);
    if (changes.isEmpty() || Undo::isInLongWork(store, {project.url})) return;
    const auto [items, hidden] = DialogRequest::fileItems(changes, 6);
    // The answer works on the changes copied here, so a refresh while the dialog is open does not
    // alter what was asked about.
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "arrow.uturn.backward",
        .title = aboutFiles(changes, say("Roll back “%1”?", "回滚“%1”？"), say("Roll back %1 files?", "回滚 %1 个文件？")),
        .message = whichProject(project, store) + consequence(changes, project, Undo::undoKeys(store)),
        .items = items,
        .hiddenCount = hidden,
        .confirmTitle = say("Roll Back", "回滚"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, changes, kept = project.shared_from_this()] { rollBack(store, {{kept.get(), changes}}); },
    });
}

// Makes one step for each project that has something to roll back and hands them over as a single
// change. Filters again, because callers may pass changes that confirmRollBack has not seen.
void rollBack(AppStore& store, const QList<ProjectChanges>& groups) {
    // The steps work on the files on disk, where typed text may not have arrived yet.
    store.viewer->typed->save();
    int total = 0;
    QList<UndoableChange::Step> steps;
    QList<Action> forget;
    for (const auto& [project, chosen] : groups) {
        const auto changes = rollable(chosen);
        if (changes.isEmpty()) continue;
        total += int(changes.size());
        moveSelection(store, changes, *project);
        const QString summary = aboutFiles(changes, say("Rolled back %1", "已回滚 %1"), say("Rolled back %1 files", "已回滚 %1 个文件"));
        // Read now and not in the step, so the files go back in the way that applied when the
        // command was given. Without staging or an operation, they go back to the last commit.
        const bool byStage = project->isStaging() || project->status.peek().operation;
        steps.append({project->shared_from_this(), [=, repo = project->url]() -> UndoableChange::Done {
            const auto done = byStage ? WorkingTree::rollBackByStage(changes, repo) : WorkingTree::rollBackToHead(changes, repo);
            return {done.record, summary, done.error};
        }});
        // The choices are not dropped yet: these actions are collected and handed over as what
        // follows the change. Each holds its project until then.
        forget.append([changes, kept = project->shared_from_this()] { kept->ticks.forgetChoices(changes); });
    }
    // Covers several repositories, while each step has a summary of its own. Three files in one
    // project and two in another give 5 files in 2 repositories; a project without anything to
    // roll back counts in neither number.
    const QString summary = say("Rolled back %1 files in %2 repositories", "已回滚 %2 个仓库里的 %1 个文件");
    const auto forgetAll = [forget] {
        for (const Action& each : forget) each();
    };
    Undo::change(store, {.steps = steps,
                         .failureTitle = say("Rollback failed", "回滚失败"),
                         .summary = fill(summary, total, int(steps.size())),
                         .throwsWorkAway = true,
                         .then = forgetAll});
}

// ---------------------------------------------------------------------------------------------------- One change in the viewer

void rollBackHighlightedChange(AppStore& store) {
    // Unlike rollBackSelection, this does not ask where the keyboard is: a highlighted change is
    // enough.
    const auto hunk = store.viewer->focusedHunk.peek();
    if (!hunk || !store.viewer->canRevertChanges())
        return store.showToast(say("No change is highlighted in the diff", "diff 里没有选中的变更"));
    rollBackHunk(store, *hunk);
}

// Whether the lines that come back have to be written as bytes. If the change has removed all letters beyond ASCII, the text as
// it is edited no longer tells the file's encoding.
static bool needsItsOwnBytes(const Hunk& hunk, const ViewerModel& viewer) {
    // Needs an open editor, which rollBackHunk checks before it asks.
    const EditorSession& text = *viewer.editor;
    // Doubt arises where the text passes for UTF-8, since plain ASCII does so whatever the file
    // was written in. Without a base there is nothing to compare with.
    if (!text.base || text.format.encoding != Encoding::Utf8 || isUTF16(*text.base)) return false;
    // The first line comes back, and in the base a byte order mark stood before it. The edited
    // text has none in its format, so encoding it would leave the mark out.
    if (hunk.leftStart == 0 && hunk.leftCount > 0 && !text.format.bom && text.base->startsWith("\xEF\xBB\xBF")) return true;
    const auto isPlain = [](const QStringList& lines) {
        return std::ranges::all_of(lines, [](const QString& line) {
            return std::ranges::all_of(line, [](QChar c) { return c.unicode() < 0x80; });
        });
    };
    // ASCII lines need no special care, nor does a change that merely added lines, as none come
    // back. A letter beyond ASCII still in the text settles its encoding. Otherwise the base has
    // to tell: an é that was the single byte E9 in Latin-1 would be written as C3 A9 in UTF-8. A
    // base that cannot be decoded also takes the way of bytes.
    if (isPlain(viewer.document.peek()->left->lines.mid(hunk.leftStart, hunk.leftCount)) || !isPlain(text.lines())) return false;
    const auto base = EditableText::decode(*text.base);
    return !base || base->format.encoding != Encoding::Utf8;
}

// The index counts the changes of the document shown now, so it is checked against that document.
// An open editor gets the change as an edit of its text; without one, or when the bytes matter,
// the file on disk is rewritten.
void rollBackHunk(AppStore& store, int index) {
    auto* project = store.selectedProject();
    const auto& shown = store.viewer->request.peek();
    const auto& document = store.viewer->document.peek();
    if (!project || !shown || shown->root != project->url || !store.viewer->canRevertChanges()) return;
    if (!document || index < 0 || index >= document->hunks.size()) return;
    if (Undo::isInLongWork(store, {project->url})) return;
    if (store.viewer->editor && !needsItsOwnBytes(document->hunks[index], *store.viewer))
        return rollBackHunkInText(store, index, *project);

    const QString summary = fill(say("Rolled back a change in %1", "已回滚 %1 里的一处变更"), shownPath(lastName(shown->path)));
    // Captures copies, because shown and document are references into the viewer, which may have
    // moved on to another file when this runs.
    const auto run = [=, request = *shown, hunk = document->hunks[index]]() -> UndoableChange::Done {
        // Both sides' lines go along as they were shown. An empty answer means that nothing was
        // rolled back, and the text below is then returned as the error.
        const auto record = WorkingTree::rollBackHunk(request, hunk, document->left->lines, document->right->lines);
        if (record) return {*record, summary};
        return {{}, say("The file changed on disk · reloaded, nothing rolled back", "文件已在磁盘上变化 · 已重新加载，未做回滚")};
    };
    Undo::change(store, {.steps = {{project->shared_from_this(), run}},
                         .failureTitle = say("Rollback failed", "回滚失败"),
                         .throwsWorkAway = true});
}

// For the time when another file is shown, which ends the undo of the text.
static void keepWayBack(AppStore& store, UndoItem item, const DiffRequest& request, const std::optional<QByteArray>& before,
                        const std::optional<QByteArray>& after) {
    if (!before || !after) return;                 // such a text cannot be saved
    spawn(store.shared_from_this(), [=, &store]() mutable -> Task<> {
        // The record is for the file on disk, so the edited text is saved before the record is
        // made.
        co_await store.viewer->typed->saveAndWait({request.root});
        try {
            const auto record = co_await background([=, name = item.summary] {
                const auto record = WorkingTree::recordOfEdit(request.path, request.root, *before, *after);
                if (record) record->label(name);
                return record;
            });
            // Without a record nothing is pushed, and the undo of the text remains the one way
            // back.
            if (!record) co_return;
            // The item must arrive with one part at least. It keeps its ID, by which the button in
            // the message finds it later.
            item.parts.first().record = *record;
            Undo::pushUndo(store, item);
        } catch (const Error&) {                   // there is still the undo of the text
        }
    });
}

// Where nothing of a file's change is left, nothing of it stays staged either. The file itself is the editor's.
static void unstage(AppStore& store, const QString& path, Project& project) {
    spawn(store.shared_from_this(), [path, kept = project.shared_from_this()]() -> Task<> {
        // Held until the coroutine ends, so the reset waits its turn among other work on this
        // repository.
        const auto alone = co_await RepositoryWork::enter({kept->url});
        try {
            // With a path, a reset changes what is staged and leaves the file on disk alone.
            co_await background([=, repo = kept->url] { WorkingTree::git({"reset", "-q", "HEAD"}, {path}, {}, repo); });
        } catch (const Error&) {                   // the status then shows what is staged
        }
        kept->following.refresh();
    });
}

// An edit of the text like any other, which its own undo takes back.
static void rollBackHunkInText(AppStore& store, int hunk, Project& project) {
    const DiffRequest request = *store.viewer->request.peek();
    // Encodes the text as it is at the time of the call. Called before and after the edit, it
    // gives the two states that keepWayBack needs.
    const auto bytes = [text = store.viewer->editor] { return EditableText::encode(text->lines(), text->format, text->crlf); };
    const auto before = bytes();
    // The choices for the commit are noted before the edit too. The record is still empty here,
    // and keepWayBack fills it in.
    const UndoItem item{.parts = {{{}, project.id, project.ticks.choices()}},
                        .summary = fill(say("Rolled back a change in %1", "已回滚 %1 里的一处变更"), shownPath(lastName(request.path)))};
    if (!store.viewer->revertHunkInText(hunk)) return;
    keepWayBack(store, item, request, before, bytes());
    const auto* source = std::get_if<DiffRequest::Worktree>(&request.source);
    // True when the text is the committed one again. Of two changes in a file, rolling back the
    // first gives false, the second true. A renamed file still differs by its name, and against a
    // base other than HEAD something staged may have to stay.
    const bool isWhole = bytes() == store.viewer->editor->base && !request.oldPath && source && source->base == "HEAD";
    // Either way a refresh follows, as unstage ends with one.
    isWhole ? unstage(store, request.path, project) : project.following.refresh();
    store.viewer->focus();
    // While the same editor is open, the edit is undone in its text; after that, through the item
    // with this ID. The weak pointer does not keep a closed editor alive, and the first test
    // matters because two empty pointers would compare equal.
    const auto takeBack = [&store, id = item.id, text = std::weak_ptr(store.viewer->editor)] {
        store.viewer->editor && store.viewer->editor == text.lock() ? store.viewer->undoLastEdit() : Undo::undo(store, id);
    };
    store.showToast(item.summary, ToastAction{say("Undo", "撤销"), takeBack, item.id});
}

}  // namespace qorv::RollingBack
