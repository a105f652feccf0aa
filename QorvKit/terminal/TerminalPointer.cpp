// What the pointer does in a terminal: selecting, links, scrolling, dropped files, and reports to programs that want them.

#include "platform/desktop/desktop.h"
#include "platform/input/clipboard.h"
#include "platform/input/drag.h"
#include "platform/text/numbers.h"
#include "platform/windows/focus.h"
#include "terminal/TerminalView.h"

#include <QDropEvent>
#include <QMouseEvent>
#include <QWheelEvent>

#include <cmath>

namespace qorv {

namespace {

using namespace std::chrono_literals;

// Rows for one notch of a plain wheel; wheelEvent divides by it again for programs that get the
// notches themselves.
constexpr int rowsOfNotch = 3;
constexpr double barWidth = 6, leastThumb = 24;

PointerEvent::Button buttonOf(Qt::MouseButton button) {
    return button == Qt::LeftButton    ? PointerEvent::Left
           : button == Qt::MiddleButton ? PointerEvent::Middle
           : button == Qt::RightButton  ? PointerEvent::Right
                                        : PointerEvent::None;
}

// The platform's own event is asked first, and Qt's modifiers only count when there is none.
Mods modsNow(const QInputEvent& event) { return currentEvent() ? currentEvent()->mods : modsOf(event.modifiers()); }

}  // namespace

// ---------------------------------------------------------------------------------------------------- Places

TerminalView::Spot TerminalView::spotAt(QPointF point) const {
    // The cell under a point, held to the cells on show, so a point in the margin gives the
    // nearest one. The row is in the screen's counting: at a cell height of 20, 45 down is shown
    // row 2, and with top() at -10 that is row -8, in the history.
    const QPointF inside = point - textArea().topLeft();
    return {std::clamp(toInt(std::floor(inside.y() / cell().height())), 0, screen().rows() - 1) + top(),
            std::clamp(toInt(std::floor(inside.x() / cell().width())), 0, screen().columns() - 1)};
}

// Between two characters the nearer gap, in words and lines the cell.
CellPosition TerminalView::placeAt(QPointF point) const {
    const QPointF inside = point - textArea().topLeft();
    const int row = toInt(std::floor(inside.y() / cell().height())) + top();
    // Above the text everything from the first shown row on is meant, below it everything to the
    // end of the last. That lets a drag past an edge take whole rows.
    if (row < top()) return {screen().number(top()), 0};
    if (row >= top() + screen().rows()) return {screen().number(top() + screen().rows() - 1), screen().columns()};
    const double nearer = unit == TerminalSelection::Unit::Character ? 0.5 : 0;
    // At a cell width of 10, x = 27 gives 2.7 + 0.5, so gap 3, and x = 24 gives gap 2. The column
    // may equal columns(), the gap after the last cell.
    int column = std::clamp(toInt(std::floor(inside.x() / cell().width() + nearer)), 0, screen().columns());
    // A gap in the middle of a wide character moves before it, so that no half is selected.
    if (column < screen().columns() && screen().row(row).at(column).text & Cell::Tail) column--;
    return {screen().number(row), column};
}

// ---------------------------------------------------------------------------------------------------- Pressing and moving

void TerminalView::mousePressEvent(QMouseEvent* event) {
    if (ratio == 0) return;
    const QPointF at = event->position();
    const Mods mods = modsNow(*event);
    pointer = at;
    // The scroll bar comes before links and reports, so it works even when a program wants the
    // mouse. Only x is compared: a press above or below the thumb counts too, and line by line the
    // thumb then jumps there, held by its middle.
    if (const QRectF thumb = scrollThumb(); event->button() == Qt::LeftButton && !thumb.isEmpty() && at.x() >= thumb.left() - 2) {
        gesture = Gesture::Scrolling;
        thumbHeldAt = thumb.top() <= at.y() && at.y() <= thumb.bottom() ? at.y() - thumb.top() : thumb.height() / 2;
        return scrollFromThumb(at.y());
    }
    if (event->button() == Qt::LeftButton && mods & Mod::Command) {
        const Spot spot = spotAt(at);
        if (const auto found = TerminalLinks::find(screen(), spot.row, spot.column)) {
            // This gesture makes later moves do nothing until the release, and the empty modifiers
            // take the link's mark away before the address opens.
            gesture = Gesture::FollowedLink;
            showLink(at, {});
            openAddress(found->address);
            return;
        }
    }
    pressed = buttonOf(event->button());
    // A program that wants the mouse gets the press, and then neither pasting nor selecting
    // happens here.
    if (report(PointerEvent::Press, pressed, at)) {
        gesture = Gesture::Reporting;
        return;
    }
    if (event->button() == Qt::MiddleButton) return paste(pastedSelection().value_or(QString()));
    if (event->button() != Qt::LeftButton) return;

    const int clicks = currentEvent() ? currentEvent()->clicks : 1;
    using Unit = TerminalSelection::Unit;
    // Must be set before placeAt() below, which rounds differently for characters than for words
    // and lines.
    unit = clicks >= 3 ? Unit::Line : clicks == 2 ? Unit::Word : Unit::Character;
    selectsBlock = mods & Mod::Option;
    const bool extends = mods & Mod::Shift && !session->selection.isEmpty();
    // With Shift the old anchor stays and only the head moves. This also works under a program
    // that wants the mouse, since report() declines when Shift is held.
    anchor = extends ? session->selection.anchor : placeAt(at);
    gesture = Gesture::Selecting;
    select(at);
}

void TerminalView::mouseMoveEvent(QMouseEvent* event) {
    if (ratio == 0) return;
    pointer = event->position();
    hasPointer = true;
    showScrollBar();
    if (event->buttons() == Qt::NoButton) letGo();                       // the release went elsewhere
    switch (gesture) {
        case Gesture::Selecting: return select(pointer);
        case Gesture::Scrolling: return scrollFromThumb(pointer.y());
        case Gesture::FollowedLink: return;
        case Gesture::Reporting:
        case Gesture::None: break;
    }
    showLink(pointer, modsNow(*event));
    const Spot spot = spotAt(pointer);
    // Programs hear of a move only when it reaches another cell, not for every pixel.
    if (spot.row == reported.row && spot.column == reported.column) return;
    reported = spot;
    report(PointerEvent::Move, gesture == Gesture::Reporting ? pressed : PointerEvent::None, pointer);
}

// Ends the gesture and the scrolling that goes with a drag, and returns what it was, so that the
// release can still finish it. A move without buttons drops the result, so nothing is copied then.
TerminalView::Gesture TerminalView::letGo() {
    dragAgain.stop();
    return std::exchange(gesture, Gesture::None);
}

void TerminalView::mouseReleaseEvent(QMouseEvent* event) {
    const Gesture ended = letGo();
    if (ended == Gesture::Reporting) report(PointerEvent::Release, buttonOf(event->button()), event->position());
    // A plain click selects nothing, so it leaves the copied selection as it was.
    if (ended == Gesture::Selecting && !session->selection.isEmpty()) copySelection(session->selection.text(screen()));
    if (ended == Gesture::Scrolling) update();
}

void TerminalView::leaveEvent(QEvent*) {
    hasPointer = false;
    showLink({}, {});
}

// Shift keeps the pointer for ourselves.
bool TerminalView::report(PointerEvent::Kind kind, PointerEvent::Button button, QPointF at) {
    // The result tells whether the pointer belongs to the program, not whether bytes were sent:
    // codeOf() may give none for an event, and the caller must still leave it alone. While
    // scrolled back, top() is not 0 and the rows on show are not the program's, so the pointer
    // stays ours.
    const Mods mods = currentEvent() ? currentEvent()->mods : Mods();
    if (modes().mouse == MouseReports::None || mods & Mod::Shift || top() != 0) return false;
    const Spot spot = spotAt(at);
    const QByteArray code = codeOf(PointerEvent{kind, button, spot.row, spot.column, mods}, modes());
    if (!code.isEmpty()) session->type(code);
    return true;
}

void TerminalView::select(QPointF to) {
    session->selection = TerminalSelection::between(screen(), anchor, placeAt(to), unit);
    session->selection.isBlock = selectsBlock;
    // TerminalSession compares this time with the rows' changes before a resize, to see whether
    // the selected text is still the same.
    session->selectedAt = screen().now();
    refresh();
    const int beyond = to.y() < 0 ? -1 : to.y() > height() ? 1 : 0;
    if (beyond == 0) return dragAgain.stop();
    if (!dragAgain.running()) {
        // Beyond the top or bottom edge the text scrolls one row each 16 ms, even while the
        // pointer rests. Each turn selects up to the latest pointer, and the call that finds it
        // back inside stops the timer.
        dragAgain = every(16ms, 0ms, [this] {
            scrollTo(top() + (pointer.y() < 0 ? -1 : 1));
            select(pointer);
        });
    }
}

void TerminalView::showLink(QPointF at, Mods mods) {
    std::optional<TerminalLinks::Link> found;
    // Command alone, without other modifiers, shows the link; anything else clears it.
    if (ratio > 0 && mods == Mod::Command) {
        const Spot spot = spotAt(at);
        found = TerminalLinks::find(screen(), spot.row, spot.column);
    }
    // Moving along the same link changes nothing, so cursor and text are not touched again.
    if (found == link) return;
    link = found;
    qorv::setCursor(this, link ? Cursor::Hand : Cursor::Text);
    refresh();
}

// ---------------------------------------------------------------------------------------------------- Scrolling

void TerminalView::scrollTo(int row) {
    if (screen().isAlternate()) return;
    // 0 is the end of the text and -history() the oldest row. Away from the end the row's lasting
    // number is kept, so the view stays with its text while output arrives; at the end none is
    // kept, and the view follows.
    row = std::clamp(row, -screen().history(), 0);
    if (row == 0) session->scrolledTo.reset();
    else session->scrolledTo = screen().number(row);
    showScrollBar();
    refresh();
    update();
}

// Whole rows; what is left of a touchpad's movement waits for the next one.
int TerminalView::linesOf(const InputEvent& event) {
    const double turned = event.wheel.y();
    if (!event.precise) {
        wheelRest = 0;
        // Even a fraction of a notch scrolls: 0.4 rounds to 0, is raised to 1 and gives 3 rows.
        // Two notches down give -6, and one event never passes a screenful.
        const int notches = toInt(std::floor(std::abs(turned) + 0.5));
        return turned == 0 ? 0 : std::clamp(std::max(1, notches) * rowsOfNotch, 1, screen().rows()) * (turned < 0 ? -1 : 1);
    }
    // A new movement or a change of direction starts from nothing, otherwise the old rest would
    // first have to be used up.
    if (event.phase == Phase::Began || wheelRest * turned < 0) wheelRest = 0;
    wheelRest += turned;
    const double line = std::max(1.0, cell().height());
    const int lines = toInt(std::trunc(wheelRest / line));
    wheelRest -= lines * line;
    return std::clamp(lines, -screen().rows(), screen().rows());
}

void TerminalView::wheelEvent(QWheelEvent* event) {
    // Qt counts 120 for a notch. This stands in only when the platform has no event of its own.
    InputEvent turned{.type = InputEvent::Wheel, .wheel = QPointF(event->angleDelta()) / 120};
    if (currentEvent()) turned = *currentEvent();
    if (turned.type != InputEvent::Wheel || ratio == 0) return event->ignore();
    event->accept();
    int lines = linesOf(turned);
    if (lines == 0) return;
    const bool isUp = lines > 0;
    if (modes().mouse != MouseReports::None && !(turned.mods & Mod::Shift) && top() == 0) {
        if (!turned.precise) lines /= rowsOfNotch;                       // programs scroll by several rows themselves
        // Each step is a press of its own. On a screen of 2 rows a notch is cut to 2 lines, which
        // the division turns into 0, so at least one is sent.
        for (int i = std::max(1, std::abs(lines)); i > 0; i--) {
            report(PointerEvent::Press, isUp ? PointerEvent::WheelUp : PointerEvent::WheelDown, event->position());
        }
    } else if (!screen().isAlternate()) {
        scrollTo(top() - lines);
    } else if (modes().wheelKeys) {
        // The other screen has no scrolling of ours, so a program there that takes no mouse gets
        // one arrow key for each line.
        const InputEvent arrow{.type = InputEvent::KeyDown, .key = isUp ? Key::Up : Key::Down};
        session->type(codeOf(arrow, modes(), true).repeated(std::abs(lines)));
    }
}

QRectF TerminalView::scrollThumb() const {
    const int all = screen().history() + screen().rows();
    if (ratio == 0 || screen().history() == 0 || screen().isAlternate()) return {};
    // Two pixels stay free at each end. With a height of 404, 50 rows and 150 of history, the
    // thumb is 400 * 50 / 200 = 100 tall; at top() -75 the part is 0.5 and it begins at 152.
    const double room = height() - 4, tall = std::max(leastThumb, room * screen().rows() / all);
    const double part = double(top() + screen().history()) / screen().history();
    return {width() - barWidth - 2, 2 + part * (room - tall), barWidth, tall};
}

void TerminalView::scrollFromThumb(double y) {
    // The reverse of scrollThumb(): in its example a thumb top at 152 gives 150 / 300 * 150 = 75,
    // less 150 is row -75. Where the thumb fills the room there is nothing to divide by.
    const double free = height() - 4 - scrollThumb().height();
    if (free > 0) scrollTo(toInt(rounded((y - thumbHeldAt - 2) / free * screen().history())) - screen().history());
}

// While the pointer moves over the terminal, and for a moment after scrolling.
void TerminalView::showScrollBar() {
    if (screen().history() == 0) return;
    const bool wasShown = scrollBarTime.running();
    // Each call begins the time anew, so the bar goes 1200 ms after the last one. Only its
    // appearing and its end need a redraw from here.
    scrollBarTime = after(1200ms, [this] { update(); });
    if (!wasShown) update();
}

// ---------------------------------------------------------------------------------------------------- Dropped files

void TerminalView::dragEnterEvent(QDragEnterEvent* event) {
    if (droppedFiles(event->mimeData()).isEmpty()) return event->ignore();
    takeCopy(*event);
}

void TerminalView::dropEvent(QDropEvent* event) {
    takeCopy(*event);
    // The files are taken out now, since the event's data does not outlast it. The typing waits
    // for a later turn, by which the view may be gone.
    onMain([view = QPointer(this), files = droppedFiles(event->mimeData())] {
        if (!view) return;
        view->typeFiles(files);
        giveFocus(view);
    });
}

}  // namespace qorv
