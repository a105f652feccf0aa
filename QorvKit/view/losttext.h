// Whoever loses the text that he writes in, since its file, shell or field has gone, types on before he sees it. What he types
// was meant for that text: it ticks, deletes, opens and changes nothing in the view that has got the keyboard instead.

#pragma once

class QWidget;

namespace qorv::view {

bool canBeWrittenIn(QWidget&);                     // now: not a text that is only read
// Until its user goes there: by a click, or by Tab, an arrow or Escape after a moment without keys. Commands work all the time.
void keepTypingFrom(QWidget& heir);
bool isKeptFromTyping(const QWidget&);
bool isTypedOn(const QWidget& heir);               // somebody is in the midst of what is kept from it

}  // namespace qorv::view
