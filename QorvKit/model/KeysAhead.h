// What somebody types into a text that is not there yet. It waits, in its order, until the text can take it.

#pragma once

#include <QList>
#include <QObject>
#include <QPointer>
#include <QWidget>

#include <memory>
#include <vector>

namespace qorv {

class KeysAhead : public QObject {
   public:
    void keepFrom(QWidget& view);                  // which has the keyboard; ends when that goes elsewhere, or with Escape
    void passOn(QWidget& view);                    // ends it
    void drop();

   private:
    bool eventFilter(QObject*, QEvent*) override;

    QPointer<QWidget> source;
    std::vector<std::unique_ptr<QEvent>> events;
};

}  // namespace qorv
