// How Qt's key events become keys of ours. Only `keys` and `input` need this.

#pragma once

#include "platform/keys.h"

class QKeyEvent;

namespace qorv {

struct TypedKey {
    Key key = Key::None;
    QString text, base;                            // see InputEvent
};
TypedKey typedKey(const QKeyEvent&);

bool isModifierKey(const QKeyEvent&);              // Shift, Ctrl, Alt, AltGr, Super, Caps Lock and their like
Mods modsAfter(const QKeyEvent&);                  // what is held after a modifier went down or up

}  // namespace qorv
