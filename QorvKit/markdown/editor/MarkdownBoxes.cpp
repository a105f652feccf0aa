#include "markdown/editor/MarkdownBoxes.h"

#include "markdown/MarkdownBadge.h"
#include "mermaid/MermaidRender.h"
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
    if (!number || *number <= 0) return {};
    return isShare ? whole * *number / 100 : *number;
}

QSizeF sizeOf(QSizeF own, const MarkdownBoxes::Picture& wanted, double room) {
    const auto width = htmlLength(wanted.width, room), height = htmlLength(wanted.height, own.height());
    QSizeF size = own;
    if (width && height)
        size = {*width, *height};
    else if (width)
        size = {*width, own.height() * *width / own.width()};
    else if (height)
        size = {own.width() * *height / own.height(), *height};
    if (size.width() > room) size *= room / size.width();
    return {std::max(rounded(size.width()), 1.0), std::max(rounded(size.height()), 1.0)};
}

FigureColours coloursOf(const MarkdownTheme& theme) { return {theme.text, theme.secondary, theme.background, theme.accent, theme.isDark}; }

}  // namespace

// ---------------------------------------------------------------------------------------------------- Pictures

MarkdownBoxes::Box MarkdownBoxes::picture(const Picture& wanted, double room) {
    if (const auto found = images.find(wanted.address); found && !found->size.isEmpty()) {
        const auto paint = [this, picture = *found](QPainter& painter, const QRectF& rect) {
            const double ratio = painter.device()->devicePixelRatioF();
            const QImage image = images.image(picture, (rect.size() * ratio).toSize());
            if (image.isNull()) return;
            painter.save();
            QPainterPath frame;
            frame.addRoundedRect(rect, pictureRadius, pictureRadius);
            painter.setClipPath(frame, Qt::IntersectClip);
            painter.setRenderHint(QPainter::SmoothPixmapTransform);
            painter.drawImage(rect, image);
            painter.restore();
        };
        return std::make_shared<const TextBox>(TextBox{.size = sizeOf(found->size, wanted, room), .paint = paint});
    }
    if (const auto badge = MarkdownBadge::of(wanted.address)) {
        const auto paint = [badge = *badge](QPainter& painter, const QRectF& rect) { badge.draw(painter, rect); };
        return std::make_shared<const TextBox>(TextBox{.size = badge->size(), .drop = 5, .paint = paint});
    }

    QString name = trimBlanks(wanted.alternative).toString();
    if (name.isEmpty()) name = wanted.address.section(u'/', -1);
    if (name.size() > 60) name = firstCharacters(name, 59) + u'…';
    const Font small = font(11.5);
    const auto paint = [=, colors = theme](QPainter& painter, const QRectF& rect) {
        fillShape(painter, rect, pictureRadius, colors.chipBackground);
        const QRectF frame(rect.left() + 8, rect.center().y() - 5, 13, 10);
        drawBorder(painter, frame, 2, colors.secondary);
        QPainterPath hills = newPath();
        hills.addPolygon(QPolygonF({frame.bottomLeft() + QPointF(2, -2), frame.center() + QPointF(-1, -1), frame.bottomRight() + QPointF(-2, -2)}));
        painter.fillPath(hills, colors.secondary);
        const TextLine line(cut(name, small, rect.width() - 34, Cut::Tail), small);
        line.draw(painter, {rect.left() + 27, rect.center().y() + (line.ascent() - line.descent()) / 2}, colors.secondary);
    };
    return std::make_shared<const TextBox>(TextBox{.size = {std::min(std::ceil(widthOf(name, small)) + 35, room), 22}, .drop = 5, .paint = paint});
}

// ---------------------------------------------------------------------------------------------------- Formulas and diagrams

MarkdownBoxes::Box MarkdownBoxes::formula(const QString&, bool, const Font&) { return nullptr; }

MarkdownBoxes::Box MarkdownBoxes::formulaBlock(const QString& source, double room) { return problem({}, source, room); }

const MarkdownBoxes::Drawing& MarkdownBoxes::diagramOf(const QString& source) {
    const double size = rounded(2 * 0.9 * metrics.base) / 2;
    const QString key = QString::number(size) + u'\n' + source;
    if (const Drawing* known = diagrams.object(key)) return *known;
    auto drawing = std::make_unique<Drawing>();
    try {
        drawing->figure = MermaidRender::figure(Mermaid::render(source, MermaidRender::measure(), size));
    } catch (const MermaidError& error) {
        drawing->error = error.sentence();
    }
    diagrams.insert(key, drawing.release());
    return *diagrams.object(key);
}

MarkdownBoxes::Box MarkdownBoxes::diagram(const QString& source, double room) { return block(diagramOf(source), source, room); }

// Shrunk to the room, never enlarged, and in the middle of it.
MarkdownBoxes::Box MarkdownBoxes::block(const Drawing& drawing, const QString& source, double room) const {
    const auto& [figure, error] = drawing;
    if (!error.isEmpty() || figure.size.isEmpty()) return problem(error, source, room);
    const double scale = std::min(1.0, room / figure.size.width());
    const auto paint = [figure, scale, colours = coloursOf(theme)](QPainter& painter, const QRectF& rect) {
        painter.save();
        painter.translate(rect.left() + rounded((rect.width() - scale * figure.size.width()) / 2), rect.top());
        painter.scale(scale, scale);
        figure.paint(painter, colours);
        painter.restore();
    };
    return std::make_shared<const TextBox>(TextBox{.size = {room, std::ceil(scale * figure.size.height())}, .paint = paint});
}

MarkdownBoxes::Box MarkdownBoxes::problem(const QString& message, const QString& source, double room) const {
    const QStringList lines = source.split(u'\n');
    const double line = rounded(1.5 * metrics.mono.size), top = message.isEmpty() ? 10 : 32;
    const auto paint = [=, mono = metrics.mono, colors = theme](QPainter& painter, const QRectF& rect) {
        fillShape(painter, rect, 6, colors.codeBackground);
        painter.save();
        painter.setClipRect(rect, Qt::IntersectClip);
        const Font small = font(12);
        const QColor warning = colors.isDark ? QColor(255, 107, 107) : QColor(209, 47, 47);
        TextLine(cut(message, small, rect.width() - 20, Cut::Tail), small).draw(painter, rect.topLeft() + QPointF(10, 22), warning);
        const FontSizes sizes = measure(mono);
        double baseline = rect.top() + top + (line - sizes.height()) / 2 + sizes.ascent;
        for (const QString& each : lines) {
            TextLine(each, mono, {}, {.tabs = 4, .ligatures = false}).draw(painter, {rect.left() + 10, rounded(baseline)}, colors.secondary);
            baseline += line;
        }
        painter.restore();
    };
    return std::make_shared<const TextBox>(TextBox{.size = {room, std::ceil(line * double(lines.size()) + top + 10)}, .paint = paint});
}

}  // namespace qorv
