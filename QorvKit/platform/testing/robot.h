// Moves the pointer and presses keys just as the window system would, for tests and the test driver. `window` is any shown
// top-level widget, menus included; places are in it. Everything has been handled when a function returns.

#pragma once

#include "platform/input/keys.h"

#include <QPointF>
#include <QString>
#include <QStringList>

class QWidget;

namespace qorv::robot {

void press(QWidget* window, const QString& keys);  // in the notation of the keymap: "⇧⌘K"
void type(QWidget* window, const QString& text);
void pressMenuKey(QWidget* window);                // opens the menu of what has the keyboard
void compose(const QString& composed, const QString& committed = {});  // an input method, into what has the keyboard

void move(QWidget* window, QPointF to);
void click(QWidget* window, QPointF at, int count = 1, Mods = {}, Qt::MouseButton = Qt::LeftButton);
void drag(QWidget* window, QPointF from, QPointF to, Mods = {});
void scroll(QWidget* window, QPointF at, QPointF notches, Mods = {});
void drop(QWidget* window, QPointF at, const QStringList& files);      // from another program

}  // namespace qorv::robot
