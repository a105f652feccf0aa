// The lines that differ between two versions of a file, as Git sees them. The user's Git settings play no part.

#pragma once

#include "diff/Hunk.h"
#include "platform/processes/process.h"

#include <QByteArray>
#include <QList>

#include <optional>

namespace qorv::Git {

// Hunks without word highlights; none when Git could not compare. A side that does not exist gives no hunks, nor do equal ones.
// Endings count: CR LF differs from LF.
std::optional<QList<Hunk>> diff(const std::optional<QByteArray>& left, const std::optional<QByteArray>& right,
                                bool ignoreWhitespace, const Environment& environment = {});

// What to tell of two versions without hunks.
QString identityNote(bool sameBytes, bool ignoreWhitespace);

// The hunks of a unified difference without context; none when it says that the files are binary.
std::optional<QList<Hunk>> parseHunks(QByteArrayView output);

}  // namespace qorv::Git
