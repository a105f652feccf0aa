/*
 * Recognises picture files by their first bytes and turns them into images that are quick to
 * paint, within a limit of pixels. imageFormat decides first; imageInfo and decodeImage then go
 * one of two ways. SVG passes through withoutReferences into QSvgRenderer, the other readable
 * formats through a Reader that is told the format and moves to the largest image. Formats without
 * a Qt name stop at canDecode, which has to be asked before a Reader is made.
 */
#include "platform/drawing/images.h"

#include "platform/text/numbers.h"

#include <QBuffer>
#include <QImageReader>
#include <QSvgRenderer>

namespace qorv {

namespace {

struct KnownFormat {
    ImageFormat format;
    const char* qtName;                            // none: not read
};
constexpr KnownFormat knownFormats[] = {
    {ImageFormat::Png, "png"},    {ImageFormat::Jpeg, "jpeg"},  {ImageFormat::Gif, "gif"},   {ImageFormat::WebP, "webp"},
    {ImageFormat::Tiff, "tiff"},  {ImageFormat::Bmp, "bmp"},    {ImageFormat::Ico, "ico"},   {ImageFormat::Icns, "icns"},
    {ImageFormat::Svg, "svg"},    {ImageFormat::Heic, nullptr}, {ImageFormat::Avif, nullptr}, {ImageFormat::Pdf, nullptr},
};

// Null for Unknown, which has no row in the table.
const KnownFormat* known(ImageFormat format) {
    const auto* found = std::find_if(std::begin(knownFormats), std::end(knownFormats),
                                     [&](const KnownFormat& known) { return known.format == format; });
    return found == std::end(knownFormats) ? nullptr : found;
}

// Only the first 4096 bytes are searched, so an SVG whose root element comes later, after a long
// comment for instance, is not recognised. A byte order mark and white space may come first.
bool looksLikeSvg(QByteArrayView bytes) {
    const QByteArray head = bytes.first(std::min<qsizetype>(bytes.size(), 4096)).toByteArray();
    QByteArray start = head.startsWith("\xEF\xBB\xBF") ? head.sliced(3) : head;
    start = start.trimmed();
    return start.startsWith("<svg") || ((start.startsWith("<?xml") || start.startsWith("<!")) && start.contains("<svg"));
}

ImageFormat isoMediaFormat(QByteArrayView brand) {
    if (brand == "avif" || brand == "avis") return ImageFormat::Avif;
    for (const char* heic : {"heic", "heix", "hevc", "heim", "heis", "mif1", "msf1"}) {
        if (brand == heic) return ImageFormat::Heic;
    }
    return ImageFormat::Unknown;
}

// Reads the images of a file whose format is known, and nothing but that format.
struct Reader {
    // Declared before the reader and so destroyed after it, because the reader keeps a pointer to
    // it.
    QBuffer buffer;
    QImageReader reader;

    Reader(const QByteArray& bytes, ImageFormat format) {
        buffer.setData(bytes);
        buffer.open(QIODevice::ReadOnly);
        reader.setAutoDetectImageFormat(false);
        // Needs a format for which canDecode is true: for Unknown, `known` returns null.
        reader.setFormat(known(format)->qtName);
        reader.setDevice(&buffer);
        reader.setAutoTransform(true);
    }

    // Icons come in several sizes, which their handlers tell only after a jump, or, for ICNS, not before the picture is read.
    QSize moveToLargest() {
        // No more than 64 images are looked at, however many the file claims to hold.
        const int count = std::min(reader.imageCount(), 64);
        if (count < 2) return reader.size();
        const auto currentSize = [&] { return reader.size().isValid() ? reader.size() : reader.read().size(); };
        QSize largest = currentSize();
        int best = 0;
        for (int i = 1; i < count && reader.jumpToImage(i); i++) {
            const QSize size = currentSize();
            // Areas are multiplied in 64 bits, as an int could overflow. Among equal sizes the
            // first stays: 16, 32, 32 gives index 1.
            if (qint64(size.width()) * size.height() <= qint64(largest.width()) * largest.height()) continue;
            largest = size;
            best = i;
        }
        reader.jumpToImage(best);
        return largest;
    }
};

// Both sides shrink by the root of the ratio, and dropping the fractions keeps the product under
// the limit: 8000 x 6000 at 32 million pixels has the factor 0.816 and becomes 6531 x 4898. An
// invalid size of -1 x -1 counts as one pixel and comes back unchanged.
QSize boundedSize(QSize size, qint64 mostPixels) {
    const double pixels = double(size.width()) * size.height();
    if (pixels <= double(mostPixels)) return size;
    const double factor = std::sqrt(double(mostPixels) / pixels);
    return QSize(int(size.width() * factor), int(size.height() * factor)).expandedTo({1, 1});
}

QImage fastToPaint(QImage image) {
    return std::move(image).convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
}

}  // namespace

ImageFormat imageFormat(QByteArrayView bytes) {
    const auto hasAt = [&](qsizetype at, QByteArrayView part) {
        return bytes.size() >= at + part.size() && bytes.sliced(at, part.size()) == part;
    };
    if (hasAt(0, "\x89PNG\r\n\x1A\n")) return ImageFormat::Png;
    if (hasAt(0, "\xFF\xD8\xFF")) return ImageFormat::Jpeg;
    if (hasAt(0, "GIF87a") || hasAt(0, "GIF89a")) return ImageFormat::Gif;
    if (hasAt(0, "RIFF") && hasAt(8, "WEBP")) return ImageFormat::WebP;
    // Signatures that contain zero bytes state their length, because a view made from a bare
    // literal ends at the first zero.
    if (hasAt(0, {"II*\0", 4}) || hasAt(0, {"MM\0*", 4})) return ImageFormat::Tiff;
    if (hasAt(0, "BM") && hasAt(6, {"\0\0\0\0", 4})) return ImageFormat::Bmp;
    if (hasAt(0, {"\0\0\1\0", 4})) return ImageFormat::Ico;
    if (hasAt(0, "icns")) return ImageFormat::Icns;
    if (hasAt(0, "%PDF-")) return ImageFormat::Pdf;
    if (hasAt(4, "ftyp") && bytes.size() >= 12) return isoMediaFormat(bytes.sliced(8, 4));
    // Comes last because it searches text instead of comparing a fixed signature.
    return looksLikeSvg(bytes) ? ImageFormat::Svg : ImageFormat::Unknown;
}

bool canDecode(ImageFormat format) { return known(format) && known(format)->qtName; }

std::optional<ImageInfo> imageInfo(const QByteArray& bytes) {
    ImageInfo info{.format = imageFormat(bytes)};
    if (info.format == ImageFormat::Unknown) return {};
    if (!canDecode(info.format)) return info;
    if (info.format == ImageFormat::Svg) {
        const QSvgRenderer renderer(withoutReferences(bytes));
        if (!renderer.isValid()) return {};
        info.size = renderer.defaultSize();
        return info;
    }
    Reader file(bytes, info.format);
    if (!file.reader.canRead()) return {};
    info.size = file.moveToLargest();
    // size() is the size before the turn that read() applies. This bit is set in all four
    // transformations with a quarter turn, so a stored 4000 x 3000 is reported as 3000 x 4000.
    if (file.reader.transformation() & QImageIOHandler::TransformationRotate90) info.size.transpose();
    info.resolution = imageResolution(bytes).value_or(info.resolution);
    return info;
}

std::optional<QImage> decodeImage(const QByteArray& bytes, qint64 mostPixels, const QList<ImageFormat>& allowed) {
    const ImageFormat format = imageFormat(bytes);
    const bool isAllowed = allowed.isEmpty() ? format != ImageFormat::Svg : allowed.contains(format);
    if (!isAllowed || !canDecode(format)) return {};
    if (format == ImageFormat::Svg) {
        const auto info = imageInfo(bytes);
        QImage drawn = info ? drawSvg(bytes, boundedSize(info->size, mostPixels)) : QImage();
        return drawn.isNull() ? std::nullopt : std::optional(drawn);
    }
    Reader file(bytes, format);
    const QSize size = file.moveToLargest();
    const QSize bounded = boundedSize(size, mostPixels);
    // Set before reading, so that a handler able to scale while it decodes need not build the full
    // picture.
    if (bounded != size) file.reader.setScaledSize(bounded);
    QImage image = file.reader.read();
    if (image.isNull()) return {};
    return fastToPaint(scaledImage(image, boundedSize(image.size(), mostPixels)));     // not every file tells its size before
}

QImage drawSvg(const QByteArray& bytes, QSize pixels) {
    return pixels.isEmpty() ? QImage() : drawOwnSvg(withoutReferences(bytes), pixels);
}

// Renders the bytes as they are, references included; drawSvg removes those first.
QImage drawOwnSvg(const QByteArray& bytes, QSize pixels) {
    if (pixels.isEmpty()) return {};
    QSvgRenderer renderer(bytes);
    if (!renderer.isValid()) return {};
    renderer.setAspectRatioMode(Qt::KeepAspectRatio);
    QImage picture(pixels, QImage::Format_ARGB32_Premultiplied);
    if (picture.isNull()) return {};
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    renderer.render(&painter, QRectF(QPointF(), QSizeF(pixels)));
    return picture;
}

QImage scaledImage(const QImage& image, QSize pixels) {
    return image.size() == pixels ? image : image.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

QByteArray pngBytes(const QImage& image) {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "PNG");
    return bytes;
}

}  // namespace qorv
