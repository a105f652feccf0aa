#include "model/ViewerModel.h"

#include "canvas/CodeScrollContainer.h"
#include "diff/TextVersions.h"
#include "git/Git.h"
#include "markdown/editor/MarkdownView.h"
#include "model/BlameColumn.h"
#include "model/Find.h"
#include "model/HalfWritten.h"
#include "model/MarkdownPanes.h"
#include "model/ReadingPlaces.h"
#include "model/RepositoryWork.h"
#include "model/TypedText.h"
#include "platform/tasks/tasks.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "remote/SSHConnection.h"
#include "settings/ViewerSettings.h"
#include "view/focus.h"

namespace qorv {

namespace {

bool isFile(const DiffRequest& request) { return std::holds_alternative<DiffRequest::File>(request.source); }

bool isNew(const DiffRequest& request) {
    return request.kind == FileChange::Kind::added || request.kind == FileChange::Kind::untracked;
}

// The same two texts: what may still differ is what the list says about the file.
bool comparesSameTexts(const DiffRequest& a, const DiffRequest& b) {
    return std::holds_alternative<DiffRequest::Worktree>(a.source) && a.source == b.source && a.oldPath == b.oldPath &&
           isNew(a) == isNew(b) && a.indexVersion == b.indexVersion && a.ignoreWhitespace == b.ignoreWhitespace;
}

}  // namespace

ViewerModel::ViewerModel(Settings& settings)
    : settings(settings), typed(std::make_unique<TypedText>(*this)), find(std::make_unique<Find>(*this)),
      blame(std::make_unique<BlameColumn>(*this)), markdown(std::make_unique<MarkdownPanes>(*this)), editor(typed->typedIn()) {
    followWhitespaceOption();
}

ViewerModel::~ViewerModel() {
    if (container && container->canvas->delegate == this) container->canvas->delegate = nullptr;
}

// Beside the rendered text there is room for its own source only.
CanvasMode ViewerModel::canvasMode(const std::optional<MarkdownMode>& mode) const {
    if (mode == MarkdownMode::split) return CanvasMode::single;
    return settings.viewer.unified ? CanvasMode::unified : CanvasMode::sideBySide;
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
    // Every refresh asks again for the file that is being edited, perhaps from another list. Its text stays as it is, but for a
    // conflict, which comes and goes with a bar of its own.
    const bool keepsText = !isLoading && isEdited(next.root, next.path);
    const bool isSettled = *request && request->showsConflict() && isFile(next);         // and no longer a change
    // Taken back to the last letter: the list no longer has it, and there is nothing to compare.
    const bool isAsBefore = keepsText && isFile(next) && !isFile(**request) && editsMatchBase();
    if (isAsBefore) return open(next, place, true);
    const bool comesIntoConflict = keepsText && next.showsConflict() && isFile(**request) && !editor->isDirty();
    if (!keepsText || isSettled || comesIntoConflict) return open(next, place, keepPosition && !comesIntoConflict);
    if (!isFile(**request) && comparesSameTexts(**request, next)) {
        std::tie(document->leftTitle, document->rightTitle) = next.titles();           // "Result" is no longer one
        request.set(next);
        shown.set(next);
        updateRevertButtons();
        documentChanged();
    }
    // A text alone stays so while somebody types in it; but another version of it can be looked at. And nothing is loaded in the
    // middle of a word, nor while the files are not what the user has: the next refresh asks again.
    const bool isAlone = isFile(**request) && editor->version > 0 && std::holds_alternative<DiffRequest::Worktree>(next.source);
    const bool isInterrupted = editor->marked || RepositoryWork::of(next.root)->isStill();
    if (!isFile(next) && *request != next && !isAlone && !isInterrupted) return open(next, place, keepPosition);
    if (place) goTo(*place);
    refresh(baseStamp);
}

void ViewerModel::open(const DiffRequest& next, std::optional<LinePosition> place, bool keepPosition) {
    const bool isOther = !*request || (*request)->root != next.root || (*request)->path != next.path;
    const bool isMoved = isOther && editor && editor->root == next.root && editor->path == next.path;   // somebody types on in it
    if (isOther && !isMoved) leaveKeys();
    typed->saveUnasked();
    request.set(next);
    if (isMoved) {
        shown.set(next);
        returnsToPlace = false;
    } else if (isOther) {
        keepPlace();
        endEditing();                              // nobody means the old text any more, though it still shows
        wantsToEdit = false;
        takeKeysBack();
        SSHConnection::tryAgain(next.root);
    }
    pendingPlace = place;
    isLoading.set(true);
    if (isOther && !isMoved) keepKeys();           // Return may begin to edit what is on its way
    const EditLimits limits = EditLimits::with(typed->lastText(next.root, next.path).value_or(QStringList()));
    const auto savedBefore = editor ? std::optional(editor->savedVersion) : std::nullopt;
    loadTask.replace(weak_from_this(), [this, next, limits, base = baseStamp.peek(), keepPosition = keepPosition || isMoved,
                                        typedIn = editor, savedBefore]() -> Task<> {
        const bool isTypedIn = typedIn && typedIn == editor && isBeingEdited();
        const Loaded loaded = co_await background([next, limits, isTypedIn] {
            if (isTypedIn) isThereSoon(next.root.child(next.path));
            const double start = seconds();
            // Taken first: whatever changes the file while it is read makes the next check look again.
            const QString stamp = HostFiles::stamp(next.path, next.root);
            const auto host = next.root.sshTarget();
            const int failures = host ? SSHConnection::connection(*host).failures() : 0;
            Loaded loaded{next.load(limits), stamp};
            const bool isLarge = loaded.document->left->lineCount() + loaded.document->right->lineCount() > 10'000;
            if (isLarge) loaded.document = freedOnWorker(loaded.document);
            if (next.showsConflict()) loaded.conflict = Git::conflict(next.path, next.root);
            // What was loaded without all of its answers is not known to be current.
            const auto* message = std::get_if<DiffDocument::Message>(&loaded.document->content);
            const bool hasFailed = message && message->isFailure;
            if (host && (hasFailed || SSHConnection::connection(*host).failures() != failures)) loaded.stamp = "unknown";
            loaded.document->loadMilliseconds = (seconds() - start) * 1000;
            return loaded;
        });
        // It may have been read before what was typed meanwhile was saved, and would take that for deleted.
        if (typedIn && typedIn == editor && isShown(*editor) && editor->savedVersion != savedBefore) co_return reload();
        signature = signatureOf(loaded.stamp, base);
        loadedStamp = base;
        conflict.set(loaded.conflict);
        apply(loaded.document, keepPosition);
        if (std::exchange(wasToLook, false)) lookAtFile();
    });
}

void ViewerModel::reload() { open(DiffRequest(**request), pendingPlace, true); }

void ViewerModel::apply(const std::shared_ptr<DiffDocument>& next, bool keepPosition) {
    std::optional<EditorSession::Selection> selection;
    if (editor && isShown(*editor)) {
        if (editor->isDirty()) {
            typed->saveUnasked();
            // `next` lacks what was typed while it was loading, or what another program wrote meanwhile.
            if (!editor || !editor->isDirty()) return reload();
        }
        if (keepPosition && container) selection = container->canvas->editorSelection();
    } else {
        typed->saveUnasked();
    }

    // What was asked for last may never have been shown: the list found out more while it was loading.
    const bool isSameFile = keepPosition && *shown && shown->root == request->root && shown->path == request->path;
    const bool stays = isSameFile && document->isText();
    // For a moment there may be no text to show, say while a commit lacks its other side. He comes back to where he was.
    if (stays && !next->isText()) keepPlace();
    returnsToPlace |= isSameFile && !document->isText();
    const Places places = stays ? placesIn(*next, selection) : Places{selection};
    endEditing();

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
    beginEditing(places.selection);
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
    // Source and rendered text read differently, so each has hits of its own.
    stays && markdown->mode.peek() == modeBefore ? find->searchAgain() : find->searchAnew();
    documentChanged();
}

// Before anybody hears of the next text or of its mode: who does asks the canvas about it.
void ViewerModel::showOnCanvas(bool stays) {
    if (container) container->show(*document, canvasMode(markdown->modeOfShown()), stays);
    markdown->followShown();
}

// Of the shown text, in the one that comes for it. Neither is typed in meanwhile.
ViewerModel::Places ViewerModel::placesIn(const DiffDocument& next,
                                          const std::optional<EditorSession::Selection>& selection) const {
    const QStringList& before = document->right->lines;
    const QStringList& after = next.right->lines;
    if (!next.isText() || before.isEmpty() || after.isEmpty()) return {selection};         // a file that is gone has no line
    // Nobody waits for a long text that is only read: there the line with the same number has to do.
    std::optional<TextVersions> versions;
    if (selection || before.size() + after.size() < 40'000) versions.emplace(before, after);
    const auto now = [&](TextPosition at) {
        if (!versions) return TextPosition{std::min(at.row, int(after.size()) - 1), at.column};
        const LinePosition found = versions->follow({at.row, at.column});
        return TextPosition{found.line, found.column};
    };
    Places places;
    if (selection) places.selection = {now(selection->anchor), now(selection->head)};
    if (*focusedHunk) places.focused = now({focusedLine, 0}).row;
    if (container && container->canvas->scrollOrigin.y() > 0) {
        const auto [line, height] = container->canvas->lineLookedAt();
        places.seen = {now({line, 0}).row, height};
    }
    return places;
}

// Who has turned from a text that is only read to one that can be edited types where he looks.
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
    const auto place = returns || !isComparison ? readingPlace(shown->root, shown->path) : std::nullopt;
    const bool isBlank = document->isText() && document->right->lineCount() <= 1 && document->right->lines.value(0).isEmpty();
    detachedFromFocus = hasOnlyNewChanges = false;
    if (pendingPlace) {
        goTo(*std::exchange(pendingPlace, {}));
    } else if (place) {
        if (editor && place->selection) editor->select(place->selection);
        else if (markdown->view && focusInside(markdown->view)) markdown->view->text->placeCaretInLine(place->top.first);
        else if (editor && wantsToEdit) canvas.placeCaret(place->top.first, 0);
        markdown->align(place->top);
        hasOnlyNewChanges = isComparison && place->changes != document->hunks;
        if (isComparison && !hasOnlyNewChanges) setFocusedHunk(place->reached);
        detachedFromFocus = place->hasLookedElsewhere;
    } else if (isComparison) {
        const int hunk = onLast ? hunkCount - 1 : 0;
        setFocusedHunk(hunk);
        placeCaretAtHunk(hunk);
        const int row = canvas.hunkRows.value(hunk);
        if (visibleRowCount() / 3 < row) container->scrollToRow(row, false, 0.2);
        if (markdown->view) markdown->view->text->revealLine(document->hunks[hunk].rightStart);
    } else if (!canvas.editorSelection() && (markdown->showsSource() || isBlank)) {    // who only reads has no caret
        canvas.placeCaret(0, 0);
    }
    if (wantsToEdit && markdown->showsSource()) placeCaretInSight();       // he may have left it without a caret
    passKeysOn();
}

void ViewerModel::keepPlace() {
    if (!container || !*shown || !*document || !document->isText()) return;
    auto* text = markdown->textAlone();
    const auto top = text ? text->topVisibleLine() : container->canvas->topVisibleLine();
    const auto selection = editor ? editor->selection : std::nullopt;
    keepReadingPlace(shown->root, shown->path, {top, selection, document->hunks, focusedHunk.peek(), detachedFromFocus});
}

int ViewerModel::visibleRowCount() const { return int(container->height() / container->canvas->codeFont.lineHeight); }

void ViewerModel::goTo(LinePosition place) {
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
    if (!wantsToEdit) keysAhead.drop();            // what is typed before that is for nobody
    wantsToEdit = isLoading || editor;             // nobody means a text that comes instead of one that is only read
    if (editor) editor->isReading = false;
    if (container && markdown->showsSource()) placeCaretInSight();         // else nothing takes the letters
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
