/*
 * Makes the box that stands in the text for a picture: the image, else a badge, else a small frame
 * with a name. The size is settled when the box is made, but the image is asked for only while
 * painting, when the resolution of the device is known. That drawing reaches back into this object
 * through `this`, so such a box must not be painted after the object is gone; badge and frame
 * carry copies of what they need.
 */
#include "markdown/editor/MarkdownBoxes.h"

#include "markdown/MarkdownBadge.h"
#include "platform/drawing/shapes.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"

#include <cmath>

namespace qorv {

namespace {

constexpr double pictureRadius = 5;

// "300", "300px" or "50%" of a length; nothing for anything else.
std::optional<double> htmlLength(const std::optional<QString>& written, double whole) {
    if (!written) return {};
    QString value = trimBlanks(*written).toString().toLower();
    const bool isShare = value.endsWith(u'%');
    if (isShare) value.chop(1);
    if (value.endsWith(u"px")) value.chop(2);
    const auto number = parseDouble(value);
    // Zero and negative lengths count as not written, so the size falls back to the picture's own.
    if (!number || *number <= 0) return {};
    return isShare ? whole * *number / 100 : *number;
}

QSizeF sizeOf(QSizeF own, const MarkdownBoxes::Picture& wanted, double room) {
    // A share of the width refers to the room, one of the height to the picture's own height. If
    // only one is given, the other follows in proportion: a picture of 800 x 400 with the width
    // "50%" in a room of 600 becomes 300 x 150.
    const auto width = htmlLength(wanted.width, room), height = htmlLength(wanted.height, own.height());
    QSizeF size = own;
    if (width && height)
        size = {*width, *height};
    else if (width)
        size = {*width, own.height() * *width / own.width()};
    else if (height)
        size = {own.width() * *height / own.height(), *height};
    // Both sides shrink alike, even when both were asked for: 800 x 400 in a room of 600 becomes
    // 600 x 300.
    if (size.width() > room) size *= room / size.width();
    return {std::max(rounded(size.width()), 1.0), std::max(rounded(size.height()), 1.0)};
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- Pictures

MarkdownBoxes::Box MarkdownBoxes::picture(const Picture& wanted, double room) {
    // The check for an empty size also protects sizeOf, which divides by the picture's own width
    // and height.
    if (const auto found = images.find(wanted.address); found && !found->size.isEmpty()) {
        const auto paint = [this, picture = *found](QPainter& painter, const QRectF& rect) {
            const double ratio = painter.device()->devicePixelRatioF();
            // Asks for device pixels: a rectangle of 300 x 200 at a ratio of 2 needs an image of
            // 600 x 400.
            const QImage image = images.image(picture, (rect.size() * ratio).toSize());
            if (image.isNull()) return;
            painter.save();
            QPainterPath frame;
            frame.addRoundedRect(rect, pictureRadius, pictureRadius);
            // Intersecting keeps the clip that the painter already has, so a picture scrolled
            // halfway out doesn't paint over its surroundings.
            painter.setClipPath(frame, Qt::IntersectClip);
            painter.setRenderHint(QPainter::SmoothPixmapTransform);
            painter.drawImage(rect, image);
            painter.restore();
        };
        return std::make_shared<const TextBox>(
            TextBox{.size = sizeOf(found->size, wanted, room), .isOpaque = true, .paint = paint});
    }
    if (const auto badge = MarkdownBadge::of(wanted.address)) {
        const auto paint = [badge = *badge](QPainter& painter, const QRectF& rect) { badge.draw(painter, rect); };
        return std::make_shared<const TextBox>(TextBox{.size = badge->size(), .drop = 5, .isOpaque = true, .paint = paint});
    }

    QString name = trimBlanks(wanted.alternative).toString();
    // Without an alternative text the part of the address behind its last slash serves as the
    // name.
    if (name.isEmpty()) name = wanted.address.section(u'/', -1);
    if (name.size() > 60) name = firstCharacters(name, 59) + u'…';
    const Font small = font(11.5);
    // The colors are copied, so the box keeps those of the theme it was made with.
    const auto paint = [=, colors = theme](QPainter& painter, const QRectF& rect) {
        fillShape(painter, rect, pictureRadius, colors.chipBackground);
        const QRectF frame(rect.left() + 8, rect.center().y() - 5, 13, 10);
        drawBorder(painter, frame, 2, colors.secondary);
        QPainterPath hills = newPath();
        hills.addPolygon(QPolygonF(
            {frame.bottomLeft() + QPointF(2, -2), frame.center() + QPointF(-1, -1), frame.bottomRight() + QPointF(-2, -2)}));
        painter.fillPath(hills, colors.secondary);
        // 27 in front of the name and 7 behind it make 34. The box is made 35 wider than the name,
        // so rounding doesn't cut it; only a narrow room does.
        const TextLine line(cut(name, small, rect.width() - 34, Cut::Tail), small);
        line.draw(painter, {rect.left() + 27, rect.center().y() + (line.ascent() - line.descent()) / 2}, colors.secondary);
    };
    return std::make_shared<const TextBox>(
        TextBox{.size = {std::min(std::ceil(widthOf(name, small)) + 35, room), 22}, .drop = 5, .isOpaque = true, .paint = paint});
}

}  // namespace qorv
