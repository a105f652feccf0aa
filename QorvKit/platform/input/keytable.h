// How Qt's key events become keys of ours. Only `keys` and `input` need this.

#pragma once

#include "platform/input/input.h"

class QKeyEvent;

namespace qorv {

InputEvent inputOf(const QKeyEvent&);              // without window and place
int qtKeyOf(const QString& character);             // of a `Chord`
std::vector<Chord> otherChords(const QKeyEvent&);  // what else the press can mean: some keyboards have digits and signs elsewhere
bool isModifierKey(const QKeyEvent&);              // Shift, Ctrl, Alt, AltGr, Super, Caps Lock and their like

}  // namespace qorv
