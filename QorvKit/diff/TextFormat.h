// How a text file is stored, so that an edited file differs from the old one in the edited lines only.

#pragma once

#include "platform/text/text.h"

#include <QByteArrayView>
#include <QString>

#include <algorithm>

namespace qorv {

struct TextFormat {
    Encoding encoding = Encoding::Utf8;
    bool bom = false;
    QString newline = QStringLiteral("\n");        // "\n" or "\r\n": the ending wherever no flag of a line says otherwise
    bool finalNewline = false;                     // the last line has an ending too
    bool operator==(const TextFormat&) const = default;
};

// By its mark. The lines of such a text cannot be cut as bytes.
inline bool isUTF16(QByteArrayView bytes) { return bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF"); }

// So much of a file tells whether it is binary, which Git says of any with a zero byte there. UTF-16 with its mark is text.
inline constexpr qsizetype probedBytes = 8000;
inline bool isBinary(QByteArrayView bytes) {
    return !isUTF16(bytes) && bytes.first(std::min(bytes.size(), probedBytes)).contains('\0');
}

}  // namespace qorv
