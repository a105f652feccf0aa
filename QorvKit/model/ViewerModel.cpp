#include "model/ViewerModel.h"

#include "canvas/CodeScrollContainer.h"
#include "diff/TextVersions.h"
#include "git/Git.h"
#include "git/comparing/SideBytes.h"
#include "markdown/editor/MarkdownView.h"
#include "model/BlameColumn.h"
#include "model/Find.h"
#include "model/Following.h"
#include "model/HalfWritten.h"
#include "model/LoadedFile.h"
#include "model/MarkdownPanes.h"
#include "model/ReadingPlaces.h"
#include "model/RepositoryWork.h"
#include "model/TypedText.h"
#include "platform/tasks/tasks.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "remote/BrokenLine.h"
#include "remote/SSHConnection.h"
#include "settings/ViewerSettings.h"
#include "view/focus.h"

#include <algorithm>

namespace qorv {

using namespace std::chrono_literals;

namespace {

constexpr double longestHalf = 3;                  // seconds that a program may take for a text that somebody only reads

bool isFile(const DiffRequest& request) { return std::holds_alternative<DiffRequest::File>(request.source); }

bool isNew(const DiffRequest& request) {
    return request.kind == FileChange::Kind::added || request.kind == FileChange::Kind::untracked;
}

// Whether both compare the same two texts. They may still differ in what the list says about the file.
bool comparesSameTexts(const DiffRequest& a, const DiffRequest& b) {
    return std::holds_alternative<DiffRequest::Worktree>(a.source) && a.source == b.source && a.oldPath == b.oldPath &&
           isNew(a) == isNew(b) && a.indexVersion == b.indexVersion && a.ignoreWhitespace == b.ignoreWhitespace;
}

}  // namespace

ViewerModel::ViewerModel(Settings& settings)
    : settings(settings), typed(std::make_unique<TypedText>(*this)), find(std::make_unique<Find>(*this)),
      blame(std::make_unique<BlameColumn>(*this)), markdown(std::make_unique<MarkdownPanes>(*this)), editor(typed->typedIn()) {
    followWhitespaceOption();
    changeListener = Following::heard().listen([this](const Location& repository) {
        if (editor && editor->root == repository) lookAtFile();
    });
}

ViewerModel::~ViewerModel() {
    if (container && container->canvas->delegate == this) container->canvas->delegate = nullptr;
}

// Beside the rendered text there is room for its own source only.
CanvasMode ViewerModel::canvasMode(const std::optional<MarkdownMode>& mode) const {
    if (mode == MarkdownMode::split) return CanvasMode::single;
    return isUnified() ? CanvasMode::unified : CanvasMode::sideBySide;
}

void ViewerModel::toast(const QString& message) const {
    if (onToast) onToast(message);
}

void ViewerModel::documentChanged() const {
    if (onDocumentChanged) onDocumentChanged();
}

// ---------------------------------------------------------------------------------------------------- Loading

void ViewerModel::display(const DiffRequest& next, std::optional<LinePosition> place, bool keepPosition) {
    if (*request == next) {
        if (!place) return;
        if (*document && !isLoading) return goTo(*place);
        pendingPlace = place;
        return;
    }
    // Each refresh asks for the shown file again, perhaps from another list. While it is being edited its text is not loaded
    // anew, unless a conflict begins or ends, which is shown in another way.
    const bool keepsText = !isLoading && isEdited(next.root, next.path);
    // The conflict is settled, and the file no longer differs.
    const bool isSettled = *request && request->showsConflict() && isFile(next);
    // Everything typed was undone, so the file no longer differs from the last commit. Its user may be about to type something
    // else.
    const bool isAsBefore = keepsText && isFile(next) && !isFile(**request) && editsMatchBase() && !isBeingEdited();
    if (isAsBefore) return open(next, place, true);
    const bool comesIntoConflict = keepsText && next.showsConflict() && isFile(**request) && !editor->isDirty();
    // Somebody else has merged while he types: his next words are not meant for the conflict.
    const bool leadsThere = comesIntoConflict && !typed->isGoingOn();
    if (!keepsText || isSettled || comesIntoConflict) return open(next, place, keepPosition && !leadsThere);
    // Of a conflict more is loaded than its text: how long its markers are, and what each side has.
    const bool isNewConflict = next.showsConflict() && !request->showsConflict();
    if (!isFile(**request) && !isNewConflict && comparesSameTexts(**request, next)) {
        // The title may have been "Result", as in a conflict.
        std::tie(document->leftTitle, document->rightTitle) = next.titles();
        request.set(next);
        shown.set(next);
        updateRevertButtons();
        documentChanged();
    }
    // A file that was opened as a text alone stays so while somebody types in it, unless another version of it is asked for. And
    // nothing is loaded in the middle of a word, nor while the repository is still: the next refresh asks again.
    const bool hasTyped = editor->version != editor->readVersion;
    const bool isAlone = isFile(**request) && hasTyped && std::holds_alternative<DiffRequest::Worktree>(next.source);
    const bool isInterrupted = editor->marked || RepositoryWork::of(next.root)->isStill();
    if (!isFile(next) && *request != next && !isAlone && !isInterrupted) return open(next, place, keepPosition);
    if (place) goTo(*place);
    refresh(baseStamp);
}

void ViewerModel::open(const DiffRequest& next, std::optional<LinePosition> place, bool keepPosition) {
    const bool isOther = !*request || (*request)->root != next.root || (*request)->path != next.path;
    // The file got another name while somebody types in it.
    const bool isMoved = isOther && editor && editor->root == next.root && editor->path == next.path;
    if (isOther && !isMoved) leaveKeys();
    typed->saveUnasked();
    request.set(next);
    if (isMoved) {
        shown.set(next);
        returnsToPlace = false;
    } else if (isOther) {
        keepPlace();
        endEditing();  // what is typed from now on is not meant for the old text, though that still shows
        wantsToEdit = false;
        takeKeysBack();
        SSHConnection::tryAgain(next.root);
    }
    pendingPlace = place;
    isLoading.set(true);
    isCut = false;
    if (isOther && !isMoved) keepKeys();           // Return in a list opens a file to be edited, and its user types on
    FileToLoad file{next, EditLimits::with(typed->lastText(next.root, next.path).value_or(QStringList())), baseStamp.peek()};
    if (!isOther && typed->isGoingOn()) file.typedInto = editor->disk.bytes;
    loadTask.replace(weak_from_this(), [=, this, typedIn = editor, keeps = keepPosition || isMoved] {
        return load(file, typedIn, keeps);
    });
}

Task<> ViewerModel::load(FileToLoad file, std::shared_ptr<EditorSession> typedIn, bool keepPosition) {
    const DiffRequest& next = file.request;
    // In half a text the caret would lose its line, and undo could bring the half back. One may type on in the text that shows.
    const auto isHalf = [&] {
        const auto known = typedIn ? std::optional(typedIn->disk.bytes) : std::nullopt;
        return background([next, known] { return isBeingWritten(next.path, next.root, known); });
    };
    const double limit = seconds() + longestHalf;
    while (shouldBeOnDisk(next) && (isToBeEdited() || seconds() < limit) && co_await isHalf()) co_await sleepFor(50ms);
    file.isExpected = shouldBeOnDisk(next) || isToBeEdited();
    const LoadedFile loaded = co_await background([file] { return loadFile(file); });
    if (loaded.isStashed && typedIn == editor) {   // a new file, which comes back: he types on
        isLoading.set(false);
        nextLook = after(std::chrono::seconds(1), [this] { lookAtFile(); });
        co_return;
    }
    signature = signatureOf(loaded.stamp, file.head);
    loadedStamp = file.head;
    conflict.set(loaded.conflict);
    isCut = loaded.isCut;
    apply(loaded.document, keepPosition);
    if (std::exchange(wasToLook, false)) lookAtFile();
    if (!isCut) co_return;
    keepKeys();                                    // he may have been typing in the text that has made room for the message
    co_await hostAnswers(next.root);
    reload();
}

void ViewerModel::reload() { open(DiffRequest(**request), pendingPlace, true); }

void ViewerModel::apply(const std::shared_ptr<DiffDocument>& next, bool keepPosition) {
    // What is being typed is never loaded anew: only the other side is.
    const bool isTyped = editor && isShown(*editor) && editor->hasEdits && (keepPosition || editor->isDirty());
    if (isTyped) finishComposition();
    const auto before = document.peek();
    const auto read = next->editing ? next->editing->file.fingerprint : QByteArray();
    const bool goesOn = isTyped && editor->goOnIn(next, request->ignoreWhitespace);
    if (goesOn && read != editor->disk.fingerprint) {          // which is for the next look
        signature.clear();
        wasToLook = true;
    }
    std::optional<EditorSession::Selection> selection;
    if (editor && isShown(*editor) && keepPosition && container) selection = container->canvas->editorSelection();

    // The document that shows may be older than the last request: the list may have asked for the same file once more while that
    // was loading.
    const bool isSameFile = keepPosition && *shown && shown->root == request->root && shown->path == request->path;
    const bool stays = isSameFile && document->isText();
    // There may be no text for a moment, say while a commit has not loaded its other side. The place in the old text is kept for
    // when it is back.
    if (stays && !next->isText()) keepPlace();
    returnsToPlace |= isSameFile && !document->isText();
    Places places = stays ? placesNow(selection) : Places{selection};
    const QStringList textBefore = stays && editor ? editor->lines() : QStringList();
    goesOn ? pauseEditing() : endEditing();

    document.set(next);
    shown.set(request);
    const auto modeBefore = markdown->mode.peek();
    showOnCanvas(stays);
    isLoading.set(false);
    hunkCount.set(int(next->hunks.size()));
    loadMilliseconds.set(next->loadMilliseconds);
    focusedHunk.set({});
    armed.reset();
    updateRevertButtons();
    if (goesOn) {
        readOnlyReason.set({});
        followEditing();
        compareSoon();
    } else {
        beginEditing(selection);                   // brings back what was typed and can't be saved yet
    }
    if (stays) places = placesSince(places, *before);
    if (stays && editor) places.selection = selectionIn(editor->lines(), places.selection, textBefore, selection);
    if (editor && places.selection) editor->select(places.selection);
    markdown->sync();
    refreshConflicts();
    blame->update();

    if (!stays || pendingPlace) {
        landWhenLaidOut();
    } else {
        if (places.focused) {
            focusedLine = *places.focused;
            findFocusedHunk();
        }
        if (places.seen) container->canvas->showLineAt(places.seen->first, places.seen->second);
        goOnTyping();
    }
    // The matches differ between the source and the rendered text.
    stays && markdown->mode.peek() == modeBefore ? find->searchAgain() : find->searchAnew();
    documentChanged();
}

// Comes before anybody hears of the new document or mode, since those who do ask the canvas about it.
void ViewerModel::showOnCanvas(bool stays) {
    if (container) container->show(*document, canvasMode(markdown->modeOfShown()), stays);
    markdown->followShown();
}

ViewerModel::Places ViewerModel::placesNow(const std::optional<EditorSession::Selection>& selection) const {
    Places places{selection};
    if (*focusedHunk) places.focused = focusedLine;
    if (container && container->canvas->scrollOrigin.y() > 0) places.seen = container->canvas->lineLookedAt();
    return places;
}

static TextPosition followed(const TextVersions& versions, TextPosition at) {
    const LinePosition found = versions.follow({at.row, at.column});
    return {found.line, found.column};
}

ViewerModel::Places ViewerModel::placesSince(const Places& then, const DiffDocument& old) const {
    const QStringList& before = old.right->lines;
    const QStringList& after = document->right->lines;
    // An empty side, as of a deleted file, has no place.
    if (!document->isText() || before.isEmpty() || after.isEmpty()) return {then.selection};
    // In a long text that nobody edits, the same line number has to do: to compare both versions takes too long.
    std::optional<TextVersions> versions;
    if (then.selection || before.size() + after.size() < 40'000) versions.emplace(before, after);
    const auto now = [&](TextPosition at) {
        if (!versions) return TextPosition{std::min(at.row, int(after.size()) - 1), at.column};
        return followed(*versions, at);
    };
    Places places;
    if (then.selection) places.selection = {now(then.selection->anchor), now(then.selection->head)};
    if (then.focused) places.focused = now({*then.focused, 0}).row;
    if (then.seen) places.seen = {now({then.seen->first, 0}).row, then.seen->second};
    return places;
}

ViewerModel::Selected ViewerModel::selectionIn(const QStringList& text, const Selected& carried, const QStringList& before,
                                               const Selected& then) {
    if (text == before) return carried;
    Selected now = carried;
    if (const Place last{before, then}; !then || last != lastCarried) {
        chosen = last;
    } else {
        const TextVersions versions(chosen.text, text);
        now = {followed(versions, chosen.selection->anchor), followed(versions, chosen.selection->head)};
    }
    lastCarried = {text, now};
    return now;
}

// If the user wants to edit, and this text can be edited, what he types goes where he looks.
void ViewerModel::goOnTyping() {
    if (!container) return;
    if (wantsToEdit) placeCaretInSight();
    passKeysOn();
}

void ViewerModel::placeCaretInSight() {
    CodeCanvasView& canvas = *container->canvas;
    if (editor && !canvas.editorSelection()) canvas.placeCaret(canvas.editorLocation().line, 0);
}

void ViewerModel::close() {
    leaveKeys();
    keepPlace();
    typed->saveUnasked();
    loadTask.cancel();
    blame->clear();
    request.set({});
    isCut = false;
    endEditing();
    document.set({});
    shown.set({});
    showOnCanvas(false);
    isLoading.set(false);
    hunkCount.set(0);
    focusedHunk.set({});
    updateRevertButtons();
    refreshConflicts();
    documentChanged();
}

// ---------------------------------------------------------------------------------------------------- What is shown

bool ViewerModel::isTextDiff() const { return *document && document->isText() && !document->isPlainFile; }

bool ViewerModel::canRevertChanges() const {
    if (!*request || isLoading || !isTextDiff() || document->hunks.isEmpty()) return false;
    if (document->form == DiffDocument::Form::stripped) return false;
    const bool isLocalChange = request->kind == FileChange::Kind::modified || request->kind == FileChange::Kind::renamed;
    return isLocalChange && request->comparesLocalChange();
}

void ViewerModel::updateRevertButtons() {
    if (container) container->canvas->setShowsRevertButtons(canRevertChanges());
}

bool ViewerModel::isShown(const EditorSession& session) const {
    return *request && request->root == session.root && request->path == session.path;
}

// ---------------------------------------------------------------------------------------------------- Position

// Without a size there is no place to scroll to.
void ViewerModel::landWhenLaidOut() {
    if (!container) return;
    if (container->height() > 1) return land();
    container->laidOutActions.append(weakly(shared_from_this(), [this, landing = std::weak_ptr(*document)] {
        const auto wanted = landing.lock();        // gone when the file was closed meanwhile
        if (container && wanted && wanted == document.peek()) land();
    }));
}

void ViewerModel::land() {
    CodeCanvasView& canvas = *container->canvas;
    const bool onLast = std::exchange(landOnLastHunk, false), returns = std::exchange(returnsToPlace, false);
    const bool isComparison = isTextDiff() && hunkCount > 0;
    auto place = readingPlace(shown->root, shown->path);
    // One's own edits are no news: whoever comes back to them goes on there, unless others have changed the file since.
    const bool isAsTyped = place && place->typed && document->isText() && place->typed == document->right->lines;
    if (isComparison && !returns && (!isAsTyped || onLast)) place.reset();
    const bool isBlank = document->isText() && document->right->lineCount() <= 1 && document->right->lines.value(0).isEmpty();
    detachedFromFocus = hasOnlyNewChanges = false;
    if (pendingPlace) {
        goTo(*std::exchange(pendingPlace, {}));
    } else if (place) {
        if (editor && place->selection) {
            const bool isCarried = editor->hasEdits && editor->selection;    // others may have written above it since
            if (!isCarried) editor->select(place->selection);
            const Selected now = editor->selection;
            place->top.first += now->head.row - place->selection->head.row;
            const QStringList& text = document->right->lines;
            editor->select(selectionIn(text, now, place->typed.value_or(text), place->selection));
        } else if (markdown->view && focusInside(markdown->view)) {
            markdown->view->text->placeCaretInLine(place->top.first);
        } else if (editor && wantsToEdit) {
            canvas.placeCaret(place->top.first, 0);
        }
        markdown->align(place->top);
        const bool hasSameChanges = place->changes == document->hunks;
        hasOnlyNewChanges = isComparison && !hasSameChanges && !isAsTyped;
        if (isComparison && hasSameChanges) setFocusedHunk(place->reached);
        detachedFromFocus = place->hasLookedElsewhere;
    } else if (isComparison) {
        // A file in conflict opens at the first one: many changes may have come in above it without any.
        const int conflict = canvas.conflicts.isEmpty() ? 0 : canvas.conflicts.first().start;
        const auto isAbove = [conflict](const Hunk& change) { return change.rightEnd() <= conflict; };
        const auto first = std::ranges::partition_point(document->hunks, isAbove) - document->hunks.begin();
        const int hunk = onLast ? hunkCount - 1 : std::min(int(first), hunkCount - 1);
        setFocusedHunk(hunk);
        placeCaretAtHunk(hunk);
        const int row = canvas.hunkRows.value(hunk);
        if (visibleRowCount() / 3 < row) container->scrollToRow(row, false, 0.2);
        if (markdown->view) markdown->view->text->revealLine(document->hunks[hunk].rightStart);
    } else if (!canvas.editorSelection() && (markdown->showsSource() || isBlank)) {    // a text that is only read has no caret
        canvas.placeCaret(0, 0);
    }
    if (wantsToEdit && markdown->showsSource()) placeCaretInSight();       // there may have been no caret when he left the file
    passKeysOn();
}

void ViewerModel::keepPlace() {
    if (!container || !*shown || !*document || !document->isText()) return;
    auto* text = markdown->textAlone();
    const auto top = text ? text->topVisibleLine() : container->canvas->topVisibleLine();
    const auto selection = editor ? editor->selection : std::nullopt;
    const auto before = readingPlace(shown->root, shown->path);
    const bool hasTyped = editor && (editor->hasEdits || (before && before->typed));
    const auto typed = hasTyped ? std::optional(document->right->lines) : std::nullopt;
    keepReadingPlace(shown->root, shown->path,
                     {top, selection, document->hunks, focusedHunk.peek(), detachedFromFocus, typed});
}

int ViewerModel::visibleRowCount() const { return int(container->height() / container->canvas->codeFont.lineHeight); }

void ViewerModel::goTo(LinePosition place) {
    if (awaitsOther()) return void(pendingPlace = place);
    if (!container || !*document || !document->isText() || document->right->lines.isEmpty()) return;
    const int line = std::clamp(place.line, 0, document->right->lineCount() - 1);
    showLine(line, 0.35);
    if (place.column == 0 || place.line != line) return;
    if (auto* text = markdown->textAlone()) return text->placeCaretAt(place);
    container->canvas->placeCaret(line, std::min(place.column, int(document->right->lines[line].size())));
    container->canvas->revealCaret();
}

LinePosition ViewerModel::placeLookedAt() const {
    if (!container || !*document || !document->isText()) return {};
    auto* text = markdown->textAlone();
    if (!text) return container->canvas->editorLocation();
    const auto [row, column] = text->placeLookedAt();
    return {row, column};
}

void ViewerModel::showLine(int line, double fraction) {
    if (!container || !*document || !document->isText() || line >= document->right->lineCount()) return;
    CodeCanvasView& canvas = *container->canvas;
    canvas.placeCaret(line, 0);
    canvas.setFocusLine(SourceLine{Side::right, line});
    canvas.unfoldLine(line, Side::right);
    container->scrollToX(0);
    container->scrollToRow(canvas.rowOfLine(line, Side::right), false, fraction);
    if (markdown->view) markdown->view->text->goToLine(line, fraction);
    noteLookedElsewhere();
}

void ViewerModel::noteLookedElsewhere() { detachedFromFocus = true; }

void ViewerModel::focus() {
    if (!wantsToEdit) keysAhead.drop();            // what was typed before was not meant for this file
    wantsToEdit |= isAwaited() || editor;          // where there is no text for a moment, its user goes on when it is back
    if (editor) editor->isReading = false;
    if (container && markdown->showsSource()) placeCaretInSight();         // without a caret the letters would go nowhere
    focusToRead();
    keepKeys();
}

void ViewerModel::focusAsAsked() { wantsToEdit ? focus() : focusToRead(); }

void ViewerModel::focusToRead() {
    if (onWantsKeyboard) onWantsKeyboard();
    markdown->giveKeyboardLater();
    if (auto* text = markdown->textAlone())
        giveFocus(text);
    else if (container)
        giveFocus(container->canvas);
    passKeysOn();
}

bool ViewerModel::isBeingEdited() const { return editor && !editor->isReading && keepsKeyboard(); }

bool ViewerModel::keepsKeyboard() const {
    return (container && view::keepsKeyboard(*container->canvas)) || (markdown->view && view::keepsKeyboard(*markdown->view));
}

bool ViewerModel::isKeyboardInViewer() const {
    return (container && focusInside(container->canvas)) || (markdown->view && focusInside(markdown->view));
}

}  // namespace qorv
