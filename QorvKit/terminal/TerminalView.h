// Shows a tab and takes what its user does: keys, selecting, scrolling, links, dropped files.

#pragma once

#include "platform/input/input.h"
#include "platform/tasks/timers.h"
#include "terminal/KeyCodes.h"
#include "terminal/ScreenPainter.h"
#include "terminal/TerminalSession.h"

#include <QWidget>

namespace qorv {

class TerminalView : public QWidget, public KeyView {
   public:
    explicit TerminalView(std::shared_ptr<TerminalSession>);
    ~TerminalView() override;

    const std::shared_ptr<TerminalSession> session;

    void setLook(const Font&, const TerminalPalette&);
    void outputCame();                             // painted now, or at the end of the frame
    bool hasKeyboard() const;
    QSizeF cell() const;                           // the room of a character
    QString visibleText() const;                   // row by row
    int cursorInText() const;                      // its place in there
    QRectF frameInText(int offset) const;
    QImage snapshot() const;                       // of the text, as it was painted last

    bool isTerminal() const override { return true; }
    bool claims(const Chord&) const override;      // those that tabs need, and keys that programs want
    bool canPerform(StandardEdit) const override;
    void perform(StandardEdit) override;

   protected:
    bool event(QEvent*) override;
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void showEvent(QShowEvent*) override;
    void hideEvent(QHideEvent*) override;
    void focusInEvent(QFocusEvent*) override;
    void focusOutEvent(QFocusEvent*) override;
    bool focusNextPrevChild(bool) override { return false; }             // Tab is the program's
    void keyPressEvent(QKeyEvent*) override;
    void inputMethodEvent(QInputMethodEvent*) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery) const override;

    // TerminalPointer.cpp
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void wheelEvent(QWheelEvent*) override;
    void leaveEvent(QEvent*) override;
    void dragEnterEvent(QDragEnterEvent*) override;
    void dropEvent(QDropEvent*) override;

   private:
    const Screen& screen() const { return session->emulator.screen(); }
    const Modes& modes() const { return session->emulator.modes(); }
    QRectF textArea() const;
    QRectF cellFrame(int row, int column) const;   // of the screen, as scrolled now
    void drawAt(double scale);                     // device pixels for each of ours
    void fit();
    void refresh();
    int top() const;                               // the first row shown
    void type(const QByteArray&);
    void typeFiles(const QStringList&);
    void paste(const QString&);
    void paintComposition(QPainter&);

    // TerminalPointer.cpp
    struct Spot { int row, column; };              // inside the screen
    Spot spotAt(QPointF) const;
    CellPosition placeAt(QPointF) const;
    void scrollTo(int top);
    bool report(PointerEvent::Kind, PointerEvent::Button, QPointF);
    void select(QPointF);
    void showLink(QPointF, Mods);
    int linesOf(const InputEvent&);
    QRectF scrollThumb() const;                    // empty while there is nothing to scroll
    void showScrollBar();
    void scrollFromThumb(double y);

    Font font;
    double ratio = 0;                              // the scale it is drawn at; 0: it has no look yet
    ScreenPainter painter;
    double paintedAt = 0;
    Timer frame, heldBack, blink;
    bool blinkedOff = false, losesKeyboard = false;
    QString composition;                           // preedit text of an input method
    QString toldText;
    QRect toldCursor;                              // where input methods show what they offer

    enum class Gesture { None, Selecting, Reporting, FollowedLink, Scrolling } gesture = Gesture::None;
    Gesture letGo();                               // what was being done
    PointerEvent::Button pressed = PointerEvent::None;
    Spot reported{-1, -1};
    CellPosition anchor;
    TerminalSelection::Unit unit = {};
    bool selectsBlock = false;
    QPointF pointer;
    Timer dragAgain, scrollBarTime;
    std::optional<TerminalLinks::Link> link;       // below the pointer while Command is held
    std::unique_ptr<EventMonitor> modifierKeys;
    double wheelRest = 0, thumbHeldAt = 0;
    bool hasPointer = false;
};

}  // namespace qorv
