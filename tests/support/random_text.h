// Random text files and edits of them, the same in every run.

#pragma once

#include "diff/EditableText.h"

#include <QString>
#include <QStringList>

#include <random>

namespace qorv::test {

using Random = std::mt19937;

inline int upTo(int most, Random& random) { return int(random() % unsigned(most + 1)); }

// Few different lines, so that differences have something to align; every encoding has all of their characters.
inline QString randomLine(Random& random) {
    static const QStringList lines = {"", "}", "a", "\tb c", "    int x = 1;", "é ü", "你好，世界。", "😀 end", "same", "same"};
    return lines[upTo(int(lines.size()) - 1, random)];
}

inline QStringList randomLines(int most, Random& random) {
    QStringList lines = {randomLine(random)};
    for (int count = upTo(most, random); count > 0; --count) lines.append(randomLine(random));
    return lines;
}

inline TextFormat randomFormat(Random& random) {
    static const QList<TextFormat> formats = {
        {Encoding::Utf8, false},         {Encoding::Utf8, true},
        {Encoding::Utf16LE, true}, {Encoding::Utf16BE, true},
        {Encoding::Gb18030, false},
    };
    TextFormat format = formats[upTo(int(formats.size()) - 1, random)];
    format.newline = upTo(1, random) ? "\r\n" : "\n";
    format.finalNewline = upTo(1, random);
    return format;
}

// One file in three mixes its line endings.
inline QByteArray randomFile(const QStringList& lines, const TextFormat& format, Random& random) {
    std::optional<QList<bool>> crlf;
    if (upTo(2, random) == 0) {
        crlf.emplace();
        for (qsizetype i = 0; i < lines.size(); ++i) crlf->append(upTo(1, random));
    }
    return *EditableText::encode(lines, format, crlf);
}

}  // namespace qorv::test
