// One step through UTF-8, for everything that reads it by hand: text, paths, the terminal.

#pragma once

#include <QByteArrayView>
#include <QString>

namespace qorv::utf8 {

// The character that begins at a place, or the longest piece there that no character can begin with.
struct Step {
    char32_t scalar;
    int length;
    bool valid;
};

inline Step step(const uchar* at, const uchar* end) {
    const uchar lead = *at;
    if (lead < 0x80) return {lead, 1, true};
    if (lead < 0xC2 || lead > 0xF4) return {0, 1, false};
    const int length = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    // The second byte decides about overlong forms, surrogates and what lies beyond U+10FFFF.
    uchar lowest = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
    uchar highest = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
    char32_t scalar = lead & (0x7F >> length);
    for (int i = 1; i < length; i++) {
        if (at + i == end || at[i] < lowest || at[i] > highest) return {0, i, false};
        scalar = scalar << 6 | (at[i] & 0x3F);
        lowest = 0x80;
        highest = 0xBF;
    }
    return {scalar, length, true};
}

// Decodes everything; `repair(out, at, length)` writes at most `length` units for an ill-formed piece and returns the new end.
template <class Repair>
QString decode(QByteArrayView bytes, Repair repair) {
    // Qt's decoder is several times faster, and right about sound bytes without a byte-order mark.
    if (!bytes.startsWith("\xEF\xBB\xBF")) {
        const QString text = QString::fromUtf8(bytes);
        if (!text.contains(QChar::ReplacementCharacter)) return text;
    }
    QString text(bytes.size(), Qt::Uninitialized);
    auto* const begin = reinterpret_cast<char16_t*>(text.data());
    char16_t* out = begin;
    const auto* at = reinterpret_cast<const uchar*>(bytes.data());
    for (const uchar* const end = at + bytes.size(); at < end;) {
        const Step next = step(at, end);
        if (!next.valid) {
            out = repair(out, at, next.length);
        } else if (next.scalar < 0x10000) {
            *out++ = char16_t(next.scalar);
        } else {
            *out++ = QChar::highSurrogate(next.scalar);
            *out++ = QChar::lowSurrogate(next.scalar);
        }
        at += next.length;
    }
    text.truncate(out - begin);
    return text;
}

}  // namespace qorv::utf8
