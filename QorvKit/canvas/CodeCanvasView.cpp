/*
 * Takes in the document, settings, selection and scroll position of the canvas and renews what
 * depends on them. Changes of rows or room just mark the layout as stale; currentWrapLayout builds
 * it when it is next asked for. If wrapped lines may break elsewhere, the change runs inside
 * keepLineInPlace, which notes the line looked at beforehand and scrolls back to it. The container
 * is then told to take over the new content size. Hunk rows and ruler marks are kept between
 * paintings and have to be renewed with the document, and marks also with the layout.
 */
#include "canvas/CodeCanvasView.h"

#include "canvas/CodeScrollContainer.h"
#include "git/history/LineAnnotations.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "themes/ThemeLibrary.h"

#include <QResizeEvent>

#include <cmath>

namespace qorv {

namespace {

using namespace std::chrono_literals;

// From this many lines on, wrapAnywhere measures lines itself. In a shorter text it returns
// nothing for a line that cannot be broken without measuring.
constexpr int manyLines = 2000;

// Tells whether the field has changed, so that setters can leave out work and repainting when the
// value is the same.
template <class T>
bool assign(T& field, T value) {
    if (field == value) return false;
    field = std::move(value);
    return true;
}

}  // namespace

CodeCanvasView::CodeCanvasView(QWidget* parent) : QWidget(parent), TextEditor(this) {
    setObjectName("canvas");
    // Qt does not clear the background before painting, so each painting has to cover all that it
    // is asked for.
    setAttribute(Qt::WA_OpaquePaintEvent);
    // Without this, moves arrive only while a button is held, and nothing could react to a resting
    // hand.
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    input.ownKey = [this](const InputEvent& event) {
        if (!editorSelection() || scrollsByArrows(event)) return readingKey(event);
        // While the text is only read, Space turns pages, caret or not.
        const bool turnsPage = event.key == Key::Space && editor->isReading && !(event.mods & ~Mods(Mod::Shift));
        // Shift is the one modifier let through above, since it turns the direction.
        return turnsPage && doCommand(event.mods & Mod::Shift ? Edit::PageUp : Edit::PageDown, false);
    };
    schemeListener = schemeChanged().listen([this] { takeTheme(); });
    takeTheme();
}

void CodeCanvasView::takeTheme() {
    auto& library = ThemeLibrary::shared();
    theme = library.canvasTheme(library.dark.peek());
    update();
}

// ---------------------------------------------------------------------------------------------------- Document

void CodeCanvasView::setDocument(std::shared_ptr<DiffDocument> next, Mode mode, bool keepFolds) {
    if (!keepFolds) foldExpansions.clear();
    // Goes before the document is replaced: setEditor first commits text that is still being
    // composed, and that belongs to the old session.
    setEditor({});
    setHoveredAnnotation({});
    // The same text will be blamed again, and should not jump until then.
    annotations = keepFolds && annotations ? std::make_shared<LineAnnotations>(annotations->columns) : nullptr;
    selection.reset();
    focusedHunk.reset();
    focusLine.reset();
    hoveredFold.reset();
    setSearchMatches({}, {}, -1);
    // Document and mode have to be in place before the rows are worked out below, as both decide
    // what a row is.
    document = std::move(next);
    requestedMode = mode;
    wrapStore.startDocument(document.get());
    rowsChanged();
    rebuildHunkRows();
    reportDivider();
}

void CodeCanvasView::setMode(Mode mode) {
    if (mode == requestedMode) return;
    // Rows mean other lines in another mode. The selection is therefore held as places in the
    // edited text and turned back into rows after the change.
    const auto selected = editorSelection();
    requestedMode = mode;
    rowsChanged();
    rebuildHunkRows();
    reportDivider();
    setSelection(rowsOf(selected));
}

void CodeCanvasView::replaceDocumentKeepingPosition(const std::function<void()>& swap) {
    // Without a document there is no line to hold in place, so nothing but the swap runs.
    if (!document) return swap();
    const auto selected = editorSelection();
    keepLineInPlace([&] {
        swap();
        // The swap may leave fewer hunks, and the index would point past the end.
        if (focusedHunk && *focusedHunk >= document->hunks.size()) focusedHunk.reset();
        rowsChanged();
        rebuildHunkRows();
        if (selected) setSelection(rowsOf(selected));
        // The size has to fit the new rows before keepLineInPlace scrolls back to the line.
        if (container) container->syncContentSize();
    });
}

void CodeCanvasView::keepLineInPlace(const std::function<void()>& change) {
    // Has to be read before the change, while the old rows still tell what is on screen.
    const auto [line, y] = lineLookedAt();
    change();
    showLineAt(line, y);
}

void CodeCanvasView::changeRoom(const std::function<void()>& change) {
    const auto changeIt = [&] {
        change();
        // Leaves needsLayout alone, as rows and folds may still hold: rebuildWrapLayout wraps
        // again at the new width and goes on to the layout only if that flag is set.
        wrapStale = true;
        update();
        if (container) container->syncContentSize();
    };
    // Without wrapping, a new width moves no line up or down, so there is nothing to hold.
    wrapsLines && isText() ? keepLineInPlace(changeIt) : changeIt();
}

// The way back from selectedInEditor, for the mode that is set now. Columns are the same in both.
std::optional<TextSelection> CodeCanvasView::rowsOf(const std::optional<Selected>& selected) const {
    if (!selected) return {};
    const auto row = [this](TextPosition at) { return TextPosition{paneRowOfLine(at.row, Side::right), at.column}; };
    return TextSelection{Side::right, row(selected->anchor), row(selected->head)};
}

void CodeCanvasView::rebuildHunkRows() {
    rulerMarks.reset();
    hunkRows.clear();
    if (isSideBySide()) {
        // Each hunk has an entry, since hunkRows is read with the same index as the hunks. One
        // without a segment stays at 0.
        hunkRows.fill(0, document->hunks.size());
        for (const Segment& segment : document->segments) {
            if (segment.hunk >= 0) hunkRows[segment.hunk] = segment.virtualStart;
        }
    } else if (isUnified()) {
        hunkRows.fill(0, document->hunks.size());
        int next = 0;
        const auto& rows = document->unifiedRows();
        // A hunk without rows takes the row of the next hunk that has some: if hunk 2 begins at
        // row 9 and hunk 1 has no row, both get 9. Rows must name their hunks in ascending order.
        for (int row = 0; row < rows.size(); row++) {
            while (next <= rows[row].hunk) hunkRows[next++] = row;
        }
    }
    update();
}

// ---------------------------------------------------------------------------------------------------- Settings

void CodeCanvasView::setCodeFont(const CodeFont& font) {
    if (!assign(codeFont, font)) return;
    // Breaks measured in the old font no longer hold.
    wrapStore.reset();
    rowsChanged();
    if (container) container->syncContentSize();
}

void CodeCanvasView::setWrapsLines(bool wraps) {
    if (!assign(wrapsLines, wraps)) return;
    wrapStore.reset();
    rowsChanged();
    if (container) container->syncContentSize();
}

void CodeCanvasView::setFoldsUnchanged(bool folds) {
    if (!assign(foldsUnchanged, folds)) return;
    // Folds opened by hand are forgotten, so switching on folds everything again.
    foldExpansions.clear();
    refold();
}

void CodeCanvasView::setFoldContext(int lines) {
    // The assignment stands first so that the number is stored even while nothing is folded.
    if (assign(foldContext, lines) && foldsUnchanged) refold();
}

void CodeCanvasView::setSplitFraction(double fraction) {
    // The field is set inside changeRoom and not by assign, because keepLineInPlace has to look at
    // the old state first. The other setters that use changeRoom do the same.
    if (fraction != splitFraction) changeRoom([&] { splitFraction = fraction; });
}

void CodeCanvasView::setProminentScrollbar(bool prominent) {
    if (assign(prominentScrollbar, prominent)) update();
}

// The buttons take room from wrapped lines, so these three may change where lines break.

void CodeCanvasView::setShowsRevertButtons(bool shows) {
    if (shows != showsRevertButtons) changeRoom([&] { showsRevertButtons = shows; });
}

void CodeCanvasView::setCommitTicks(std::optional<CommitTicks> ticks) {
    // Only the presence of ticks takes room. Other ticks in place of old ones need no more than a
    // repaint.
    if (commitTicks.has_value() != ticks.has_value()) changeRoom([&] { commitTicks = std::move(ticks); });
    else if (assign(commitTicks, std::move(ticks))) update();
}

void CodeCanvasView::setConflicts(QList<ConflictBlock> blocks) {
    if (conflicts.isEmpty() != blocks.isEmpty()) changeRoom([&] { conflicts = std::move(blocks); });
    else if (assign(conflicts, std::move(blocks))) update();
}

void CodeCanvasView::setAnnotations(std::shared_ptr<const LineAnnotations> blame) {
    if (annotations == blame || (annotations && blame && *annotations == *blame)) return;
    setHoveredAnnotation({});
    // Lines break anew only if the labels take another width; with the same width a repaint is
    // enough.
    if (widthOf(blame.get()) != blameWidth()) return changeRoom([&] { annotations = std::move(blame); });
    annotations = std::move(blame);
    update();
}

void CodeCanvasView::setFocusedHunk(std::optional<int> hunk) {
    if (assign(focusedHunk, hunk)) update();
}

void CodeCanvasView::setFocusLine(std::optional<SourceLine> line) {
    if (assign(focusLine, line)) update();
}

void CodeCanvasView::setSearchMatches(QList<SearchMatch> found, QList<SearchMatch> byLine, int current) {
    matches = std::move(found);
    matchesByLine = std::move(byLine);
    currentMatch = current;
    update();
}

void CodeCanvasView::setCurrentMatch(int match) {
    if (assign(currentMatch, match)) update();
}

void CodeCanvasView::setEditor(std::shared_ptr<EditorSession> session) {
    // Composed text belongs to the session that is leaving and has to be committed while `editor`
    // still points to it.
    if (session != editor) commitMarkedText();
    if (!assign(editor, std::move(session))) return;
    followEditor();
    goalX.reset();
    restCaret();
}

void CodeCanvasView::setSelection(std::optional<TextSelection> next) {
    if (!assign(selection, next)) return;
    restCaret();
    auto* layout = selection && foldsUnchanged ? currentWrapLayout() : nullptr;
    // The head must be visible, so a fold over it is opened. If the layout was stale,
    // rebuildWrapLayout has already done so for the new selection.
    if (const auto fold = layout ? layout->foldCovering(selection->head.row, selection->pane) : std::nullopt) expandFold(*fold);
    // The session thinks in lines of the new text. For a selection in the left pane it is given
    // nothing.
    if (editor) editor->select(selectedInEditor());
}

void CodeCanvasView::setScrollOrigin(QPointF origin) {
    if (!assign(scrollOrigin, origin)) return;
    setHoveredAnnotation({});
    if (input.composing()) input.caretMoved();     // the list of candidates stays with it
    update();
    hoverAgain = after(60ms, [this] {              // other things lie below a pointer that rests
        const auto pointer = lastPointerPlace();
        // By now the pointer may be over another view, or a drag may have begun; neither may
        // change the hover here.
        const bool isHere = pointer.window && viewAt(pointer.window, pointer.pos) == this;
        if (isHere && gesture == Gesture::none) updateHover(mapped(pointer.pos, pointer.window, this));
    });
}

void CodeCanvasView::setCovered(bool covered) {
    if (assign(isCovered, covered)) updateHover({});
}

// ---------------------------------------------------------------------------------------------------- Folds and wrapping

void CodeCanvasView::rowsChanged() {
    // Both flags are needed: wrapStale makes currentWrapLayout rebuild, and needsLayout carries
    // the rebuild past its early return when no break has changed.
    wrapStale = true;
    wrapStore.needsLayout = true;
    update();
}

void CodeCanvasView::refold() {
    hoveredFold.reset();
    rowsChanged();
    if (container) container->syncContentSize();
}

void CodeCanvasView::expandFold(int fold) {
    const auto* layout = currentWrapLayout();
    // The number counts within the present layout and may come from an earlier one, so it is
    // checked.
    if (!layout || fold < 0 || fold >= layout->folds.size()) return;
    // Stored as lines, because the numbers of folds change with each layout.
    foldExpansions.append(layout->folds[fold].lines);
    refold();
}

bool CodeCanvasView::unfoldLine(int line, Side side) {
    const auto* layout = currentWrapLayout();
    if (!layout) return false;
    // Folds are found by lines of the new text, so an old line is translated first.
    const auto fold = layout->foldContainingLine(document->rightLine(line, side == Side::right));
    if (fold) expandFold(*fold);
    return fold.has_value();
}

WrapLayout* CodeCanvasView::currentWrapLayout() {
    // Null means that each line is one screen row and nothing is hidden; callers then count rows
    // directly. This also holds when folding is on but no fold came out.
    if (!(wrapsLines || foldsUnchanged) || !isText()) return nullptr;
    if (wrapStale) rebuildWrapLayout(*document);
    return wrapsLines || !wrapStore.folds.isEmpty() ? &wrapStore : nullptr;
}

void CodeCanvasView::rebuildWrapLayout(const DiffDocument& shown) {
    // Cleared first, so that asking for the layout during the build does not start another one.
    wrapStale = false;
    if (wrapsLines) {
        for (const Side side : {Side::left, Side::right}) {
            const double width = wrapWidth(side);
            const auto& text = side == Side::left ? shown.left : shown.right;
            const int lineCount = text->lineCount();
            // The positions in a long text are not kept: all cores together measure them again as fast as they would be found.
            const auto wrapAnywhere = [&](int line) -> std::optional<WrapLayout::Breaks> {
                // Lines may be wrapped on several threads. Access through const keeps the shared
                // Qt list from detaching, which would write to it.
                const QString& words = std::as_const(text->lines)[line];
                const auto known = WrapLayout::breaksWithoutMeasuring(words, width, codeFont.charWidth);
                if (known || lineCount < manyLines) return known;
                return WrapLayout::measuredBreaks(words, width, codeFont.charWidth, [this](const QString& shown) {
                    return glyphPositions(shown, int(shown.size()));
                });
            };
            wrapStore.wrapSide(side, lineCount, width, [=, this](int line) { return wrapBreaks(side, line, width); },
                               wrapAnywhere);
        }
    }
    // Without the flag, the folds and rows of the last layout still stand.
    if (!wrapStore.needsLayout) return;

    QList<WrapLayout::Fold> folds;
    if (foldsUnchanged) folds = WrapLayout::computeFolds(shown, shownMode(), foldContext, foldExpansions);
    if (selection) {                               // what is selected is never hidden
        // Slot 0 holds the rows of the left pane, slot 1 those of the right pane and of the single
        // column.
        const size_t slot = isSideBySide() && selection->pane == Side::left ? 0 : 1;
        const auto over = std::ranges::find_if(folds, [&](auto& fold) { return fold.rows[slot].contains(selection->head.row); });
        if (over != folds.end()) {
            // Noted for later layouts and also taken from this list, which was worked out before
            // the note was made.
            foldExpansions.append(over->lines);
            folds.erase(over);
        }
    }
    wrapStore.layout(shown, shownMode(), folds);
    // The marks stand at screen rows, which have just moved.
    rulerMarks.reset();
    update();
    // A build can start in the middle of painting, as rulerMarks asks for the layout, so the size
    // is passed on once that is over.
    sizeSync = after(0ms, [this] {
        if (container) container->syncContentSize();
    });
}

void CodeCanvasView::reportDivider() {
    if (!container || !container->onDividerPlaced) return;
    const auto strip = connectorFrame();
    container->onDividerPlaced(strip ? std::optional(strip->left()) : std::nullopt);
}

void CodeCanvasView::resizeEvent(QResizeEvent* event) {
    // The widget already has its new width, so the change itself is empty; the call is for the
    // breaks and the line in view. A new height alone moves no break.
    if (event->size().width() != event->oldSize().width()) changeRoom([] {});
    reportDivider();
}

void CodeCanvasView::focusInEvent(QFocusEvent* event) { reached(*event); }
void CodeCanvasView::focusOutEvent(QFocusEvent*) { restCaret(); }

}  // namespace qorv
