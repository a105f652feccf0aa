// The folder that a window of its own was opened for.

#pragma once

#include "platform/location.h"

#include <QList>

namespace qorv {

struct SingleRepository {
    Location folder;                               // as the user named it
    QList<Location> roots;                         // of the repositories that it stands for
    bool inRepository = false;                     // the folder lies in one, not above several

    QString path() const { return folder.path(); }
    bool operator==(const SingleRepository&) const = default;
};

}  // namespace qorv
