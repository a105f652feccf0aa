/*
 * Checks how pictures are recognised, measured, scaled and refused, with input that is built in
 * memory. Flat images are encoded as PNG or JPEG, and the helpers then put bytes around them by
 * hand: a camera's note, an icon directory or SVG markup. The results go to imageInfo and
 * imageResolution, which read the claims of a header, and to decodeImage and drawSvg, which make
 * pixels.
 */
#include "platform/drawing/images.h"

#include "support/application.h"
#include "support/effort.h"
#include "support/folder.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QtEndian>

using namespace qorv;

namespace {

QImage plain(QSize size, QColor color) {
    QImage image(size, QImage::Format_RGB32);
    image.fill(color);
    return image;
}

QByteArray jpegBytes(const QImage& image) {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "JPEG", 95);
    return bytes;
}

// The type decides the number of bytes, so callers name it: big<quint16>(6) gives 00 06, a quint32
// would give four bytes.
template <class T>
QByteArray big(T value) {
    QByteArray bytes(sizeof(T), 0);
    qToBigEndian(value, bytes.data());
    return bytes;
}

// A camera's note that the picture lies on its side and has 300 dots per inch.
QByteArray turnedJpeg(QImage image) {
    QByteArray bytes = jpegBytes(image);
    // The length is given because the literal holds a zero byte. Offsets count from "MM": the
    // directory begins at 8 and takes 2 + 2 * 12 + 4 = 30 bytes, so the fraction 300/1 lies at 38,
    // as the second entry says.
    const QByteArray tiff = QByteArray("MM\0*", 4) + big<quint32>(8) + big<quint16>(2)                                   //
                            + big<quint16>(0x0112) + big<quint16>(3) + big<quint32>(1) + big<quint16>(6) + big<quint16>(0)  //
                            + big<quint16>(0x011A) + big<quint16>(5) + big<quint32>(1) + big<quint32>(38)                //
                            + big<quint32>(0) + big<quint32>(300) + big<quint32>(1);
    const QByteArray segment = QByteArray("Exif\0\0", 6) + tiff;
    // The segment goes right behind the two bytes that open a JPEG. Its length field counts
    // itself, hence the 2 added.
    return bytes.insert(2, big<quint16>(0xFFE1) + big<quint16>(quint16(segment.size() + 2)) + segment);
}

QByteArray icon(std::initializer_list<int> sizes) {
    QByteArray head("\0\0\1\0", 4), pictures;
    head += char(sizes.size());
    head += '\0';
    for (int size : sizes) {
        const QByteArray png = pngBytes(plain({size, size}, Qt::red));
        QByteArray entry(16, 0);
        entry[0] = entry[1] = char(size);
        entry[4] = 1;
        entry[6] = 32;
        qToLittleEndian<quint32>(quint32(png.size()), entry.data() + 8);
        // Pictures follow the head of 6 bytes and one entry of 16 for each size. With three sizes
        // the first lies at 54. The offset is taken before this picture is appended, so it points
        // at its beginning.
        qToLittleEndian<quint32>(quint32(6 + 16 * sizes.size() + pictures.size()), entry.data() + 12);
        head += entry;
        pictures += png;
    }
    return head + pictures;
}

// The box of 8 by 8 matches the size the tests draw at, which makes one unit one pixel.
QByteArray svgWith(const QByteArray& content) {
    const QByteArray names = "xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\"";
    return "<svg " + names + " viewBox=\"0 0 8 8\">" + content + "</svg>";
}

bool hasRed(const QImage& image) {
    for (int y = 0; y < image.height(); y++) {
        for (int x = 0; x < image.width(); x++) {
            // The bounds leave room for colours that scaling or smoothing has shifted a little.
            if (const QRgb pixel = image.pixel(x, y); qRed(pixel) > 200 && qGreen(pixel) < 50) return true;
        }
    }
    return false;
}

TEST(Svg, LoadsNoFiles) {
    test::application();
    const test::Folder folder;
    const QByteArray red = pngBytes(plain({8, 8}, Qt::red));
    folder.write("red.png", red);
    const QByteArray path = folder.path("red.png").toUtf8();
    const auto drawing = [](const QByteArray& address) {
        return svgWith("<image width=\"8\" height=\"8\" xlink:href=\"" + address + "\"/>");
    };
    // An embedded picture does show. Without this, the missing red below could just mean that
    // images are not drawn at all.
    EXPECT_TRUE(hasRed(drawSvg(drawing("data:image/png;base64," + red.toBase64()), {8, 8})));
    const QByteArray cases[] = {
        drawing(path),
        drawing("file://" + path),
        drawing("&#47;" + path.sliced(1)),
        "<!DOCTYPE svg [<!ENTITY file \"" + path + "\">]>" + drawing("&file;"),
        drawing("data:image/svg+xml;base64," + drawing(path).toBase64()),
    };
    for (const QByteArray& svg : cases) EXPECT_FALSE(hasRed(drawSvg(svg, {8, 8}))) << svg.toStdString();
}

TEST(Svg, DrawsGradientsAndRepeatedShapesStill) {
    test::application();
    const QByteArray svg = svgWith(R"svg(
        <defs>
          <linearGradient id="g"><stop offset="0" stop-color="#f00"/></linearGradient>
          <rect id="r" width="2" height="8" fill="url(#g)"/>
        </defs>
        <use xlink:href="#r" x="6"/>)svg");
    const QImage image = drawSvg("<?xml version=\"1.0\"?>" + svg, {8, 8});
    // The shape is 2 wide and moved by 6, so it covers columns 6 and 7. Column 1 stays
    // transparent, and a gradient with a single stop fills with that colour.
    EXPECT_EQ(image.pixelColor(7, 4), QColor(Qt::red));
    EXPECT_EQ(image.pixelColor(1, 4).alpha(), 0);
}

TEST(Svg, EndlessRepetitionIsRefused) {
    QByteArray groups = "<g id=\"a0\"><rect width=\"1\" height=\"1\"/></g>";
    // Each group uses the one before it ten times, so the last, "a11", stands for 10^11 rectangles
    // in a few kilobytes. An empty result means refusal.
    for (int i = 1; i < 12; i++) {
        const QByteArray use = "<use xlink:href=\"#a" + QByteArray::number(i - 1) + "\"/>";
        groups += "<g id=\"a" + QByteArray::number(i) + "\">" + use.repeated(10) + "</g>";
    }
    EXPECT_TRUE(withoutReferences(svgWith(groups)).isEmpty());
}

TEST(Images, TheFirstBytesDecide) {
    const QByteArray svg = svgWith("<rect/>"), png = pngBytes(plain({8, 8}, Qt::red));
    // SVG has to be asked for by name; the default formats leave it out.
    EXPECT_FALSE(decodeImage(svg));
    EXPECT_TRUE(decodeImage(svg, usualPixels, {ImageFormat::Svg}));
    EXPECT_TRUE(decodeImage(png, usualPixels, {ImageFormat::Png, ImageFormat::Jpeg}));
    EXPECT_FALSE(decodeImage(png, usualPixels, {ImageFormat::Jpeg}));
    EXPECT_FALSE(imageInfo("no picture at all"));
    // The literal is split after \x18 because the "f" would be read as another hexadecimal digit.
    // The format is known from its first bytes, though there is no size and no way to decode it.
    const auto heic = imageInfo(QByteArray("\0\0\0\x18" "ftypheic\0\0\0\0", 16));
    ASSERT_TRUE(heic);
    EXPECT_TRUE(heic->format == ImageFormat::Heic && heic->size.isEmpty() && !canDecode(heic->format));
}

TEST(Images, AreScaledDownNeverUp) {
    const QByteArray png = pngBytes(plain({400, 200}, Qt::red));
    // 400 by 200 are 80,000 pixels. A quarter of them is allowed, so each side is halved.
    EXPECT_EQ(decodeImage(png, 20'000)->size(), QSize(200, 100));
    EXPECT_EQ(decodeImage(png)->size(), QSize(400, 200));
    EXPECT_LE(decodeImage(jpegBytes(plain({400, 200}, Qt::red)), 5'000)->width(), 100);
}

TEST(Images, AHugeClaimIsRefusedAtOnce) {
    QByteArray png = pngBytes(plain({8, 8}, Qt::red));
    // The size is forged in the first chunk, whose name begins at 12 and whose last five bytes,
    // from 24 on, are kept.
    const QByteArray header = "IHDR" + big<quint32>(60'000) + big<quint32>(60'000) + png.sliced(24, 5);
    quint32 sum = ~0u;                             // the checksum of a PNG chunk
    for (char byte : header) {
        sum ^= quint8(byte);
        for (int bit = 0; bit < 8; bit++) sum = sum >> 1 ^ (sum & 1 ? 0xEDB88320 : 0);
    }
    // Name, data and checksum are replaced together. With a wrong checksum the picture could be
    // refused as damaged and not for its size of 3.6 billion pixels.
    png.replace(12, header.size() + 4, header + big<quint32>(~sum));
    EXPECT_EQ(imageInfo(png)->size, QSize(60'000, 60'000));
    const test::Effort effort;
    EXPECT_FALSE(decodeImage(png));
    EXPECT_LT(effort.seconds(), 0.5);
}

TEST(Images, CamerasTurnTheirPictures) {
    QImage image = plain({60, 20}, Qt::blue);
    const QByteArray bytes = turnedJpeg(image);
    const auto info = imageInfo(bytes);
    // The size is given as the picture is seen, after the turn, and agrees with what decoding
    // returns.
    EXPECT_EQ(info->size, QSize(20, 60));
    EXPECT_EQ(info->resolution, 300);
    EXPECT_EQ(decodeImage(bytes)->size(), QSize(20, 60));
    for (qsizetype length = 0; length < 200; length++) imageResolution(bytes.first(length));     // cut off anywhere: no crash
}

TEST(Images, TellTheirResolution) {
    QImage image = plain({8, 8}, Qt::red);
    image.setDotsPerMeterX(5669);
    image.setDotsPerMeterY(5669);
    // 5669 dots per metre times 0.0254 are 143.99 per inch. JPEG keeps whole numbers, so it gets a
    // wider tolerance below.
    EXPECT_NEAR(*imageResolution(pngBytes(image)), 144, 0.5);
    EXPECT_NEAR(*imageResolution(jpegBytes(image)), 144, 1);
}

TEST(Images, TheLargestOfAnIconIsTaken) {
    // The largest stands neither first nor last, so taking either end would be noticed.
    const QByteArray bytes = icon({16, 64, 32});
    const auto info = imageInfo(bytes);
    EXPECT_EQ(info->size, QSize(64, 64));
    EXPECT_EQ(decodeImage(bytes)->size(), QSize(64, 64));

    // Here the sizes stand in no directory.
    QByteArray pictures;
    for (const auto& [kind, size] : {std::pair("icp4", 16), {"ic07", 128}, {"icp5", 32}}) {
        const QByteArray png = pngBytes(plain({size, size}, Qt::red));
        // The length of a piece includes its own head of 8 bytes, as does that of the whole file
        // below.
        pictures += kind + big<quint32>(quint32(png.size() + 8)) + png;
    }
    EXPECT_EQ(decodeImage("icns" + big<quint32>(quint32(pictures.size() + 8)) + pictures)->size(), QSize(128, 128));
}

}  // namespace
