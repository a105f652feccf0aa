// Which view has the keyboard, and which stands where.

#pragma once

#include "platform/input/keys.h"

#include <QPointF>
#include <QRectF>
#include <QString>

class QWidget;

namespace qorv {

class Window;

// "Has the keyboard" is a matter of its window: it holds also while the window is inactive or a menu is open.
QWidget* focusedView(const Window*);
void giveFocus(QWidget* view);
constexpr auto hasItUnasked = "hasItUnasked";      // a property of views that have got it by themselves; `giveFocus` ends it
bool isPassing(Qt::FocusReason);                   // a menu or another window in front, which takes nothing away
void clearFocus(Window*);
// When a key or a click last gave it to another view, or a click meant the one that has it; in `seconds()`.
double keyboardMovedByUser();
double lastPressedAt();                            // a key or a button, in any window; in `seconds()`
void keyboardAccepted();                           // the user goes on with a view that got it unasked: as good as moving it there
bool focusInside(const QWidget* view);             // it or a view inside it has the keyboard
QString focusName(const Window*);                  // the name of the nearest named view: "tree", "terminal" …
// What runs the command of `wanted` now: a terminal with the keyboard leaves its window other keys, and for some commands none.
// `heardByView`: the view itself listens for them.
Chord keysToPress(const Chord& wanted, const Window*, bool heardByView = false);

QWidget* viewAt(const Window*, QPointF point);     // views that take no clicks are passed over
QPointF mapped(QPointF point, const QWidget* from, const QWidget* to);

}  // namespace qorv
