// The widget between Qt's events and one tree of views. A window has one: popups, dialogs and toasts are layers of the same
// tree, so there is one surrounding, one hit test and one order of focus.

#pragma once

#include "view/pointer.h"

#include <QWidget>

#include <optional>

namespace qorv::view {

class Surface;

class Host : public QWidget, public Surroundings {
   public:
    explicit Host(const View&, QWidget* parent = nullptr);
    ~Host() override;

    void setView(const View&);                     // in the place of the one before

    QSize sizeHint() const override;               // what the view likes to have

    // What is waiting to be built and laid out is done now, not on the next turn of the event loop.
    void settle();

    Tree& tree() const { return *views; }
    Pointer& pointer() { return *hand; }
    Element* elementOf(const QWidget*) const;      // that holds a real widget or is painted on one; none: not inside
    // Whether a widget lies in the uppermost dialog or popup, which should have all keys. None: no popup is open, or the widget
    // is a message, which may have keys all the same.
    std::optional<bool> isInCard(const QWidget&) const;
    bool keepsKeyboard(const QWidget&) const;      // has it, or gets it back when the popups above are closed
    void afterTurn(QWidget&, const Action& take);  // who takes the keyboard needs a place first

   protected:
    bool event(QEvent*) override;
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void showEvent(QShowEvent*) override;
    void hideEvent(QHideEvent*) override;
    void keyPressEvent(QKeyEvent*) override;
    bool focusNextPrevChild(bool next) override;
    bool eventFilter(QObject*, QEvent*) override;

   private:
    friend class Surface;
    bool pointerEvent(QEvent*, Element* surface, QPointF origin);      // of the host itself and of its floating layers

    void wantTurn() override;
    void repaint(Element* surface, const QRectF&) override;
    void laidOut() override;
    void turned() override;
    void removed(Element&) override;
    QWidget& widget() override { return *this; }
    void reveal(const QWidget&);
    bool turnPage(int key);                        // false: it is another key, or there is nothing more to be seen
    bool focusNext(bool next, bool leaps);         // in the order of the tree and round again; a leap passes over buttons
    std::vector<QWidget*> stops(const Element& around) const;
    struct Card;
    bool isIn(const QWidget*, const Card&) const;
    void noteCards(QPointer<QWidget> focused);
    void followCards();
    void leaveMessage();
    void comeHome();
    void inherit(QWidget& heir, int fitness);      // the keyboard, without having been asked for
    bool isForNobody() const;                      // the keyboard
    using Widgets = std::vector<QPointer<QWidget>>;
    void arrange(Element&, QPointF origin, QRectF seen, bool shown, Widgets& order, Widgets& topmost);
    void stack(const Widgets& order);

    // Shared with the events being handled: a handler may end the window.
    std::shared_ptr<Tree> views;
    std::shared_ptr<Pointer> hand;
    std::vector<std::pair<QPointer<QWidget>, Action>> takers;
    Widgets stacking;                                  // real widgets and floating layers, the lowest first
    bool turnPosted = false;
    Listening input;

    // A dialog or popup. It has the keyboard while it is open; then `before` gets it back.
    struct Card {
        std::shared_ptr<Element*> element;
        QPointer<QWidget> before;
    };
    std::vector<Card> cards;                           // the uppermost last
    std::vector<Card> goneCards;                       // closed in this turn
    bool hasNewCard = false;                           // opened in this turn
    std::vector<std::shared_ptr<Element*>> shownCards; // as arranged last
    QPointer<QWidget> beforeMessage;                   // had the keyboard when F6 led to a message
    int fitnessAtHome = 0;                             // `fitness` of the view that last got the keyboard unasked, as it was then
};

}  // namespace qorv::view
