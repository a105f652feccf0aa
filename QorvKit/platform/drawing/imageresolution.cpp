// Where PNG and JPEG files say how dense they are meant to be shown. Every offset comes from the file and is checked.

#include "platform/drawing/images.h"

#include <QtEndian>

namespace qorv {

namespace {

constexpr double centimetresPerInch = 2.54;

// Numbers from bytes in either order; nothing beyond the end.
struct Numbers {
    QByteArrayView bytes;
    bool littleEndian = false;

    template <class T>
    std::optional<T> at(qsizetype offset) const {
        // The end is tested by subtracting from the size, so a huge offset cannot overflow. In 10
        // bytes a quint32 may start at 6 but not at 7; in fewer than 4 the limit is negative and
        // no offset passes.
        if (offset < 0 || offset > bytes.size() - qsizetype(sizeof(T))) return {};
        return littleEndian ? qFromLittleEndian<T>(bytes.data() + offset) : qFromBigEndian<T>(bytes.data() + offset);
    }
};

// After 8 bytes of signature a PNG is a chain of chunks: length, type, data and checksum, so the
// next one starts length + 12 further on. The header chunk with its 13 bytes of data leads from 8
// to 33. The loop's condition guarantees that length and type can be read.
std::optional<double> pngResolution(QByteArrayView bytes) {
    const Numbers numbers{bytes};
    for (qsizetype at = 8; at + 12 <= bytes.size();) {
        const quint32 length = *numbers.at<quint32>(at);
        const QByteArrayView type = bytes.sliced(at + 4, 4);
        if (type == "IDAT") return {};
        if (type == "pHYs") {
            const auto perMetre = numbers.at<quint32>(at + 8);
            const auto unit = numbers.at<quint8>(at + 16);
            if (!perMetre || unit != 1) return {};
            // From dots per metre to dots per inch: 2835 * 2.54 / 100 is about 72.
            return *perMetre * centimetresPerInch / 100;
        }
        at += qsizetype(length) + 12;
    }
    return {};
}

std::optional<double> exifResolution(QByteArrayView tiff) {
    const Numbers numbers{tiff, tiff.startsWith("II")};
    const auto directory = numbers.at<quint32>(4);
    const auto count = directory ? numbers.at<quint16>(*directory) : std::nullopt;
    std::optional<double> resolution;
    bool isMetric = false;
    for (int i = 0; count && i < *count; i++) {
        const qsizetype entry = qsizetype(*directory) + 2 + 12 * i;
        const auto tag = numbers.at<quint16>(entry);
        if (!tag) return {};
        if (tag == 0x0128) isMetric = numbers.at<quint16>(entry + 8) == 3;
        if (tag == 0x011A) {
            const qsizetype value = numbers.at<quint32>(entry + 8).value_or(0);
            const quint32 above = numbers.at<quint32>(value).value_or(0), below = numbers.at<quint32>(value + 4).value_or(0);
            if (above > 0 && below > 0) resolution = double(above) / below;
        }
    }
    // The unit may be listed after the density, so the conversion waits for the end of the loop.
    // 11811 / 100 per centimetre gives about 300 per inch.
    if (resolution && isMetric) *resolution *= centimetresPerInch;
    return resolution;
}

std::optional<double> jpegResolution(QByteArrayView bytes) {
    const Numbers numbers{bytes};
    for (qsizetype at = 2; at + 4 <= bytes.size();) {
        const int marker = *numbers.at<quint16>(at), length = *numbers.at<quint16>(at + 2);
        if (marker < 0xFFC0 || marker == 0xFFDA || length < 2) return {};          // the picture itself begins
        const QByteArrayView segment = bytes.sliced(at + 4, std::min<qsizetype>(length - 2, bytes.size() - at - 4));
        if (marker == 0xFFE0 && segment.startsWith("JFIF") && segment.size() >= 12) {
            const int unit = segment[7];
            const double density = *Numbers{segment}.at<quint16>(8);
            // With any other unit the numbers are only a ratio of width to height, so the search
            // goes on and may still find an Exif segment.
            if (unit == 1 && density > 0) return density;
            if (unit == 2 && density > 0) return density * centimetresPerInch;
        }
        if (marker == 0xFFE1 && segment.startsWith({"Exif\0\0", 6})) return exifResolution(segment.sliced(6));
        // The length counts its own two bytes but not the two of the marker: a segment at 2 with
        // length 16 is followed by one at 20.
        at += 2 + length;
    }
    return {};
}

}  // namespace

std::optional<double> imageResolution(QByteArrayView bytes) {
    switch (imageFormat(bytes)) {
        case ImageFormat::Png: return pngResolution(bytes);
        case ImageFormat::Jpeg: return jpegResolution(bytes);
        default: return {};
    }
}

}  // namespace qorv
