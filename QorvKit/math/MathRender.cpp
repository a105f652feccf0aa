/*
 * Turns formula text into a finished layout and paints it. Parsing and typesetting happen once, in
 * make; draw then walks the items of the layout, which are glyph runs, rules and outlines, and
 * skips those outside the clip. Copies share one constant layout, so the closure that figure
 * returns may outlive the object it came from. A tag in the layout becomes a render of its own,
 * which draw leaves alone.
 */
#include "math/MathRender.h"

#include "math/MathFonts.h"
#include "math/MathParser.h"
#include "math/MathTypesetter.h"

#include "platform/drawing/pixels.h"

namespace qorv {

MathRender MathRender::make(const QString& source, bool isDisplay, double size) {
    return MathRender(
        std::make_shared<MathLayout>(MathTypesetter::layout(MathParser::parse(source, isDisplay), isDisplay, size)));
}

// Members are initialised in the order the class declares them. Because layout comes last there,
// size and baseline still read formula before it is moved away.
MathRender::MathRender(std::shared_ptr<const MathLayout> formula)
    : size(formula->width, formula->ascent + formula->descent), baseline(formula->ascent), layout(std::move(formula)) {
    if (layout->tag) tag = std::make_shared<MathRender>(MathRender(layout->tag));
}

Figure MathRender::figure() const {
    return {size, baseline,
            [formula = *this](QPainter& painter, const FigureColours& colours) { formula.draw({}, colours.text, painter); }};
}

namespace {

constexpr float leastLight = 0.65f;

// Lines of a fraction or table are whole pixels thick, all of one thickness alike.
QRectF onPixels(const QRectF& rect, const PixelGrid& grid) {
    const QRectF device(grid.origin + rect.topLeft() * grid.scale, rect.size() * grid.scale);
    QRectF whole = device;
    if (device.width() >= device.height())
        whole = {device.x(), std::round(device.y()), device.width(), std::max(1.0, std::round(device.height()))};
    else whole = {std::round(device.x()), device.y(), std::max(1.0, std::round(device.width())), device.height()};
    return {(whole.topLeft() - grid.origin) / grid.scale, whole.size() / grid.scale};
}

}  // namespace

void MathRender::draw(QPointF at, const QColor& color, QPainter& painter) const {
    const auto grid = PixelGrid::below(painter);
    QPointF start = at + QPointF(0, baseline);
    // On a whole pixel, so that all inside rounds the same way wherever the formula stands.
    if (grid) start = (QPointF(grid->at(start)) - grid->origin) / grid->scale;
    const QRectF clip = painter.hasClipping() ? painter.clipBoundingRect() : QRectF();
    const auto isSeen = [&](const QRectF& place) { return clip.isNull() || clip.intersects(place); };
    const auto inked = [&](const std::optional<QRgb>& own) {
        if (!own) return color;
        QColor ink(*own);
        // Authors choose for white paper. Light text means a dark page, where blue could not be read.
        if (color.lightnessF() > 0.5 && ink.lightnessF() < leastLight)
            ink = QColor::fromHslF(ink.hslHueF(), ink.hslSaturationF(), leastLight);
        // The opacity comes from the caller's color even where the formula sets its own, so the
        // whole formula fades evenly.
        ink.setAlphaF(color.alphaF());
        return ink;
    };

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    for (const MathItem& item : layout->items) {
        if (const auto* run = std::get_if<MathGlyphRun>(&item)) {
            const QPointF place = start + run->at;
            const double reach = 2 * run->size;        // above and below; a letter is never wider
            // Bounds are guessed from the size alone, without measuring: three characters of size
            // 10 get a box 70 wide that starts 20 to the left.
            if (!isSeen({place.x() - reach, place.y() - reach, run->size * double(run->text.size()) + 2 * reach, 2 * reach}))
                continue;
            TextLine(run->text, mathFont(run->face, run->size)).draw(painter, place, inked(run->color));
        } else if (const auto* rule = std::get_if<MathRule>(&item)) {
            const QRectF rect = rule->rect.translated(start);
            if (isSeen(rect.adjusted(-1, -1, 1, 1))) painter.fillRect(grid ? onPixels(rect, *grid) : rect, inked(rule->color));
        } else {
            const auto& outline = std::get<MathOutline>(item);
            const QPointF place = start + outline.at;
            if (!isSeen(outline.path.controlPointRect().translated(place).adjusted(-1, -1, 1, 1))) continue;
            painter.translate(place);
            if (outline.stroke > 0)
                painter.strokePath(outline.path, QPen(inked(outline.color), outline.stroke, Qt::SolidLine, Qt::RoundCap));
            else painter.fillPath(outline.path, inked(outline.color));
            // Undone by hand because save spans the whole loop; otherwise the next item would
            // start from this one's place.
            painter.translate(-place);
        }
    }
    painter.restore();
}

}  // namespace qorv
