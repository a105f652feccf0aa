// Limits of lines, which are counted in UTF-8 though texts are kept in UTF-16.

#pragma once

#include "platform/text/text.h"

namespace qorv {

// Mostly told without counting, which would be felt in a megabyte: a unit takes one to three bytes.
inline bool isLongerInUTF8(QStringView text, qsizetype bytes) {
    return text.size() > bytes || (3 * text.size() > bytes && utf8Length(text) > bytes);
}

}  // namespace qorv
