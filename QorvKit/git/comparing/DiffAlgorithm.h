// How Git compares two texts. Everybody who shows or counts lines asks here, or a list would tell other numbers than the
// comparison.

#pragma once

#include "platform/processes/process.h"

#include <QStringList>

namespace qorv::Git {

// The best way takes too long in files of very many lines.
inline constexpr qint64 mostForHistogram = 400'000;          // bytes
QString diffAlgorithm(qint64 size);                // of the larger text

QStringList diffOptions(const QString& algorithm, bool ignoreWhitespace);    // without context, whatever the user has set
Environment diffEnvironment(const QString& algorithm, Environment environment = {});

}  // namespace qorv::Git
