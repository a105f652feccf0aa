// The small labels on a commit that tell which branches and tags point at it.

#pragma once

#include <QList>
#include <QString>
#include <QStringList>

namespace qorv {

struct RefLabel {
    enum class Kind { head, local, remote, tag, other };   // head: what is checked out, "HEAD" itself when it is detached

    QString ref;                                   // the full name
    QString name;                                  // as shown
    Kind kind = Kind::other;
    QStringList remotes = {};                      // whose branch of the same name is at the same commit

    // In drawing order, from `Commit::refs`. A remote branch beside its local one becomes an entry of `remotes`.
    static QList<RefLabel> labels(const QStringList& decorations);
    bool operator==(const RefLabel&) const = default;
};

}  // namespace qorv
