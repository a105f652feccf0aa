/*
 * Paints what is in sight of a laid-out text as a stack of layers, so the order of the calls in
 * paint() decides what covers what. The constructor works out once which lines are in sight, and
 * most layers walk just those, block by block. Places are worked out in the units of the text
 * column and shifted by the scene's corner right before drawing. Layout, theme and scene are held
 * by reference, so they must outlive the painter.
 */
#include "markdown/editor/MarkdownPainter.h"

#include "markdown/editor/TableCells.h"
#include "platform/text/numbers.h"
#include "platform/drawing/pixels.h"
#include "platform/drawing/shapes.h"

#include <algorithm>

namespace qorv {

namespace {

using Kind = MarkdownDocument::Kind;
using Marker = MarkdownMarker::Kind;

// The radius also tells how far beyond the sight a panel is still drawn; besideLineEnd is the
// width of the strip that stands for a selected line end.
constexpr double panelRadius = 7, besideLineEnd = 7;

// Where the words begin that a list marker belongs to: an item may begin with a table, a drawing or code.
double baselineOf(const MarkdownLayout& layout, int line) {
    // There are three cases: a table gives the baseline of its first header cell, a figure has one
    // baseline for its whole frame, and other lines take that of their first row.
    const TextStack& stack = layout.stack();
    const auto& look = layout.look(line);
    if (look.table) {
        const auto* header = look.table->cell({0, 0});
        const double text = header && header->block ? header->block->rows().front().baseline : 0;
        return layout.boxRect(line).top() + look.table->textCorner({0, 0}).y() + text;
    }
    const TextFrame& frame = stack.block(line).frame();
    if (look.isFigure) return stack.top(line) + frame.before + frame.baseline;
    // A collapsed fence shows no words of its own, so the marker goes beside the first line of
    // code. The last test keeps a block that ends right after its fence from reaching into the
    // line behind it.
    const bool isHiddenFence = look.isCollapsed && look.hasPanel && line + 1 < layout.styler().construct(line)->to;
    const int first = isHiddenFence ? line + 1 : line;
    return stack.top(first) + stack.block(first).rows().front().baseline;
}

// What belongs to a line stands on the side where its text begins; a blank line goes with the one above.
bool isMirrored(const MarkdownLayout& layout, int line) {
    const auto isBare = [&] {
        return layout.document().lines[size_t(line)].kind == Kind::blank && layout.look(line).place.marker.kind == Marker::none;
    };
    while (line > 0 && isBare()) --line;
    return layout.stack().block(layout.stack().firstLine(line)).isMirrored();
}

// Mirrors within the column and keeps the width: in a column 600 wide, a rect from 20 to 30 moves
// to 570 to 580.
QRectF onItsSide(const MarkdownLayout& layout, int line, QRectF rect) {
    if (isMirrored(layout, line)) rect.moveLeft(layout.width() - rect.right());
    return rect;
}

}  // namespace

MarkdownPainter::MarkdownPainter(QPainter& painter, const MarkdownLayout& layout, const Scene& scene)
    : painter(painter), layout(layout), scene(scene), theme(layout.theme()), metrics(layout.metrics()) {
    const TextStack& stack = layout.stack();
    // The range is half open and grows by whole blocks, so a block that is partly in sight at the
    // bottom is painted as a whole. It stays empty if nothing lies above scene.bottom.
    seen.from = seen.to = stack.lineAt(scene.top);
    while (seen.to < stack.lineCount() && stack.top(seen.to) < scene.bottom) seen.to = stack.endLine(seen.to);
}

void MarkdownPainter::paint() {
    painter.setRenderHint(QPainter::Antialiasing);
    paintChanges();
    paintPanels();
    eachBlock([&](int line) {
        paintBars(line);
        paintRules(line);
        const double top = layout.stack().top(line);
        // A block counts heights from its own top: with 300 to 900 in sight and a block at 250, it
        // is asked for 50 to 650.
        layout.stack().block(line).drawGround(painter, scene.corner + QPointF(0, top), scene.top - top, scene.bottom - top);
        if (const auto& table = layout.look(line).table) {
            const QPointF corner = layout.boxRect(line).topLeft();
            table->drawGround(painter, scene.corner + corner, theme, scene.top - corner.y(), scene.bottom - corner.y());
        }
    });
    // The selection waits until each block has its ground, or the ground of the next block could
    // cover it. The words come after it and stay readable.
    paintSelection();
    eachBlock([&](int line) { paintText(line); });
    paintFound();
    paintTint();
    eachBlock([&](int line) {
        paintMarker(line);
        paintLabel(line);
    });
}

// ---------------------------------------------------------------------------------------------------- Behind the text

void MarkdownPainter::paintChanges() {
    using Change = MarkdownChange::Kind;
    // Left of the column, in the margin, so the marks take no room from the text.
    const double x = -14;
    const int count = layout.lineCount();
    const Range shown = linesBetween(layout, scene.top, scene.bottom);
    for (const MarkdownChange& change : scene.changes) {
        if (change.lines.from > shown.to || change.lines.to < shown.from) continue;
        const int from = std::min(change.lines.from, count - 1), to = std::min(change.lines.to, count);
        if (change.kind == Change::deleted || from >= to) {
            const bool isBehindAll = change.lines.from >= count;
            const QRectF line = layout.rectOfLine(from);
            const double y = isBehindAll ? line.bottom() : line.top();
            // The wedge reaches 4 up and down from its tip, so one that is just out of sight may
            // still show a corner.
            if (y < scene.top - 5 || y > scene.bottom + 5) continue;
            QPainterPath wedge = newPath();
            wedge.addPolygon(QPolygonF({{x, y - 4}, {x + 6, y}, {x, y + 4}}));
            painter.fillPath(wedge.translated(scene.corner), theme.deleted);
            continue;
        }
        // What is far away may not be laid out yet, and to do so now would move all that is being painted.
        const double top = from < shown.from ? scene.top - 5 : layout.rectOfLine(from).top();
        const double bottom = to > shown.to ? scene.bottom + 5 : layout.rectOfLine(to - 1).bottom();
        if (bottom < scene.top || top > scene.bottom) continue;
        // One unit is left free at both ends, so the bars of neighbouring changes do not run
        // together. Even a very low line gets a bar 4 high.
        fillShape(painter, placed({x, top + 1, 3, std::max(bottom - top - 2, 4.0)}), 1.5,
                  change.kind == Change::added ? theme.added : theme.modified);
    }
}

// Takes at least one line. The gap above the first line and the preview below the last one stay
// outside the panel; the 20 are the 10 that paintText leaves under the preview and another 10
// above it.
QRectF MarkdownPainter::panelRect(const Range& lines) const {
    const TextStack& stack = layout.stack();
    const auto& first = layout.look(lines.from);
    const auto& last = layout.look(lines.to - 1);
    const double top = stack.top(lines.from) + first.gap;
    const double bottom = stack.top(lines.to - 1) + stack.block(lines.to - 1).height() -
                          (last.preview ? last.preview->size.height() + 20 : 0);
    return {first.place.indent, top, layout.width() - first.place.indent, bottom - top};
}

void MarkdownPainter::paintPanels() {
    for (int line = seen.from; line < seen.to; ++line) {
        // The construct may begin far above the first line in sight; its panel is still measured
        // from its true start.
        const auto lines = layout.look(line).hasPanel ? layout.styler().construct(line) : std::nullopt;
        if (!lines) continue;
        QRectF panel = panelRect(*lines);          // one that ends not far out of sight looks the same
        // Cutting a long panel off 28 beyond the sight keeps the false round corners hidden and
        // the shape small.
        panel.setTop(std::max(panel.top(), scene.top - 4 * panelRadius));
        panel.setBottom(std::min(panel.bottom(), scene.bottom + 4 * panelRadius));
        fillShape(painter, placed(panel), panelRadius, theme.codeBackground);
        // Goes on behind the construct, so its panel is not filled again for each of its lines.
        line = lines->to - 1;
    }
}

void MarkdownPainter::paintBars(int line) {
    const auto& look = layout.look(line);
    const double top = layout.stack().top(line), height = layout.stack().block(line).height();
    for (size_t bar = 0; bar < look.place.quoteBars.size(); ++bar) {
        // The first quoteBarsAbove bars run through the gap and meet those of the line above; the
        // others begin below it. With a height of 40, a gap of 12 and quoteBarsAbove 1, the first
        // bar is 40 high and the second 28.
        const double start = int(bar) < look.quoteBarsAbove ? 0 : look.gap;
        const QRectF rect = onItsSide(layout, line, {look.place.quoteBars[bar], top + start, 3, height - start});
        painter.fillRect(snapped(painter, placed(rect)), theme.quoteBar);
    }
}

void MarkdownPainter::paintRules(int line) {
    const auto& look = layout.look(line);
    const double top = layout.stack().top(line), height = layout.stack().block(line).height();
    const double left = look.place.indent, width = layout.width() - left;
    if (look.isRule) fillShape(painter, placed({left, rounded(top + height / 2) - 1, width, 2}), 1, theme.hairline);
    if (look.hasUnderline) {
        // Measured from the end of the text, not of the block: look.after is the room the block
        // keeps below its words.
        const double under = top + height - look.after + rounded(0.2 * metrics.base);
        painter.fillRect(snapped(painter, placed({left, under, width, 1})), theme.hairline);
    }
}

void MarkdownPainter::paintSelection() {
    const Range shown = linesBetween(layout, scene.top, scene.bottom);
    // The last line of a stretch belongs to it, while shown.to is already out of sight; hence >=
    // on one side and < on the other.
    const auto isSeen = [&](const Stretch& stretch) { return stretch.to.line >= shown.from && stretch.from.line < shown.to; };
    const auto paint = [&](const Stretch& stretch, const QColor& color) {
        if (stretch.from.line == stretch.to.line && layout.tableAt(stretch.from.line)) {       // in a cell
            for (const QRectF& rect : layout.rects(stretch.from, stretch.to))
                painter.fillRect(snapped(painter, placed(rect)), color);
            return;
        }
        const int last = layout.lineCount() - 1;
        const LinePosition from = std::max(stretch.from, LinePosition{std::min(shown.from, last), 0});
        const LinePosition end{std::min(shown.to, last), stretch.to.line > last ? 0 : 1 << 28};
        const LinePosition to = std::min(stretch.to, end);
        if (from < to) {
            for (const QRectF& rect : layout.rects(from, layout.position(layout.offset(to))))
                painter.fillRect(snapped(painter, placed(rect)), color);
        }
    };
    // Matches come before the selection, which therefore lies on top where both meet.
    for (size_t match = 0; match < scene.matches.size(); ++match) {
        if (isSeen(scene.matches[match]))
            paint(scene.matches[match], int(match) == scene.currentMatch ? theme.searchCurrent : theme.searchMatch);
    }
    if (!scene.selection || !isSeen(*scene.selection)) return;
    paint(*scene.selection, theme.selection);
    // A selected line end shows, or nobody would see that an empty line is selected.
    for (int line = std::max(scene.selection->from.line, seen.from); line < std::min(scene.selection->to.line, seen.to); ++line) {
        // These lines have no free end of words where a strip could stand, or their text goes on
        // without a break.
        if (layout.look(line).isCollapsed || layout.look(line).isFigure || layout.tableAt(line) || layout.look(line).flowsOn)
            continue;
        const int end = layout.styler().document.lines[size_t(line)].range.length();
        const TextBlock& block = layout.stack().block(line);
        const auto& row = block.rows().back();
        double beside = layout.caret({line, end}, true).left();            // in text of both directions amidst the row
        // Goes over the last row of the block, as the line end stands there, and takes its
        // outermost edge on the side where the text ends. Words that end at 240 get a strip from
        // 240 to 247; in mirrored text that ends at 80 it goes from 73 to 80.
        for (const QRectF& words : block.rects({block.rowStart(int(block.rows().size()) - 1).position, block.looks().length()}))
            beside = block.isMirrored() ? std::min(beside, words.left()) : std::max(beside, words.right());
        if (block.isMirrored()) beside -= besideLineEnd;
        const double top = layout.stack().top(line) + row.top + row.before;
        const QRectF rect = placed({beside, top, besideLineEnd, row.height - row.before - row.after});
        painter.fillRect(snapped(painter, rect), theme.selection);
    }
}

// ---------------------------------------------------------------------------------------------------- Text, markers and labels

void MarkdownPainter::drawWords(QPainter& ink, QPointF origin, int line, double from, double to) const {
    // The heights from and to are in the column, whatever the origin is. This lets paintFound draw
    // the same words into a picture of its own.
    const double top = layout.stack().top(line);
    layout.stack().block(line).draw(ink, origin + QPointF(0, top), from - top, to - top);
    if (const auto& table = layout.look(line).table) {
        const QPointF corner = layout.boxRect(line).topLeft();
        table->drawCells(ink, origin + corner, theme, from - corner.y(), to - corner.y());
    }
}

void MarkdownPainter::paintText(int line) {
    drawWords(painter, scene.corner, line, scene.top, scene.bottom);
    const auto& look = layout.look(line);
    if (look.preview && look.preview->paint) {
        // The preview hangs from the bottom of its block, which has kept room for it, and not from
        // the words above it.
        const double bottom = layout.stack().top(line) + layout.stack().block(line).height();
        const double height = look.preview->size.height();
        look.preview->paint(painter, placed({look.place.indent, bottom - height - 10, look.preview->size.width(), height}));
    }
}

// The ground of the current search result is bright in every theme, light ink would vanish on it.
void MarkdownPainter::paintFound() {
    // A currentMatch of -1 means there is none. The upper bound matters too, since the index and
    // the list are set separately in the scene.
    if (!theme.isDark || scene.currentMatch < 0 || scene.currentMatch >= int(scene.matches.size())) return;
    const auto [from, to] = scene.matches[size_t(scene.currentMatch)];
    if (!linesBetween(layout, scene.top, scene.bottom).contains(from.line)) return;
    if (layout.styler().showsFigure(from.line, layout.reveal())) return;   // it has colours of its own
    for (const QRectF& rect : layout.rects(from, to)) {
        const QRectF ground = snapped(painter, placed(rect));
        const double ratio = painter.device()->devicePixelRatioF();
        // The words are drawn once more into a picture with as many pixels as the device has, or
        // they would look coarse on a dense screen.
        QImage text = emptyPicture((ground.size() * ratio).toSize());
        text.setDevicePixelRatio(ratio);
        QPainter ink(&text);
        // Shifts the column so that the corner of the ground falls on the picture's zero point:
        // with the ground at (140, 210) and the scene's corner at (40, 10), the column begins at
        // (-100, -200).
        eachBlock([&](int line) { drawWords(ink, scene.corner - ground.topLeft(), line, rect.top(), rect.bottom()); });
        // SourceIn keeps the coverage of what was drawn and replaces its colour, so the smooth
        // edges of the letters survive.
        ink.setCompositionMode(QPainter::CompositionMode_SourceIn);
        ink.fillRect(QRectF({}, ground.size()), theme.background);
        ink.end();
        // Wipes out the light words painted before; a translucent search colour alone would let
        // them shine through.
        painter.fillRect(ground, theme.background);
        painter.fillRect(ground, theme.searchCurrent);
        painter.drawImage(ground.topLeft(), text);
    }
}

// Pictures and the like cover the selection below them.
void MarkdownPainter::paintTint() {
    if (!scene.selection) return;
    const auto [from, to] = *scene.selection;
    eachBlock([&](int line) {
        const int last = layout.stack().endLine(line) - 1;
        if (to.line < line || from.line > last) return;
        // The selection is cut to this block: 0 if it begins further up, and a number beyond any
        // text if it goes on below.
        const int start = from.line < line ? 0 : layout.stack().positionInBlock(from);
        const int end = to.line > last ? 1 << 28 : layout.stack().positionInBlock(to);
        const double top = layout.stack().top(line);
        if (layout.look(line).table) return;       // its cells stand on the selection
        for (const auto& [rect, box] : layout.stack().block(line).boxes({start, end})) {
            // Boxes that are not opaque let the selection behind them through and need no tint.
            if (box->isOpaque) fillShape(painter, placed(rect.translated(0, top)), 5, faded(theme.selection, 0.45));
        }
    });
}

// Also used by the view to find the box under the pointer, so what is drawn and what can be
// clicked stay the same. A line without a task gives an empty rect, which callers must test for.
QRectF MarkdownPainter::taskBox(const MarkdownLayout& layout, int line) {
    const auto& look = layout.look(line);
    if (look.place.marker.kind != Marker::task) return {};
    const MarkdownMetrics& metrics = layout.metrics();
    const double side = rounded(0.95 * metrics.base), capitals = measure(metrics.body).capHeight;
    // Set from the right, towards the words: with a base of 20, markerX 0 and listIndent 30, the
    // side is 19 and the box goes from 2 to 21. Its height is centred on the middle of the
    // capitals.
    const double left = look.place.markerX + metrics.listIndent - rounded(0.45 * metrics.base) - side;
    return onItsSide(layout, line, {left, rounded(baselineOf(layout, line) - 0.5 * capitals - 0.5 * side), side, side});
}

void MarkdownPainter::paintMarker(int line) {
    const auto& place = layout.look(line).place;
    if (place.marker.kind == Marker::none) return;
    const double right = place.markerX + metrics.listIndent - rounded(0.55 * metrics.base), baseline = baselineOf(layout, line);
    if (place.marker.kind == Marker::number) {
        const QString digits = QString::number(place.marker.number);
        // The dot stands between the digits and the words, so it changes sides in mirrored text.
        const TextLine number(isMirrored(layout, line) ? u'.' + digits : digits + u'.', metrics.body);
        // A rect without height serves to carry the left edge and the baseline through the
        // mirroring.
        const QRectF box = onItsSide(layout, line, {right + 2 - number.width(), baseline, number.width(), 0});
        return number.draw(painter, scene.corner + box.topLeft(), theme.secondary);
    }
    if (place.marker.kind == Marker::bullet) {
        const double size = rounded(0.36 * metrics.base);
        const double top = baseline - 0.5 * measure(metrics.body).xHeight - 0.5 * size;
        const QRectF box = placed(onItsSide(layout, line, {right - size, top, size, size}));
        const QColor color = faded(theme.text, 0.72);
        // The remainder by 3 picks the shape: 0 is a disc, 1 a ring and 2 a square, so 4 gives a
        // ring again.
        if (place.marker.number % 3 == 0) return fillShape(painter, box, Shape::Ellipse, color);
        if (place.marker.number % 3 == 2) {        // both sides are rounded alike
            QRectF square = snapped(painter, box.adjusted(0.4, 0.4, -0.4, -0.4));
            square.setHeight(square.width());
            return painter.fillRect(square, color);
        }
        painter.setPen(pen(color, 1.2));
        painter.setBrush(Qt::NoBrush);
        // Drawn in by half the width of the pen, so the ring is as large outside as the disc.
        return painter.drawEllipse(box.adjusted(0.6, 0.6, -0.6, -0.6));
    }
    // None, number and bullet have returned by now; what is left is a task.
    const QRectF box = placed(taskBox(layout, line));
    if (!place.marker.isChecked) {
        painter.setPen(pen(faded(theme.text, 0.4), 1.3));
        painter.setBrush(Qt::NoBrush);
        return painter.drawRoundedRect(box.adjusted(0.75, 0.75, -0.75, -0.75), 3.5, 3.5);
    }
    fillShape(painter, box.adjusted(0.5, 0.5, -0.5, -0.5), 3.5, theme.accent);
    QPen tick = pen(Qt::white, 1.7);
    tick.setCapStyle(Qt::RoundCap);
    tick.setJoinStyle(Qt::RoundJoin);
    painter.setPen(tick);
    // Takes fractions of the box, so the tick grows with the text: in a box of 20 its lowest point
    // lies at (8.6, 13.8).
    const auto inBox = [&](double x, double y) { return box.topLeft() + QPointF(x, y) * box.width(); };
    painter.drawPolyline(QPolygonF({inBox(0.26, 0.52), inBox(0.43, 0.69), inBox(0.75, 0.33)}));
}

// The language of a code block, in the corner of its panel where no code stands.
void MarkdownPainter::paintLabel(int line) {
    const auto& document = layout.document();
    const auto& own = document.lines[size_t(line)];
    // While the fence is shown, its own words name the language; the label stands in for them once
    // it is collapsed.
    if (own.kind != Kind::fenceOpen || !layout.look(line).isCollapsed || !layout.look(line).hasPanel) return;
    const auto& block = document.codeBlocks[size_t(own.index)];
    const QString language = block.flavor == MarkdownDocument::CodeBlock::Flavor::fenced ? block.language(layout.text())
                                                                                         : QString();
    if (language.isEmpty()) return;
    const TextLine label(language, font(10.5, Weight::Medium));
    const QRectF panel = panelRect(block.lines);
    const double left = panel.right() - label.width() - 10;
    // The label shares its height with the first line of code, so only that one is tested. With
    // the panel's right edge at 600 and a label 50 wide, it begins at 540 and is left out if code
    // reaches beyond 528.
    if (line + 1 < block.lines.to) {
        const int length = document.lines[size_t(line) + 1].range.length();
        for (const QRectF& code : layout.stack().block(line + 1).rects({0, length})) {
            if (code.right() > left - 12) return;
        }
    }
    label.draw(painter, scene.corner + QPointF(left, rounded(panel.top() + 6 + label.ascent())), theme.tertiary);
}

}  // namespace qorv
