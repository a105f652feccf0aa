/*
 * Turns what is typed into a list of files, commands, refs or stashes, and runs the one that is
 * chosen. A change of text or scope goes through `rebuild`, which picks a source by scope, and the
 * list ends up in `show`. Commands and recent files are shown at once, while ranked files, refs
 * and stashes may have to be awaited, with `isPending` set until they are there. A Return pressed
 * in that time is kept in `returned`, and the keys after it in `keysAhead`, until `show` or a
 * short timer decides where they belong. Choosing goes through `activate` to the `perform` for the
 * item's type.
 */
#include "store/search/QuickOpenModel.h"

#include "git/stashes/Stash.h"
#include "model/Fuzzy.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/ViewerModel.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/tasks.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"
#include "remote/BrokenLine.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/Comparisons.h"
#include "store/GoneOn.h"
#include "store/Viewing.h"
#include "store/search/RecentFile.h"
#include "store/stashes/Stashes.h"

#include <limits>

namespace qorv {

namespace {

// `mostFound` limits ranked files, refs and stashes, `mostRefs` the refs listed while nothing is
// typed. Commands, and stashes without a typed text, are not cut.
constexpr int mostFound = 80, mostRecent = 60, mostRefs = 200;

using Item = QuickOpenModel::Item;

std::optional<FileChange::Kind> kindOf(const QString& path, const QList<FileChange>& changes) {
    const auto change = std::ranges::find(changes, path, &FileChange::path);
    return change == changes.end() ? std::nullopt : std::optional(change->kind);
}

// The files viewed last, of all projects or of the selected one, then the changed ones.
QList<Item> recentFiles(const AppStore& store, const Project& selected, bool ofAll) {
    QList<Item> items;
    QSet<std::pair<QUuid, QString>> listed;
    // `kind` is a callable, so that the search through the changes is made only for a file that
    // isn't listed yet. A file both viewed and changed keeps its earlier place among the viewed
    // ones.
    const auto add = [&](const Project& project, const QString& path, const auto& kind) {
        if (listed.contains({project.id, path})) return;
        listed.insert({project.id, path});
        items.append(QuickOpenModel::File{.projectID = project.id, .path = path, .kind = kind()});
    };
    for (const auto& file : store.recent) {
        // A remembered file may belong to a project the store no longer finds; it is passed over.
        const auto* project = store.project(file.projectID);
        if (project && (ofAll || project == &selected))
            add(*project, file.path, [&] { return kindOf(file.path, project->status.peek().changes); });
    }
    for (const auto& change : selected.status.peek().changes) {
        if (items.size() >= mostRecent) break;
        add(selected, change.path, [&] { return std::optional(change.kind); });
    }
    // The first loop has no limit of its own, so 70 viewed files are cut to 60 here, and no
    // changed one is added.
    return items.first(std::min<qsizetype>(items.size(), mostRecent));
}

bool isShown(const AppStore& store, const QuickOpenModel::File& file) {
    const auto& shown = store.viewer->request.peek();
    const auto* project = store.project(file.projectID);
    return shown && project && shown->path == file.path && shown->root == project->url;
}

}  // namespace

// Branches and tags, prepared for searches. Found ones are told by their numbers, since two may have the same name.
struct QuickOpenModel::Refs {
    QList<GitRef> all;
    Fuzzy::Candidates names{{}};
    QString problem = {};

    static Refs read(const Location& repo) {
        QList<GitRef> all = Git::refs(repo);
        // False sorts before true, so the pair puts the head first and the others by kind. The
        // sort is stable: within a kind, Git's order stays.
        std::ranges::stable_sort(all, {}, [](const GitRef& ref) { return std::pair(!ref.isHead, ref.kind); });
        QStringList names;
        for (const auto& ref : all) names.append(ref.shortName);
        // The names must be in the order of `all`, since `listRefs` uses the index of a ranked
        // name to find its ref.
        return {all, Fuzzy::Candidates(names)};
    }
};

struct QuickOpenModel::Stashes {
    QList<StashEntry> all;
    Fuzzy::Candidates texts{{}};
    QString problem = {};

    static Stashes read(const Location& repo) {
        QList<StashEntry> all = Git::stashes(repo);
        QStringList texts;
        // The branch can be matched too, so positions may lie behind the message. Whoever marks
        // them has to build the same text, with the two blanks.
        for (const auto& entry : all) texts.append(entry.shortMessage() + "  " + entry.branch().value_or(QString()));
        return {all, Fuzzy::Candidates(texts)};
    }
};

// ---------------------------------------------------------------------------------------------------- What is typed

QString QuickOpenModel::idOf(const Item& item) {
    // The prefix keeps items of different types apart. A ref goes by its full name, since a branch
    // and a tag may share the short one. Match positions are left out, so an item keeps its id
    // while the typed text changes.
    struct {
        QString operator()(const File& file) const { return "f:" + file.projectID.toString() + file.path; }
        QString operator()(const AppCommand& command) const { return "a:" + command.id; }
        QString operator()(const Ref& ref) const { return "r:" + ref.ref.name; }
        QString operator()(const Revision& revision) const { return "v:" + revision.text; }
        QString operator()(const Stash& stash) const { return "s:" + stash.entry.hash + QString::number(stash.entry.index); }
        QString operator()(const LocalChanges&) const { return "s:new"; }
    } id;
    return std::visit(id, item);
}

QuickOpenModel::Query QuickOpenModel::parse(const QString& typed) {
    Query query{trimBlanks(typed).toString()};
    for (int numbers = 0; numbers < 2; numbers++) {                      // "main.c:12:5", as compilers write it
        const qsizetype colon = query.text.lastIndexOf(u':');
        const auto number = colon < 0 ? std::nullopt : parseInt(QStringView(query.text).sliced(colon + 1));
        if (!number || *number <= 0) break;
        // Limited before the cast, as a larger number would not fit an int.
        query = {query.text.left(colon), LineNumber(int(std::min<qint64>(*number, std::numeric_limits<int>::max())))};
    }
    return query;
}

void QuickOpenModel::open(Scope next) {
    // The last text stays when files are looked for again. Anything else that was typed belonged to another search.
    const auto looksForFiles = [](Scope one) { return one == Scope::all || one == Scope::files; };
    // Not by `setQuery`, which would rebuild the list while the scope is still the old one.
    if (!looksForFiles(next) || !looksForFiles(scope.peek())) query.set({});
    scope.set(next);
    // Must come before the lists are emptied and rebuilt: `load` starts nothing while a reading
    // runs, and the old one could still fill in what it read from the project selected before.
    loading.cancel();
    refs.reset();
    stashes.reset();
    focusToken.set(FocusToken::next());
    returned.reset();
    keysAhead.drop();
    rebuild();
}

void QuickOpenModel::setScope(Scope next) {
    if (next == scope.peek()) return;
    scope.set(next);
    returned.reset();
    rebuild();
}

void QuickOpenModel::cycleScope(int step) {
    static const QList cycle{Scope::all, Scope::files, Scope::actions};
    if (scope.peek() == Scope::branches || scope.peek() == Scope::stashes) return;
    // `recent` is not in the cycle and counts as `all`, so a step of 1 leads from it to `files`.
    // The count is added because % keeps the sign: from `all`, -1 gives (0 - 1 + 3) % 3 = 2,
    // `actions`.
    const auto now = std::max<qsizetype>(0, cycle.indexOf(scope.peek())), count = cycle.size();
    setScope(cycle[(now + step % count + count) % count]);
}

void QuickOpenModel::setQuery(const QString& text) {
    if (text == query.peek()) return;
    query.set(text);
    // The waiting Return was meant for the text before; it must not open a match of the new one.
    returned.reset();
    rebuild();
}

void QuickOpenModel::moveSelection(int step) {
    const auto count = int(items.peek().size());
    // With 5 items, -1 from the first row gives (-1 + 5) % 5 = 4, the last. An empty list is left
    // alone, since % 0 is undefined.
    if (count > 0) selected.set(((selected.peek() + step) % count + count) % count);
}

// ---------------------------------------------------------------------------------------------------- The list

void QuickOpenModel::rebuild() {
    // Otherwise a ranking for an earlier text could end later and replace the newer list.
    // `loading` goes on, since refs and stashes are read whole, whatever the text is.
    ranking.cancel();
    isIndexing.set(false);
    problem.set({});
    isPending = false;
    const auto kept = store.lock();
    if (!kept) return;
    auto* project = kept->selectedProject();
    const QString text = parse(query.peek()).text;
    if (scope.peek() == Scope::branches) return listRefs(project, text);
    // The whole text, not the parsed one: a stash message may itself end in ":12", which `parse`
    // would take for a line.
    if (scope.peek() == Scope::stashes) return listStashes(project, trimBlanks(query.peek()).toString());

    const bool hasCommands = scope.peek() == Scope::actions || (scope.peek() == Scope::all && !text.isEmpty());
    const QList<Item> commands = hasCommands ? commandsMatching(text) : QList<Item>();
    if (!project || scope.peek() == Scope::actions) return show(commands, 0);
    // A typed text searches all files of the project in the scope `recent` too; only the empty one
    // lists what was viewed.
    if (!text.isEmpty()) return rankFiles(project->shared_from_this(), text, commands);

    // Lists the files now, so that the first letter needn't wait for it.
    ranking.replace(weak_from_this(),
                    [project = project->shared_from_this()]() -> Task<> { co_await project->files.searchableFiles(); });
    const QList<Item> recent = recentFiles(*kept, *project, scope.peek() == Scope::recent);
    // If the first file is the one on view, the second is selected, so that Return goes back to
    // the file before it.
    const bool goesBack = scope.peek() == Scope::recent && recent.size() > 1 && isShown(*kept, std::get<File>(recent.first()));
    show(recent, goesBack ? 1 : 0);
}

void QuickOpenModel::show(QList<Item> next, int row) {
    items.set(std::move(next));
    selected.set(row);
    generation.set(generation.peek() + 1);
    isPending = false;
    const auto kept = store.lock();
    const bool isOpen = kept && kept->popup.peek() == Popup::quickOpen;
    // Keys that were typed right after Return are meant for the opened file. If the first item is no file, they go on in the
    // search field, and nothing is opened yet.
    const bool isFile = row < items.peek().size() && std::holds_alternative<File>(items.peek()[row]);
    // Without further keys, the Return counts unless its user has gone on to something else. With
    // further keys, it counts only if a file can take them.
    const bool stillWaits = isOpen && returned && (keysAhead.isEmpty() ? !hasGoneOn(*kept, *returned) : isFile);
    // Before `returned` is reset, because `perform` for a file hands that errand on.
    if (stillWaits) activate(row);
    returned.reset();
    passKeysOn();
}

// To the search field, if that is still there.
void QuickOpenModel::passKeysOn() {
    typingOn.stop();
    const auto kept = store.lock();
    QWidget* field = kept && kept->popup.peek() == Popup::quickOpen && kept->window ? kept->window->focusWidget() : nullptr;
    field ? keysAhead.passOn(*field) : keysAhead.drop();
}

QList<Item> QuickOpenModel::commandsMatching(const QString& text) const {
    QList<Item> found;
    for (const auto& command : CommandKeys::commands(*store.lock())) {
        // An empty text is contained in every title, so the scope `actions` lists all commands at
        // first. Those that can't run now are listed too; `perform` checks that.
        if (command.title.contains(text, Qt::CaseInsensitive)) found.append(command);
    }
    return found;
}

void QuickOpenModel::rankFiles(const std::shared_ptr<Project>& project, const QString& text, const QList<Item>& commands) {
    // Only while there has been no listing yet. Later rankings leave the old rows without a sign
    // of indexing.
    isIndexing.set(!project->files.lastListed);
    isPending = true;
    ranking.replace(weak_from_this(), [this, project, text, commands]() -> Task<> {
        const auto files = co_await project->files.searchableFiles();
        const auto ranked = co_await background([&] { return files->rank(text, mostFound); });
        // Read after both waits, so that the marks are those of the present status and not of the
        // moment of typing.
        const auto& changes = project->status.peek().changes;
        QList<Item> found;
        for (const auto& file : ranked)
            found.append(File{
                .projectID = project->id, .path = file.path, .positions = file.positions, .kind = kindOf(file.path, changes)});
        isIndexing.set(false);
        problem.set(project->files.problem);
        show(found + commands, 0);
    });
}

// Reads the items on a worker. What is typed meanwhile only changes the query; the rows are made when the reading has ended.
template <class List>
void QuickOpenModel::load(const Project& project, std::shared_ptr<const List>& list) {
    // Both are set before the check below, because `rebuild` has just cleared them and comes here
    // again with each letter typed during the reading.
    isIndexing.set(true);
    isPending = true;
    if (loading.running()) return;
    items.set({});
    loading.replace(weak_from_this(), [this, &list, repo = project.url]() -> Task<> {
        const auto explain = [&](const QString& problem) {
            // A failure is stored as an empty list with its problem. Were `list` left null,
            // `rebuild` would ask for another reading instead of showing why there is nothing.
            list = std::make_shared<const List>(List{.problem = problem});
            rebuild();
        };
        try {
            list = co_await untilAnswered(repo, [repo] { return std::make_shared<const List>(List::read(repo)); }, explain);
            rebuild();
        } catch (const Error& error) {
            explain(error.text);
        }
    });
}

void QuickOpenModel::listRefs(Project* project, const QString& text) {
    if (!project) return show({}, 0);
    // `load` calls `rebuild` when it has read them, which leads here again with the text typed by
    // then.
    if (!refs) return load(*project, refs);
    problem.set(refs->problem);
    QList<Item> found;
    if (text.isEmpty()) {
        for (const auto& ref : refs->all.first(std::min<qsizetype>(refs->all.size(), mostRefs))) found.append(Ref{ref});
        return show(found, 0);
    }
    for (const auto& name : refs->names.rank(text, mostFound)) found.append(Ref{refs->all[name.index], name.positions});
    // Anything but an exact short name may be a hash or an expression such as HEAD~2, so it is
    // offered last. Git would take a leading "-" for an option.
    if (!refs->names.texts.contains(text) && !text.startsWith('-')) found.append(Revision{text});
    show(found, 0);
}

void QuickOpenModel::listStashes(Project* project, const QString& text) {
    if (!project) return show({}, 0);
    if (!stashes) return load(*project, stashes);
    problem.set(stashes->problem);
    QList<Item> found;
    if (!text.isEmpty()) {
        for (const auto& stash : stashes->texts.rank(text, mostFound))
            found.append(Stash{stashes->all[stash.index], stash.positions});
        return show(found, 0);
    }
    const auto kept = store.lock();
    const auto stashing = buildCommand("git.stash", *kept);
    const auto count = int(project->status.peek().changes.size());
    const bool offersChanges = count > 0 && stashing && stashing->action;
    if (offersChanges) found.append(LocalChanges{count});
    for (const auto& entry : stashes->all) found.append(Stash{entry});
    // Return should show a stash rather than make one: with changes and two stashes, row 1 is
    // selected. With no stash, the changes are the only row.
    show(found, offersChanges && found.size() > 1 ? 1 : 0);
}

// ---------------------------------------------------------------------------------------------------- Choosing

void QuickOpenModel::activateSelected() {
    if (!isPending) return activate(selected.peek());
    // Set before the window is checked, so that Return waits for the list even if there is no
    // field to keep keys from.
    returned = Errand();
    const auto kept = store.lock();
    if (!kept || !kept->window || !kept->window->focusWidget()) return;
    keysAhead.keepFrom(*kept->window->focusWidget());
    // If the list takes longer than this, keys typed since Return go to the search field and end
    // its waiting. If there were none, Return goes on waiting.
    typingOn = after(soon, [this] {
        if (!keysAhead.isEmpty()) returned.reset();
        passKeysOn();
    });
}

void QuickOpenModel::activate(int index) {
    const auto kept = store.lock();
    // The list may be empty while `selected` is 0, or shorter than when the row was seen.
    if (!kept || index < 0 || index >= items.peek().size()) return;
    const Item item = items.peek()[index];         // the popup closes before it runs
    std::visit([&](const auto& chosen) { perform(chosen, *kept); }, item);
}

void QuickOpenModel::perform(const File& file, AppStore& store) {
    auto* project = store.project(file.projectID);
    if (!project) return;
    const Errand asked = returned.value_or(Errand());
    store.closePopup(false);
    const auto line = parse(query.peek()).line;
    Viewing::openFile(store, file.path, *project, line ? std::optional(LinePosition{line->index()}) : std::nullopt);
    typeInOpened(store, asked);
    store.viewer->takeKeys(keysAhead);
}

// If the command can't run now, the popup stays open, just as its keys would do nothing.
void QuickOpenModel::perform(const AppCommand& command, AppStore& store) {
    if (command.isEnabled && !command.isEnabled()) return;
    store.closePopup(true);
    command.action();
}

// `compare` closes the popup if there is such a commit.
void QuickOpenModel::perform(const Ref& chosen, AppStore& store) {
    if (auto* project = store.selectedProject())
        Comparisons::compare(store, chosen.ref.name, chosen.ref.shortName, chosen.ref.kind != GitRef::Kind::tag, *project);
}

void QuickOpenModel::perform(const Revision& revision, AppStore& store) {
    if (auto* project = store.selectedProject()) Comparisons::compare(store, revision.text, revision.text, false, *project);
}

void QuickOpenModel::perform(const Stash& stash, AppStore& store) {
    // Qualified, since the nested `Stashes` of this class would be found first.
    if (auto* project = store.selectedProject()) qorv::Stashes::show(store, *project, stash.entry);
}

void QuickOpenModel::perform(const LocalChanges&, AppStore& store) {
    // Built anew, as it may have lost its action since the row was listed. The `perform` for
    // commands then checks whether it is enabled, and closes the popup.
    if (const auto stashing = buildCommand("git.stash", store); stashing && stashing->action) perform(*stashing, store);
}

}  // namespace qorv
