// What the pointer does in the canvas, and the keys of somebody who only reads.

#include "canvas/CodeScrollContainer.h"
#include "editing/WordRange.h"
#include "git/history/LineAnnotations.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"
#include "platform/windows/focus.h"

#include <QContextMenuEvent>
#include <QMouseEvent>

#include <cmath>
#include <limits>

namespace qorv {

namespace {

using namespace std::chrono_literals;

// Finds what lies under a point of the canvas and turns presses, drags and releases there into
// scrolling, selection and calls to the delegate. press picks one gesture by where the pointer
// lands; drag and release act on that gesture alone, using what press put into heldAt,
// pressedButton or `pressed`. A release and an interruption both end it through letGo. Hovering
// and the context menu use the same lookups as a press. Keys that scroll are handled apart, at the
// end.
constexpr double fastestDrag = 60;                 // text scrolls by so much for each move of a drag outside of it
constexpr double everywhere = std::numeric_limits<double>::max();

// On overlap the first button of the list wins. The result points into the list, so it must not
// outlive a change of it; a press therefore keeps a copy.
const CanvasButton* buttonAt(const QList<CanvasButton>& buttons, QPointF point) {
    const auto hit = std::ranges::find_if(buttons, [&](const CanvasButton& button) { return button.isHit(point); });
    return hit == buttons.end() ? nullptr : &*hit;
}

// What a press selects: a place, with two clicks a word, with three a line. A drag that follows goes on in these steps.
struct Pointed {
    TextPosition from, to;
};
// Two clicks look up the word at `character`, the one under the pointer, because `nearest` may
// already lie behind it. Three clicks on "return x;" give columns 0 to 9. With one click both ends
// are the same.
Pointed pointed(int clicks, TextPosition nearest, int character, const QString& row) {
    if (clicks < 2) return {nearest, nearest};
    const auto [from, to] = clicks == 2 ? wordRange(row, character) : std::pair(0, int(row.size()));
    return {{nearest.row, from}, {nearest.row, to}};
}

struct {                                           // one for the process: there is one pointer
    int clicks = 1;
    // What the press itself selected. A drag keeps it selected as a whole, whichever way it goes.
    Pointed at;
} pressed;

}  // namespace

// ---------------------------------------------------------------------------------------------------- What lies where

std::optional<TextPosition> CodeCanvasView::textPositionAt(Side pane, QPointF point) {
    const int count = rowCount(pane);
    if (count == 0) return {};
    const Viewport view = viewport();
    const int screen = toInt(std::floor((point.y() + view.of(pane)) / codeFont.lineHeight));
    // `row` is held within the text for the lookups, while `below` keeps the unclamped value,
    // which tells a point above or below the text from one in it.
    const int below = rowAtScreenRow(screen, pane), row = std::min(below, count - 1);
    if (below < 0) return TextPosition{0, 0};
    if (const auto* layout = currentWrapLayout()) {
        if (const auto fold = layout->foldCovering(row, pane)) {       // a place beside the fold stands for it
            // `to` is the first row after the fold. With rows 10 to 19 hidden the place is the
            // start of row 20, or the end of row 9 if the fold reaches the end of the pane. If it
            // hides every row there is no place at all.
            const Range hidden = layout->hiddenRows(*fold, pane);
            if (hidden.to < count) return TextPosition{hidden.to, 0};
            if (hidden.from == 0) return {};
            return TextPosition{hidden.from - 1, int(rowText(pane, hidden.from - 1).size())};
        }
    }
    const auto source = sourceLine(pane, row);
    if (!source) return {};
    // Below the last row x no longer counts: the place is the end of what is shown of that row.
    if (below >= count) return TextPosition{row, int(WrapLayout::shownLength(rowText(pane, row)))};
    const double x = point.x() + view.x - textFrame(pane).left() - textInset;
    // A wrapped row covers several screen rows. If it begins at screen row 12 and the point is in
    // 14, the column is looked for in its third piece, number 2.
    return TextPosition{row, columnAtX(source->side, source->line, screen - screenRow(row, pane), x)};
}

// Does not clamp as textPositionAt does: above the first row, below the last one and over the
// ruler there is no row.
std::optional<int> CodeCanvasView::rowBelow(QPointF point) {
    if (!isText() || point.x() >= width() - rulerWidth) return {};
    const Side pane = paneAt(point);
    const int row = rowAtScreenRow(toInt(std::floor((point.y() + viewport().of(pane)) / codeFont.lineHeight)), pane);
    return row >= 0 && row < rowCount(pane) ? std::optional(row) : std::nullopt;
}

std::optional<int> CodeCanvasView::hunkAt(QPointF point) {
    // A conflict button's index counts conflicts, not hunks, so it must not be returned here.
    if (const auto* button = buttonAt(buttons, point); button && button->kind != CanvasButton::conflict) return button->index;
    const auto row = rowBelow(point);
    if (!row || shownMode() == Mode::single) return {};
    if (isUnified()) {
        const int hunk = document->unifiedRows()[*row].hunk;
        return hunk >= 0 ? std::optional(hunk) : std::nullopt;
    }
    const Side pane = paneAt(point);
    const auto& hunks = document->hunks;
    // Finds the first hunk that ends behind the row, which needs the hunks in order. With hunks at
    // rows 3 to 4 and 9 to 11, rows 7 and 10 both lead to the second; the next check then rejects
    // 7.
    const auto hunk = std::ranges::partition_point(hunks, [&](const Hunk& each) { return each.lines(pane).to <= *row; });
    if (hunk == hunks.end() || !hunk->lines(pane).contains(*row)) return {};
    return int(hunk - hunks.begin());
}

std::optional<int> CodeCanvasView::foldAt(QPointF point) {
    const auto* layout = currentWrapLayout();
    const auto strip = connectorFrame();
    // The strip between the panes counts as no fold, even at the height of one, so the pointer
    // shows there that it can be dragged.
    if (!layout || point.x() < 0 || (strip && strip->contains(point))) return {};
    const auto row = rowBelow(point);
    return row ? layout->foldCovering(*row, paneAt(point)) : std::nullopt;
}

std::optional<int> CodeCanvasView::annotatedLineAt(QPointF point) {
    const double left = paneFrame(Side::right).left();
    // The blame column takes the left blameWidth() of the right pane. That width has to be 0 while
    // there are no annotations, since they are used below without a check.
    if (point.x() < left || point.x() >= left + blameWidth()) return {};
    const auto row = rowBelow(point);
    const auto source = row ? sourceLine(Side::right, *row) : std::nullopt;
    if (!source || source->side != Side::right || !annotations->entryAt(source->line)) return {};
    return source->line;
}

std::optional<LinePosition> CodeCanvasView::editorLocationAt(QPointF point) {
    if (!isText() || point.x() >= width() - rulerWidth) return {};
    const Side pane = paneAt(point);
    const auto at = textPositionAt(pane, point);
    const auto source = at ? sourceLine(pane, at->row) : std::nullopt;
    if (!source) return {};
    if (source->side == Side::right) return LinePosition{source->line, at->column};
    // A column of an old line means nothing in the new text, so only the line is carried over and
    // the column becomes 0.
    return LinePosition{document->rightLine(source->line, false), 0};
}

// ---------------------------------------------------------------------------------------------------- Press, drag, release

void CodeCanvasView::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::MiddleButton) {
        const QPointF point = event->position();
        // A middle click only pastes. It must not reach press over a button, a fold or the strip,
        // where it would act like a left click.
        if (const auto strip = connectorFrame(); buttonAt(buttons, point) || foldAt(point) || (strip && strip->contains(point)))
            return;
        press(point, 1, {});
        // Has to be read before release, which resets the gesture. A press on the ruler or a
        // scroll bar leaves another one and pastes nothing.
        const bool isInText = gesture == Gesture::selecting;
        release(point);
        if (isInText && editorSelection()) pasteSelection();
        return;
    }
    if (event->button() != Qt::LeftButton) return;
    press(event->position(), clicksOf(*event), modsOf(event->modifiers()));
}

void CodeCanvasView::mouseMoveEvent(QMouseEvent* event) {
    // Hovering stands still while the left button is down, so the release has to bring it up to
    // date.
    if (event->buttons() & Qt::LeftButton) return drag(event->position());
    updateHover(event->position());
}

void CodeCanvasView::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    // The release comes first because it may still clear or move the selection that is then
    // offered.
    release(event->position());
    offerSelection();
    updateHover(event->position());
}

// The places are tried in a fixed order, which decides where they overlap: a button within the
// strip gets the press before the divider does. What is finished at once, such as expanding a
// fold, leaves the gesture at none, so that moves do nothing until the release.
void CodeCanvasView::press(QPointF point, int clicks, Mods mods) {
    giveFocus(this);
    commitMarkedText();
    if (editor) editor->groupOpen = false;
    goalX.reset();
    gesture = Gesture::none;
    held.emplace([this](bool released) {           // by Escape, or another window has come to the front
        if (!released) letGo();
    });
    if (!isText()) return;

    if (const auto bar = sidewaysBarGeometry(); bar && bar->track.contains(point)) {
        const bool isOnThumb = point.x() >= bar->thumb.left() && point.x() < bar->thumb.right();
        // On the thumb, the distance from its left edge is kept, so it does not jump. Beside it,
        // the thumb is centred on the pointer: a press at 300 with a thumb 100 wide puts its left
        // edge at 250.
        heldAt = isOnThumb ? point.x() - bar->thumb.left() : bar->thumb.width() / 2;
        gesture = Gesture::sideways;
        return drag(point);
    }
    if (point.x() >= width() - rulerWidth) {
        gesture = Gesture::ruler;
        heldAt = heldInThumb(point.y());
        return drag(point);
    }
    if (const auto* button = buttonAt(buttons, point)) {
        gesture = Gesture::button;
        // A copy, since the list may be filled anew before the release, which compares by isSameAs
        // and not by address.
        pressedButton = *button;
        return;
    }
    if (const auto strip = connectorFrame(); strip && strip->contains(point)) {
        setSelection({});
        if (clicks == 2) {
            setSplitFraction(0.5);
            if (delegate) delegate->setSplitFraction(0.5, true);
            return;
        }
        // Without this distance the divider would jump to the pointer on the first move.
        heldAt = point.x() - strip->left();
        gesture = Gesture::divider;
        return;
    }
    if (const auto fold = foldAt(point)) return expandFold(*fold);
    if (const double left = paneFrame(Side::right).left(); point.x() >= left && point.x() < left + blameWidth()) {
        if (const auto line = annotatedLineAt(point)) {
            // The entry is copied before the delegate is called, and the hover ends before the
            // entry is opened.
            const auto entry = *annotations->entryAt(*line);
            setHoveredAnnotation({});
            if (delegate) delegate->openAnnotation(entry);
        }
        return;
    }
    pressText(point, clicks, mods);
    if (editorSelection()) beginEditing();         // any other click is no wish to type
}

// A caret goes to the nearer edge of a character, which may be the start of the next one.
int CodeCanvasView::characterBelow(QPointF point, Side pane, TextPosition nearest) {
    const auto [side, line] = *sourceLine(pane, nearest.row);
    const QPointF edge = caretPoint(side, line, nearest.column);
    // If the caret's edge is not right of the pointer, the character starts there. Otherwise the
    // pointer is in the later part of the character before: with characters 8 wide, x = 14 is
    // nearest to column 2 at 16, but lies in character 1.
    if (nearest.column == 0 || textFrame(pane).left() + textInset + edge.x() - viewport().x <= point.x()) return nearest.column;
    // Goes to the start of the character, which may take more than one unit of a QString.
    const int before = int(characterStart(rowText(pane, nearest.row), nearest.column - 1));
    return caretPoint(side, line, before).y() == edge.y() ? before : nearest.column;       // else it ends the screen row above
}

void CodeCanvasView::pressText(QPointF point, int clicks, Mods mods) {
    const Side pane = paneAt(point);
    const auto at = textPositionAt(pane, point);
    if (!at) return setSelection({});
    const Pointed now = pointed(clicks, *at, characterBelow(point, pane, *at), rowText(pane, at->row));
    const bool extends = clicks == 1 && mods & Mod::Shift && selection && selection->pane == pane;
    // With Shift the old anchor stays, and a drag that follows also extends from it. This holds
    // only for a single click in the pane of the selection; any other press starts a new one.
    pressed = {clicks, extends ? Pointed{selection->anchor, selection->anchor} : now};
    gesture = Gesture::selecting;
    setSelection(TextSelection{pane, pressed.at.from, now.to});
}

// Called for each move, by press itself for the bar and the ruler, so that they react at once, and
// by its own timer.
void CodeCanvasView::drag(QPointF point) {
    switch (gesture) {
        case Gesture::none:
        case Gesture::button: return;
        case Gesture::ruler: return scrollFromRuler(point.y() - heldAt);
        case Gesture::sideways: {
            const auto bar = sidewaysBarGeometry();
            if (!bar || !container) return;
            // With a track of 500, a thumb of 100 and a range of 800, a thumb moved to 250 scrolls
            // to 800 * 250 / 400 = 500. The lower bound of 1 avoids dividing by zero when the
            // thumb fills the track.
            container->scrollToX(bar->range * (point.x() - heldAt) / std::max(bar->track.width() - bar->thumb.width(), 1.0));
            return;
        }
        case Gesture::divider: {
            const double room = width() - rulerWidth - connectorWidth;
            // The fraction is that of the left pane in what ruler and strip leave over. The bounds
            // keep either pane from vanishing.
            return setSplitFraction(room > 0 ? std::clamp((point.x() - heldAt) / room, 0.05, 0.95) : 0.5);
        }
        case Gesture::selecting: break;
    }
    if (!selection) return;
    const Side pane = selection->pane;
    const QRectF text = textFrame(pane);
    const bool isBeside = point.x() < text.left() || point.x() > text.right();
    // Negative above the view, positive below it, 0 within. In a view 600 high, y = 640 scrolls by
    // 40 at a time, and y = 900 by no more than 60.
    const double beyond = point.y() < 0 ? point.y() : std::max(point.y() - height(), 0.0);
    if (beyond != 0 && container) container->scrollBy({0, std::clamp(beyond, -fastestDrag, fastestDrag)});
    // No more moves are reported while the pointer rests outside, but the text should go on scrolling.
    dragAgain = beyond != 0 || isBeside ? after(50ms, [this, point] { drag(point); }) : Timer();
    const auto at = textPositionAt(pane, point);
    const auto source = at ? sourceLine(pane, at->row) : std::nullopt;
    if (!source) return;
    const Pointed now = pointed(pressed.clicks, *at, characterBelow(point, pane, *at), rowText(pane, at->row));
    const bool isBefore = now.from < pressed.at.from;
    // Going backwards, the anchor changes to the far end of what was pressed. After a double click
    // on columns 4 to 9, a drag to a word at 0 to 3 selects from 9 back to 0, and one to 10 to 15
    // selects from 4 to 15.
    setSelection(TextSelection{pane, isBefore ? pressed.at.to : pressed.at.from, isBefore ? now.from : now.to});
    if (isBeside) revealColumns(source->side, source->line, {at->column, at->column});
}

CodeCanvasView::Gesture CodeCanvasView::letGo() {
    // A pending repeat would otherwise still call drag with an old point, perhaps during the next
    // gesture.
    dragAgain.stop();
    return std::exchange(gesture, Gesture::none);
}

void CodeCanvasView::release(QPointF point) {
    switch (letGo()) {
        case Gesture::ruler: return;
        case Gesture::sideways: return update();
        case Gesture::divider:
            if (delegate) delegate->setSplitFraction(splitFraction, false);
            return;
        case Gesture::button: {
            const CanvasButton pressed = pressedButton;
            const auto* below = buttonAt(buttons, point);
            // Moving off the button before letting go calls the press off; so does another button
            // that has taken its place.
            if (!delegate || !below || !below->isSameAs(pressed)) return;
            switch (pressed.kind) {
                case CanvasButton::tick: return delegate->toggleCommitHunk(pressed.index);
                case CanvasButton::revert: return delegate->focusChangeForRevert(*this, pressed.index);
                case CanvasButton::conflict: return delegate->applyConflictChoice(pressed.index, pressed.choice);
            }
            return;
        }
        case Gesture::none:
        case Gesture::selecting: return settleClick();
    }
}

// A plain click selects nothing; it places a caret in the edited text, and only there.
void CodeCanvasView::settleClick() {
    if (!selection || selection->anchor != selection->head) return;
    if (!editor || (isSideBySide() && selection->pane == Side::left)) return setSelection({});
    if (!isUnified()) return;
    // The row counts unified rows here, but the caret belongs to the edited text. So the place is
    // turned into a line and column of the editor and back into a row of the right side.
    const LinePosition at = editorPosition(selection->head.row, selection->head.column);
    const TextPosition caret{paneRowOfLine(at.line, Side::right), at.column};
    setSelection(TextSelection{Side::right, caret, caret});
}

// ---------------------------------------------------------------------------------------------------- Hover

void CodeCanvasView::leaveEvent(QEvent*) { updateHover({}); }

// Whose lines a conflict's button takes. After a pull with a rebase, "incoming" ones are the user's own.
static QString tipOf(const CanvasButton& button, const QList<ConflictBlock>& conflicts, const DiffDocument& document) {
    if (button.kind != CanvasButton::conflict) return {};
    const QString name = conflicts[button.index].nameOf(button.choice, document.right->lines);
    // The paragraph makes Qt read the tip as rich text and keeps it from wrapping. The name has to
    // be escaped for that, or a "<" in it would be taken for markup.
    return name.isEmpty() ? name : "<p style='white-space:pre'>" + name.toHtmlEscaped() + "</p>";
}

void CodeCanvasView::updateHover(std::optional<QPointF> point) {
    // No point means that the pointer is not over the canvas; being covered counts as the same and
    // clears all that was hovered.
    if (isCovered) point.reset();
    const auto* button = point ? buttonAt(buttons, *point) : nullptr;
    const auto fold = point && !button ? foldAt(*point) : std::nullopt;
    const auto line = point ? annotatedLineAt(*point) : std::nullopt;
    const auto bar = sidewaysBarGeometry();
    // The bar already reacts when the pointer is within a ruler's width above its track.
    const bool isNearBar = point && bar && bar->track.adjusted(0, -rulerWidth, 0, 0).contains(*point);

    const bool isSameButton = button ? hoveredButton && hoveredButton->isSameAs(*button) : !hoveredButton;
    // Compares with the old state, so it has to come before the fields are set. A move that
    // changes none of them costs no repaint.
    if (!isSameButton || fold != hoveredFold || isNearBar != sidewaysHot) update();
    if (!isSameButton) setToolTip(button ? tipOf(*button, conflicts, *document) : QString());
    hoveredButton = button ? std::optional(*button) : std::nullopt;
    hoveredFold = fold;
    sidewaysHot = isNearBar;
    setHoveredAnnotation(line);
    if (!point) return qorv::setCursor(this, Cursor::Arrow);

    const auto strip = connectorFrame();
    const double blame = paneFrame(Side::right).left();
    const bool isInBlame = point->x() >= blame && point->x() < blame + blameWidth();
    const bool isOnBar = (bar && bar->track.contains(*point)) || point->x() >= width() - rulerWidth;
    // The first match wins: a button within the strip keeps the arrow, although the strip around
    // it shows the resize cursor.
    qorv::setCursor(this, !isText() || button || isOnBar        ? Cursor::Arrow
                    : fold || line                        ? Cursor::Hand
                    : strip && strip->contains(*point)    ? Cursor::ResizeColumn
                    : isInBlame                           ? Cursor::Arrow
                                                          : Cursor::Text);
}

void CodeCanvasView::setHoveredAnnotation(std::optional<int> line) {
    // The delegate hears only of changes, not of each move along the same line.
    if (line == hoveredAnnotationLine) return;
    hoveredAnnotationLine = line;
    if (!delegate) return;
    const auto entry = line && annotations ? annotations->entryAt(*line) : std::nullopt;
    if (!entry) return delegate->hoverAnnotation(nullptr, {});
    // The pointer leads to a local copy and is good only during this call.
    delegate->hoverAnnotation(&*entry, {paneFrame(Side::right).left() + blameWidth(), screenY(*line)});
}

// The commands of the menu are about what was clicked, not about a caret out of sight.
void CodeCanvasView::selectForMenu(QPointF point) {
    const auto strip = connectorFrame();
    const double left = paneFrame(Side::right).left();
    const bool isInBlame = point.x() >= left && point.x() < left + blameWidth();
    if (!rowBelow(point) || buttonAt(buttons, point) || foldAt(point) || isInBlame || (strip && strip->contains(point))) return;
    const Side pane = paneAt(point);
    const auto at = textPositionAt(pane, point);
    if (!at) return;
    if (selection && selection->pane == pane && selection->anchor != selection->head) {
        // The head may lie before the anchor, so the two are sorted first. A click within the
        // selection leaves it alone, and the menu's commands then apply to all of it.
        const auto [start, end] = std::minmax(selection->anchor, selection->head);
        if (start <= *at && *at <= end) return;
    }
    commitMarkedText();
    setSelection(TextSelection{pane, *at, *at});
    const bool isOld = isSideBySide() && pane == Side::left;   // a place there keeps "Cut" out of the menu
    if (isOld) return;
    settleClick();
    beginEditing();
}

// The key that opens menus means the caret's change, else the highlighted one, wherever the pointer is.
void CodeCanvasView::contextMenuEvent(QContextMenuEvent* event) {
    const bool isFromKey = event->reason() == QContextMenuEvent::Keyboard, hasCaret = editorSelection().has_value();
    const QPointF point = isFromKey && hasCaret ? caretRect().center() : event->pos();
    if (!isFromKey) selectForMenu(point);
    // Looked up after selectForMenu, and stored before the delegate is asked for its menu, as that
    // call passes nothing on.
    contextHunk = isFromKey && !hasCaret ? std::nullopt : hunkAt(point);
    if (isFromKey && !contextHunk) contextHunk = focusedHunk;
    contextEditorLocation = editorLocationAt(point);
    const auto menu = delegate ? delegate->contextMenu() : std::nullopt;
    if (menu) popUp(*menu, this, point);
}

// ---------------------------------------------------------------------------------------------------- Keys

bool CodeCanvasView::readingKey(const InputEvent& event) {
    if (!container) return false;
    // A page leaves two lines of the old view in sight: 560 for a height of 600 and lines of 20.
    // In a very low view it is still one line.
    const double line = codeFont.lineHeight, page = std::max(height() - 2 * line, line), y = scrollOrigin.y();
    const bool isFar = event.mods & Mod::Command;
    const auto glideTo = [this](double to) { container->scrollToY(to, true); };
    switch (event.key) {
        case Key::Space: glideTo(event.mods & Mod::Shift ? y - page : y + page); break;
        case Key::PageUp: glideTo(y - page); break;
        case Key::PageDown: glideTo(y + page); break;
        case Key::Home: glideTo(0); break;
        case Key::End: glideTo(everywhere); break;
        case Key::Left: container->scrollBy({-8 * codeFont.charWidth, 0}); break;
        case Key::Right: container->scrollBy({8 * codeFont.charWidth, 0}); break;
        case Key::Up: isFar ? glideTo(0) : container->scrollBy({0, -3 * line}); break;
        case Key::Down: isFar ? glideTo(everywhere) : container->scrollBy({0, 3 * line}); break;
        case Key::Escape:
            if (delegate) delegate->cancelOperation();
            break;
        default: return false;
    }
    // Reached only by keys that were handled; for others the method has already returned false,
    // leaving them to the caller.
    if (container->onUserScroll) container->onUserScroll();
    return true;
}

}  // namespace qorv
