// The keyboard and painted lists: an invisible widget takes the keys for them, so that focus, Tab order and "who has the
// keyboard" are Qt's own for painted lists and real fields alike.

#pragma once

#include "view/focustoken.h"
#include "view/view.h"

#include <QPointer>

#include <optional>

namespace qorv {

class Window;

namespace view {

// Gives a list or dialog the keyboard, and tells whether it has it. A field of the view that shows the list, handed on as
// KeyCatcher{.focus = focus}.
class ListFocus {
   public:
    bool hasKeyboard() const;
    bool hasItUnasked() const;                     // only because nobody else had it, and no key was pressed there yet
    void take() const;                             // at once; nothing happens without a window

    const std::shared_ptr<QPointer<QWidget>>& share() const { return widget.share(); }

   private:
    Own<QPointer<QWidget>> widget;
};
class ListFocusLink {
   public:
    ListFocusLink() = default;
    ListFocusLink(const ListFocus& focus) : widget(focus.share()) {}
    std::shared_ptr<QPointer<QWidget>> widget;
};

// Which list gets the keyboard when nobody has it. `First` comes before all others; `Spare` has it until a `First` can be seen.
// `Empty` is a list without rows: it comes after every other list or text.
enum class Home { None, Empty, Spare, First };

// Takes no room and paints nothing: put it behind what it serves, `.background(KeyCatcher{…})`.
struct KeyCatcher : Component {
    ListFocusLink focus = {};
    FocusToken focusToken = {};
    QString name;                                  // "tree", "dialog" …: tells which list has the keyboard, see focusedList
    std::function<bool(const InputEvent&)> onKey;  // false: the key climbs to the window and the commands
    std::function<void(bool)> onFocusChange = {};
    Action onSelectAll = {};                       // none: the command goes on to who takes it
    bool takesTab = true;                          // else it gets the keyboard only by its token
    Home home = Home::None;
    bool isMessage = false;                        // F6 leads to it even from a dialog; the keyboard goes back when it closes
    std::function<QPointF()> menuPlace = {};       // of the key that opens menus: from the upper left corner of the catcher

    View body();
};

// The name of the catcher with the keyboard. None: another view has it, or a list that has got it unasked and seen no key yet.
std::optional<QString> focusedList(const Window*);

// It or a view inside it has the keyboard, or gets it back once the popups above are closed.
bool keepsKeyboard(const QWidget&);

// For a view that is only being updated or shown: once it has its place, and before the next key.
void afterTurn(QWidget& view, const Action& take);

// For the host alone.
Home homeOf(const QWidget&);
bool isMessage(const QWidget&);
void takeUnasked(QWidget&);
bool hasUnasked(const QWidget&);                   // and no key was pressed there yet

}  // namespace view
}  // namespace qorv
