// Lists that run beside the lines of a text follow its edits with this.

#pragma once

#include <QList>

#include <algorithm>

namespace qorv {

// Puts `inserted` in the place of `removed` entries from `at` on; moves the rest at most once.
template <class T>
void splice(QList<T>& list, qsizetype at, qsizetype removed, const QList<T>& inserted) {
    qsizetype added = inserted.size();
    if (added > removed) list.insert(at + removed, added - removed, T());
    if (added < removed) list.remove(at + added, removed - added);
    std::copy(inserted.begin(), inserted.end(), list.begin() + at);
}

}  // namespace qorv
