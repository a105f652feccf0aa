/*
 * Draws the screen of a session and turns keys, input method text and pastes into bytes for it.
 * Emulator, selection, scroll position and the wish for focus belong to the session, so another
 * view can take the tab over. Output, scrolling and focus changes lead to refresh(), which lets
 * the painter bring its picture up to date and marks what changed; paintEvent() then copies from
 * that picture. Nothing is painted until setLook() has given a font and with it a scale.
 */
#include "terminal/TerminalView.h"

#include "platform/drawing/pixels.h"
#include "platform/input/clipboard.h"
#include "platform/input/drag.h"
#include "platform/input/keytable.h"
#include "platform/text/numbers.h"
#include "platform/text/shellword.h"
#include "platform/text/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "terminal/TerminalAccess.h"
#include "view/focus.h"

#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QPaintEvent>

#include <cmath>

namespace qorv {

namespace {

using namespace std::chrono_literals;

// Left, top, right, bottom: a view of 500 × 300 leaves 484.5 × 292 for text.
constexpr QMarginsF margins(10, 4, 5.5, 4);
constexpr QSizeF leastSize(80, 40);                // below that the panel is on its way in or out
constexpr double frameTime = 0.016;

}  // namespace

TerminalView::TerminalView(std::shared_ptr<TerminalSession> shown) : session(std::move(shown)) {
    // This has to come before the next line, which forgets the former view. If that one had the
    // keyboard, the wish is noted here and showEvent() of this view fulfils it.
    if (session->view && session->view->hasKeyboard()) session->wantsFocus = true;
    session->view = this;
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    setAcceptDrops(true);
    // Qt no longer clears the ground before a paint event, so paintEvent() has to fill whatever
    // the picture does not cover.
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_InputMethodEnabled);
    offerTerminalsToAssistiveTools();
    qorv::setCursor(this, Cursor::Text);
}

TerminalView::~TerminalView() = default;

// ---------------------------------------------------------------------------------------------------- Size and frames

void TerminalView::setLook(const Font& next, const TerminalPalette& palette) {
    session->emulator.setPalette(palette);
    // A new palette alone needs no new measuring. A scale that is known already is kept, since
    // paintEvent() may have found a better one than pixelRatio() tells.
    if (std::exchange(font, next) != next || ratio == 0) drawAt(ratio > 0 ? ratio : pixelRatio(this));
    refresh();
}

void TerminalView::drawAt(double scale) {
    ratio = scale;
    // The font comes before fit(), which divides by the painter's new cell.
    painter.setFont(font, ratio);
    fit();
}

QSizeF TerminalView::cell() const { return QSizeF(painter.cell()) / ratio; }
QRectF TerminalView::textArea() const { return QRectF(rect()).marginsRemoved(margins); }

// Rows count from the top of the live screen, and those of the history are negative. With top() at
// -5, row -5 lies at the upper edge and row 0 five cells below it.
QRectF TerminalView::cellFrame(int row, int column) const {
    const QPointF corner(column * cell().width(), (row - top()) * cell().height());
    return {textArea().topLeft() + corner, cell()};
}

void TerminalView::fit() {
    const QSizeF area = textArea().size();
    // The session keeps its last size then, so its program is not made to lay itself out for a few
    // columns.
    if (ratio == 0 || area.width() <= leastSize.width() || area.height() <= leastSize.height()) return;
    const QSizeF pixels = area * ratio;
    // Whole cells in device pixels: 484.5 × 292 at a scale of 2 is 969 × 584, which with cells of
    // 17 × 34 gives 57 columns and 17 rows.
    const int columns = std::max(2, int(pixels.width()) / painter.cell().width());
    const int rows = std::max(1, int(pixels.height()) / painter.cell().height());
    session->setSize({rows, columns, int(pixels.width()), int(pixels.height())});
}

void TerminalView::resizeEvent(QResizeEvent*) {
    fit();
    refresh();
}

void TerminalView::showEvent(QShowEvent*) {
    // Pressing or releasing a modifier has to change the link even while the pointer rests, when
    // no mouse event would come.
    modifierKeys = std::make_unique<EventMonitor>(InputEvent::Modifiers, [this](const InputEvent& event) {
        if (hasPointer) showLink(pointer, event.mods);
        return false;
    });
    // While hidden, refresh() returned early, so what came in since then is painted here.
    refresh();
    // The wish is used up by the first showing. The view may be hidden again before the turn ends,
    // hence the second look at isVisible().
    if (!std::exchange(session->wantsFocus, false)) return;
    view::afterTurn(*this, [this] {
        if (isVisible()) giveFocus(this);
    });
}

// The keyboard is taken from a view before it is hidden, and left with the view around. The tab gets it back when it is
// shown again, perhaps by another view.
void TerminalView::hideEvent(QHideEvent*) {
    modifierKeys.reset();
    // The flag comes from focusOutEvent() and is soon taken back, so it tells a focus lost through
    // this hiding from one lost earlier.
    if (losesKeyboard && window()->focusWidget() == parentWidget()) session->wantsFocus = true;
}

// An echo is to be seen at once, a flood at most once a frame.
void TerminalView::outputCame() {
    // A refresh that is already due will show this output too.
    if (!isVisible() || frame.running()) return;
    if (modes().heldBack) {
        // The timer is not started anew by more output, so a program that goes on holding its
        // screen back is still painted after 150 ms.
        if (!heldBack.running()) heldBack = after(150ms, [this] { refresh(); });
        return;
    }
    const double wait = paintedAt + frameTime - seconds();
    if (wait <= 0) return refresh();
    // Rounded up, or the timer could fire before the frame is over: painted at 10 s and now at
    // 10.0055 s leaves 10.5 ms, so it waits 11.
    frame = after(std::chrono::milliseconds(toInt(std::ceil(wait * 1000))), [this] { refresh(); });
}

int TerminalView::top() const {
    if (!session->scrolledTo || screen().isAlternate()) return 0;
    // The row may have left the history since: with 100 rows of history, a row that would now be
    // -130 shows as -100.
    return std::clamp(screen().rowOf(*session->scrolledTo), -screen().history(), 0);
}

void TerminalView::refresh() {
    // Whatever was waiting is done by this call; left running, the timers would paint the same
    // once more.
    frame.stop();
    heldBack.stop();
    if (ratio == 0 || !isVisible()) return;
    paintedAt = seconds();
    // A selection whose text has changed since it was made would copy something else than the user
    // marked.
    if (!session->selection.isEmpty() && !session->selection.isUnchangedSince(session->selectedAt, screen()))
        session->selection = {};
    const QRect changed = painter.paint(session->emulator, {top(), session->selection, link, hasKeyboard(), blinkedOff});
    if (!changed.isEmpty()) {
        // The painter answers in device pixels of its picture. At a scale of 2, a change at y 34
        // with height 34 becomes 17 to 34, and 21 to 38 below the margin; rounding outwards and
        // one more pixel on each side cover broken edges.
        const QRectF place(QPointF(changed.topLeft()) / ratio, QSizeF(changed.size()) / ratio);
        update(place.translated(textArea().topLeft()).toAlignedRect().adjusted(-1, -1, 1, 1));
    }
    toldText = tellAssistiveTools(*this, toldText);
    const QRect cursor = inputMethodQuery(Qt::ImCursorRectangle).toRect();
    // Input methods are told when the cursor's rectangle differs from the one told last, not at
    // each frame.
    if (std::exchange(toldCursor, cursor) != cursor) updateMicroFocus();
    // The timer is touched when blinking text appears or goes. Restarting it at each refresh would
    // keep a busy screen from ever blinking, as the timer itself refreshes.
    if (painter.hasBlinking() == blink.running()) return;
    blinkedOff = false;
    blink = painter.hasBlinking() ? every(500ms, 50ms, [this] {
        blinkedOff = !blinkedOff;
        refresh();
    }) : Timer();
}

// ---------------------------------------------------------------------------------------------------- Painting

void TerminalView::paintEvent(QPaintEvent* event) {
    QPainter canvas(this);
    const QColor ground = painter.ground(session->emulator);
    const auto grid = PixelGrid::below(canvas);
    if (!grid) return;
    // On another display. On Wayland the window goes on telling the scale of the first one.
    if (ratio != grid->scale) {
        canvas.fillRect(rect(), ground);
        // A new scale may change the session's size and asks for another update, so it waits until
        // this paint event is over. The view may be gone by then.
        return onMain([view = QPointer(this), scale = grid->scale] {
            if (!view || view->ratio == 0) return;
            view->drawAt(scale);
            view->refresh();
        });
    }
    const QImage& picture = painter.picture();
    const QPoint corner = grid->at(textArea().topLeft());
    const QRect place(corner, picture.size());
    for (const QRect& part : event->region()) {
        // Both are in device pixels. With the text's corner at (20, 8), a wanted 100 × 50 from the
        // origin leaves 80 × 42 of text, read from (0, 0) of the picture; the ground is filled
        // first for the rest.
        const QRect wanted = grid->at(QRectF(part)), text = wanted & place;
        if (text != wanted) canvas.fillRect(part, ground);
        if (!text.isEmpty()) grid->copy(canvas, text.topLeft(), picture, text.translated(-corner));
    }
    // The composition and the thumb are no part of the picture, so they go on top of it at each
    // paint.
    if (!composition.isEmpty()) paintComposition(canvas);
    if (const QRectF thumb = scrollThumb(); !thumb.isEmpty() && scrollBarTime.running()) {
        QColor colour = QColor::fromRgb(session->emulator.foreground());
        colour.setAlphaF(gesture == Gesture::Scrolling ? 0.5F : 0.3F);
        canvas.setRenderHint(QPainter::Antialiasing);
        canvas.setPen(Qt::NoPen);
        canvas.setBrush(colour);
        canvas.drawRoundedRect(thumb, thumb.width() / 2, thumb.width() / 2);
    }
}

// Over the cells from the cursor on; it is moved to the left where it would run over the edge.
void TerminalView::paintComposition(QPainter& canvas) {
    const TextLine line(composition, font, {Span{.length = composition.size(), .underline = true}}, {.ligatures = false});
    const QRectF cursor = cellFrame(screen().cursor().row, screen().cursor().column);
    // With the right edge at 494.5 and a text 60 wide, a cursor at 470 moves it to 434.5. One
    // wider than the whole area starts at the left edge and is cut at the right.
    const double left = std::max(textArea().left(), std::min(cursor.left(), textArea().right() - line.width()));
    canvas.fillRect(QRectF(left, cursor.top(), line.width(), cursor.height()), QColor(painter.ground(session->emulator)));
    line.draw(canvas, {left, cursor.top() + line.ascent()}, QColor::fromRgb(session->emulator.foreground()));
}

QImage TerminalView::snapshot() const {
    QImage picture = painter.picture();
    // Lets the copy be drawn at the size it has on screen; the painter's own picture stays
    // untouched.
    picture.setDevicePixelRatio(ratio > 0 ? ratio : 1);
    return picture;
}

QString TerminalView::visibleText() const {
    TerminalSelection all{{screen().number(top()), 0}, {screen().number(top() + screen().rows() - 1), screen().columns()}, true};
    return all.text(screen());
}

int TerminalView::cursorInText() const {
    const CellPosition cursor{screen().number(screen().cursor().row), screen().cursor().column};
    // The length of the text before the cursor is its offset in visibleText(), as both start at
    // the first row shown.
    return int(TerminalSelection{{screen().number(top()), 0}, cursor}.text(screen()).size());
}

QRectF TerminalView::frameInText(int offset) const {
    // The way back from an offset: in "ls\ntotal 8", offset 7 has "ls" and "tota" before it, so it
    // is the second row shown, column 4.
    const QStringList rows = visibleText().first(std::clamp<qsizetype>(offset, 0, visibleText().size())).split('\n');
    return cellFrame(top() + int(rows.size()) - 1, int(rows.last().size()));
}

// ---------------------------------------------------------------------------------------------------- The keyboard

bool TerminalView::hasKeyboard() const {
    const auto* window = windowOf(this);
    return window ? focusedView(window) == this : hasFocus();
}

void TerminalView::focusInEvent(QFocusEvent* event) {
    // Sent straight to the session and not through type(), which would end the user's scrolling.
    if (modes().focusReports && !isPassing(event->reason())) session->type("\x1b[I");
    refresh();
}

void TerminalView::focusOutEvent(QFocusEvent* event) {
    if (modes().focusReports && !isPassing(event->reason())) session->type("\x1b[O");
    composition.clear();
    // Kept just long enough for a hideEvent() that follows at once.
    losesKeyboard = !isPassing(event->reason());
    onMain([view = QPointer(this)] {
        if (view) view->losesKeyboard = false;
    });
    refresh();
}

bool TerminalView::claims(const Chord& chord) const {
    // Modifiers are compared as a whole, so one more than listed, such as Option with Control and
    // Tab, leaves the chord unclaimed.
    const Mods mods = chord.mods;
    if (chord.key == keyCharacter(Key::Tab)) return mods == Mod::Control || mods == (Mod::Control | Mod::Shift);
    if (chord.key.size() == 1 && chord.key[0] >= u'1' && chord.key[0] <= u'9') return mods == Mod::Command;
    if (chord.key == u"k") return mods == Mod::Command;
    if (chord.key == u"[" || chord.key == u"]") return mods == (Mod::Command | Mod::Shift);
    // File managers and process lists have nothing else for these.
    return (chord.key == keyCharacter(Key::F4) || chord.key == keyCharacter(Key::F7)) && (!mods || mods == Mod::Shift);
}

void TerminalView::type(const QByteArray& bytes) {
    // A key that yields no bytes leaves the scrolled place alone; real input goes back to the live
    // screen first.
    if (bytes.isEmpty()) return;
    if (session->scrolledTo) scrollTo(0);
    session->type(bytes);
}

void TerminalView::keyPressEvent(QKeyEvent* event) {
    event->accept();
    const auto* current = currentEvent();
    const InputEvent press = current && current->type == InputEvent::KeyDown ? *current : inputOf(*event);
    const bool isPage = press.key == Key::PageUp || press.key == Key::PageDown;
    if (press.key >= Key::Digit1 && press.key <= Key::Digit9 && press.mods == (Mod::Command | Mod::Shift)) {
        // Tabs count from 1: Digit3 gives 3.
        return session->activateTab(int(press.key) - int(Key::Digit1) + 1);
    }
    if (press.mods == (Mod::Command | Mod::Shift)) {
        if (press.base == u"k") return session->clear();
        if (press.base == u"[" || press.base == u"]") return session->cycleTab(press.base == u"[" ? -1 : 1);
    }
    if (press.key == Key::Tab && press.mods & (Mod::Command | Mod::Control) && !(press.mods & Mod::Option)) {
        return session->cycleTab(press.mods & Mod::Shift ? -1 : 1);
    }
    if (isPage && press.mods == Mod::Shift && !screen().isAlternate()) {
        // One row of the old page stays in sight: 24 rows move by 23, from -10 to -33. On the
        // alternate screen the keys go to the program.
        const int page = std::max(1, screen().rows() - 1);
        return scrollTo(top() + (press.key == Key::PageUp ? -page : page));
    }
    if (press.key == Key::Insert && press.mods == Mod::Shift) return perform(StandardEdit::Paste);
    type(codeOf(press, modes(), screen().isAlternate()));
}

void TerminalView::inputMethodEvent(QInputMethodEvent* event) {
    composition = event->preeditString();
    type(typed(event->commitString()));
    event->accept();
    // The composition lies outside what refresh() compares, so the whole view is marked.
    update();
}

QVariant TerminalView::inputMethodQuery(Qt::InputMethodQuery query) const {
    switch (query) {
        case Qt::ImEnabled: return true;
        case Qt::ImHints: return int(Qt::ImhNoPredictiveText | Qt::ImhNoAutoUppercase);
        case Qt::ImCursorRectangle:
            // Without a scale there is no cell to measure, as cell() divides by it.
            if (ratio > 0) return cellFrame(screen().cursor().row, screen().cursor().column).toRect();
            return QRect();
        default: return {};
    }
}

bool TerminalView::event(QEvent* event) {
    if (event->type() == QEvent::ToolTip) {
        // The text of a link that a program has marked may lie.
        setToolTip(link ? link->address : QString());
    }
    return QWidget::event(event);
}

// ---------------------------------------------------------------------------------------------------- Copying and pasting

bool TerminalView::canPerform(StandardEdit edit) const {
    switch (edit) {
        case StandardEdit::Copy: return !session->selection.isEmpty();
        case StandardEdit::Paste: return hasText() || !pastedFiles().isEmpty();
        case StandardEdit::SelectAll: return true;
        default: return false;
    }
}

void TerminalView::perform(StandardEdit edit) {
    if (edit == StandardEdit::Copy && !session->selection.isEmpty()) copyText(session->selection.text(screen()));
    if (edit == StandardEdit::Paste) {
        // Text goes first; copied files are typed as names when the clipboard has no text.
        if (const auto text = pastedText()) paste(*text);
        else typeFiles(pastedFiles());
    }
    if (edit == StandardEdit::SelectAll) {
        // From the oldest row of the history to the end of the last row, not just what is shown.
        session->selection = {{screen().number(-screen().history()), 0},
                              {screen().number(screen().rows() - 1), screen().columns()}};
        // Without the new time, refresh() would measure this selection against the former one's
        // and might drop it.
        session->selectedAt = screen().now();
        refresh();
    }
}

void TerminalView::paste(const QString& text) {
    if (!text.isEmpty()) type(pasted(text, modes()));
}

// Quotes do not stop control characters, so names that hold some are refused as a whole.
void TerminalView::typeFiles(const QStringList& paths) {
    QString words;
    for (const QString& path : paths) {
        if (!canBeTyped(path)) return session->refusePath();
        words += shellWord(path) + ' ';
    }
    // Sent after the last name has passed, so a refusal leaves nothing half typed.
    type(typed(words));
}

}  // namespace qorv
