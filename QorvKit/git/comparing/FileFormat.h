// What the viewer can show of a file, by its name.

#pragma once

#include <QString>

namespace qorv {

bool isPicture(const QString& path);
bool isKnownBinary(const QString& path);           // without a reader here, though some look like text at their beginning
qint64 mostShownBytes(const QString& path);

}  // namespace qorv
