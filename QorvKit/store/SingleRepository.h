// The folder that a window of its own was opened for.

#pragma once

#include "platform/files/location.h"

#include <QList>

#include <optional>

namespace qorv {

struct SingleRepository {
    Location folder;                               // as the user named it
    QList<Location> roots;                         // of the repositories that it stands for
    bool inRepository = false;                     // the folder lies in one, not above several

    // None: there is no repository around the local folder, nor down to that depth in it. For workers.
    static std::optional<SingleRepository> find(const Location& folder, int scanDepth);

    QString path() const;                          // names the window: of the repository, or of the folder above several
    bool operator==(const SingleRepository&) const = default;
};

}  // namespace qorv
