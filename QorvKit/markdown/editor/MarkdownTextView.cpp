/*
 * Shows a laid-out markdown page inside a scrolling pane and edits it through a session, or only
 * lets text be selected when there is none. New text arrives by show() or by the session's
 * signals, is reduced to one LineEdit and handed to the page; afterwards the view is scrolled so
 * that a line seen before keeps its place. What appears as source follows from the selection, the
 * keyboard focus and the current match, in reveal(). Changes that may alter heights run inside
 * keepInPlace(). The page counts from the column's corner, the scroll origin from the content's,
 * which lies `above` higher.
 */
#include "markdown/editor/MarkdownTextView.h"

#include "diff/commonends.h"
#include "editing/CaretSteps.h"
#include "editing/TextAccess.h"
#include "markdown/editor/MarkdownView.h"
#include "markdown/editor/PastedLines.h"
#include "markdown/editor/TableCells.h"
#include "platform/drawing/shapes.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "themes/ThemeLibrary.h"

#include <QPaintEvent>

#include <algorithm>
#include <cmath>

namespace qorv {

namespace {

using namespace std::chrono_literals;

constexpr double barWidth = 12;                    // at the right edge

// Several replacements, one after another, as one.
LineEdit joined(const MarkdownTextView::Outcomes& outcomes) {
    // Needs at least one outcome. Example: {5, 1, 3} followed by {7, 2, 0} gives {5, 2, 2},
    // because the second one removes a line that the first inserted and one old line behind it.
    LineEdit all = outcomes.first().raw;
    for (const auto& outcome : outcomes.sliced(1)) {
        const LineEdit& next = outcome.raw;
        // Lines that the next replacement takes in above or behind the stretch so far were
        // untouched until now, so they count both as removed and as inserted.
        const int before = std::max(0, all.start - next.start);
        const int behind = std::max(0, next.start + next.removed - all.start - all.inserted);
        all = {all.start - before, all.removed + before + behind, all.inserted + before + behind + next.inserted - next.removed};
    }
    return all;
}

MarkdownTheme activeTheme() {
    auto& library = ThemeLibrary::shared();
    return {library.spec.peek(), library.dark.peek()};
}

}  // namespace

MarkdownTextView::MarkdownTextView(MarkdownView& pane)
    : QWidget(&pane), TextEditor(this), pane(pane), modifiers(InputEvent::Modifiers, [this](const InputEvent&) {
          // A modifier key changes without the mouse moving, so the hover is worked out again from
          // the last known pointer place, if this view is the one under it.
          const auto pointer = lastPointerPlace();
          if (pointer.window && viewAt(pointer.window, pointer.pos) == this)
              updateHover(mapped(pointer.pos, pointer.window, this));
          return false;
      }) {
    setObjectName("markdown");
    // Qt then clears nothing before painting, so paintEvent() has to fill the whole dirty
    // rectangle first.
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    setAcceptDrops(true);
    input.ownKey = [this](const InputEvent& event) { return ownKey(event); };
    schemeListener = schemeChanged().listen([this] { setLook(activeTheme(), page.metrics()); });
    // Pictures can change the height of their lines, so the lines that depend on the width are
    // styled anew while the view holds its place. setPictures() and setFetchesWeb() call this too.
    page.boxes.images.onArrival = [this] {
        keepInPlace([this] { page.restyle([](const MarkdownLineLook& look) { return look.isWidthDependent; }); });
    };
    page.boxes.onDrawn = [this] {
        keepInPlace([this] { page.restyle([](const MarkdownLineLook& look) { return look.isDrawnLater; }); });
    };
    page.boxes.images.onDrawable = [this] { update(); };
    // Heights that were estimated have become real. The origin is moved directly, because
    // setScrollOrigin() would start another layOutInSight(). The sideways range and whether the
    // view is at the end must be read before anything moves.
    page.onMeasured = [this, &pane](double moved) {
        const double wide = pane.farthestX();
        const bool isAtEnd = scrollOrigin.y() > 0 && scrollOrigin.y() >= pane.farthestY();
        scrollOrigin.ry() += moved;
        pane.syncContentSize();
        if (isAtEnd) pane.scrollToY(pane.farthestY(), false);      // the end was meant, not its estimated place
        // The origin moved along with the text, so the picture of the text stays as it is and only
        // the vertical bar needs painting, unless the sideways range has changed.
        pane.farthestX() == wide ? update(QRect(width() - int(barWidth), 0, int(barWidth), height())) : update();
    };
    page.setLook(activeTheme(), page.metrics());
}

// ---------------------------------------------------------------------------------------------------- What is shown

void MarkdownTextView::show(std::shared_ptr<TextBuffer> text, std::shared_ptr<EditorSession> session, bool isSameFile) {
    // A page has at least one line this way, which the clamps to lineCount() - 1 rely on.
    if (text->lines.isEmpty()) text = std::make_shared<TextBuffer>(QStringList{QString()});            // of a deleted file
    if (text == buffer && session == editor) return;
    // A copy, since the buffer is replaced before the two texts are compared.
    const QStringList before = buffer->lines;
    const auto selection = editorSelection();
    // Measured in the old layout, so it has to come before the new text reaches the page.
    const KeptLine kept = isSameFile ? keptLine(selection && hasKeyboard() ? selection->head.row : -1) : KeptLine();
    buffer = std::move(text);
    follow(std::move(session));
    const QStringList& now = buffer->lines;
    matches.clear();
    currentMatch = -1;
    if (!isSameFile) {
        readSelection.reset();
        moment = {};
        page.boxes.isWrittenBeside = false;
        page.load(now, {});
        updateReveal();
        restCaret();
        pane.restart();
        contentChanged();
        if (hasKeyboard()) beginInSight();
        return;
    }
    // Only the lines between the common ends count as changed. With 10 lines before, 12 now, 4
    // equal at the start and 5 at the end, the edit is {4, 1, 3}.
    const auto [start, end] = commonEnds(before, now);
    const LineEdit edit{start, int(before.size()) - start - end, int(now.size()) - start - end};
    if (edit.removed + edit.inserted > 0) {
        // The reveal is handed over as a function because it reads the page's text and offsets,
        // which fit the new lines only once the page has taken them.
        page.change(now, edit, [this] { return reveal(); });
        contentChanged();
        // A view that stood at the very top stays there, even if lines were inserted above the
        // kept one.
        if (kept.origin > 0) bringBack(kept, edit.moved(kept.line, kept.line));
    }
    updateReveal();
    restCaret();
}

void MarkdownTextView::setEditor(std::shared_ptr<EditorSession> session) {
    follow(std::move(session));
    if (hasKeyboard()) beginInSight();
    updateReveal();
    restCaret();
}

void MarkdownTextView::follow(std::shared_ptr<EditorSession> session) {
    if (session == editor) return;
    // Text still being composed belongs to the old session, so it is committed before that session
    // is let go.
    commitMarkedText();
    editor = std::move(session);
    goalX.reset();
    // Ends the listening to the old session; without this its changes would still reach the page.
    changingListener = changedListener = movedListener = {};
    if (!editor) return;
    // Comes before the text changes, while the page still has the old layout to measure in.
    changingListener = editor->changing.listen([this](int line) { beforeChange = keptLine(line); });
    changedListener = editor->changed.listen([this](const Outcomes& outcomes) {
        if (outcomes.isEmpty()) return;
        const LineEdit edit = joined(outcomes);
        moment = {};
        tellEdit(*this, *this, outcomes);
        page.boxes.isWrittenBeside = !hasKeyboard();
        page.change(lines(), edit, [this] { return reveal(); });
        contentChanged();
        // Taken out as it is used, so that a kept place serves one change and not a later one.
        if (const auto before = std::exchange(beforeChange, {})) {
            int line = before->line;
            for (const EditorSession::Outcome& outcome : outcomes) line = outcome.raw.moved(line, line);
            bringBack(*before, line);
        }
        restCaret();
    });
    movedListener = editor->moved.listen([this] {
        moment = {};
        updateReveal();
        restCaret();
    });
}

// The wanted line where it is in sight, else the top one.
MarkdownTextView::KeptLine MarkdownTextView::keptLine(int wanted) const {
    // Clamped, as the wanted line may lie outside the page, for instance -1 for none.
    const auto yOf = [this](int line) { return page.rectOfLine(std::clamp(line, 0, page.lineCount() - 1)).top(); };
    const double top = scrollOrigin.y() - above;
    // The line's upper edge decides: a line that begins above the view counts as out of sight,
    // even if its lower part shows.
    const bool isSeen = wanted >= 0 && yOf(wanted) >= top && yOf(wanted) <= top + height();
    const int line = isSeen ? wanted : topVisibleLine().first;
    return {line, yOf(line), scrollOrigin.y()};
}

// Scrolls by as much as the line has moved. With an origin of 500 and a line that went from 620 to
// 660, the new origin is 540. The surroundings are laid out first, so that real heights are
// compared and not estimated ones.
void MarkdownTextView::bringBack(const KeptLine& kept, int now) {
    now = std::clamp(now, 0, page.lineCount() - 1);
    page.layOutAround(now, height());
    const double wanted = kept.origin + page.rectOfLine(now).top() - kept.y;
    if (wanted != scrollOrigin.y()) pane.scrollToY(wanted, false);
}

TextPosition MarkdownTextView::placeLookedAt() const {
    if (const auto chosen = selected()) return std::min(chosen->anchor, chosen->head);
    return {topVisibleLine().first, 0};
}

void MarkdownTextView::setLook(const MarkdownTheme& theme, const MarkdownMetrics& metrics) {
    keepInPlace([&] {
        page.setLook(theme, metrics);
        // The greatest column width comes from the metrics, so the width is set again after them.
        updateColumn();
    });
}

void MarkdownTextView::setMetrics(const MarkdownMetrics& metrics) { setLook(page.theme(), metrics); }

void MarkdownTextView::setPictures(const PictureSource& source) {
    if (page.boxes.images.source == source) return;
    page.boxes.images.source = source;
    page.boxes.images.onArrival();
}

void MarkdownTextView::setFetchesWeb(bool fetches) {
    if (std::exchange(page.boxes.images.fetchesWeb, fetches) != fetches) page.boxes.images.onArrival();
}

void MarkdownTextView::setProminentBars(bool are) {
    if (std::exchange(hasProminentBars, are) != are) update();
}

void MarkdownTextView::setChanges(QList<MarkdownChange> next) {
    if (changes == next) return;
    changes = std::move(next);
    update();
}

void MarkdownTextView::showMatches(const QList<SearchMatch>& found, int current, bool reveals) {
    matches = found;
    currentMatch = current;
    // Comes before the scrolling, because showing a match as source can change the heights that
    // revealLine() goes by.
    updateReveal();
    update();
    if (reveals && current >= 0) revealLine(matches[current].line);
}

// ---------------------------------------------------------------------------------------------------- What shows its source

bool MarkdownTextView::hasKeyboard() const { return window()->focusWidget() == this; }

Range MarkdownTextView::offsets(const Selected& selection) const {
    const auto [from, to] = std::minmax(selection.anchor, selection.head);
    return {page.offset(place(from)), page.offset(place(to))};
}

TextPosition MarkdownTextView::positionOf(int offset) const {
    const LinePosition at = page.position(offset);
    return {at.line, at.column};
}

Range MarkdownTextView::rangeOf(const SearchMatch& match) const {
    return {page.offset({match.line, match.range.from}), page.offset({match.line, match.range.to})};
}

MarkdownReveal MarkdownTextView::reveal() const {
    MarkdownReveal result;
    const auto selection = editorSelection();
    if (selection && hasKeyboard()) {
        // The caret stands beside a table and not in the text, so nothing shows its source.
        if (moment.besideTable != Beside::none) return result;
        const Range range = offsets(*selection);
        // Either one cell opens or the selection's surroundings do, never both. A selection that
        // no single cell holds goes the second way.
        result.cell = moment.unwritten ? moment.unwritten : cellHolding(page.document(), page.text(), range);
        if (!result.cell) result.selection = range;
    } else if (currentMatch >= 0 && currentMatch < matches.size()) {
        const SearchMatch& match = matches[currentMatch];
        const Range range = rangeOf(match);
        // A match within a cell leaves the table as it is.
        if (!cellHolding(page.document(), page.text(), range)) result.selection = range;
    }
    return result;
}

// While a button is held everything stays where it is.
void MarkdownTextView::updateReveal() {
    if (gesture == Gesture::selecting) return;
    const MarkdownReveal next = reveal();
    if (next == page.reveal()) return;
    keepInPlace([&] { page.setReveal(next); });
}

// Measures an anchor before and after the change and scrolls by the difference. The anchor is the
// caret if it is in sight, else the top line. If the caret's bottom goes from 420 to 450 at an
// origin of 300, the view goes to 330.
template <class Change>
void MarkdownTextView::keepInPlace(Change change) {
    const double top = scrollOrigin.y() - above;
    const auto isCaretSeen = [&] {
        const auto selection = editorSelection();
        // The selection may name a row that the page does not have, and asking for a caret there
        // must be avoided.
        if (!selection || !hasKeyboard() || selection->head.row >= page.lineCount()) return false;
        const double middle = caretInColumn().center().y();
        return middle >= top && middle <= top + height();
    };
    const bool byCaret = isCaretSeen();
    const int line = topVisibleLine().first;
    const auto y = [&] {
        const int now = std::min(line, page.lineCount() - 1);
        return byCaret ? caretInColumn().bottom() : page.tableAt(now) ? page.rectOfLine(now).top() : page.stack().top(now);
    };
    // The origin is remembered because contentChanged() can move it; the target is reckoned from
    // the old one.
    const double before = y(), origin = scrollOrigin.y();
    change();
    contentChanged();                              // a shorter text may have pulled the view up
    page.layOutAround(byCaret ? editorSelection()->head.row : std::min(line, page.lineCount() - 1), height());
    const double wanted = origin + y() - before;
    // A view at the very top stays there, and differences below half a pixel are not worth a
    // scroll.
    if (origin > 0 && std::abs(wanted - scrollOrigin.y()) >= 0.5) pane.scrollToY(wanted, false);
}

void MarkdownTextView::contentChanged() {
    pane.syncContentSize();
    layOutInSight();
    layOutRest();
    update();
}

// With what a page more would show, so that nothing moves when it comes.
void MarkdownTextView::layOutInSight() {
    page.sight = scrollOrigin.y() - above;
    // Reaches one view height beyond both edges: in a view 800 high from 800 above its top to 1600
    // below its top.
    if (page.layOutSight(-1.0 * height(), 2.0 * height())) update();
}

void MarkdownTextView::layOutRest() {
    // Lays out the rest a portion at a time from the event loop, so that input and painting get
    // their turn in between. It goes on until layOutMore() has nothing left.
    rest = after(0ms, [this] {
        layOutInSight();                           // colours may have come down to it
        if (page.layOutMore()) layOutRest();
    });
}

// ---------------------------------------------------------------------------------------------------- Geometry

void MarkdownTextView::updateColumn() {
    // Keeps leastBeside free on both sides, but the column does not get narrower than 120, however
    // small the view.
    page.setWidth(std::max(std::min(width() - 2 * leastBeside, page.metrics().maxWidth), 120.0));
}

QPointF MarkdownTextView::columnCorner() const {
    // Centred and rounded down to a whole pixel: a column of 700 in a view 1001 wide starts at
    // 150. contentSize() reckons the same margin and has to agree with this.
    const double beside = std::max(std::floor((width() - page.width()) / 2), leastBeside);
    return QPointF(beside, above) - scrollOrigin;
}

// A table may be wider than the column; then the view scrolls sideways.
QSizeF MarkdownTextView::contentSize(QSizeF visible) {
    const double beside = std::max(std::floor((visible.width() - page.width()) / 2), leastBeside);
    // Room for the caret that caretInColumn() puts under the last line when it stands below a
    // table.
    const double below = moment.besideTable == Beside::below ? page.metrics().lineHeight : 0;
    return {std::max(visible.width(), page.widestTable() + beside + leastBeside), page.stack().height() + 2 * above + below};
}

void MarkdownTextView::resizeEvent(QResizeEvent*) {
    keepInPlace([this] { updateColumn(); });
}

void MarkdownTextView::setScrollOrigin(QPointF origin) {
    if (scrollOrigin == origin) return;
    scrollOrigin = origin;
    layOutInSight();
    // The input method's window would otherwise stay behind while the text scrolls.
    if (input.composing()) input.caretMoved();
    update();
}

std::pair<int, double> MarkdownTextView::topVisibleLine() const {
    const double y = scrollOrigin.y() - above;
    if (y <= 0) return {0, 0};
    // The range may begin with a line that ends above y, so the loop steps on to the first one
    // that reaches below it.
    int line = linesBetween(page, y, y).from;
    while (line + 1 < page.lineCount() && page.rectOfLine(line).bottom() <= y) ++line;
    const QRectF rect = page.rectOfLine(line);
    // The share of the line that has gone past the top: at y 110 a line from 100 to 140 gives
    // 0.25. It stays below 1, which would mean the next line, and a line without height gives 0.
    return {line, rect.height() > 0 ? std::clamp((y - rect.top()) / rect.height(), 0.0, 0.999) : 0};
}

void MarkdownTextView::scrollToLine(int line, double fraction) {
    if (line <= 0 && fraction <= 0) return pane.scrollToY(0, false);
    const QRectF rect = page.rectOfLine(std::clamp(line, 0, page.lineCount() - 1));
    pane.scrollToY(rect.top() + above + fraction * rect.height(), false);
}

void MarkdownTextView::revealLine(int line) {
    if (line < 0 || line >= page.lineCount()) return;
    page.layOutAround(line, height());
    const QRectF rect = page.rectOfLine(line).translated(0, above);
    const double top = scrollOrigin.y();
    // Scrolls only if the line is nearer than 20 to the top or 40 to the bottom, and then puts it
    // 30 percent down the view.
    if (rect.top() < top + 20 || rect.bottom() > top + height() - 40) pane.scrollToY(rect.top() - 0.3 * height(), false);
}

int MarkdownTextView::caretLine() const {
    const auto selection = selected();
    return keptLine(selection ? std::min(selection->anchor, selection->head).row : -1).line;
}

// In a table in the row's first cell: anywhere else the whole table would turn into its source.
void MarkdownTextView::placeCaretInLine(int line) {
    if (!editor || line < 0 || line >= page.lineCount()) return;
    const TextPosition start = wordsOf(line), at = page.tableAt(line) ? pointed(place(start)) : start;
    placeCaret(at.row, at.column);
}

void MarkdownTextView::placeCaretAt(LinePosition wanted) {
    if (!editor || wanted.line < 0 || wanted.line >= page.lineCount()) return;
    const int length = int(lines()[wanted.line].size());
    const TextPosition at = pointed({wanted.line, std::min(wanted.column, length)});
    placeCaret(at.row, at.column);
}

void MarkdownTextView::goToLine(int line, double fraction) {
    if (line < 0 || line >= page.lineCount()) return;
    placeCaretInLine(line);
    // Placing the caret can open source and change heights, so the line is measured after it.
    page.layOutAround(line, height());
    // Here the fraction is one of the view's height, not of the line's as in scrollToLine(): 0.25
    // in a view 800 high leaves 200 above the line.
    pane.scrollToY(page.rectOfLine(line).top() + above - fraction * height(), false);
}

// ---------------------------------------------------------------------------------------------------- Caret and selection

QRectF MarkdownTextView::caretInColumn() const {
    const double line = page.metrics().lineHeight;
    // Beside a table the caret has no place in the text; it gets a line of its own over the
    // column's top or under its end.
    if (moment.besideTable == Beside::above) return {0, -line, 0, line};
    if (moment.besideTable == Beside::below) return {0, page.stack().height(), 0, line};
    return page.caret(place(editorSelection()->head), moment.atRowEnd);
}

// Input methods place their list by it, and pass over a rectangle without a width.
QRectF MarkdownTextView::caretRect() const {
    if (!editorSelection()) return {};
    const QRectF caret = caretInColumn().translated(columnCorner());
    return {caret.topLeft(), QSizeF(std::max(1.0, caret.width()), caret.height())};
}

QRectF MarkdownTextView::frameOf(TextPosition at) {
    // A comparison may know lines that its text has lost since, and that of an emptied file none at all.
    if (at.row < 0 || at.row >= page.lineCount()) at = {std::max(0, page.lineCount() - 1), 0};
    return page.lineCount() > 0 ? page.caret(place(at), false).translated(columnCorner()) : QRectF();
}

void MarkdownTextView::revealCaret() {
    if (!editorSelection()) return;
    // The caret's place is real only once its surroundings are laid out.
    page.layOutAround(editorSelection()->head.row, height());
    const QRectF caret = caretRect();
    const double beyond = rowHeight() / 2;
    double bottom = caret.bottom() + beyond;
    // Whoever writes a formula or diagram wants to see what becomes of it.
    if (const auto lines = page.styler().construct(editorSelection()->head.row); lines && page.look(lines->to - 1).preview) {
        const double end = page.rectOfLine(lines->to - 1).bottom();
        // The preview is brought into sight only if the whole construct fits into the view;
        // otherwise the caret alone counts.
        if (end - page.rectOfLine(lines->from).top() <= height()) bottom = std::max(bottom, end + columnCorner().y());
    }
    // The upper edge in the content's coordinates, with half a row to spare.
    const double y = scrollOrigin.y(), top = y + caret.top() - beyond;
    // The upper edge goes first: if both are out of sight, the caret's top wins over the bottom of
    // a preview.
    if (top < y)
        pane.scrollBy({0, (top <= above ? 0 : top) - y});              // in the first row one sees that nothing is above it
    else if (bottom > height())
        pane.scrollBy({0, bottom - height()});
    // On the right the caret may come as near as half of leastBeside, but once the view scrolls it
    // gets the whole of it, so that typing does not scroll at each letter.
    if (caret.left() < leastBeside)
        pane.scrollBy({caret.left() - leastBeside, 0});
    else if (caret.left() > width() - leastBeside / 2)
        pane.scrollBy({caret.left() - width() + leastBeside, 0});
}

ScrollPane* MarkdownTextView::scrollPane() const { return &pane; }

double MarkdownTextView::xOf(TextPosition at) { return page.caret(place(at), moment.atRowEnd).left(); }

bool MarkdownTextView::hasSelectedText() const {
    const auto selection = selected();
    return selection && selection->anchor != selection->head;
}

std::optional<QString> MarkdownTextView::selectedText() const {
    if (!hasSelectedText()) return {};
    // The braces make std::minmax return copies, so nothing refers into what selected() returned.
    const auto [from, to] = std::minmax({selected()->anchor, selected()->head});
    return copied(from, to);
}

QString MarkdownTextView::copied(TextPosition from, TextPosition to) const {
    return copiedLines(page.document(), page.text(), {page.offset(place(from)), page.offset(place(to))});
}

void MarkdownTextView::selectRead(const Selected& selection) {
    // With a session the selection belongs to it; readSelection serves only a text that is merely
    // read.
    if (editor) return select(selection);
    readSelection = selection;
    update();
}

void MarkdownTextView::selectAllText() {
    if (editor) return TextEditor::selectAllText();
    selectRead({{0, 0}, CaretSteps::endOfText(lines())});
}

void MarkdownTextView::focusInEvent(QFocusEvent* event) {
    // OtherFocusReason is what setFocus() gives by default, so focus set by code counts as well.
    // Coming back to the window does not, and leaves the caret where it was.
    const bool isByKeyboard = event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason ||
                              event->reason() == Qt::ShortcutFocusReason || event->reason() == Qt::OtherFocusReason;
    if (isByKeyboard) beginInSight();              // a click places the caret itself
    updateReveal();
    reached(*event);
}

void MarkdownTextView::focusOutEvent(QFocusEvent*) {
    // If the keyboard went to another widget, the open source closes. If only the window became
    // inactive, it is still the window's focus widget and the source stays open.
    updateReveal();
    restCaret();
}

// ---------------------------------------------------------------------------------------------------- Painting

void MarkdownTextView::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    const QRectF dirty = event->rect();
    painter.fillRect(dirty, page.theme().background);
    const QPointF start = columnCorner();
    // The dirty stretch in the column's coordinates: a corner at -460 turns a top of 0 into 460.
    MarkdownPainter::Scene scene{
        .corner = start, .top = dirty.top() - start.y(), .bottom = dirty.bottom() - start.y(), .changes = changes};
    if (hasSelectedText()) {
        const auto [from, to] = std::minmax({selected()->anchor, selected()->head});
        scene.selection = MarkdownPainter::Stretch{place(from), place(to)};
    }
    const Range seen = linesBetween(page, scene.top, scene.bottom);
    // The binary search relies on the matches being sorted by line.
    auto match = std::ranges::lower_bound(matches, seen.from, {}, &SearchMatch::line);
    for (; match != matches.end() && match->line < seen.to; ++match) {
        // The scene holds only matches in sight, so the index is counted anew: with 10 as the
        // first one seen, match 12 becomes 2. It must be taken before the match is added.
        if (match - matches.begin() == currentMatch) scene.currentMatch = int(scene.matches.size());
        scene.matches.push_back({page.position(rangeOf(*match).from), page.position(rangeOf(*match).to)});
    }
    MarkdownPainter(painter, page, scene).paint();

    if (editor && editor->marked) {
        const auto [row, range] = *editor->marked;
        // Composed text is underlined, 1 above the lower edge of each of its rectangles.
        for (const QRectF& rect : page.rects({row, range.from}, {row, range.to}))
            painter.fillRect(QRectF(rect.left(), rect.bottom() - 2.5, rect.width(), 1.5).translated(start), page.theme().text);
    }
    caretPlace = {};
    // hasFocus() is stricter than hasKeyboard(): in an inactive window no caret is drawn, though
    // source stays open.
    if (editing() && hasFocus()) {
        const QRectF caret = caretRect();
        // Kept also while the caret is not drawn, in the dark phase of its blinking or with text
        // selected.
        caretPlace = QRectF(std::round(caret.left()) - 1, caret.top(), 2, caret.height());
        if (caretShown && !hasSelectedText()) painter.fillRect(caretPlace, page.theme().text);
    }
    paintBar(painter, Qt::Vertical);
    paintBar(painter, Qt::Horizontal);
    // The kept stretch is wider than the one layOutInSight() prepares, so that what was just laid
    // out is not dropped at once.
    page.forgetOutside(scrollOrigin.y() - 2.0 * height(), scrollOrigin.y() + 3.0 * height());
}

std::optional<MarkdownTextView::Bar> MarkdownTextView::bar(Qt::Orientation way) const {
    const bool isUpright = way == Qt::Vertical;
    const double seen = isUpright ? height() : width(), hidden = isUpright ? pane.farthestY() : pane.farthestX();
    if (hidden < 1) return {};
    // The thumb is to the view as the view is to the content, but at least 24 long where there is
    // room. A view of 600 with 1800 hidden gets 600 * 600 / 2400 = 150.
    const double length = std::max(seen * seen / (seen + hidden), std::min(24.0, seen));
    const double at = std::clamp((isUpright ? scrollOrigin.y() : scrollOrigin.x()) / hidden, 0.0, 1.0) * (seen - length);
    // How far the content moves for each pixel of the thumb: 1800 hidden over 450 free pixels
    // gives 4. The lower bound of 1 prevents a division by zero when the thumb fills the track.
    Bar bar{.way = way, .scale = hidden / std::max(1.0, seen - length)};
    bar.track = isUpright ? QRectF(width() - barWidth, 0, barWidth, seen) : QRectF(0, height() - barWidth, seen, barWidth);
    const double inset = hasProminentBars ? 0 : 3, thick = barWidth - 2 * inset;
    bar.thumb = isUpright ? QRectF(bar.track.left() + inset, at, thick, length)
                          : QRectF(at, bar.track.top() + inset, length, thick);
    return bar;
}

void MarkdownTextView::paintBar(QPainter& painter, Qt::Orientation way) const {
    const auto shown = bar(way);
    if (!shown) return;
    const bool isHot = hotBar == way;
    if (hasProminentBars) return fillShape(painter, shown->thumb, 1, faded(page.theme().text, isHot ? 0.55 : 0.4));
    fillShape(painter, shown->thumb, Shape::Capsule, faded(page.theme().text, isHot ? 0.35 : 0.16));
}

}  // namespace qorv
