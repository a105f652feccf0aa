// For tests: shows views in a host that never comes to the screen, acts on them as a person does, and takes pictures.
// After every action all that is waiting to be rebuilt has been.
//
//     Probe button(Text("Delete").onClick([&] { deleted++; }), {60, 20});
//     button.find("Delete").click();
//     button.picture(2).save("button.png");

#pragma once

#include "view/host.h"

#include <QEvent>
#include <QImage>

namespace qorv::view {

class Probe {
   public:
    Probe(const View&, QSizeF size);
    ~Probe();

    class Found {
       public:
        explicit operator bool() const { return element; }
        QString text() const;
        QRectF frame() const;                      // in the window
        void click(Qt::KeyboardModifiers = {}, int count = 1) const;
        void hover() const;
        void drag(QPointF distance) const;

       private:
        friend class Probe;
        Found(Probe& probe, Element* element) : probe(probe), element(element) {}
        Probe& probe;
        Element* element;
    };
    // By a whole text or label that can be seen; `index` counts those that are alike. With none it tells what there is
    // instead, and nothing can be done with the result.
    Found find(const QString& text, int index = 0);
    bool has(const QString& text) const;
    QStringList texts() const;                     // all that can be seen, in tree order

    void click(QPointF, Qt::KeyboardModifiers = {}, int count = 1, Qt::MouseButton = Qt::LeftButton);
    void hover(QPointF);
    void leave();
    void drag(QPointF from, QPointF to);
    void press(QPointF);                           // and one after the other
    void move(QPointF);
    void release(QPointF);
    void wheel(QPointF at, double notches);        // positive: up
    void press(Qt::Key, Qt::KeyboardModifiers = {}, const QString& text = {});     // to who has the keyboard
    QString toolTip(QPointF) const;

    void resize(QSizeF);
    void settle();
    QImage picture(double ratio = 1);              // with real widgets

    Host& host() { return *widget; }

   private:
    void mouse(QEvent::Type, QPointF, Qt::MouseButton, Qt::MouseButtons, Qt::KeyboardModifiers, int count);
    std::unique_ptr<Host> widget;
    QPointer<QWidget> grabbing;                    // got the press, so it gets what follows
};

}  // namespace qorv::view
