// What the first bytes of a file tell of a possible icon, whatever its name says.

#pragma once

#include "platform/drawing/images.h"

namespace qorv {

struct IconHeader {
    ImageFormat format;
    std::optional<QSize> size = {};                // of the largest picture; none: not told in the beginning of such files
    bool operator==(const IconHeader&) const = default;
};

std::optional<IconHeader> iconHeader(const QByteArray& firstBytes);      // none: no format that icons have

}  // namespace qorv
