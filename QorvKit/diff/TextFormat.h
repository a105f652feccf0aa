// How a text file is stored, so that an edited file differs from the old one in the edited lines only.

#pragma once

#include <QString>

namespace qorv {

struct TextFormat {
    enum class Encoding { utf8, utf16LittleEndian, utf16BigEndian, gb18030 };

    Encoding encoding = Encoding::utf8;
    bool bom = false;
    QString newline = QStringLiteral("\n");        // "\n" or "\r\n": the ending wherever no flag of a line says otherwise
    bool finalNewline = false;                     // the last line has an ending too
    bool operator==(const TextFormat&) const = default;
};

}  // namespace qorv
