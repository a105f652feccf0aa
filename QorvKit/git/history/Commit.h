// One commit, as every list of commits holds it.

#pragma once

#include <QDateTime>
#include <QString>
#include <QStringList>

namespace qorv {

struct Commit {
    QString hash;
    QStringList parents = {};                      // first parent first; none: a root commit
    QString author = {};
    QString email = {};
    QDateTime date = {};                           // when it was written, not when it was committed
    QStringList refs = {};                         // "HEAD -> refs/heads/main", "tag: refs/tags/v1", "refs/remotes/origin/main"
    QString subject = {};                          // as it is shown, and so are the names: see `shownLine`
    QString body = {};                             // empty when the list was read without bodies

    bool operator==(const Commit&) const = default;
};

}  // namespace qorv

Q_DECLARE_TYPEINFO(qorv::Commit, Q_RELOCATABLE_TYPE);  // lists of 50,000 grow without touching each
