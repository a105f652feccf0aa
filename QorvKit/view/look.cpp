// What is painted: fills, strokes, symbols and pictures, and what changes the look of the views inside.

#include "platform/drawing/pixels.h"
#include "platform/drawing/symbols.h"
#include "view/tree.h"

#include <QLinearGradient>

namespace qorv::view {

// Paints through a picture: whatever paint draws goes into an image first, mask then works on that
// image, and the result lands on the canvas in one piece at the given opacity. The layer keeps the
// outer canvas's origin, so callers paint with the same coordinates as without it. With nothing of
// area inside canvas.dirty, neither function is called.
void paintLayer(const Canvas& canvas, const QRectF& area, double opacity, const std::function<void(const Canvas&)>& paint,
                const std::function<void(const Canvas&)>& mask) {
    QPainter& below = canvas.painter;
    QRectF seen = area & canvas.dirty;
    if (seen.isEmpty()) return;
    // Turned painters have no pixels of ours below them: any fine grid will do, and a clear margin keeps the edges smooth.
    auto straight = PixelGrid::below(below);
    PixelGrid grid = straight.value_or(PixelGrid{2, {}});
    constexpr double error = 0.001;                // what rounding may add must not take in another pixel
    // Rounds outwards to whole pixels. With scale 1.5 and origin 0, a span from 3 to 8 becomes 4.5
    // to 12 and takes pixels 4 up to 12, eight in all.
    QRect pixels = QRectF(seen.topLeft() * grid.scale + grid.origin, seen.size() * grid.scale)
                       .adjusted(error, error, -error, -error).toAlignedRect();
    if (!straight) pixels.adjust(-1, -1, 1, 1);
    // The way back from pixels to painter coordinates: in the example above, pixel 4 lies at 4 /
    // 1.5 = 2.67, a little before the area itself.
    QPointF from = (pixels.topLeft() - grid.origin) / grid.scale;

    QImage picture = emptyPicture(pixels.size());
    {
        // The painter's life ends with this block, so painting on the picture is finished before
        // the picture is drawn below.
        QPainter painter(&picture);
        // The same grid, moved by whole pixels: what lies half-way between two is rounded as it is beside the picture.
        const QPointF origin = grid.origin - pixels.topLeft();
        painter.setTransform(QTransform(grid.scale, 0, 0, grid.scale, origin.x(), origin.y()));
        Canvas layer{painter, canvas.origin, seen};
        paint(layer);
        // The mask comes last and on the same painter: a composition mode it sets then acts on all
        // that paint has left there, and is gone with the painter.
        if (mask) mask(layer);
    }
    below.save();
    // Multiplied, not replaced: a painter already at 0.5 draws a layer of 0.5 at 0.25.
    below.setOpacity(below.opacity() * opacity);
    // The target is the pixel rectangle, not area: on a straight grid each pixel of the picture
    // then meets one pixel below and nothing is resampled.
    below.drawImage(QRectF(from, QSizeF(pixels.size()) / grid.scale), picture);
    below.restore();
}

// In the painter's coordinates, where e.bounds() and e.ink are relative to the element and need
// canvas.origin added.
static QRectF frameOf(const Element& e, const Canvas& canvas) { return {canvas.origin, e.size}; }

// Paints the children cut to part, twice over: the smaller dirty area tells them what is wanted,
// and the clip stops what they draw beyond it. The clip intersects the one already set, so a
// nested part can't widen it.
static void paintInside(const QRectF& part, const Element& e, const Canvas& canvas) {
    const QRectF seen = canvas.dirty & part;
    if (seen.isEmpty()) return;
    canvas.painter.save();
    canvas.painter.setClipRect(part, Qt::IntersectClip);
    e.paintChildren({canvas.painter, canvas.origin, seen, canvas.parts});
    canvas.painter.restore();
}

// The frame is snapped to the painter's pixels first, so the clip falls on the same edge as fills
// that snap the same frame.
void paintInFrame(const Element& e, const Canvas& canvas) { paintInside(snapped(canvas.painter, frameOf(e, canvas)), e, canvas); }

namespace {

// ---------------------------------------------------------------------------------------------------- Leaves

struct Leaf : Node {
    QSizeF size(Element&, Proposal offer) const override { return filled(offer); }
    QRectF ink(const Element& e, const QRectF&) const override { return e.bounds(); }
    bool isSolid(const Element&) const override { return true; }
};

struct FillNode : Leaf {
    FillNode(const QColor& color, Shape shape) : color(color), shape(shape) {}
    void paint(const Element& e, const Canvas& canvas) const override {
        fillShape(canvas.painter, frameOf(e, canvas), shape, color);
    }
    // A fully transparent fill leaves nothing to see, so it doesn't count as solid; an alpha of 1
    // out of 255 already does.
    bool isSolid(const Element&) const override { return color.alpha() > 0; }
    // Shadowed::caster looks for this answer to learn which shape throws the shadow.
    std::optional<Shape> outline() const override { return shape; }
    QColor color;
    Shape shape;
};

struct GradientNode : Leaf {
    GradientNode(const Gradient& gradient, Shape shape) : gradient(gradient), shape(shape) {}
    void paint(const Element& e, const Canvas& canvas) const override {
        QRectF frame = snapped(canvas.painter, frameOf(e, canvas));
        // The colours run along the snapped frame, so the first and last one fall exactly on the
        // painted edges: from top to bottom with down, otherwise from left to right.
        QLinearGradient colors(frame.topLeft(), gradient.down ? frame.bottomLeft() : frame.bottomRight());
        colors.setColorAt(0, gradient.from);
        colors.setColorAt(1, gradient.to);
        canvas.painter.save();
        canvas.painter.setRenderHint(QPainter::Antialiasing);
        // Qualified, because the member outline() hides the free function of that name.
        canvas.painter.fillPath(qorv::outline(frame, shape), colors);
        canvas.painter.restore();
    }
    std::optional<Shape> outline() const override { return shape; }
    Gradient gradient;
    Shape shape;
};

struct StrokeNode : Leaf {
    StrokeNode(const QColor& color, double width, Shape shape, std::vector<double> dashes)
        : color(color), width(width), shape(shape), dashes(std::move(dashes)) {}
    void paint(const Element& e, const Canvas& canvas) const override {
        if (dashes.empty()) return drawBorder(canvas.painter, frameOf(e, canvas), shape, color, width);
        // A pen paints half its width on either side of the path. Moving the path inwards by that
        // half keeps the stroke in the frame: with width 2 and a frame from 0 to 100, the path
        // runs from 1 to 99 and the ink from 0 to 100.
        double half = width / 2;
        QRectF line = snapped(canvas.painter, frameOf(e, canvas)).adjusted(half, half, -half, -half);
        // The path's radius shrinks with it, so that the outer edge of the stroke keeps the radius
        // asked for: 8 with width 2 gives 7. It stops at zero when the stroke is wider than the
        // corner is round.
        Shape inner = shape.kind == Shape::Rounded ? Shape(std::max(0.0, shape.radius - half)) : shape;
        canvas.painter.save();
        canvas.painter.setRenderHint(QPainter::Antialiasing);
        canvas.painter.strokePath(qorv::outline(line, inner), pen(color, width, dashes));
        canvas.painter.restore();
    }
    // Unlike the other leaves, a stroke leaves its middle open.
    bool isSolid(const Element&) const override { return false; }
    QColor color;
    double width;
    Shape shape;
    std::vector<double> dashes;
};

struct SymbolNode : Leaf {
    SymbolNode(const QString& name, double side, Weight weight) : name(name), side(side), weight(weight) {}
    // The offer is ignored: a symbol stays a square of its side however much room there is.
    QSizeF size(Element&, Proposal) const override { return {side, side}; }
    void paint(const Element& e, const Canvas& canvas) const override {
        // The colour is taken from the element's style at painting time and isn't kept in the
        // node.
        drawSymbol(canvas.painter, frameOf(e, canvas), name, weight, e.style->color);
    }
    QString name;
    double side;
    Weight weight;
};

struct PictureNode : Leaf {
    PictureNode(const QImage& image, Fit fit) : image(image), fit(fit) {}
    QSizeF size(Element&, Proposal offer) const override {
        // In points, not pixels: an image of 200 by 100 pixels with a device pixel ratio of 2
        // measures 100 by 50.
        QSizeF own = image.deviceIndependentSize();
        if (fit == Fit::Natural) return own;
        // Each direction is settled by itself, so the size may have other proportions than the
        // image; paint deals with that according to fit.
        return {offer.w == natural ? own.width() : offer.w, offer.h == natural ? own.height() : offer.h};
    }
    void paint(const Element& e, const Canvas& canvas) const override {
        if (image.isNull()) return;
        QRectF frame = snapped(canvas.painter, frameOf(e, canvas));
        // The source part is counted in image pixels, as drawImage expects, so the device pixel
        // ratio plays no role here. Without one of the two cases below, the whole image is
        // stretched over the frame.
        QRectF part = image.rect();
        if (fit == Fit::Inside) {
            // An image of 200 by 100 in a frame of 100 by 100 becomes 100 by 50, with 25 left free
            // above and below. It is snapped once more, since centring can put it between pixels.
            QSizeF inside = part.size().scaled(frame.size(), Qt::KeepAspectRatio);
            frame = snapped(canvas.painter, {frame.topLeft() + aligned(Align::Center, inside, frame.size()), inside});
        } else if (fit == Fit::Cover) {
            // The other way round: the frame's proportions are fitted into the image, and what
            // sticks out is left away. A square frame over an image of 200 by 100 shows the middle
            // 100 by 100, from x = 50.
            QSizeF shown = frame.size().scaled(part.size(), Qt::KeepAspectRatio);
            part = {aligned(Align::Center, shown, part.size()), shown};
        }
        canvas.painter.save();
        canvas.painter.setRenderHint(QPainter::SmoothPixmapTransform);
        canvas.painter.drawImage(frame, image, part);
        canvas.painter.restore();
    }
    QImage image;
    Fit fit;
};

struct DrawingNode : Leaf {
    explicit DrawingNode(std::function<void(QPainter&, QSizeF)> draw) : draw(std::move(draw)) {}
    // Kept per element, not per node, because the callback repaints this one element. It holds a
    // reference to it, so it must not outlive the element.
    struct Kept : Memory {
        explicit Kept(Element& e) : reader([&e] { e.repaint(); }) {}
        Reader reader;
    };
    std::unique_ptr<Memory> remember(Element& e) const override { return std::make_unique<Kept>(e); }
    // The drawing function sees its own coordinates, with 0, 0 at the top left of the snapped
    // frame. It runs inside track, which ties it to the reader's repaint callback, and the save
    // around it undoes whatever it changes on the painter. It isn't clipped here.
    void paint(const Element& e, const Canvas& canvas) const override {
        const QRectF frame = snapped(canvas.painter, frameOf(e, canvas));
        canvas.painter.save();
        canvas.painter.translate(frame.topLeft());
        e.remembered<Kept>().reader.track([&] { draw(canvas.painter, frame.size()); });
        canvas.painter.restore();
    }
    std::function<void(QPainter&, QSizeF)> draw;
};

// ---------------------------------------------------------------------------------------------------- Around a view

struct Backed : Wrapper {
    Backed(View child, const QColor& color, Shape shape) : Wrapper(std::move(child)), color(color), shape(shape) {}
    void paint(const Element& e, const Canvas& canvas) const override {
        // The fill comes before the children so that it lies beneath them; with a transparent
        // colour just the children are painted.
        if (color.alpha() > 0) fillShape(canvas.painter, frameOf(e, canvas), shape, color);
        e.paintChildren(canvas);
    }
    QRectF ink(const Element& e, const QRectF& children) const override { return children | e.bounds(); }
    bool isSolid(const Element&) const override { return color.alpha() > 0; }
    std::optional<Shape> outline() const override { return shape; }
    QColor color;
    Shape shape;
};

struct Bordered : Wrapper {
    Bordered(View child, const QColor& color, double width, Shape shape)
        : Wrapper(std::move(child)), color(color), width(width), shape(shape) {}
    void paint(const Element& e, const Canvas& canvas) const override {
        // Children first, so the border lies on top of them and isn't covered by a child that
        // reaches the edge.
        e.paintChildren(canvas);
        if (color.alpha() > 0 && width > 0) drawBorder(canvas.painter, frameOf(e, canvas), shape, color, width);
    }
    QRectF ink(const Element& e, const QRectF& children) const override { return children | e.bounds(); }
    QColor color;
    double width;
    Shape shape;
};

struct Clipped : Wrapper {
    Clipped(View child, Shape shape) : Wrapper(std::move(child)), shape(shape) {}
    void paint(const Element& e, const Canvas& canvas) const override {
        // A rectangle on snapped edges needs no smoothing, so the painter's own clip does and no
        // picture is made.
        if (shape.kind == Shape::Rectangle) return paintInFrame(e, canvas);
        const QRectF frame = frameOf(e, canvas);
        const auto grid = PixelGrid::below(canvas.painter);
        const QRect pixels = grid ? grid->at(frame) : QRect();
        // The curve begins 1.28 radii before the corner.
        const int corner = grid ? int(std::ceil(1.28 * shape.radius * grid->scale)) : 0;
        // The whole frame goes through a picture when there is no straight grid, when the shape
        // isn't a rounded one, or when two corners don't fit along the shorter side. Radius 10 at
        // scale 2 gives corners of ceil(25.6) = 26 pixels, so 52 are needed.
        if (!grid || shape.kind != Shape::Rounded || std::min(pixels.width(), pixels.height()) < 2 * corner)
            return paintMasked(frame, e, canvas);

        // Only the corners have to be cut out of pictures: those of a whole card take longer than all that is in it.
        const auto part = [&](const QRect& of) {
            return QRectF((QPointF(of.topLeft()) - grid->origin) / grid->scale, QSizeF(of.size()) / grid->scale);
        };
        // The frame is split into seven parts that meet on whole pixels, without gap or overlap:
        // this band over the full width, then above and below it a strip between two corners. The
        // children may be painted once for each part, so painting them must bear repeating; parts
        // outside the dirty area are skipped.
        paintInside(part(pixels.adjusted(0, corner, 0, -corner)), e, canvas);
        // QRect::bottom() is the last row inside, hence the + 1: for 100 rows from 0 and corners
        // of 26, the bands start at 0 and 74. The same holds for right() below.
        for (const int y : {pixels.top(), pixels.bottom() + 1 - corner}) {
            paintInside(part({pixels.left() + corner, y, pixels.width() - 2 * corner, corner}), e, canvas);
            for (const int x : {pixels.left(), pixels.right() + 1 - corner}) paintMasked(part({x, y, corner, corner}), e, canvas);
        }
    }
    void paintMasked(const QRectF& area, const Element& e, const Canvas& canvas) const {
        // The mask is the shape of the whole frame even when area is one corner; a shape made from
        // the corner alone would be round on all its sides.
        const QRectF frame = snapped(canvas.painter, frameOf(e, canvas));
        auto mask = [&](const Canvas& layer) {      // a picture: a path would leave what lies outside of it
            // DestinationIn keeps what is there in proportion to the alpha drawn over it, so black
            // stands for "keep" and its colour doesn't show. The mode is set on the layer's
            // painter and so applies to the finished mask picture, not to the fill within it.
            layer.painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
            paintLayer(layer, layer.dirty, 1, [&](const Canvas& inner) { fillShape(inner.painter, frame, shape, Qt::black); });
        };
        paintLayer(canvas, area, 1, [&](const Canvas& layer) { e.paintChildren(layer); }, mask);
    }
    bool clips() const override { return true; }
    std::optional<Shape> outline() const override { return shape; }
    Shape shape;
};

struct Faded : Wrapper {
    Faded(View child, double opacity) : Wrapper(std::move(child)), opacity(opacity) {}
    void update(Element& e, const Node* older) const override {
        // The older node must be a Faded too, as the cast doesn't check it. Without an older one
        // there is nothing to move from, and the view appears at its opacity at once.
        if (older) e.tree.motions.change(e, Number::Opacity, static_cast<const Faded&>(*older).opacity, opacity);
        Wrapper::update(e, older);
    }
    void paint(const Element& e, const Canvas& canvas) const override {
        // While a motion runs, this is the value in between and not the node's own. The ends need
        // no picture: at 1 the children are painted directly, at 0 not at all.
        double now = e.tree.motions.shown(e, Number::Opacity, opacity);
        if (now >= 1) return e.paintChildren(canvas);
        if (now <= 0) return;
        // One layer for all children, so that overlapping ones don't shine through each other. It
        // spans the ink and not the frame, or shadows reaching outside would be cut off.
        paintLayer(canvas, e.ink.translated(canvas.origin), now, [&](const Canvas& layer) { e.paintChildren(layer); });
    }
    double opacity;
};

struct FadedEdges : Wrapper {
    FadedEdges(View child, Qt::Edges edges, double length) : Wrapper(std::move(child)), edges(edges), length(length) {}
    void paint(const Element& e, const Canvas& canvas) const override {
        if (!edges || length <= 0) return e.paintChildren(canvas);
        QRectF frame = frameOf(e, canvas);
        auto mask = [&](const Canvas& layer) {
            // Alpha grows from 0 at the edge to full after length: with a length of 20, a point 5
            // inside keeps a quarter. Fades multiply where they meet, so half of one and half of
            // another leave a quarter.
            auto fade = [&](Qt::Edge edge, QPointF from, QPointF inwards) {
                if (!(edges & edge)) return;
                QLinearGradient gradient(from, from + inwards * length);
                gradient.setColorAt(0, Qt::transparent);
                gradient.setColorAt(1, Qt::black);
                layer.painter.fillRect(layer.dirty, gradient);         // beyond its end it leaves everything as it is
            };
            layer.painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
            fade(Qt::LeftEdge, frame.topLeft(), {1, 0});
            fade(Qt::RightEdge, frame.topRight(), {-1, 0});
            fade(Qt::TopEdge, frame.topLeft(), {0, 1});
            fade(Qt::BottomEdge, frame.bottomLeft(), {0, -1});
        };
        // The layer ends at the frame, so children are cut off there on all sides, also on those
        // that don't fade.
        paintLayer(canvas, frame, 1, [&](const Canvas& layer) { e.paintChildren(layer); }, mask);
    }
    // Must stay the opposite of the shortcut in paint, which leaves the children uncut.
    bool clips() const override { return edges && length > 0; }
    Qt::Edges edges;
    double length;
};

struct Shadowed : Wrapper {
    Shadowed(View child, const Shadow& shadow) : Wrapper(std::move(child)), shadow(shadow) {}
    // The shadow is that of the nearest fill or clip inside, wherever padding has put it.
    std::pair<QRectF, Shape> caster(const Element& e) const {
        QPointF at;
        // Goes down while there is a single view inside and adds up the offsets, so the box comes
        // out relative to e: a fill 10 inside a view that is itself 5 inside lies at 15. If none
        // has an outline, the element's own bounds serve.
        for (auto* inner = e.only(); inner; inner = inner->only()) {
            at += inner->at;
            if (auto shape = inner->node().outline()) return {{at, inner->size}, *shape};
        }
        return {e.bounds(), Shape()};
    }
    void paint(const Element& e, const Canvas& canvas) const override {
        auto [box, shape] = caster(e);
        drawShadow(canvas.painter, box.translated(canvas.origin), shape, shadow);
        e.paintChildren(canvas);
    }
    // The shadow counts as ink, since Faded and Turned take the area they paint from it.
    QRectF ink(const Element& e, const QRectF& children) const override {
        return children | shadowBounds(caster(e).first, shadow);
    }
    Shadow shadow;
};

struct Turned : Wrapper {                          // about its centre
    Turned(View child, double degrees) : Wrapper(std::move(child)), degrees(degrees) {}
    void update(Element& e, const Node* older) const override {
        if (older) e.tree.motions.change(e, Number::Degrees, static_cast<const Turned&>(*older).degrees, degrees);
        Wrapper::update(e, older);
    }
    // QTransform products apply from left to right: the centre is moved to zero, the view turned,
    // and the centre moved back. The angle is the one shown now, which differs from degrees during
    // a motion.
    QTransform around(const Element& e, QPointF centre) const {
        return QTransform::fromTranslate(-centre.x(), -centre.y()) *
               QTransform().rotate(e.tree.motions.shown(e, Number::Degrees, degrees)) *
               QTransform::fromTranslate(centre.x(), centre.y());
    }
    void paint(const Element& e, const Canvas& canvas) const override {
        QTransform transform = around(e, frameOf(e, canvas).center());
        if (transform.isIdentity()) return e.paintChildren(canvas);
        canvas.painter.save();
        canvas.painter.setRenderHint(QPainter::SmoothPixmapTransform);
        // Combined with the painter's transform, not set in its place, so the turn happens within
        // whatever the views around have set up.
        canvas.painter.setTransform(transform, true);
        // The dirty area is given in unturned coordinates and says nothing about which children
        // are hit after the turn, so all their ink is declared dirty instead.
        e.paintChildren({canvas.painter, canvas.origin, e.ink.translated(canvas.origin) | frameOf(e, canvas)});
        canvas.painter.restore();
    }
    QRectF ink(const Element& e, const QRectF& children) const override {
        // mapRect gives the upright box around the turned one: 100 by 20 turned by 90 degrees
        // about its middle gives 20 by 100, and joined with the unturned box 100 by 100.
        return children | around(e, e.bounds().center()).mapRect(children);
    }
    double degrees;
};

}  // namespace

// ---------------------------------------------------------------------------------------------------- Vocabulary

View Fill(const QColor& color, Shape shape) { return View(new FillNode(color, shape)); }
View Fill(const Gradient& gradient, Shape shape) { return View(new GradientNode(gradient, shape)); }
View Stroke(const QColor& color, double width, Shape shape, const std::vector<double>& dashes) {
    return View(new StrokeNode(color, width, shape, dashes));
}
View Symbol(const QString& name, double size, Weight weight) { return View(new SymbolNode(name, size, weight)); }
View Picture(const QImage& image, Fit fit) { return View(new PictureNode(image, fit)); }
View Drawing(std::function<void(QPainter&, QSizeF)> draw) { return View(new DrawingNode(std::move(draw))); }

// Each of these encloses the view made so far, so their order counts: background and then shadow
// gives the shadow of that background, while the other way round the shadow looks just at what was
// inside before.
View Component::background(this View self, const QColor& color, Shape shape) {
    return wrap<Backed>(std::move(self), color, shape);
}
View Component::border(this View self, const QColor& color, double width, Shape shape) {
    return wrap<Bordered>(std::move(self), color, width, shape);
}
View Component::clip(this View self, Shape shape) { return wrap<Clipped>(std::move(self), shape); }
View Component::opacity(this View self, double opacity) { return wrap<Faded>(std::move(self), opacity); }
View Component::fadeEdge(this View self, Qt::Edges edges, double length) {
    return wrap<FadedEdges>(std::move(self), edges, length);
}
View Component::shadow(this View self, Shadow shadow) { return wrap<Shadowed>(std::move(self), shadow); }
View Component::rotated(this View self, double degrees) { return wrap<Turned>(std::move(self), degrees); }

// Sets a mark on the view's own node instead of wrapping it, so calling it again replaces the
// earlier answer. An empty view has no node to mark and is returned as it came.
View Component::hidden(this View self, bool hidden) {
    if (self) Node::changeable(self).hides = hidden;
    return self;
}

}  // namespace qorv::view
