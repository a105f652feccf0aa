// A file that the viewer has shown lately.

#pragma once

#include <QString>
#include <QUuid>

namespace qorv {

struct RecentFile {
    QUuid projectID;
    QString path;
    bool operator==(const RecentFile&) const = default;
};

}  // namespace qorv
