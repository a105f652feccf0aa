// Pictures from bytes. The bytes come from strangers: the format is fixed by their first ones, a small file that claims a huge
// picture is refused, and an SVG loads nothing. Any thread; big ones take their time, so decode on a worker and keep the result.
// Bytes come from `files::read` with a limit.

#pragma once

#include <QByteArray>
#include <QImage>
#include <QList>
#include <QSize>
#include <QString>

#include <optional>

namespace qorv {

enum class ImageFormat { Unknown, Png, Jpeg, Gif, WebP, Tiff, Bmp, Ico, Icns, Svg, Heic, Avif, Pdf };

ImageFormat imageFormat(QByteArrayView bytes);     // by the first bytes
bool canDecode(ImageFormat);                       // Heic, Avif and Pdf are known but not read

struct ImageInfo {
    ImageFormat format = ImageFormat::Unknown;
    QSize size = {};                               // of the largest, in pixels as shown; empty when we cannot read the format
    double resolution = 72;                        // dots per inch; 143 and more means "drawn for ratio 2"
};
std::optional<ImageInfo> imageInfo(const QByteArray&);         // without decoding; nothing when it is no picture
std::optional<double> imageResolution(QByteArrayView);         // as a PNG or JPEG file itself says, horizontally

inline constexpr qint64 usualPixels = 32'000'000;  // 128 MB
// The largest image of the file, upright, scaled down to `mostPixels`, never enlarged. Nothing when it cannot be read or
// when its format is not among `allowed` (none given: all but SVG).
std::optional<QImage> decodeImage(const QByteArray&, qint64 mostPixels = usualPixels, const QList<ImageFormat>& allowed = {});

QImage drawSvg(const QByteArray&, QSize pixels);   // fitted and centred, transparent ground; null when it is no SVG
QImage drawOwnSvg(const QByteArray&, QSize pixels);    // the same in half the time, for those that come with the program
// Qt would load any picture whose path the file names. Left are references into the file itself and raster pictures that it
// carries; entities are gone. Empty when it is no XML, or so nested that drawing it would take for ever.
QByteArray withoutReferences(const QByteArray& svg);

QImage scaledImage(const QImage&, QSize pixels);   // smooth
QByteArray pngBytes(const QImage&);

}  // namespace qorv
