// Cutting what Git prints for machines. The views point into the output, which must outlive them.

#pragma once

#include "platform/files/paths.h"

#include <QByteArrayView>
#include <QStringList>

#include <cstring>
#include <vector>

namespace qorv::Git {

// Empty fields are kept. With `most`, the last one holds the rest, separators included.
inline std::vector<QByteArrayView> fields(QByteArrayView record, char separator, size_t most = SIZE_MAX) {
    std::vector<QByteArrayView> all;
    if (most < 16) all.reserve(most);
    while (all.size() + 1 < most) {
        const qsizetype end = record.indexOf(separator);
        if (end < 0) break;
        all.push_back(record.first(end));
        record = record.sliced(end + 1);
    }
    all.push_back(record);
    return all;
}

// The pieces of an output made with `-z`; empty ones are dropped.
inline std::vector<QByteArrayView> records(QByteArrayView output, char separator = '\0') {
    std::vector<QByteArrayView> all = fields(output, separator);
    std::erase_if(all, [](QByteArrayView piece) { return piece.isEmpty(); });
    return all;
}

// An output that consists of names alone. They are no text to be repaired.
inline QStringList namesIn(QByteArrayView output, char separator = '\0') {
    const std::vector<QByteArrayView> all = records(output, separator);
    QStringList names;
    names.reserve(qsizetype(all.size()));
    for (const QByteArrayView name : all) names.append(pathFromBytes(name));
    return names;
}

}  // namespace qorv::Git
