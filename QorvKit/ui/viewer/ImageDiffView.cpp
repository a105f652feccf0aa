/*
 * Shows an old and a new image in two panes and leaves out a side that has no data. A pane asks
 * imageInfo() for the pixel size while it is built, and decodes the picture in a background task.
 * Storing the result in the image state brings the picture in. That state is none until decoding
 * ends, a null QImage after a failure, and the picture otherwise.
 */
#include "ui/viewer/ImageDiffView.h"

#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"
#include "themes/ChromeColors.h"

#include <QPainter>

namespace qorv {

using namespace view;

namespace {

View checkerboard() {
    // A tile of 2 × 2 pixels with the diagonal in the other colour; the brush below enlarges it,
    // so each square is 10 wide.
    QImage squares(2, 2, QImage::Format_ARGB32_Premultiplied);
    squares.fill(chrome().panel);
    {
        // The block ends the painter before the image is copied into the drawing.
        QPainter painter(&squares);
        for (int i = 0; i < 2; i++) painter.fillRect(i, i, 1, 1, chrome().hover);
    }
    return Drawing([squares](QPainter& painter, QSizeF size) {
        QBrush brush(squares);
        brush.setTransform(QTransform::fromScale(10, 10));
        painter.fillRect(QRectF({0, 0}, size), brush);
    });
}

// Enlarged pixels keep hard edges.
View stretched(const QImage& image, double scale) {
    if (scale <= 1) return Picture(image, Fit::Stretch);
    return Drawing([image](QPainter& painter, QSizeF size) { painter.drawImage(QRectF({0, 0}, size), image); });
}

}  // namespace

View ImageDiffView::body() {
    auto pane = [](const std::optional<QByteArray>& data, const QString& title, const QString& usual, const QColor& tint) {
        return data ? View(ImagePane{.data = *data, .title = title.isEmpty() ? usual : title, .tint = tint}) : nothing;
    };
    return HStack({.spacing = 16}, {
        pane(oldImage, leftTitle, say("Before", "之前"), chrome().removed),
        pane(newImage, rightTitle, say("Current", "当前"), chrome().added),
    }).padding(20).expand();
}

View ImagePane::body() {
    const auto info = imageInfo(data);
    const QSize pixels = info ? info->size : QSize();
    View box = SizeReader([this, pixels](QSizeF room) { return picture(room, pixels); });
    // The key is the address of the bytes, which copies of a QByteArray share, so the same data
    // keeps its key without its content being compared.
    return VStack({.spacing = 10}, {box.clip(10).border(faded(tint, 0.5), 1, 10), caption(pixels)})
        .task(qint64(quintptr(data.constData())), [this] { return decode(); });
}

Task<> ImagePane::decode() {
    // The task takes its own copy of the byte array, which shares the buffer, and so does not
    // reach into the pane from the background.
    auto decoded = co_await qorv::background([data = data] { return decodeImage(data); });
    image = decoded.value_or(QImage());
}

View ImagePane::picture(QSizeF room, QSize pixels) {
    auto& c = chrome();
    // An image still being decoded counts as known once its size is: the checkerboard and the zoom
    // are shown already, and the note is kept for an unreadable size or a failed decoding.
    bool isKnown = !pixels.isEmpty() && !(*image && (*image)->isNull());
    if (!isKnown) {
        View note = Text(say("Cannot preview this image", "无法预览该图片")).font(pt(12)).color(c.textTertiary)
            .textAlign(Align::Center).padding(12);
        return ZStack({checkerboard(), note});
    }
    // Leaves 12 free on each side. In a room of 824 × 624, an image of 2000 × 1000 gets min(0.4,
    // 0.6), shown as 40%. One of 16 × 16 would get 37.5 and is held at 4, so it is drawn 64 × 64.
    // A room below 24 makes the quotient negative, which the lower bound lifts to 0.01.
    double fitting = std::min((room.width() - 24) / pixels.width(), (room.height() - 24) / pixels.height());
    double scale = std::clamp(fitting, 0.01, 4.0);
    View zoom = Text(QString::number(int(rounded(scale * 100))) + '%')
        .font(pt(10.5), Medium, Design::Rounded).color(c.textSecondary)
        .padding(6, 2).background(faded(c.elevated, 0.9), Shape::Capsule).padding(8);
    View shown = *image ? stretched(**image, scale).frame({pixels.width() * scale, pixels.height() * scale}) : nothing;
    return ZStack({checkerboard(), shown}).overlay(zoom, Align::BottomRight);
}

// In a narrow pane it still says which side this is.
View ImagePane::caption(QSize pixels) {
    const View name = Text(title).font(pt(12), Semibold).color(tint).lines(1);
    const View size = pixels.isEmpty() ? nothing : Text(QString("%1 × %2").arg(pixels.width()).arg(pixels.height())).rigid();
    const View bytes = Text(byteCountText(data.size())).rigid();
    // As the pane narrows, the byte count goes first and then the pixel size.
    return FirstThatFits(Qt::Horizontal, {HStack({name, size, bytes}), HStack({name, size}), name})
        .font(pt(11.5), Regular, Design::Rounded).color(chrome().textSecondary);
}

}  // namespace qorv
