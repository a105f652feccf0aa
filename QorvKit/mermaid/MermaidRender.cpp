/*
 * Paints diagrams with Qt, measures their texts and derives their colours from those of the
 * surrounding figure. `figure` wraps a diagram in a `Picture`, which either copies a kept image or
 * paints the shapes directly through `paintShapes` and `Painter`. Shapes outside the visible part
 * are skipped. Measuring and painting build their fonts with the same function, so the room that a
 * layout reserves fits the letters drawn later.
 */
#include "mermaid/MermaidRender.h"

#include "mermaid/Drawing.h"
#include "platform/drawing/fonts.h"
#include "platform/drawing/pixels.h"
#include "platform/drawing/shapes.h"
#include "platform/tasks/background.h"
#include "platform/tasks/job.h"

#include <QPaintEngine>

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

namespace qorv::MermaidRender {

namespace {

Font fontOf(double size, bool bold, bool italic) {
    Font result = font(size, bold ? Weight::Bold : Weight::Regular);
    result.italic = italic;
    return result;
}

// ---- colours

quint32 mixed(const QColor& background, const QColor& color, double part) {
    // A part of 0 gives the background, 1 the colour. Black on white with 0.045 gives 0.955 * 255,
    // rounded to 244. The result is opaque, whatever alpha the two colours have.
    const auto channel = [&](float from, float to) {
        return quint32(std::round(std::clamp((1 - part) * from + part * to, 0.0, 1.0) * 255));
    };
    return channel(background.redF(), color.redF()) << 24 | channel(background.greenF(), color.greenF()) << 16 |
           channel(background.blueF(), color.blueF()) << 8 | 0xff;
}

quint32 withAlpha(const QColor& color, quint32 alpha) { return (rgbaFromColor(color) & 0xffffff00) | alpha; }

// ---- painting

class Painter {
   public:
    // The scale is the length of the transformed x unit, so a rotation doesn't change it. The
    // lower bound keeps the divisions by it finite.
    Painter(QPainter& painter, const MermaidTheme& theme)
        : painter(painter),
          theme(theme),
          scaled(painter.worldTransform()),
          scale(std::max(std::hypot(scaled.m11(), scaled.m12()), 1e-6)) {}

    void draw(const MermaidShape& shape) {
        const QColor fill = colorOf(shape.fill);
        if (const MermaidText* text = std::get_if<MermaidText>(&shape.geometry)) {
            if (fill.isValid()) drawText(*text, fill);
            return;
        }
        // An invalid colour stands for "don't paint" from here on, for the outline as for the
        // fill.
        const QColor stroke = shape.strokeWidth > 0 ? colorOf(shape.stroke) : QColor();
        painter.setBrush(fill.isValid() ? QBrush(fill) : QBrush(Qt::NoBrush));
        // An outline is at least half a pixel wide, so that it doesn't vanish in a small view: at
        // a scale of 0.25, a width of 1 is raised to 2 units.
        painter.setPen(stroke.isValid() ? pen(stroke, std::max(shape.strokeWidth, 0.5 / scale), shape.dash) : QPen(Qt::NoPen));
        std::visit([&](const auto& geometry) { drawGeometry(geometry); }, shape.geometry);
    }

   private:
    QColor colorOf(const MermaidPaint& paint) const {
        const auto color = paint.color(theme);
        // A fully transparent colour counts as none, which saves the painting.
        return color && (*color & 0xff) > 0 ? colorFromRgba(*color) : QColor();
    }

    void drawGeometry(const MermaidBox& box) { painter.drawRoundedRect(box.rect, box.shownRadius(), box.shownRadius()); }
    void drawGeometry(const MermaidEllipse& ellipse) { painter.drawEllipse(ellipse.center, ellipse.rx, ellipse.ry); }
    void drawGeometry(const MermaidPolygon& polygon) {
        painter.drawPolygon(polygon.points.data(), int(polygon.points.size()), Qt::WindingFill);
    }
    // `std::visit` needs an overload for each alternative; `draw` has returned before a text gets
    // here.
    void drawGeometry(const MermaidText&) {}

    void drawGeometry(const MermaidPath& path) {
        QPainterPath shape = newPath();
        for (const MermaidStep& step : path.steps) {
            switch (step.kind) {
                case MermaidStep::move: shape.moveTo(step.to); break;
                case MermaidStep::line: shape.lineTo(step.to); break;
                case MermaidStep::curve: shape.cubicTo(step.leaving, step.arriving, step.to); break;
                case MermaidStep::close: shape.closeSubpath(); break;
            }
        }
        painter.drawPath(shape);
    }

    // Set at the size at which it is seen, without a transform: scaled letters would be blurred.
    void drawText(const MermaidText& text, const QColor& color) {
        const Font face = fontOf(text.size * scale, text.bold, text.italic);
        const FontSizes sizes = qorv::measure(face);
        // Only the translation stays, so each position and length below is multiplied by `scale`
        // by hand.
        painter.setWorldTransform(QTransform::fromTranslate(scaled.dx(), scaled.dy()));
        for (qsizetype i = 0; i < text.lines.size(); i++) {
            // An empty line still takes up its height, because `top` is computed from the index.
            if (text.lines[i].isEmpty()) continue;
            const TextLine line(text.lines[i], face);
            // The width is that of the line as set at this size, not the one stored in `widths`,
            // so centred and right-aligned lines keep their anchor exactly.
            const double before = text.align == MermaidAlign::start    ? 0
                                  : text.align == MermaidAlign::middle ? line.width() / 2
                                                                       : line.width();
            const double top = (text.y + double(i) * text.lineHeight) * scale;
            // Centres the letters in the height of the line, then goes down to the baseline. A
            // line height of 20 at scale 2 with letters 32 high leaves 4 pixels above them.
            const QPointF baseline(text.x * scale - before, top + (text.lineHeight * scale - sizes.height()) / 2 + sizes.ascent);
            line.draw(painter, baseline, color);
            if (!text.underline) continue;
            painter.setPen(QPen(color, std::max(0.75, scale), Qt::SolidLine, Qt::RoundCap));
            painter.drawLine(baseline + QPointF(0, 1.5 * scale), baseline + QPointF(line.width(), 1.5 * scale));
        }
        // The next shapes are in diagram units again and need the full transform.
        painter.setWorldTransform(scaled);
    }

    QPainter& painter;
    const MermaidTheme& theme;
    // Has to be declared before `scale`, whose initializer reads it.
    const QTransform scaled;
    const double scale;
};

// A diagram is often taller than its window.
QRectF seenPart(const QPainter& painter) {
    const QPaintEngine* engine = painter.paintEngine();
    // The clip is in device pixels. An empty one means that nothing restricts the painting, so the
    // whole device counts; the inverse transform then leads back to diagram units.
    const QRect changed = engine->systemClip().boundingRect();
    const QRect all(0, 0, engine->paintDevice()->width(), engine->paintDevice()->height());
    return painter.deviceTransform().inverted().mapRect(QRectF(changed.isEmpty() ? all : changed)).adjusted(-2, -2, 2, 2);
}

void paintShapes(QPainter& painter, const MermaidShapes& shapes, const FigureColours& colours) {
    const MermaidTheme theme = MermaidRender::theme(colours);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    Painter shapePainter(painter, theme);
    const QRectF seen = seenPart(painter);
    for (const MermaidShape& shape : shapes) {
        // A shape without bounds has nothing to show and is passed over.
        const auto bounds = Mermaid::boundsOf(shape);
        if (bounds && bounds->intersects(seen)) shapePainter.draw(shape);
    }
    painter.restore();
}

// Painting many shapes takes as long as a frame may, so the last picture is kept. A worker makes it, and only once a diagram is
// shown again: while somebody types in one, each key makes another.
class Picture : public std::enable_shared_from_this<Picture> {
   public:
    explicit Picture(const MermaidDiagram& diagram) : diagram(std::make_shared<const MermaidDiagram>(diagram)) {}

    // The first paint in a look draws directly, the second also starts the worker, and those after
    // its end copy the image. A change of scale or colours makes the image unfit and starts this
    // again.
    void paint(QPainter& painter, const FigureColours& colours) {
        const auto grid = PixelGrid::below(painter);
        const Look look{grid ? grid->scale : 0, colours};
        if (!image.isNull() && look == paintedIn) return grid->copy(painter, grid->at(QPointF()), image);
        paintShapes(painter, diagram->shapes, colours);
        // Stores the look of this paint and compares the one before it in the same step.
        const bool isShownAgain = std::exchange(shownIn, look) == look;
        // The limit applies to the pixels of the whole diagram: 1000 by 1000 points make 4 million
        // at scale 2 and are kept, but 9 million at scale 3 and are painted anew each time.
        const double pixels = diagram->width * diagram->height * look.scale * look.scale;
        if (!grid || !isShownAgain || painting.running() || diagram->shapes.size() < manyShapes || pixels > mostPixels) return;
        // `weak_from_this` needs a `Picture` owned by a shared pointer, as `figure` makes it.
        painting = spawn(weak_from_this(), [this, look]() -> Task<> {
            // The worker gets its own share of the diagram and a copy of the look, so it touches
            // no member of the picture.
            image = co_await background([diagram = diagram, look] { return painted(*diagram, look); });
            // Set together with the image and only after the worker is done. Should the look have
            // changed meanwhile, the comparison in `paint` keeps this image from being shown in
            // the wrong one.
            paintedIn = look;
        });
    }

   private:
    static constexpr size_t manyShapes = 40;
    static constexpr double mostPixels = 8e6;

    // What the pixels depend on besides the shapes, which never change.
    struct Look {
        double scale = 0;
        FigureColours colours;
        bool operator==(const Look&) const = default;
    };

    static QImage painted(const MermaidDiagram& diagram, const Look& look) {
        const QSizeF size = QSizeF(diagram.width, diagram.height) * look.scale;
        // Rounded up, so that a part of a pixel at the right or bottom isn't cut off: 150.75
        // becomes 151.
        QImage image = emptyPicture({int(std::ceil(size.width())), int(std::ceil(size.height()))});
        QPainter painter(&image);
        painter.scale(look.scale, look.scale);
        paintShapes(painter, diagram.shapes, look.colours);
        return image;
    }

    const std::shared_ptr<const MermaidDiagram> diagram;
    Look shownIn, paintedIn;
    QImage image;
    Job painting;
};

}  // namespace

// Widths are taken from upright letters. The height of a line adds a fifth of the size to that of
// the font and is rounded up: size 15 with a font 18 high gives 21.
const MermaidTextMeasure& measure() {
    static const MermaidTextMeasure measure = {
        [](const QString& text, double size, bool bold) { return widthOf(text, fontOf(size, bold, false)); },
        [](double size) { return std::ceil(0.2 * size + qorv::measure(fontOf(size, false, false)).height()); }};
    return measure;
}

MermaidTheme theme(const FigureColours& colours) {
    const QColor& paper = colours.background;
    const auto pick = [&](auto light, auto dark) { return colours.dark ? dark : light; };
    // Text colour mixed into the paper, with a share for light and one for dark.
    const auto ink = [&](double light, double dark) { return mixed(paper, colours.text, pick(light, dark)); };
    const quint32 background = withAlpha(paper, 0xff), text = rgbaFromColor(colours.text),
                  secondary = rgbaFromColor(colours.secondary);
    const quint32 fill = ink(0.045, 0.08), stroke = ink(0.38, 0.4);
    const QColor yellow(0xff, 0xd6, 0x0a), red(0xe5, 0x53, 0x4b);
    // The order has to be that of `MermaidRole`, since `color` uses the role as index. The
    // compiler accepts a list that is too short: the roles at the end would be 0, thus
    // transparent.
    return {{background,
             text,
             secondary,
             fill,
             stroke,
             secondary,
             background,
             withAlpha(colours.text, pick(6, 9)),
             ink(0.2, 0.22),
             mixed(paper, yellow, pick(0.28, 0.2)),
             pick(0xd4ae3affu, 0x8f7b32ffu),
             text,
             fill,
             stroke,
             ink(0.1, 0.16),
             stroke,
             ink(0.12, 0.13),
             withAlpha(colours.text, pick(8, 9)),
             ink(0.25, 0.3),
             mixed(paper, colours.accent, pick(0.4, 0.55)),
             mixed(paper, red, pick(0.6, 0.75))},
            pick(lightPage(), darkPage()).series};
}

// The closure owns the `Picture`, which holds a copy of the diagram, so the argument may go away.
// Copies of the closure share one kept image.
Figure figure(const MermaidDiagram& diagram) {
    return {QSizeF(diagram.width, diagram.height), diagram.height,
            [picture = std::make_shared<Picture>(diagram)](QPainter& painter, const FigureColours& colours) {
                picture->paint(painter, colours);
            }};
}

}  // namespace qorv::MermaidRender
