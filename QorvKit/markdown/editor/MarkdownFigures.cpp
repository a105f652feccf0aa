// The formulas and diagrams among the boxes.

#include "markdown/editor/MarkdownBoxes.h"

#include "diff/commonends.h"
#include "math/MathRender.h"
#include "mermaid/MermaidRender.h"
#include "platform/drawing/shapes.h"
#include "platform/tasks/background.h"
#include "platform/tasks/job.h"
#include "platform/text/numbers.h"

#include <algorithm>
#include <cmath>

namespace qorv {

namespace {

// Factors, not sizes: text of 16 gives formulas of 17.92, and a block that is too wide shrinks to
// no less than 0.55 of that.
constexpr double largerThanText = 1.12, smallestFormula = 0.55;
constexpr int drawnAtOnce = 2000;                  // characters of a diagram; a longer one can take a second
constexpr double reasonHeight = 20;                // below a drawing

// Moving comes before scaling, so corner is given in the painter's own units and isn't scaled
// itself. Save and restore keep both from reaching what is painted next.
void paintFigure(QPainter& painter, const Figure& figure, QPointF corner, double scale, const MarkdownTheme& theme) {
    painter.save();
    painter.translate(corner);
    painter.scale(scale, scale);
    figure.paint(painter, {theme.text, theme.secondary, theme.background, theme.accent, theme.isDark});
    painter.restore();
}

// For "abcd" and "abXd" this is 2 + 1 = 3. isAlike accepts them, as 6 >= 4, but isTypedOn doesn't,
// as 3 isn't 4: a letter was exchanged. "ab" and "aXb" give 2, the whole of the shorter one, and
// pass both.
qsizetype sameAtBothEnds(QStringView one, QStringView other) {
    const auto [start, end] = commonEnds(one, other);
    return start + end;
}

// Not more than a part of it was typed anew.
bool isAlike(QStringView one, QStringView other) { return 2 * sameAtBothEnds(one, other) >= std::max(one.size(), other.size()); }

// Something was typed at one place, or taken away there.
bool isTypedOn(QStringView one, QStringView other) { return sameAtBothEnds(one, other) == std::min(one.size(), other.size()); }

}  // namespace

// ---------------------------------------------------------------------------------------------------- Formulas

MarkdownBoxes::Box MarkdownBoxes::formula(const QString& source, bool isDisplay, const Font& font) {
    const double size = largerThanText * font.size;
    // The letter between size and source keeps display and inline forms apart. Colors aren't in
    // the key: the paint closure reads theme through this when it paints, so a cached box follows
    // a change of theme but must not outlive this object.
    const QString key = QString::number(size) + (isDisplay ? u'D' : u'T') + source;
    // The cached box may be null, which means that the source failed before. It is returned as it
    // is, so a broken formula isn't parsed again at each layout.
    if (const Box* known = formulas.object(key)) return *known;
    Box box;
    try {
        const Figure figure = MathRender::make(source, isDisplay, size).figure();
        const auto paint = [this, figure](QPainter& painter, const QRectF& rect) {
            paintFigure(painter, figure, rect.topLeft(), 1, theme);
        };
        // drop is the part below the baseline, so the box can sit on the line of the words around
        // it: a height of 30 with a baseline at 22 gives 8.
        box = std::make_shared<const TextBox>(
            TextBox{.size = figure.size, .drop = figure.size.height() - figure.baseline, .paint = paint});
    } catch (const MathError&) {                   // its source shows instead
    }
    formulas.insert(key, new Box(box));
    return box;
}

// In the middle, smaller where there is no room, and its number at the right end.
MarkdownBoxes::Attempt MarkdownBoxes::formulaBlock(const QString& source, double room) const {
    const double size = largerThanText * metrics.base;
    try {
        MathRender formula = MathRender::make(source, true, size);
        // The formula is centered, so the tag and a gap of one size are counted on both sides. A
        // formula of 300 with a tag of 30 at size 18 needs 300 + 2 * 48 = 396.
        const double needed = formula.size.width() + (formula.tag ? 2 * (formula.tag->size.width() + size) : 0);
        // With 396 needed in a room of 360 the factor is about 0.91. In a room of 200 it would be
        // about 0.51, and the lower limit of 0.55 takes over, so the result can still be wider
        // than the room.
        if (needed > room) formula = MathRender::make(source, true, size * std::max(smallestFormula, room / needed));
        const auto below = [](const MathRender& each) { return each.size.height() - each.baseline; };
        // Formula and tag share one baseline. The larger part above it and the larger part below
        // it make up the height, so neither is cut when the tag is the taller one.
        const double above = std::max(formula.baseline, formula.tag ? formula.tag->baseline : 0);
        const double under = std::max(below(formula), formula.tag ? below(*formula.tag) : 0);
        const double width = std::max(formula.size.width(), room);
        // Formula, tag and text color are copied into the closure, so this box needs nothing of
        // its maker when painted, but keeps the color it was made with.
        const auto paint = [=, color = theme.text](QPainter& painter, const QRectF& rect) {
            const double baseline = rect.top() + above;
            const double left = rect.left() + rounded((width - formula.size.width()) / 2);
            formula.draw({left, baseline - formula.baseline}, color, painter);
            if (formula.tag)
                formula.tag->draw({rect.right() - formula.tag->size.width(), baseline - formula.tag->baseline}, color, painter);
        };
        return {std::make_shared<const TextBox>(TextBox{.size = {width, std::ceil(above + under)}, .paint = paint})};
    } catch (const MathError& error) {
        return {nullptr, error.message};
    }
}

// ---------------------------------------------------------------------------------------------------- Diagrams

const MarkdownBoxes::Diagram* MarkdownBoxes::diagramOf(const QString& source) {
    // Doubling before and halving after the rounding gives sizes in half steps: a base of 16 makes
    // 28.8, then 29, then 14.5. Nearly equal bases thus share cached diagrams.
    const double size = rounded(2 * 0.9 * metrics.base) / 2;
    const QString key = QString::number(size) + u'\n' + source;
    if (const Diagram* known = diagrams.object(key)) return known;
    // It may run in the background, so it works on copies of source and size and touches no
    // member. An error comes back as a value, which lets keep treat both ways of drawing alike.
    const auto make = [=] {
        try {
            return std::pair(Mermaid::render(source, MermaidRender::measure(), size), std::optional<MermaidError>());
        } catch (const MermaidError& error) {
            return std::pair(MermaidDiagram(), std::optional(error));
        }
    };
    const auto keep = [this, key](const auto& made) {
        const auto& [diagram, error] = made;
        // Problems are cached like figures, so a faulty diagram isn't rendered anew until its
        // source or size changes.
        diagrams.insert(key, error ? new Diagram{{}, error->sentence()} : new Diagram{MermaidRender::figure(diagram)});
    };
    if (source.size() <= drawnAtOnce) {
        keep(make());
        // The diagram belongs to the cache. Callers copy what they need and don't keep the pointer
        // beyond later insertions.
        return diagrams.object(key);
    }
    // One after another: whoever still waits asks again.
    if (!std::exchange(isDrawing, true)) {
        drawing.replace([this, make, keep]() -> Task<> {
            keep(co_await background(make));
            // Cleared before onDrawn, as the requests which that call sets off would otherwise
            // find the drawing still busy and start nothing.
            isDrawing = false;
            if (onDrawn) onDrawn();
        });
    }
    return nullptr;
}

// Shrunk to the room, never enlarged, and in the middle of it.
MarkdownBoxes::Attempt MarkdownBoxes::diagram(const QString& source, double room) {
    const Diagram* known = diagramOf(source);
    // Neither box nor problem: still being drawn. instead tells this from a failure by the empty
    // problem.
    if (!known) return {};
    if (!known->problem.isEmpty()) return {nullptr, known->problem};
    const Figure& figure = known->figure;
    // A figure without extent would make the scale below divide by zero; its source is shown
    // instead and counts as a drawn box.
    if (figure.size.isEmpty()) return {sourceOf(source, {}, room)};
    // A width of 400 in a room of 300 gives 0.75, so a height of 200 becomes 150. A width of 200
    // keeps scale 1.
    const double scale = std::min(1.0, room / figure.size.width());
    const auto paint = [this, figure, scale](QPainter& painter, const QRectF& rect) {
        const double left = rect.left() + rounded((rect.width() - scale * figure.size.width()) / 2);
        paintFigure(painter, figure, {left, rect.top()}, scale, theme);
    };
    return {std::make_shared<const TextBox>(TextBox{.size = {room, std::ceil(scale * figure.size.height())}, .paint = paint})};
}

// ---------------------------------------------------------------------------------------------------- Both

MarkdownBoxes::Attempt MarkdownBoxes::draw(FigureKind kind, const QString& source, double room) {
    // Blanks around a formula are dropped before it is drawn. A diagram's source goes on unchanged
    // and is part of its cache key as it stands.
    return kind == FigureKind::formula ? formulaBlock(source.trimmed(), room) : diagram(source, room);
}

MarkdownBoxes::Drawn MarkdownBoxes::figure(FigureKind kind, const QString& source, double room) {
    const auto [box, problem] = draw(kind, source, room);
    // An older drawing is looked for only when the source is written beside the figure; otherwise
    // a failure shows the source itself.
    if (!box) return instead(source, problem, isWrittenBeside ? lastDrawn(kind, source, room) : nullptr, room);
    constexpr qsizetype most = 100;
    // Removing an equal entry before prepending keeps the list free of duplicates and the latest
    // first, which lastDrawn relies on. Beyond 100 entries the oldest goes.
    drawn.removeIf([&](const Edited& other) { return other.kind == kind && other.source == source; });
    drawn.prepend({kind, source});
    if (drawn.size() > most) drawn.removeLast();
    return {box};
}

MarkdownBoxes::Drawn MarkdownBoxes::preview(FigureKind kind, const QString& source, double room) {
    const auto [box, problem] = draw(kind, source, room);
    // The comparison is with the source of the last call, drawable or not. So the last good
    // drawing survives a long run of small edits, but not a jump to another formula or diagram.
    const bool goesOn = edited.kind == kind && isAlike(edited.source, source);
    edited = {kind, source, box ? source : goesOn ? edited.drawn : QString()};
    if (box) return {box};
    return instead(source, problem, edited.drawn.isEmpty() ? nullptr : draw(kind, edited.drawn, room).box, room);
}

// Of the same source, before something was typed into it that can't be drawn.
MarkdownBoxes::Box MarkdownBoxes::lastDrawn(FigureKind kind, const QString& source, double room) {
    const auto isIt = [&](const Edited& other) { return other.kind == kind && isTypedOn(other.source, source); };
    // The first match is the most recent one. Just its source was kept, so it is drawn again for
    // the present room.
    const auto last = std::ranges::find_if(drawn, isIt);
    return last == drawn.end() ? nullptr : draw(kind, last->source, room).box;
}

// An empty problem means still drawing, and the second value of the result says so. With an older
// box, that box stands in meanwhile; after a real failure it stands with the reason below it.
MarkdownBoxes::Drawn MarkdownBoxes::instead(const QString& source, const QString& problem, const Box& last, double room) const {
    if (!last) return {sourceOf(source, problem, room), problem.isEmpty()};
    return problem.isEmpty() ? Drawn{last, true} : Drawn{withReason(last, problem)};
}

MarkdownBoxes::Box MarkdownBoxes::withReason(const Box& box, const QString& reason) const {
    const auto paint = [box, reason, color = theme.problem](QPainter& painter, const QRectF& rect) {
        // The box gets its own size, not the whole rect, which is higher by the strip for the
        // reason.
        box->paint(painter, {rect.topLeft(), box->size});
        const Font small = font(12);
        const TextLine line(cut(reason, small, rect.width(), Cut::Tail), small);
        line.draw(painter, {rect.left() + rounded((rect.width() - line.width()) / 2), rect.bottom() - 4}, color);
    };
    return std::make_shared<const TextBox>(TextBox{.size = box->size + QSizeF(0, reasonHeight), .paint = paint});
}

// What cannot be drawn, with the reason, or is still to be drawn.
MarkdownBoxes::Box MarkdownBoxes::sourceOf(const QString& source, const QString& problem, double room) const {
    const QStringList lines = source.split(u'\n');
    // With a problem the source starts at 32, leaving room for the reason, whose baseline is at
    // 22; without one it starts at 10. Three lines of 21 make 83 in height, or 105 with a reason.
    const double line = rounded(1.5 * metrics.mono.size), top = problem.isEmpty() ? 10 : 32;
    const auto paint = [=, mono = metrics.mono, colors = theme](QPainter& painter, const QRectF& rect) {
        fillShape(painter, rect, 6, colors.codeBackground);
        painter.save();
        // Source lines aren't wrapped, so a long one is cut off at the edge of the box.
        // Intersecting keeps a clip that the painter already had.
        painter.setClipRect(rect, Qt::IntersectClip);
        const Font small = font(12);
        TextLine(cut(problem, small, rect.width() - 20, Cut::Tail), small)
            .draw(painter, rect.topLeft() + QPointF(10, 22), colors.problem);
        const FontSizes sizes = measure(mono);
        double baseline = rect.top() + top + (line - sizes.height()) / 2 + sizes.ascent;
        for (const QString& each : lines) {
            TextLine(each, mono, {}, {.tabs = 4, .ligatures = false})
                .draw(painter, {rect.left() + 10, rounded(baseline)}, colors.secondary);
            baseline += line;
        }
        painter.restore();
    };
    return std::make_shared<const TextBox>(
        TextBox{.size = {room, std::ceil(line * double(lines.size()) + top + 10)}, .isOpaque = true, .paint = paint});
}

}  // namespace qorv
