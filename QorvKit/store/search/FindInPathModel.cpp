/*
 * Looks for text in one or all projects, lists the hits while the search still runs, and previews
 * the file of the selected one. Typing waits in `delayed`; search() then drops the former results
 * and starts one task per machine. Hits come from the background in batches: append() collects
 * them in `untold`, and tell() shows them and updates selection and preview. Two wishes may
 * outlive the moment: `lastChosen`, a hit to be selected again after a repeated search, and
 * `returned`, a request to open that came before there was a hit.
 */
#include "store/search/FindInPathModel.h"

#include "canvas/CodeScrollContainer.h"
#include "git/comparing/DiffRequest.h"
#include "model/Project.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/tasks/stop.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "remote/BrokenLine.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"
#include "store/GoneOn.h"
#include "store/ProjectNames.h"
#include "store/Viewing.h"

#include <algorithm>
#include <climits>

namespace qorv {

using namespace std::chrono_literals;

namespace {

// For all projects together, not for each.
constexpr qsizetype mostHits = 3000;

// An expression such as x* matches nothing at the start of most lines. An empty match has no width
// to mark and counts as none.
std::optional<TextRange> firstMatch(const Pattern& pattern, const QString& line) {
    const auto match = pattern.first(line);
    return match && match->front().length > 0 ? std::optional(match->front()) : std::nullopt;
}

// Shortens a line so that its match is in view. With 4 leading spaces and a match at 100, cut
// starts at 4; as 100 > 4 + 60 it moves to 60, and the match is then at 40 in the shown text. With
// a match at 50 just the 4 spaces go, and it is at 46. `column` stays that of the whole line, for
// the editor and the preview.
FindInPathModel::Hit listed(const GrepHit& found, const QUuid& projectID, const Pattern& pattern) {
    constexpr qsizetype farIn = 60, context = 40;
    // `found.text` may itself lack the first `cut` characters of the line, so the column is
    // brought into its terms first.
    const auto groups = pattern.at(found.text, found.column - found.cut);
    auto match = groups && groups->front().length > 0 ? std::optional(groups->front()) : std::nullopt;
    const auto isBlank = [](QChar c) { return c == ' ' || c == '\t'; };
    qsizetype cut = std::ranges::find_if_not(found.text, isBlank) - found.text.begin();
    if (match) {
        // When the match lies within the leading blanks, they are kept from there on.
        cut = std::min(cut, match->at);
        if (match->at > cut + farIn) cut = characterStart(found.text, match->at - context);
        match->at -= cut;
    }
    return {.projectID = projectID,
            .path = found.path,
            .line = found.line,
            .text = found.text.sliced(cut),
            .match = match,
            .column = found.column};
}

// Git gives up by itself on an expression such as (x+x+)+y.
QString messageOf(const Error& error) {
    if (error.text.contains("match limit")) return say("This expression takes too long", "这个表达式太费时");
    return error.text.section('\n', 0, 0);
}

// The first match of each line around a hit.
QList<SearchMatch> matchesAround(int line, const QStringList& lines, const Pattern& pattern) {
    constexpr int around = 200;
    QList<SearchMatch> matches;
    for (int at = std::max(line - around, 0); at <= std::min(line + around, int(lines.size()) - 1); at++) {
        // Asked at each line, so that a new selection need not wait for a slow expression to get
        // through them all.
        checkStop();
        if (const auto match = firstMatch(pattern, lines[at]))
            matches.append({.side = Side::right, .line = at, .range = {int(match->at), int(match->end())}});
    }
    return matches;
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- What is typed

void FindInPathModel::open(const std::optional<QString>& text) {
    focusToken.set(FocusToken::next());
    isViewerSaved = false;
    if (!text) return searchAgain();
    query.set(*text);
    search();
}

void FindInPathModel::close() {
    delayed.stop();
    searching.cancel();
    loading.cancel();
    telling.stop();
    returned.reset();
    // A search broken off with hits on show leaves an incomplete list, which is told as a cut one.
    // This has to read isSearching before the next line clears it. The hits themselves stay.
    if (isSearching.peek()) isTruncated.set(!hits.peek().isEmpty());
    isSearching.set(false);
}

// One letter is found everywhere; one Chinese character is a word.
bool FindInPathModel::canSearch() const {
    const QString& text = *query;
    // "a" is too short and "ab" will do. A single character above 127, such as 中, is enough by
    // itself. characterEnd() keeps a character made of two code units from passing as two.
    return !text.isEmpty() && (characterEnd(text, 0) < text.size() || text[0].unicode() > 127);
}

void FindInPathModel::setQuery(const QString& text) {
    if (text == query.peek()) return;
    query.set(text);
    // A request to open belonged to the former text.
    returned.reset();
    if (hits.peek().isEmpty()) isSearching.set(canSearch());       // nobody knows yet that there are none
    // Each further letter replaces the timer, so a search starts once typing has paused for 120
    // ms.
    delayed = after(120ms, [this] { search(); });
}

void FindInPathModel::setOptions(const GrepOptions& next) {
    options.set(next);
    search();
}

void FindInPathModel::setAllProjects(bool all) {
    allProjects.set(all);
    search();
}

// ---------------------------------------------------------------------------------------------------- Searching

void FindInPathModel::search() {
    delayed.stop();
    searching.cancel();
    telling.stop();
    untold.clear();
    lastChosen.reset();
    hits.set({});
    files.clear();
    fileCount.set(0);
    selected.set(0);
    isTruncated.set(false);
    errorText.set({});
    problem.reset();
    unreached.reset();
    unsearched.set({});
    isSearching.set(false);
    // Part of what identifies the previewed file, so that a new search loads it again even if the
    // path is the same.
    generation.set(generation.peek() + 1);
    if (store.expired() || !canSearch()) return clearPreview();
    try {
        // The pattern is built before Git is asked, so an invalid one is told at once. It is kept
        // in `matcher` to mark matches in the list and in the preview.
        matcher = Git::patternOf(query.peek(), options.peek());
    } catch (const PatternError&) {
        returned.reset();
        clearPreview();
        return errorText.set(say("Invalid regular expression", "正则表达式无效"));
    }
    isSearching.set(true);
    // Text and options are copied: they may change while the search runs.
    searching.replace(weak_from_this(), [this, projects = searchedProjects(), text = query.peek(), options = options.peek()] {
        return searchIn(projects, text, options);
    });
}

// The hit is taken before search() clears the list, and put in place after it, since search()
// resets lastChosen as well. Without hits, value() gives a default Hit with an empty path, and
// there is nothing to find again.
void FindInPathModel::searchAgain() {
    const auto last = hits.peek().value(selected.peek());
    search();
    if (!last.path.isEmpty()) lastChosen = last;
}

// search() has made sure that the store is there. Without a selected project the list is empty,
// and the search ends with no hits.
FindInPathModel::Projects FindInPathModel::searchedProjects() const {
    const auto kept = store.lock();
    if (allProjects.peek()) return kept->projects.peek();
    auto* project = kept->selectedProject();
    return project ? Projects{project->shared_from_this()} : Projects();
}

// Projects of one host are searched one after another, different hosts at the same time. Local
// projects share the empty key and so form one group. The end is told once, after the last group.
Task<> FindInPathModel::searchIn(Projects projects, QString text, GrepOptions options) {
    QMap<QString, Projects> machines;              // a host may not answer for a long time: nobody waits for it
    for (const auto& project : projects)
        machines[project->url.isRemote() ? project->url.sshTarget()->address() : QString()].append(project);
    std::vector<Task<>> searches;
    for (const auto& some : machines) searches.push_back(searchOnMachine(some, text, options));
    co_await together(std::move(searches));
    isViewerSaved = true;
    // Hits may still wait for the 50 ms timer. They must be in the list before it is judged to be
    // empty.
    tell();
    const bool foundAny = !hits.peek().isEmpty();
    isSearching.set(false);
    // A list is also incomplete when a project failed but others had hits. If nothing was found,
    // the problem is shown as an error instead.
    isTruncated.set(hits.peek().size() >= mostHits || (problem && foundAny));
    if (foundAny) {
        // The line to be found again may have vanished. A request to open then takes what is
        // selected.
        answerReturn();
    } else {
        returned.reset();
        clearPreview();
        if (problem) errorText.set(messageOf(*problem));
    }
    if (!unreached) co_return;
    // The results so far can be used during this wait. Once the host answers, the whole search is
    // repeated; the timer starts it from outside, as it cancels the task that is running here.
    co_await hostAnswers(*unreached);
    delayed = after(0ms, [this] { searchAgain(); });                     // which ends this task
}

// Ends early once the limit is reached, even if projects are left.
Task<> FindInPathModel::searchOnMachine(Projects projects, QString text, GrepOptions options) {
    for (const auto& project : projects) {
        if (const auto kept = store.lock(); kept && !isViewerSaved) co_await kept->viewer->typed->saveWhole(project->url, 0s);
        // Shows what is pending, so that the limit passed to Git counts it: after 2900 hits at
        // most 100 are asked for. Other hosts may add theirs meanwhile, which append() takes care
        // of.
        tell();
        const int left = int(mostHits - hits.peek().size());
        if (left <= 0) break;
        // Runs where Git does, so it touches the model just through a weak pointer and does the
        // matching on its own copy of the pattern. The finished batch is handed to the main
        // thread.
        const auto tell = [model = weak_from_this(), id = project->id, pattern = *matcher](const QList<GrepHit>& found) {
            QList<Hit> batch;
            for (const auto& hit : found) batch.append(listed(hit, id, pattern));
            onMain([model, batch, stop = currentStop()] {
                const auto kept = model.lock();
                // The stop flag is that of the search which found the batch. Without this test a
                // batch already on its way would land in the list of a newer search.
                if (kept && !(stop && *stop)) kept->append(batch);
            });
        };
        // One repository that fails keeps nobody from searching the others.
        const auto leaveOut = [&](const Error& error) {
            // The first error is the one that is told; the names are gathered for each project
            // that failed.
            if (!problem) problem = error;
            unsearched.modify([&](auto& names) { names.append(project->name.peek()); });
        };
        try {
            co_await background([&, repo = project->url] { Git::grep(text, options, repo, left, tell); });
        } catch (const SSHError& error) {
            leaveOut(error);
            // An SSH error of kind `remote` does not set this, so it does not lead to a wait for
            // the host and a repeated search.
            if (error.kind != SSHError::Kind::remote) unreached = project->url;
        } catch (const Error& error) {
            leaveOut(error);
        }
    }
}

void FindInPathModel::append(const QList<Hit>& batch) {
    // With 2990 shown and 5 waiting, a batch of 20 gives 5. Once the limit is reached nothing more
    // is taken.
    untold += batch.first(std::clamp(mostHits - hits.peek().size() - untold.size(), qsizetype(0), batch.size()));
    // The first hits appear at once. Later ones are gathered for up to 50 ms, so that a fast
    // search does not redraw the list for each batch.
    if (hits.peek().isEmpty()) tell();
    else if (!telling.running()) telling = after(50ms, [this] { tell(); });
}

void FindInPathModel::tell() {
    telling.stop();
    const QList<Hit> batch = std::exchange(untold, {});
    if (batch.isEmpty()) return;
    const int before = int(hits.peek().size());
    hits.modify([&](auto& all) { all += batch; });
    // The project belongs to the key: the same path in two projects makes two files.
    for (const auto& hit : batch) files.insert(hit.projectID.toString() + hit.path);
    fileCount.set(int(files.size()));
    const bool isFoundAgain = findAgain(before);
    // A request to open waits for the line that was selected before, if there is one; otherwise
    // the first hits will do.
    if (returned && (isFoundAgain || !lastChosen)) return answerReturn();
    // Later batches leave the preview alone, unless they hold the line that was looked for.
    if (before == 0 || isFoundAgain) updatePreview();
}

// The line may have moved by now; of several that read alike it is the nearest.
bool FindInPathModel::findAgain(int from) {
    if (!lastChosen) return false;
    const auto& all = hits.peek();
    const auto distance = [&](int row) {
        const Hit& hit = all[row];
        const bool isSame = hit.projectID == lastChosen->projectID && hit.path == lastChosen->path &&
                            hit.text == lastChosen->text;
        // INT_MAX stands for another line, so it loses against each real distance.
        return isSame ? std::abs(hit.line.index() - lastChosen->line.index()) : INT_MAX;
    };
    int nearest = selected.peek();
    for (int row = from; row < all.size(); row++) {
        if (distance(row) < distance(nearest)) nearest = row;
    }
    // False if the row selected before is still the nearest: then nothing has changed for the
    // preview.
    const bool isFound = nearest >= from && distance(nearest) < INT_MAX;
    if (isFound) selected.set(nearest);
    return isFound;
}

// ---------------------------------------------------------------------------------------------------- Choosing

void FindInPathModel::moveSelection(int step) {
    if (!hits.peek().isEmpty()) select(std::clamp(selected.peek() + step, 0, int(hits.peek().size()) - 1));
}

void FindInPathModel::select(int hit) {
    if (hit < 0 || hit >= hits.peek().size()) return;
    // A choice made by hand ends the search for the former line; otherwise a later batch could
    // move the selection away.
    lastChosen.reset();
    selected.set(hit);
    updatePreview();
}

void FindInPathModel::openSelected() {
    if (delayed.running()) search();               // the hits are still those of another text
    if (isSearching.peek() && hits.peek().isEmpty()) {
        // Kept until the first hits arrive or the search ends without any. It records the moment
        // of the request, by which hasGoneOn() judges later.
        returned = Errand();
        return;
    }
    const auto kept = store.lock();
    if (!kept || selected.peek() >= hits.peek().size()) return;
    const Hit hit = hits.peek()[selected.peek()];
    auto* project = kept->project(hit.projectID);
    if (!project) return;
    // Takes out the pending request, or makes a new one when a hit is opened directly. It is
    // emptied before the popup closes, so it can't be answered twice.
    const Errand asked = std::exchange(returned, {}).value_or(Errand());
    kept->closePopup(false);
    Viewing::openFile(*kept, hit.path, *project, LinePosition{hit.line.index(), hit.column});
    typeInOpened(*kept, asked);
}

// Its user may have gone on in the search meanwhile.
void FindInPathModel::answerReturn() {
    const auto kept = store.lock();
    if (returned && kept && !hasGoneOn(*kept, *returned)) openSelected();
    returned.reset();
}

// ---------------------------------------------------------------------------------------------------- The preview

void FindInPathModel::attachPreview(CodeScrollContainer& next) {
    container = &next;
    const auto kept = store.lock();
    const auto& settings = kept ? kept->settings : Settings::shared();
    next.canvas->setCodeFont(CodeFont(settings.viewer.codeFontFamily.peek(), settings.viewer.fontSize.peek()));
    next.show(previewDocument.peek(), CanvasMode::single, false);
    revealHit();
}

void FindInPathModel::clearPreview() {
    loading.cancel();
    marking.cancel();
    // Without this, choosing a hit of the same file would pass for one that is already shown.
    shown = {};
    previewDocument.set({});
    previewPath.set({});
    if (container) container->show(nullptr, CanvasMode::single, false);
}

void FindInPathModel::updatePreview() {
    const auto kept = store.lock();
    if (!kept || selected.peek() >= hits.peek().size()) return;
    const Hit& hit = hits.peek()[selected.peek()];
    const auto* project = kept->project(hit.projectID);
    if (!project) return;
    loading.cancel();                              // of another file, also when this one is there already
    const Shown wanted{hit.projectID, hit.path, generation.peek()};
    // Another hit in the same file and the same search just scrolls; the file isn't read again.
    if (wanted == shown && previewDocument.peek()) return revealHit();
    // A path alone would be ambiguous only where several projects are searched.
    const bool namesProject = allProjects.peek() && kept->projects.peek().size() > 1;
    const QString name = namesProject ? shownName(*project, *kept) + " › " + hit.path : hit.path;
    const DiffRequest request{.root = project->url, .path = hit.path, .source = DiffRequest::File()};
    loading.replace(weak_from_this(), [this, wanted, request, name]() -> Task<> {
        auto document = co_await untilAnswered(request.root, [request] { return request.load(); });
        // Set after loading, not before: if the load is cancelled, `shown` still names the
        // document on view.
        shown = wanted;
        previewPath.set(name);                     // the file before it stays until then, under its own name
        previewDocument.set(document);
        if (container) container->show(document, CanvasMode::single, false);
        // The marks belonged to the file before. revealHit() looks for new ones.
        if (container) container->canvas->setSearchMatches({}, {}, -1);
        revealHit();
    });
}

// The line at once, what is found in its surroundings when it has been looked for: an expression may take its time.
void FindInPathModel::revealHit() {
    const auto& document = previewDocument.peek();
    if (!container || !document || !document->isText() || selected.peek() >= hits.peek().size()) return;
    const QStringList lines = document->right->lines;
    const Hit& hit = hits.peek()[selected.peek()];
    // The file may have become shorter since it was searched. The inner max keeps the upper bound
    // at 0 for a file without lines.
    const int line = std::clamp(hit.line.index(), 0, std::max(0, int(lines.size()) - 1));
    // A match of 5 characters at column 12 gives 12 to 17. Without a match the range is empty and
    // just the column is brought into view.
    const Range columns{hit.column, hit.column + int(hit.match ? hit.match->length : 0)};
    const auto show = [container = container, line, columns] {
        // Tested again here, since this may run later, after layout.
        if (!container) return;
        container->canvas->setFocusLine(SourceLine{Side::right, line});
        container->scrollToRow(line, false, 0.4);
        container->canvas->revealColumns(Side::right, line, {0, 0});       // from its start, if there is room
        container->canvas->revealColumns(Side::right, line, columns);
    };
    // Before layout there is no height by which to place the line, so scrolling is put off until
    // there is.
    if (container->height() > 1) show();
    else container->laidOutActions.append(show);
    if (!matcher) return;
    // Replaces the marking for the hit before. Lines and pattern are copied, so a new search can't
    // change them underneath.
    marking.replace(weak_from_this(), [this, line, lines, pattern = *matcher]() -> Task<> {
        const auto matches = co_await background([&] { return matchesAround(line, lines, pattern); });
        if (container) container->canvas->setSearchMatches({}, matches, -1);
    });
}

}  // namespace qorv
