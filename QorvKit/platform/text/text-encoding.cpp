// Text to bytes and back.

#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "platform/text/utf8.h"

#include <QUuid>
#include <QtEndian>

#include <unicode/ucnv.h>
#include <unicode/utf16.h>

#include <cstring>

namespace qorv {

namespace {

// ICU's own converter, since Qt's does not tell of a sequence that is cut off at the end.
class Gb18030Converter {
   public:
    Gb18030Converter() : converter(ucnv_open("gb18030", &status)) {
        // By default ICU puts substitutes for what it cannot convert. With these callbacks it
        // stops and reports a failure instead, in both directions.
        ucnv_setToUCallBack(converter, UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &status);
        ucnv_setFromUCallBack(converter, UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &status);
    }
    ~Gb18030Converter() { ucnv_close(converter); }
    Gb18030Converter(const Gb18030Converter&) = delete;
    Gb18030Converter& operator=(const Gb18030Converter&) = delete;

    std::optional<QString> decode(QByteArrayView bytes) {
        // One unit for each byte is enough, since only sequences of four bytes become a surrogate
        // pair. A buffer filled to the end brings just a warning about the missing terminator,
        // which U_FAILURE lets pass.
        QString text(bytes.size(), Qt::Uninitialized);
        const int length = ucnv_toUChars(converter, reinterpret_cast<char16_t*>(text.data()), int(text.size()), bytes.data(),
                                         int(bytes.size()), &status);
        if (U_FAILURE(status)) return {};
        text.truncate(length);
        return text;
    }
    std::optional<QByteArray> encode(QStringView text) {
        // Four bytes are the longest sequence in GB 18030, so this is room enough for any unit.
        QByteArray bytes(text.size() * 4, Qt::Uninitialized);
        const int length =
            ucnv_fromUChars(converter, bytes.data(), int(bytes.size()), text.utf16(), int(text.size()), &status);
        if (U_FAILURE(status)) return {};
        bytes.truncate(length);
        return bytes;
    }

   private:
    // Must be declared before `converter`: members are initialised in this order, and ucnv_open
    // already reads and writes the status. A failure stays in it and makes later ICU calls return
    // at once, so an object is of no use after one.
    UErrorCode status = U_ZERO_ERROR;
    UConverter* converter;
};

// The callback runs for a broken sequence. It writes nothing and only notes the fact, since the
// whole text is then given up.
std::optional<QString> decodeUtf8(QByteArrayView bytes) {
    bool valid = true;
    QString text = utf8::decode(bytes, [&](char16_t* out, const uchar*, int) {
        valid = false;
        return out;
    });
    if (!valid) return {};
    return text;
}

// `toHost` brings a unit from the byte order of the data into that of the machine. An odd number
// of bytes or an unpaired surrogate gives nothing.
template <quint16 (*toHost)(quint16)>
std::optional<QString> decodeUtf16(QByteArrayView bytes) {
    if (bytes.size() % 2) return {};
    QString text(bytes.size() / 2, Qt::Uninitialized);
    // Copied rather than read in place, because the bytes need not be aligned for 16-bit units.
    std::memcpy(text.data(), bytes.data(), size_t(bytes.size()));
    for (QChar& unit : text) unit = QChar(toHost(unit.unicode()));
    if (!text.isValidUtf16()) return {};
    return text;
}

template <quint16 (*fromHost)(quint16)>
QByteArray encodeUtf16(QStringView text) {
    QByteArray bytes(text.size() * 2, Qt::Uninitialized);
    for (qsizetype i = 0; i < text.size(); i++) {
        const quint16 unit = fromHost(text[i].unicode());
        std::memcpy(bytes.data() + i * 2, &unit, 2);
    }
    return bytes;
}

}  // namespace

// The lenient way: a broken sequence leaves U+FFFD in the text instead of making the call fail.
// The callback returns the place behind what it wrote, where decoding goes on.
QString decode(QByteArrayView bytes) {
    return utf8::decode(bytes, [](char16_t* out, const uchar*, int) {
        *out++ = QChar::ReplacementCharacter;
        return out;
    });
}

std::optional<QString> decode(QByteArrayView bytes, Encoding encoding) {
    switch (encoding) {
        case Encoding::Utf8: return decodeUtf8(bytes);
        case Encoding::Utf16LE: return decodeUtf16<qFromLittleEndian<quint16>>(bytes);
        case Encoding::Utf16BE: return decodeUtf16<qFromBigEndian<quint16>>(bytes);
        // A new converter for each call, so that no earlier failure lingers in its status.
        case Encoding::Gb18030: return Gb18030Converter().decode(bytes);
    }
    return {};
}

std::optional<QByteArray> encode(QStringView text, Encoding encoding) {
    // Checked before the choice of encoding, since toUtf8 would quietly replace an unpaired
    // surrogate and the bytes would no longer stand for the text.
    if (!text.isValidUtf16()) return {};
    switch (encoding) {
        case Encoding::Utf8: return text.toUtf8();
        case Encoding::Utf16LE: return encodeUtf16<qToLittleEndian<quint16>>(text);
        case Encoding::Utf16BE: return encodeUtf16<qToBigEndian<quint16>>(text);
        case Encoding::Gb18030: return Gb18030Converter().encode(text);
    }
    return {};
}

std::u32string scalars(QStringView text) {
    std::u32string result;
    result.reserve(size_t(text.size()));
    for (qsizetype at = 0; at < text.size();) {
        char32_t scalar;
        // Moves `at` by one unit, or by two for a surrogate pair. An unpaired surrogate is passed
        // on as it is.
        U16_NEXT(text.utf16(), at, text.size(), scalar);
        result.push_back(scalar);
    }
    return result;
}

QString text(std::u32string_view scalars) {
    QString result;
    result.reserve(qsizetype(scalars.size()));
    for (const char32_t scalar : scalars) result += QChar::fromUcs4(scalar);
    return result;
}

qsizetype utf8Length(QStringView text) {
    qsizetype length = 0;
    // "a" counts 1, "ü" 2 and "中" 3. Each half of a surrogate pair counts 3 - 1 = 2, so that the
    // pair has its 4 bytes.
    for (const QChar c : text) length += 1 + (c.unicode() >= 0x80) + (c.unicode() >= 0x800) - c.isSurrogate();
    return length;
}

QString cutBytes(QStringView text, qsizetype most) {
    qsizetype end = 0;
    for (qsizetype bytes = 0; end < text.size();) {
        // A pair is measured and taken as one, so the cut never falls between its halves. Of "中中"
        // with 5 bytes allowed, the first stays, as both would need 6.
        const qsizetype units = end + 1 < text.size() && text[end].isHighSurrogate() && text[end + 1].isLowSurrogate() ? 2 : 1;
        bytes += utf8Length(text.sliced(end, units));
        if (bytes > most) break;
        end += units;
    }
    return text.first(end).toString();
}

// For plain ASCII `places` stays empty, since bytes and units then agree. Otherwise it holds twice
// the byte offset of each unit, plus 1 for the second half of a pair, and at last the end. "a😀b"
// gives 0, 2, 7, 10, 12.
Utf8Map::Utf8Map(QStringView text) : length(text.size()) {
    if (!containsNonASCII(text)) return;
    places.reserve(size_t(length) + 1);
    qsizetype offset = 0;
    for (qsizetype i = 0; i < length; i++) {
        const bool insidePair = i > 0 && text[i].isLowSurrogate() && text[i - 1].isHighSurrogate();
        places.push_back(offset * 2 + insidePair);
        offset += utf8Length(text.sliced(i, 1));
    }
    places.push_back(offset * 2);
}

std::optional<qsizetype> Utf8Map::position(qsizetype utf8Offset) const {
    if (utf8Offset < 0) return {};
    if (places.empty()) return utf8Offset <= length ? std::optional(utf8Offset) : std::nullopt;
    // The entries ascend, which the binary search needs. Offsets are looked up doubled, thus even,
    // and cannot meet the odd entry inside a pair. In "a😀b" byte 5 is looked up as 10 and found at
    // unit 3, while byte 3 is looked up as 6, meets 7 and gives nothing.
    const auto found = std::lower_bound(places.begin(), places.end(), utf8Offset * 2);
    if (found == places.end() || *found != utf8Offset * 2) return {};
    return found - places.begin();
}

std::optional<QByteArray> percentDecode(QStringView text) {
    const QByteArray bytes = pathToBytes(text);
    if (!bytes.contains('%')) return bytes;
    QByteArray decoded;
    decoded.reserve(bytes.size());
    for (qsizetype i = 0; i < bytes.size(); i++) {
        if (bytes[i] != '%') {
            decoded += bytes[i];
            continue;
        }
        const QByteArray digits = bytes.mid(i + 1, 2);
        // One bad escape, such as "%4" at the end or "%zz", gives up the whole text; toInt alone
        // would turn "zz" into a zero byte.
        if (digits.size() < 2 || !isxdigit(uchar(digits[0])) || !isxdigit(uchar(digits[1]))) return {};
        decoded += char(digits.toInt(nullptr, 16));
        // Skips the two digits; the loop itself steps over the "%".
        i += 2;
    }
    return decoded;
}

QString percentEncode(QByteArrayView bytes, QByteArrayView kept) {
    constexpr char digits[] = "0123456789ABCDEF";
    QString encoded;
    encoded.reserve(bytes.size());
    for (const char c : bytes) {
        const uchar byte = uchar(c);
        const bool plain = (byte >= '0' && byte <= '9') || (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z');
        // Bytes from 0x80 on are escaped even if `kept` names them, so the result is pure ASCII.
        // 0xE4 becomes "%E4": its upper half is 14, its lower 4.
        if (plain || (byte < 0x80 && kept.contains(c))) {
            encoded += QLatin1Char(c);
        } else {
            encoded += u'%';
            encoded += QLatin1Char(digits[byte >> 4]);
            encoded += QLatin1Char(digits[byte & 15]);
        }
    }
    return encoded;
}

// fromRawData only refers to the bytes, which is enough here because the result is a new array
// made before the call returns.
QByteArray base64(QByteArrayView bytes) { return QByteArray::fromRawData(bytes.data(), bytes.size()).toBase64(); }
QByteArray fromBase64(QByteArrayView text) {
    // With Qt's default options, characters outside the Base64 alphabet are skipped, so bad input
    // gives other bytes and no error.
    return QByteArray::fromBase64(QByteArray::fromRawData(text.data(), text.size()));
}

}  // namespace qorv
