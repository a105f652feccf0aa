// How the user wants files to be committed where that differs from the default.

#pragma once

#include "git/committing/SeenChange.h"

#include <QHash>
#include <QString>

namespace qorv {

struct CommitChoices {
    QHash<QString, bool> ticks;  // by path; a file that is not ticked stays out, whatever is changed in it later
    // By path, the changes that stay out, wholly or in some lines. One that has left the file for now, say into a stash, is
    // remembered (`awaySince`); until it is back, the tick of its file doesn't count.
    QHash<QString, SeenChange> leftOut;
    // By path, what the last commit has left out. The next commit takes these lines; if the last one is amended, they stay out of
    // it.
    QHash<QString, SeenChange> leftOutOfLast = {};

    // For when something else is chosen for the file, or it is committed. What is away, say in a stash, is still remembered.
    void forgetLeftOut(const QString& path) {
        if (!leftOut.contains(path)) return;
        const QList<SeenChange> away = leftOut.value(path).allAway();
        if (away.isEmpty()) leftOut.remove(path);
        else leftOut[path] = {.waiting = away};
    }

    bool operator==(const CommitChoices&) const = default;
    bool isEmpty() const { return ticks.isEmpty() && leftOut.isEmpty() && leftOutOfLast.isEmpty(); }
    bool isSharedWith(const CommitChoices& other) const {                // quick, however many there are
        return ticks.isSharedWith(other.ticks) && leftOut.isSharedWith(other.leftOut) &&
               leftOutOfLast.isSharedWith(other.leftOutOfLast);
    }
};

}  // namespace qorv
