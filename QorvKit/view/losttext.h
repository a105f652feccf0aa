// When the text in which somebody types disappears, because its file, shell or field has gone, another view gets the keyboard.
// People type on for a moment before they notice. These keys are dropped: in the other view they would tick, delete or open
// something.

#pragma once

class QWidget;

namespace qorv::view {

bool canBeWrittenIn(QWidget&);                     // now: not a text that is only read
// Drops what is typed there, until the user turns to that view: by a click, or by Tab, an arrow or Escape after a pause.
// Commands, such as Ctrl+K, work all the time.
void keepTypingFrom(QWidget& heir);
bool isKeptFromTyping(const QWidget&);
bool isTypedOn(const QWidget& heir);               // the last key was dropped: its user is still in the middle of a word

}  // namespace qorv::view
