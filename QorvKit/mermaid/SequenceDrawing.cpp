/*
 * Paints a sequence diagram from the positions that the layout has worked out for the same chart.
 * Texts and rows are looked up by the index of their event, names and columns by the index of
 * their participant, so chart and layout must belong together. Shapes added later lie on top of
 * earlier ones, which makes the order of the calls in draw() part of the result. The numbers of
 * messages are gathered while the messages are drawn and painted at the very end.
 */
#include "mermaid/GraphParts.h"
#include "mermaid/SequenceLayout.h"

#include <algorithm>
#include <cmath>

namespace qorv::Mermaid::Sequence {

namespace {

class Painter {
   public:
    Painter(const Chart& chart, const Fonts& fonts)
        : chart(chart), fonts(fonts), layout(placed(chart, fonts)), unit(fonts.size) {}

    // Backgrounds first, then lines, then what is read.
    Drawing draw() {
        drawGroups();
        drawBands();
        for (double x : layout.x)
            drawing.stroke({{x, layout.lifelineTop()}, {x, layout.bottom}}, {MermaidRole::actorStroke, 0.8});
        // The layout has sorted the bars by level, so a nested bar is painted over the one it
        // belongs to.
        for (const Bar& bar : layout.bars) {
            const QRectF rect(left(bar), bar.top, barWidth * unit, bar.bottom - bar.top);
            drawing.add(MermaidBox{rect}, MermaidRole::activationFill, {MermaidRole::activationStroke, 1});
        }
        for (const PlacedBlock& block : layout.blocks) drawBlock(block);
        drawMessages();
        for (const auto& [event, rect] : layout.notes) drawNote(drawing, layout.texts[event], rect);
        for (size_t i = 0; i < chart.participants.size(); i++) {
            // Each participant has a head at both ends of its line: one below the band of group
            // titles, one from `bottom` on.
            drawHead(i, layout.band);
            drawHead(i, layout.bottom);
        }
        // Last, because a number sits where its message starts, on top of a lifeline or a bar.
        for (const auto& [place, number] : badges) drawBadge(place, number);
        return std::move(drawing);
    }

   private:
    // The outermost bar has level 0 and is centred on the lifeline. Each further level lies half a
    // bar width more to the right, so level 1 begins exactly at the line.
    double left(const Bar& bar) const { return layout.x[size_t(bar.participant)] + (bar.level - 1) * barWidth / 2 * unit; }

    void write(const Block& text, double x, double y, MermaidAlign align) { drawing.text(text, x, y, align, MermaidRole::text); }

    void drawGroups() {
        for (size_t g = 0; g < chart.groups.size(); g++) {
            const Group& group = chart.groups[g];
            Extent extent;
            for (int member : group.members) {
                const double x = layout.x[size_t(member)], half = layout.widths[size_t(member)] / 2;
                // From the top of the drawing down past the lower heads, with 0.7 units to spare
                // below them.
                extent.add(QRectF(x - half, 0, 2 * half, layout.headHeight + layout.bottom + 0.7 * unit));
            }
            // A group without members has no place among the columns.
            if (extent.isEmpty()) continue;
            // `groupRoom` is what the layout has added on each side for a title wider than the
            // heads; the other 0.7 units are the margin that it reserves between columns for each
            // border.
            const double aside = 0.7 * unit + layout.groupRoom[g];
            const QRectF rect = extent.rect().adjusted(-aside, 0, aside, 0);
            const MermaidPaint fill = group.fill ? group.fill->behindText() : MermaidRole::clusterFill;
            drawing.add(MermaidBox{rect, 4}, fill, {MermaidRole::clusterStroke, 1});
            write(layout.groups[g], rect.center().x(), 0.42 * unit, MermaidAlign::middle);
        }
    }

    // ---- blocks

    const BlockStart& startOf(const PlacedBlock& block) const { return std::get<BlockStart>(chart.events[block.event]); }

    // In the order in which they were opened: an inner band lies on the outer one.
    void drawBands() {
        // The layout stores a block when it ends, so inner ones come before outer ones. Sorting by
        // the event that opened them turns this round.
        std::vector<PlacedBlock> bands = layout.blocks;
        std::erase_if(bands, [&](const PlacedBlock& block) { return !startOf(block).band; });
        std::sort(bands.begin(), bands.end(), [](const PlacedBlock& a, const PlacedBlock& b) { return a.event < b.event; });
        for (const PlacedBlock& band : bands) drawing.add(MermaidBox{band.rect}, startOf(band).band->behindText());
    }

    void drawBlock(const PlacedBlock& block) {
        // Bands were painted before the lifelines; they have neither frame nor tab.
        if (startOf(block).band) return;
        const QRectF& r = block.rect;
        const Line outline{MermaidRole::nodeStroke, 1};
        const Block &keyword = layout.keywords[block.event], &label = layout.texts[block.event];
        const QSizeF tab(keyword.width + unit, keyword.height + 0.5 * unit);
        const double cut = 0.35 * tab.height();    // of the tab's corner
        drawing.add(MermaidBox{r}, {}, outline);
        drawing.add(
            MermaidPolygon{{r.topLeft(), r.topLeft() + QPointF(tab.width(), 0),
                            r.topLeft() + QPointF(tab.width(), tab.height() - cut),
                            r.topLeft() + QPointF(tab.width() - cut, tab.height()), r.topLeft() + QPointF(0, tab.height())}},
            MermaidRole::nodeFill, outline);
        // A little left of the middle of the tab, since the cut corner takes room on the right.
        drawing.text(keyword, r.left() + tab.width() / 2 - 0.3 * cut, r.top() + 0.25 * unit, MermaidAlign::middle,
                     MermaidRole::text);
        // In the middle of the block, unless the label would run into the tab; then it starts half
        // a unit behind it. With a keyword of 3 units and a label of 6, the tab is 4 wide and the
        // layout makes the block at least 11.5 wide. In the narrowest one the centre is max(5.75,
        // 4 + 0.5 + 3) = 7.5, so the label runs from 4.5 to 10.5 and stays inside.
        const double center = std::max(r.center().x(), r.left() + tab.width() + 0.5 * unit + label.width / 2);
        // Centred on the height of the tab; a label as high as the tab or higher still keeps 0.1
        // units from the top.
        write(label, center, r.top() + std::max(tab.height() - label.height, 0.2 * unit) / 2, MermaidAlign::middle);
        for (const auto& [y, section] : block.sections) {
            drawing.stroke({{r.left(), y}, {r.right(), y}}, {MermaidRole::nodeStroke, 1, {4, 3}});
            write(layout.texts[section], r.center().x(), y + 0.15 * unit, MermaidAlign::middle);
        }
    }

    // ---- messages

    // Where a message meets a participant: at its line, or at the innermost bar that is active at this height.
    double sideOf(int participant, bool right, double y) const {
        const Bar* innermost = nullptr;
        for (const Bar& bar : layout.bars) {
            // Bars begin and end exactly at the height of a message, so both ends count, with a
            // little tolerance. A message followed by an activation thus already ends at the edge
            // of the new bar.
            const bool isThere = bar.participant == participant && bar.top <= y + 0.01 && bar.bottom >= y - 0.01;
            if (isThere && (!innermost || bar.level > innermost->level)) innermost = &bar;
        }
        if (!innermost) return layout.x[size_t(participant)];
        return left(*innermost) + (right ? barWidth * unit : 0);
    }

    void drawMessages() {
        Numbering numbering;
        for (size_t i = 0; i < chart.events.size(); i++) {
            // Applies from here to the next such event. With `next` 10 and `step` 5 the messages
            // get 10, 15, 20; while numbering is off, nothing is counted.
            if (const auto* other = std::get_if<Numbering>(&chart.events[i])) numbering = *other;
            const auto* message = std::get_if<Message>(&chart.events[i]);
            if (!message) continue;
            const bool isOwn = message->from == message->to;
            const double start = isOwn ? drawOwnMessage(*message, i, numbering.isOn) : drawMessage(*message, i);
            if (!numbering.isOn) continue;
            badges.push_back({{start, layout.rows[i]}, numbering.next});
            numbering.next += numbering.step;
        }
    }

    Line lineOf(const Message& message) const {
        return {MermaidRole::edge, 1.3, message.isDotted ? std::vector<double>{3, 3} : std::vector<double>()};
    }

    double drawMessage(const Message& message, size_t i) {
        const bool runsRight = message.from < message.to;
        // Both ends take the side that faces the other participant: a message to the right leaves
        // at the right edge of a bar and arrives at the left edge of one.
        const double y = layout.rows[i], from = sideOf(message.from, runsRight, y), to = sideOf(message.to, !runsRight, y);
        drawing.edge({{from, y}, {to, y}}, message.ends, lineOf(message), 0.6 * unit);
        write(layout.texts[i], (from + to) / 2, y - 0.3 * unit - layout.texts[i].height, MermaidAlign::middle);
        return from;
    }

    double drawOwnMessage(const Message& message, size_t i, bool hasBadge) {
        const double y = layout.rows[i], end = y + loopHeight * unit;
        // Asked at both heights, as a bar may begin or end between them and shift one end of the
        // loop.
        const double from = sideOf(message.from, true, y), to = sideOf(message.from, true, end);
        const double reach = std::max(from, to) + loopWidth * unit, size = 0.6 * unit;
        // An arrow head covers the last piece of the way, so the curve ends earlier and does not
        // show through its tip.
        const double tip = to + (message.ends.end == Marker::arrow ? 0.8 * size : 0);
        // `reach` is where the control points lie; the curve itself gets only about three quarters
        // of the way there.
        const MermaidStep curve{MermaidStep::curve, {tip, end}, {reach, y - 0.14 * unit}, {reach, end + 0.14 * unit}};
        const Line line = lineOf(message);
        drawing.add(MermaidPath{{{MermaidStep::move, {from, y}}, curve}}, {}, line);
        drawing.marker(message.ends.end, {to, end}, {-1, 0}, size, line);
        // A number at the start of the line has a radius of at least 0.6 units, so the text moves
        // to 0.9 to clear it.
        const double aside = (hasBadge ? 0.9 : 0.5) * unit;
        write(layout.texts[i], from + aside, y - 0.3 * unit - layout.texts[i].height, MermaidAlign::start);
        return from;
    }

    void drawBadge(QPointF place, qint64 number) {
        const Block text = fonts.block(plainLabel(QString::number(number)), 0.75 * unit, {}, true);
        // Short numbers share one size; longer ones widen the circle: a text 1 unit wide gives a
        // radius of 0.75 units.
        const double radius = std::max(text.width / 2 + 0.25 * unit, 0.6 * unit);
        drawing.add(MermaidEllipse{place, radius, radius}, MermaidRole::secondaryText);
        drawing.centered(text, place, MermaidRole::background);
    }

    // ---- participants

    void drawHead(size_t i, double y) {
        const Block& name = layout.names[i];
        const double x = layout.x[i], height = layout.headHeight;
        // Boxes take the full height of the heads, also when actors make it larger than the names
        // need.
        if (!chart.participants[i].isActor) {
            const QRectF box(x - layout.widths[i] / 2, y, layout.widths[i], height);
            drawing.add(MermaidBox{box, 3}, MermaidRole::actorFill, {MermaidRole::actorStroke, 1});
            return drawing.centered(name, box.center(), MermaidRole::text);
        }
        const Line line{MermaidRole::actorStroke, 1.2};
        // The extra 1 keeps the outline of the head below y. The feet end at 2.3 units, and the
        // layout reserves 2.6 above the tallest name, so at least 0.3 units stay between figure
        // and name.
        const double radius = 0.42 * unit, neck = y + 2 * radius + 1, hip = neck + 0.95 * unit, foot = y + 2.3 * unit;
        drawing.add(MermaidEllipse{{x, neck - radius}, radius, radius}, MermaidRole::actorFill, line);
        drawing.stroke({{x, neck}, {x, hip}}, line);
        drawing.stroke({{x - 0.65 * unit, neck + 0.35 * unit}, {x + 0.65 * unit, neck + 0.35 * unit}}, line);
        drawing.stroke({{x - 0.55 * unit, foot}, {x, hip}, {x + 0.55 * unit, foot}}, line);
        write(name, x, y + height - name.height, MermaidAlign::middle);
    }

    const Chart& chart;
    const Fonts& fonts;
    const Layout layout;
    const double unit;
    std::vector<std::pair<QPointF, qint64>> badges;
    Drawing drawing;
};

}  // namespace

Drawing draw(const Chart& chart, const Fonts& fonts) {
    // The layout starts from the first participant, so a chart without any must not get that far.
    Drawing drawing = chart.participants.empty() ? Drawing() : Painter(chart, fonts).draw();
    drawing.ownTitle = chart.title;
    return drawing;
}

}  // namespace qorv::Mermaid::Sequence
