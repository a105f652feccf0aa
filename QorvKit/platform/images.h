// Pictures from bytes. The bytes come from strangers: the format is fixed by their first ones, a small file that claims a huge
// picture is refused, and an SVG loads nothing. Any thread; big ones take their time, so decode on a worker and keep the result.
// Bytes come from `files::read` with a limit.

#pragma once

#include <QByteArray>
#include <QImage>
#include <QSize>

#include <optional>

namespace qorv {

enum class ImageFormat { Unknown, Png, Jpeg, Gif, WebP, Tiff, Bmp, Ico, Icns, Svg, Heic, Avif, Pdf };
using ImageFormats = std::initializer_list<ImageFormat>;

ImageFormat imageFormat(QByteArrayView bytes);     // by the first bytes
bool canDecode(ImageFormat);                       // Heic, Avif and Pdf are known but not read
QString formatName(ImageFormat);                   // "PNG"

struct ImageInfo {
    ImageFormat format = ImageFormat::Unknown;
    int count = 1;                                 // images in the file
    QSize size = {};                               // in pixels, as shown: orientation applied
    double resolution = 72;                        // dots per inch; 143 and more means "drawn for ratio 2"
};
std::optional<ImageInfo> imageInfo(const QByteArray&);         // without decoding; nothing when it is no picture we can read

inline constexpr qint64 usualPixels = 64'000'000;
// The largest image of the file, upright, scaled down to `mostPixels`, never enlarged. Nothing when it cannot be read or
// when its format is not among `allowed` (none given: all but SVG).
std::optional<QImage> decodeImage(const QByteArray&, qint64 mostPixels = usualPixels, ImageFormats allowed = {});

QImage drawSvg(const QByteArray&, QSize pixels);   // fitted and centred, transparent ground; null when it is no SVG
QByteArray withoutReferences(QByteArray svg);      // only "data:" and "#" are left, and no entities

QImage scaledImage(const QImage&, QSize pixels);   // smooth
QImage enlarged(const QImage&, int times);         // hard edges
QByteArray pngBytes(const QImage&);

}  // namespace qorv
