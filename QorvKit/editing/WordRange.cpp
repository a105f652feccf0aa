/*
 * Counts the clicks of a mouse press and finds what a double click selects.
 */
#include "editing/WordRange.h"

#include "diff/WordRuns.h"
#include "platform/input/input.h"

#include <QMouseEvent>

#include <algorithm>

namespace qorv {

int clicksOf(const QMouseEvent& press) {
    const auto* input = currentEvent();
    if (input && input->type == InputEvent::MouseDown) return input->clicks;
    return press.type() == QEvent::MouseButtonDblClick ? 2 : 1;
}

std::pair<int, int> wordRange(const QString& text, int at) {
    if (text.isEmpty()) return {0, 0};
    // A column behind the last character counts as that character: in a text of length 3, column 3
    // becomes 2.
    at = std::clamp(at, 0, int(text.size()) - 1);
    if (wordClassOf(text[at]) != WordClass::Word) return {at, at + 1};
    const Range word = wordRunAt(text, at);
    return {word.from, word.to};
}

}  // namespace qorv
