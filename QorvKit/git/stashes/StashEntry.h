// One entry of the stash. Its position moves when another one is pushed or dropped, so commands find it by its hash.

#pragma once

#include <QDateTime>
#include <QString>

#include <optional>

namespace qorv {

struct StashEntry {
    QString hash;
    int index = 0;                                 // "stash@{2}"
    QString message = {};                          // "On main: half a feature"
    QDateTime date = {};
    QString base = {};                             // the commit it was made on
    std::optional<QString> untracked = {};         // the commit that holds the untracked files

    std::optional<QString> branch() const;         // it was made on; none: HEAD was detached
    QString shortMessage() const;                  // without the branch
    bool operator==(const StashEntry&) const = default;
};

}  // namespace qorv
