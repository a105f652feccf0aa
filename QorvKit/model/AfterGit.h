// What has become of a text that was saved while somebody else's Git worked in its file. A stash reads all files, and sets them
// back a moment later: what was saved in between would be in no file and in no stash.

#pragma once

#include "platform/files/location.h"

#include <QByteArrayList>

namespace qorv {

struct AfterGit {
    enum class State {
        Working,  // Git is still there
        Stashed,  // the file will hold `bytes` when the stash is taken back
        Final,
    };
    State state = State::Working;
    QByteArray bytes = {};                         // of the file

    // Blocks. `versions`: what was saved last, and what the file held before.
    static AfterGit look(const QString& path, const QByteArrayList& versions, const Location& root);
};

}  // namespace qorv
