/*
 * Reads an image's format and, where its header gives them at fixed places, its width and height,
 * without decoding the picture. `imageFormat` chooses the reader. A PNG or ICO without a usable
 * size gives nothing, whereas a WebP keeps its format with the size left open.
 */
#include "model/IconHeader.h"

#include <QtEndian>

namespace qorv {

namespace {

// A number that is cut off counts as 0.
template <class Number>
uint littleEndian(const QByteArray& bytes, qsizetype at) {
    return at + qsizetype(sizeof(Number)) <= bytes.size() ? qFromLittleEndian<Number>(bytes.constData() + at) : 0;
}

std::optional<IconHeader> pngHeader(const QByteArray& bytes) {
    if (bytes.size() < 24) return {};
    const QSize size(qFromBigEndian<qint32>(bytes.constData() + 16), qFromBigEndian<qint32>(bytes.constData() + 20));
    // Also turns down sides of 2^31 or more, which read as negative.
    if (size.isEmpty()) return {};
    return IconHeader{ImageFormat::Png, size};
}

std::optional<IconHeader> icoHeader(const QByteArray& bytes) {
    const qsizetype count = littleEndian<quint16>(bytes, 4);
    std::optional<QSize> largest;
    // Entries of 16 bytes follow the 6 bytes at the start, so the third begins at 38. One that is
    // cut off ends the search.
    for (qsizetype entry = 6; entry < 6 + 16 * count && entry + 16 <= bytes.size(); entry += 16) {
        // A side has one byte, in which 0 means 256: an entry with 0 and 0 has 65536 pixels and
        // beats one of 48 by 48.
        const auto side = [&](qsizetype at) { return bytes[at] ? uchar(bytes[at]) : 256; };
        const QSize size(side(entry), side(entry + 1));
        if (!largest || size.width() * size.height() > largest->width() * largest->height()) largest = size;
    }
    if (!largest) return {};
    return IconHeader{ImageFormat::Ico, largest};
}

std::optional<QSize> webpSize(const QByteArray& bytes) {
    if (bytes.size() < 25) return {};
    const QByteArray chunk = bytes.sliced(12, 4);
    if (chunk == "VP8L") {
        // Two fields of 14 bits, each one less than the side: 0x7FC1FF holds 511 twice, hence 512
        // by 512.
        const uint sides = littleEndian<quint32>(bytes, 21);
        return QSize(int(sides & 0x3FFF) + 1, int(sides >> 14 & 0x3FFF) + 1);
    }
    if (bytes.size() < 30) return {};
    if (chunk == "VP8 ")
        return QSize(int(littleEndian<quint16>(bytes, 26) & 0x3FFF), int(littleEndian<quint16>(bytes, 28) & 0x3FFF));
    // The sides less one take three bytes each, at 24 and 27. The height is read from 26 and
    // shifted, since four bytes from 27 would need a 31st byte.
    if (chunk == "VP8X")
        return QSize(int(littleEndian<quint32>(bytes, 24) & 0xFFFFFF) + 1, int(littleEndian<quint32>(bytes, 26) >> 8) + 1);
    return {};
}

}  // namespace

std::optional<IconHeader> iconHeader(const QByteArray& firstBytes) {
    const ImageFormat format = imageFormat(firstBytes);
    switch (format) {
        case ImageFormat::Png: return pngHeader(firstBytes);
        case ImageFormat::Ico: return icoHeader(firstBytes);
        case ImageFormat::WebP: return IconHeader{format, webpSize(firstBytes)};
        case ImageFormat::Icns:
        case ImageFormat::Jpeg:
        case ImageFormat::Svg: return IconHeader{format};
        default: return {};
    }
}

}  // namespace qorv
