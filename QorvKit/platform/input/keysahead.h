// Keeps what somebody types, pastes or undoes in a text that is still being loaded, by keys or by an input method. The text gets
// it in the same order as soon as it is there, also when the keyboard has gone elsewhere meanwhile.

#pragma once

#include "platform/input/keys.h"

#include <QKeyEvent>
#include <QObject>
#include <QPointer>
#include <QWidget>

#include <functional>
#include <memory>
#include <variant>
#include <vector>

namespace qorv {

class KeysAhead : public QObject {
   public:
    ~KeysAhead() { leave(); }

    // Keeps the keys of this view, which has the keyboard, until that goes elsewhere or Escape is pressed. What was kept before
    // stays.
    void keepFrom(QWidget& view);
    void passOn(QWidget& view);                    // gives all of it to the view, and stops keeping
    bool keepsRest = false;                        // what follows a key that led the keyboard elsewhere; else it is dropped
    void drop();
    void takeFrom(KeysAhead& other);               // takes over what that one has kept
    bool isEmpty() const { return events.empty(); }
    bool isAnswer() const;                         // to a question: it ends with Return
    bool hasTab() const;
    std::function<bool()> isWanted;                // asked at each key; false: this key and all later ones go to the view

    static KeysAhead* keeper(const QWidget& view); // the one that keeps what is typed into this view now; none: the view gets it
    bool keep(StandardEdit);                       // false: it is not wanted

   private:
    using Event = std::variant<std::unique_ptr<QEvent>, StandardEdit>;
    static const QKeyEvent* pressIn(const Event&); // null: it is something else
    bool eventFilter(QObject*, QEvent*) override;
    void leave();

    QPointer<QWidget> source;
    std::vector<Event> events;
    static inline std::vector<KeysAhead*> keepers; // the newest last
    static inline bool isPassingOn = false;
};

}  // namespace qorv
