// Downloads. For connections without Qt's event loop see socket.h.

#pragma once

#include "platform/tasks/tasks.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <chrono>

namespace qorv {

struct Fetch {
    qint64 mostBytes;
    std::chrono::milliseconds deadline{10'000};    // for the whole download
    QStringList types = {};                        // accepted media types, "image/" for all of a kind; empty: any
};

// One GET over http or https with redirects, never from https to http. Anything but status 200 and at least one byte is an
// `Error`. Nothing is kept: no cookies, no cache, no credentials. At most four run at once, first come, first served.
Task<QByteArray> fetch(QString address, Fetch);

}  // namespace qorv
