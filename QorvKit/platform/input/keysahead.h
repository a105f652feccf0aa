// What somebody types, pastes or takes back, by keys or by an input method, in a text that is not there yet. It waits, in its
// order, until the text can take it, also when the keyboard has gone elsewhere meanwhile.

#pragma once

#include "platform/input/keys.h"

#include <QEvent>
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

    // It has the keyboard. Until that goes elsewhere, or Escape is pressed; adds to what was kept.
    void keepFrom(QWidget& view);
    void passOn(QWidget& view);                    // and keeps no more
    void drop();
    void takeFrom(KeysAhead& other);               // what it has kept
    bool isEmpty() const { return events.empty(); }
    std::function<bool()> isWanted;                // asked at each key; false: it goes to the view after all, as do the next

    static KeysAhead* keeper(const QWidget& view); // that keeps what is typed there now; none: the view gets it
    bool keep(StandardEdit);                       // false: it is not wanted

   private:
    using Event = std::variant<std::unique_ptr<QEvent>, StandardEdit>;
    bool eventFilter(QObject*, QEvent*) override;
    void leave();

    QPointer<QWidget> source;
    std::vector<Event> events;
    static inline std::vector<KeysAhead*> keepers; // the newest last
    static inline bool isPassingOn = false;
};

}  // namespace qorv
