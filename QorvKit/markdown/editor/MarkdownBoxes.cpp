#include "markdown/editor/MarkdownBoxes.h"

#include "markdown/MarkdownBadge.h"
#include "math/MathRender.h"
#include "mermaid/MermaidRender.h"
#include "platform/drawing/shapes.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"

#include <cmath>

namespace qorv {

namespace {

constexpr double pictureRadius = 5;
constexpr double largerThanText = 1.12, smallestFormula = 0.55;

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

void paintFigure(QPainter& painter, const Figure& figure, QPointF corner, double scale, const MarkdownTheme& theme) {
    painter.save();
    painter.translate(corner);
    painter.scale(scale, scale);
    figure.paint(painter, {theme.text, theme.secondary, theme.background, theme.accent, theme.isDark});
    painter.restore();
}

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
        return std::make_shared<const TextBox>(TextBox{.size = sizeOf(found->size, wanted, room), .isOpaque = true, .paint = paint});
    }
    if (const auto badge = MarkdownBadge::of(wanted.address)) {
        const auto paint = [badge = *badge](QPainter& painter, const QRectF& rect) { badge.draw(painter, rect); };
        return std::make_shared<const TextBox>(TextBox{.size = badge->size(), .drop = 5, .isOpaque = true, .paint = paint});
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
    return std::make_shared<const TextBox>(TextBox{.size = {std::min(std::ceil(widthOf(name, small)) + 35, room), 22}, .drop = 5, .isOpaque = true, .paint = paint});
}

// ---------------------------------------------------------------------------------------------------- Formulas and diagrams

MarkdownBoxes::Box MarkdownBoxes::formula(const QString& source, bool isDisplay, const Font& font) {
    const double size = largerThanText * font.size;
    const QString key = QString::number(size) + (isDisplay ? u'D' : u'T') + source;
    if (const Box* known = formulas.object(key)) return *known;
    Box box;
    try {
        const Figure figure = MathRender::make(source, isDisplay, size).figure();
        const auto paint = [this, figure](QPainter& painter, const QRectF& rect) { paintFigure(painter, figure, rect.topLeft(), 1, theme); };
        box = std::make_shared<const TextBox>(TextBox{.size = figure.size, .drop = figure.size.height() - figure.baseline, .paint = paint});
    } catch (const MathError&) {                   // its source shows instead
    }
    formulas.insert(key, new Box(box));
    return box;
}

// In the middle, smaller where there is no room, and its number at the right end.
MarkdownBoxes::Box MarkdownBoxes::formulaBlock(const QString& source, double room) {
    const double size = largerThanText * metrics.base;
    try {
        MathRender formula = MathRender::make(source, true, size);
        const double needed = formula.size.width() + (formula.tag ? 2 * (formula.tag->size.width() + size) : 0);
        if (needed > room) formula = MathRender::make(source, true, size * std::max(smallestFormula, room / needed));
        const auto below = [](const MathRender& each) { return each.size.height() - each.baseline; };
        const double above = std::max(formula.baseline, formula.tag ? formula.tag->baseline : 0);
        const double under = std::max(below(formula), formula.tag ? below(*formula.tag) : 0);
        const double width = std::max(formula.size.width(), room);
        const auto paint = [=, color = theme.text](QPainter& painter, const QRectF& rect) {
            const double baseline = rect.top() + above;
            formula.draw({rect.left() + rounded((width - formula.size.width()) / 2), baseline - formula.baseline}, color, painter);
            if (formula.tag) formula.tag->draw({rect.right() - formula.tag->size.width(), baseline - formula.tag->baseline}, color, painter);
        };
        return std::make_shared<const TextBox>(TextBox{.size = {width, std::ceil(above + under)}, .paint = paint});
    } catch (const MathError& error) {
        return problem(error.message, source, room);
    }
}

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

// Shrunk to the room, never enlarged, and in the middle of it.
MarkdownBoxes::Box MarkdownBoxes::diagram(const QString& source, double room) {
    const auto& [figure, error] = diagramOf(source);
    if (!error.isEmpty() || figure.size.isEmpty()) return problem(error, source, room);
    const double scale = std::min(1.0, room / figure.size.width());
    const auto paint = [this, figure, scale](QPainter& painter, const QRectF& rect) {
        const double left = rect.left() + rounded((rect.width() - scale * figure.size.width()) / 2);
        paintFigure(painter, figure, {left, rect.top()}, scale, theme);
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
        TextLine(cut(message, small, rect.width() - 20, Cut::Tail), small).draw(painter, rect.topLeft() + QPointF(10, 22), colors.problem);
        const FontSizes sizes = measure(mono);
        double baseline = rect.top() + top + (line - sizes.height()) / 2 + sizes.ascent;
        for (const QString& each : lines) {
            TextLine(each, mono, {}, {.tabs = 4, .ligatures = false}).draw(painter, {rect.left() + 10, rounded(baseline)}, colors.secondary);
            baseline += line;
        }
        painter.restore();
    };
    return std::make_shared<const TextBox>(TextBox{.size = {room, std::ceil(line * double(lines.size()) + top + 10)}, .isOpaque = true, .paint = paint});
}

}  // namespace qorv
