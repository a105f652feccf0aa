/*
 * Works out where everything in a sequence diagram stands. All texts are measured first, as their
 * widths decide how far the columns must be apart. Then the events are placed one after the other
 * from top to bottom, moving `next` and `last` down and widening the blocks that are open. Texts,
 * keywords and rows get one entry for each event, also where it is empty, so that an event's index
 * finds them. Columns must be final before the first row, because notes and blocks copy their x.
 */
#include "mermaid/SequenceLayout.h"

#include <algorithm>
#include <cmath>

namespace qorv::Mermaid::Sequence {

namespace {

// One pair of brackets around the whole label, also over several lines: "[" goes before the first
// line, "]" after the last. An empty label stays empty and takes no room.
Label bracketed(Label label) {
    if (label.isEmpty()) return label;
    if (!label.lines.front().empty()) label.lines.front().front().text.prepend(u'[');
    if (!label.lines.back().empty()) label.lines.back().back().text.append(u']');
    return label;
}

class Placing {
   public:
    Placing(const Chart& chart, const Fonts& fonts) : chart(chart), fonts(fonts), unit(fonts.size) {}

    Layout run() {
        measure();
        placeColumns();
        widenGroups();
        bars.resize(chart.participants.size());
        layout.rows.resize(chart.events.size(), 0);
        next = last = layout.lifelineTop() + 0.4 * unit;
        // The counter is a member because the place() overloads look up their texts and rows by
        // it.
        for (event = 0; event < chart.events.size(); event++) {
            std::visit([&](const auto& one) { place(one); }, chart.events[event]);
        }
        layout.bottom = next + 1.2 * unit;
        // Needs the final bottom, as bars that were never ended run down to it.
        closeBars();
        return std::move(layout);
    }

   private:
    double noteWidth(size_t i) const { return layout.texts[i].width + 1.2 * unit; }
    // The text of a message to oneself begins at the line and runs to the right, so it can need
    // more room than the loop.
    double loopReach(size_t i) const { return std::max(loopWidth * unit, layout.texts[i].width); }
    int lastColumn() const { return int(chart.participants.size()) - 1; }

    // ---- texts

    Block textOf(const Event& one) const {
        if (const auto* message = std::get_if<Message>(&one)) return fonts.block(message->text, unit, 22 * unit);
        if (const auto* note = std::get_if<Note>(&one)) return fonts.block(note->text, unit, 16 * unit);
        if (const auto* block = std::get_if<BlockStart>(&one)) return fonts.block(bracketed(block->label), unit, 24 * unit);
        if (const auto* section = std::get_if<Section>(&one)) return fonts.block(bracketed(section->label), unit, 24 * unit);
        return {};
    }

    void measure() {
        double tallest = 0, tallestGroup = 0;
        bool hasActor = false;
        for (const Participant& participant : chart.participants) {
            layout.names.push_back(fonts.block(participant.label, unit, 14 * unit));
            layout.widths.push_back(std::max(layout.names.back().width + 2.2 * unit, 5.5 * unit));
            tallest = std::max(tallest, layout.names.back().height);
            hasActor = hasActor || participant.isActor;
        }
        // One height for all heads: a single actor makes room for the figure above each name.
        layout.headHeight = tallest + (hasActor ? 2.6 : 1.4) * unit;
        for (const Group& group : chart.groups) {
            layout.groups.push_back(fonts.block(group.label, unit, 20 * unit, true));
            tallestGroup = std::max(tallestGroup, layout.groups.back().height);
        }
        // Room above the heads for the titles of groups, which are drawn at 0.42 units; the other
        // 0.56 stay free below the tallest. Groups without any title need only a margin.
        layout.band = chart.groups.empty() ? 0 : tallestGroup == 0 ? 0.7 * unit : 0.98 * unit + tallestGroup;
        for (const Event& one : chart.events) {
            const auto* block = std::get_if<BlockStart>(&one);
            layout.texts.push_back(textOf(one));
            // Bands have no keyword and no tab; their empty entry also keeps the keyword out of
            // the width of the block.
            layout.keywords.push_back(block && !block->band ? fonts.block(plainLabel(block->keyword), 0.9 * unit, {}, true)
                                                            : Block());
        }
    }

    // ---- columns

    struct Gap {
        int from, to;
        // From lifeline to lifeline, not between the edges of the heads.
        double least;
    };

    std::vector<Gap> gaps() const {
        std::vector<int> groupOf(chart.participants.size(), -1);
        // Backwards, so that the first group counts for a participant that is in several.
        for (int g = int(chart.groups.size()) - 1; g >= 0; g--) {
            for (int member : chart.groups[size_t(g)].members) groupOf[size_t(member)] = g;
        }
        std::vector<Gap> gaps;
        for (int i = 0; i < lastColumn(); i++) {
            const int left = groupOf[size_t(i)], right = groupOf[size_t(i) + 1];
            // A margin for each border that runs between the two: none inside a group or between
            // two participants without one, 0.7 units at the edge of one group, 1.4 where two
            // groups meet.
            const double borders = left == right ? 0 : ((left >= 0) + (right >= 0)) * 0.7 * unit;
            gaps.push_back({i, i + 1, (layout.widths[size_t(i)] + layout.widths[size_t(i) + 1]) / 2 + 2.6 * unit + borders});
        }
        for (size_t i = 0; i < chart.events.size(); i++) {
            if (const auto* message = std::get_if<Message>(&chart.events[i])) {
                const auto [from, to] = std::minmax(message->from, message->to);
                if (from != to) gaps.push_back({from, to, layout.texts[i].width + 2.35 * unit});
                else if (from < lastColumn()) gaps.push_back({from, from + 1, loopReach(i) + 2.35 * unit});
            } else if (const auto* note = std::get_if<Note>(&chart.events[i])) {
                addGaps(gaps, *note, noteWidth(i));
            }
        }
        return gaps;
    }

    void addGaps(std::vector<Gap>& gaps, const Note& note, double width) const {
        const auto [first, last] = std::minmax(note.first, note.last);
        if (first != last) {
            // A note over two participants reaches one unit beyond each line, so the columns need
            // 2 units less than its width.
            gaps.push_back({first, last, width - 2 * unit});
            return;
        }
        // Beside a line, a note keeps 0.875 units from it and the same from the next one, 1.75
        // together. Over a line, only half of it lies on each side.
        const double beside = note.side == Note::over ? width / 2 + 0.5 * unit : width + 1.75 * unit;
        if (note.side != Note::right && first > 0) gaps.push_back({first - 1, first, beside});
        if (note.side != Note::left && first < lastColumn()) gaps.push_back({first, first + 1, beside});
    }

    // From left to right: what moves a column later never narrows a gap that was wide enough.
    void placeColumns() {
        // All columns start at the same x, with the first head beginning at 0; the gaps then push
        // them apart.
        layout.x.assign(chart.participants.size(), layout.widths[0] / 2);
        std::vector<Gap> all = gaps();
        // By right end, so that a wide gap only adds what the narrow ones inside it have left
        // over. With 10 for each of two neighbouring gaps and 25 across both, the columns go to 0,
        // 10, 20 and the last then to 25. With the wide gap first it would end at 35.
        std::stable_sort(all.begin(), all.end(), [](const Gap& a, const Gap& b) { return a.to < b.to; });
        for (const auto& [from, to, least] : all) {
            const double missing = least - (layout.x[size_t(to)] - layout.x[size_t(from)]);
            if (missing <= 0) continue;
            for (size_t i = size_t(to); i < layout.x.size(); i++) layout.x[i] += missing;
        }
    }

    // To their titles, which would lie on those beside them.
    void widenGroups() {
        for (size_t g = 0; g < chart.groups.size(); g++) {
            // Groups without members get an entry too, as the drawing looks the room up by group.
            double& aside = layout.groupRoom.emplace_back(0);
            if (chart.groups[g].members.empty()) continue;
            const auto [first, last] = std::ranges::minmax(chart.groups[g].members);
            const double heads = (layout.widths[size_t(first)] + layout.widths[size_t(last)]) / 2;
            const double width = layout.x[size_t(last)] - layout.x[size_t(first)] + heads;
            // The border lies 0.7 units outside the heads, and 0.4 of these 1.4 count towards the
            // title, which leaves it 0.5 on each side. A title of 20 units over heads of 12 gives
            // (20 - 12 - 0.4) / 2 = 3.8 on each side.
            aside = std::max(0.0, (layout.groups[g].width - width - 0.4 * unit) / 2);
            // The group moves by the room on its left; what follows moves by both sides. No gap
            // becomes narrower.
            for (int i = first; i <= lastColumn(); i++) layout.x[size_t(i)] += i <= last ? aside : 2 * aside;
        }
    }

    // ---- rows: `next` is where the next one may begin, `last` the line of the one before, at which activations begin and end

    void widenBlocks(double left, double right) {
        // All open blocks, not just the innermost, since the outer ones must enclose the same
        // things.
        for (OpenBlock& block : open) {
            block.left = std::min(block.left, left);
            block.right = std::max(block.right, right);
        }
    }

    void place(const Message& message) {
        const Block& text = layout.texts[event];
        const double number = isNumbered ? 0.7 * unit : 0;
        // The text stands above the line, so the line moves down by its height. A text of 1.2
        // units puts it at `next` + 0.8 + 1.2 + 0.3.
        const double above = text.height > 0 ? text.height + 0.3 * unit : number;
        const double y = next + 0.8 * unit + above;
        const double from = layout.x[size_t(message.from)], to = layout.x[size_t(message.to)];
        const double own = message.from == message.to ? loopReach(event) + 0.6 * unit : 0;
        widenBlocks(std::min(from, to) - barWidth * unit, std::max(from, to) + barWidth * unit + own);
        layout.rows[event] = next = last = y;
        // Only `next` passes the loop. `last` stays at its start, so an activation that follows
        // begins there.
        if (message.from == message.to) next += loopHeight * unit;
    }

    void place(const Note& note) {
        const double first = layout.x[size_t(note.first)], end = layout.x[size_t(note.last)];
        QRectF rect(0, next + 0.8 * unit, noteWidth(event), layout.texts[event].height + 0.9 * unit);
        if (note.side == Note::left) {
            rect.moveRight(first - 0.875 * unit);
        } else if (note.side == Note::right) {
            rect.moveLeft(first + 0.875 * unit);
        } else {
            // Over two participants the note spans both lines and one unit on each side; it can be
            // wider, but not narrower.
            rect.setWidth(std::max(rect.width(), note.first == note.last ? 4 * unit : std::abs(end - first) + 2 * unit));
            rect.moveLeft((first + end) / 2 - rect.width() / 2);
        }
        layout.notes.push_back({event, rect});
        widenBlocks(rect.left(), rect.right());
        next = last = rect.bottom();
    }

    void place(const Activation& activation) {
        std::vector<double>& tops = bars[size_t(activation.participant)];
        if (activation.begins) tops.push_back(last);
        else if (!tops.empty()) closeBar(activation.participant, last);
    }

    void closeBar(int participant, double bottom) {
        std::vector<double>& tops = bars[size_t(participant)];
        const double top = tops.back();
        tops.pop_back();
        // The level is the number of bars still open around this one, 0 for the outermost. The
        // least height keeps a bar visible that ends in the row where it began.
        layout.bars.push_back({participant, top, std::max(bottom, top + 0.8 * unit), int(tops.size())});
    }

    void closeBars() {
        for (int i = 0; i <= lastColumn(); i++) {
            while (!bars[size_t(i)].empty()) closeBar(i, layout.bottom - 0.6 * unit);
        }
        // Bars were stored as they ended, inner ones first; the drawing paints them in this order
        // and needs the outer ones below.
        std::stable_sort(layout.bars.begin(), layout.bars.end(), [](const Bar& a, const Bar& b) { return a.level < b.level; });
    }

    void place(const BlockStart& block) {
        const double top = next + 0.8 * unit;
        open.push_back({event, top});
        // The contents begin below the tab and the label, whichever is higher. A band has neither,
        // so they begin at its top.
        next = last = block.band
                          ? top
                          : top + std::max(layout.keywords[event].height + 0.5 * unit, layout.texts[event].height + 0.4 * unit);
    }

    void place(const Section&) {
        const double y = next + 0.8 * unit;
        // Outside a block there is no line to draw, but the row still takes its height.
        if (!open.empty()) open.back().sections.push_back({y, event});
        next = last = y + layout.texts[event].height + 0.3 * unit;
    }

    void place(const Numbering& numbering) { isNumbered = numbering.isOn; }

    void place(const BlockEnd&) {
        next = last = next + 0.6 * unit;
        // A block must be open here. It is copied, as pop_back() destroys the original, and taken
        // off before widenBlocks(), so that its finished frame widens only the blocks around it.
        const OpenBlock block = open.back();
        open.pop_back();
        // Nothing inside has set the sides, so the block spans all heads from the first to the
        // last.
        const bool isEmpty = block.left > block.right;
        const double left = isEmpty ? layout.x.front() - layout.widths.front() / 2 : block.left - 0.75 * unit;
        const double right = isEmpty ? layout.x.back() + layout.widths.back() / 2 : block.right + 0.75 * unit;
        const double keyword = layout.keywords[block.event].width, label = layout.texts[block.event].width;
        // Tab, then half a unit, the label and one more unit. If the contents are narrower, the
        // block grows to the right, as its left side is fixed.
        double needed = (keyword > 0 ? keyword + unit : 0) + (label > 0 ? label + 1.5 * unit : 0);
        for (const auto& [y, section] : block.sections) needed = std::max(needed, layout.texts[section].width + unit);
        const QRectF rect(left, block.top, std::max(right - left, needed), next - block.top);
        widenBlocks(rect.left(), rect.right());
        layout.blocks.push_back({block.event, rect, block.sections});
    }

    struct OpenBlock {
        size_t event;
        double top;
        // Left beyond right means that nothing has been placed yet; the first widenBlocks() sets
        // both.
        double left = 1e300, right = -1e300;       // of all that was placed inside
        std::vector<std::pair<double, size_t>> sections = {};
    };

    const Chart& chart;
    const Fonts& fonts;
    const double unit;
    Layout layout;
    size_t event = 0;                              // the one that is being placed
    bool isNumbered = false;                       // then numbers need room where messages have no text
    double next = 0, last = 0;
    std::vector<std::vector<double>> bars;         // open ones of each participant: their tops
    std::vector<OpenBlock> open;
};

}  // namespace

// Needs at least one participant, since the columns start from the width of the first head.
Layout placed(const Chart& chart, const Fonts& fonts) { return Placing(chart, fonts).run(); }

}  // namespace qorv::Mermaid::Sequence
