#include "model/MessageBox.h"

#include "platform/text/text.h"

#include <algorithm>
#include <utility>

namespace qorv {

// The text is written last: views that follow it find all the rest as it will be.

void MessageBox::begin(const Purpose& next, const std::optional<QString>& asked) {
    if (purpose.peek()) end();
    const QString now = text.peek();
    const bool isWritten = asked && now != *asked && !trim(now).isEmpty();
    draft = isWritten ? *asked : now;
    purpose.set(next);
    if (!isWritten) text.set(reworded(next.name()).value_or(next.message));
}

void MessageBox::end() {
    if (!purpose.peek()) return;
    if (isReworded()) reword(purpose.peek()->name(), text.peek());
    purpose.set({});
    text.set(std::exchange(draft, {}));
}

// The next message that somebody has begun below or behind the committed one, while a hook still ran.
static QString withoutStart(const QString& text, const QString& committed) {
    if (!text.startsWith(committed)) return text;
    const auto begin = std::find_if_not(text.begin() + committed.size(), text.end(), [](QChar c) { return c.isSpace(); });
    return text.sliced(begin - text.begin());
}

// The draft that has waited comes below it, so that nothing moves under the caret.
void MessageBox::committed(const QString& message) {
    const QString next = withoutStart(text.peek(), message), waiting = std::exchange(draft, {});
    purpose.set({});
    text.set(next.isEmpty() || waiting.isEmpty() ? next + waiting : next + "\n\n" + waiting);
}

std::optional<QString> MessageBox::reworded(const QString& name) {
    const auto found = rewordings.constFind(name);
    if (found == rewordings.cend()) return {};
    const QString message = *found;
    rewordings.remove(name);
    return message;
}

void MessageBox::reword(const QString& name, const QString& message) {
    constexpr qsizetype most = 50;
    if (rewordings.size() >= most) rewordings.erase(rewordings.begin());
    rewordings[name] = message;
}

bool MessageBox::hasWriter() const { return isBeingWritten.peek() && !trim(text.peek()).isEmpty(); }

bool MessageBox::isReworded() const {
    return purpose.peek() && text.peek() != purpose.peek()->message && !trim(text.peek()).isEmpty();
}

MessageBox::Written MessageBox::written() const {
    Written all{purpose.peek() ? draft : text.peek(), rewordings};
    if (isReworded()) all.reworded[purpose.peek()->name()] = text.peek();
    return all;
}

void MessageBox::restore(const Written& before) {
    rewordings = before.reworded;
    text.set(before.draft);
}

}  // namespace qorv
