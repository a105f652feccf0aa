// What somebody types, by keys or by an input method, into a text that is not there yet. It waits, in
// its order, until the text can take it.

#pragma once

#include <QList>
#include <QObject>
#include <QPointer>
#include <QWidget>

#include <functional>
#include <memory>
#include <vector>

namespace qorv {

class KeysAhead : public QObject {
   public:
    void keepFrom(QWidget& view);                  // which has the keyboard, until that goes elsewhere; adds to what was kept
    void passOn(QWidget& view);                    // unless nobody waits any more; ends it, as Escape does
    void drop();
    std::function<bool()> isWanted;                // asked at each key; false: it goes to the view after all, as do the next

   private:
    bool eventFilter(QObject*, QEvent*) override;
    void leave();

    QPointer<QWidget> source;
    std::vector<std::unique_ptr<QEvent>> events;
    static inline bool isPassingOn = false;
};

}  // namespace qorv
