// Files beyond these are only read: nobody edits them by hand, and every key would take long.

#pragma once

#include <QStringList>

namespace qorv {

inline constexpr qint64 mostEditedBytes = 4 << 20;

struct EditLimits {
    qint64 bytes = mostEditedBytes, lineBytes = 6000;          // in UTF-8

    // No limits if a text that was typed here is beyond them already: otherwise the user could not take away again what was
    // pasted.
    static EditLimits with(const QStringList& typed);
};

}  // namespace qorv
