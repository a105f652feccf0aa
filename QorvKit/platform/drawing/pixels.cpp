/*
 * Maps a painter's units to the device pixels below it, so that pictures can be copied pixel for
 * pixel. PixelGrid::below gives a grid only where that works, `at` rounds places onto it, and
 * `copy` and InPixels draw in its pixels. A grid holds the transform of one moment: ask for a new
 * one when the painter's transform has changed.
 */
#include "platform/drawing/pixels.h"

#include "platform/text/numbers.h"

#include <QPaintEngine>

namespace qorv {

std::optional<PixelGrid> PixelGrid::below(const QPainter& painter) {
    const QTransform& device = painter.deviceTransform();
    if (device.type() > QTransform::TxScale || device.m11() <= 0 || !qFuzzyCompare(device.m11(), device.m22())) return {};
    if (!painter.paintEngine() || painter.paintEngine()->type() != QPaintEngine::Raster) return {};
    return PixelGrid{device.m11(), {device.dx(), device.dy()}};
}

QPoint PixelGrid::at(QPointF point) const {
    return {toInt(rounded(point.x() * scale + origin.x())), toInt(rounded(point.y() * scale + origin.y()))};
}

QRect PixelGrid::at(const QRectF& rect) const {
    QPoint from = at(rect.topLeft()), to = at(rect.bottomRight());
    // Built from a size, because a QRect made from two corners would include the second one and be
    // a pixel too large.
    return {from, QSize(to.x() - from.x(), to.y() - from.y())};
}

void PixelGrid::copy(QPainter& painter, QPoint to, const QImage& picture) const { copy(painter, to, picture, picture.rect()); }

void PixelGrid::copy(QPainter& painter, QPoint to, const QImage& picture, const QRect& part) const {
    if (scale == 1) {
        painter.drawImage(QPointF(to) - origin, picture, part);
    } else {
        InPixels pixels(painter, *this);
        painter.drawImage(QPointF(to), picture, part);
    }
}

InPixels::InPixels(QPainter& painter, const PixelGrid& grid) : painter(painter), before(painter.worldTransform()) {
    const double unit = 1 / grid.scale;
    // Pixel p becomes (p - origin) / scale, which the old transform turns back into p: at scale 2
    // and origin 10, pixel 30 becomes 10 and lands on 2 * 10 + 10.
    painter.setWorldTransform(QTransform(unit, 0, 0, unit, -grid.origin.x() * unit, -grid.origin.y() * unit) * before);
}

InPixels::~InPixels() { painter.setWorldTransform(before); }

QImage emptyPicture(QSize pixels) {
    QImage picture(pixels.expandedTo({1, 1}), QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    return picture;
}

}  // namespace qorv
