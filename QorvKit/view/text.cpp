// Painted text. It keeps its typeset lines from build to build, wraps into the height it is given and is shortened where that
// is not enough.

#include "view/text.h"

#include "platform/text/shown.h"
#include "platform/text/text.h"
#include "view/tree.h"

namespace qorv::view {

namespace {

// ElideNone lands on Tail as well, but shortened() returns before it would be used.
Cut cutFor(Qt::TextElideMode mode) {
    return mode == Qt::ElideLeft ? Cut::Head : mode == Qt::ElideMiddle ? Cut::Middle : Cut::Tail;
}

// What is typeset: the whole text, the looks of its parts, and the font they share.
struct Content {
    QString text;
    std::vector<Span> spans;
    Font font;
    Shaping shaping;
    bool operator==(const Content&) const = default;

    // `from` and `length` count in the text; `shown` is what stands for it, shortened perhaps.
    TextLine line(qsizetype from, qsizetype length, const QString& shown, qsizetype kept) const {
        std::vector<Span> here;
        // Clips a span to the part from `begin` to `end` and shifts it by `moved`, from places in
        // the text to places in `shown`. Spans outside the part are dropped.
        auto add = [&](const Span& span, qsizetype begin, qsizetype end, qsizetype moved) {
            qsizetype first = std::max(span.at, begin), last = std::min(span.at + span.length, end);
            if (first >= last) return;
            here.push_back(span);
            here.back().at = first + moved;
            here.back().length = last - first;
        };
        // With 8 letters shown as "ab…h" and 2 kept, head is 3 and tail is 1. A span over the last
        // letter, at 7, moves by 4 - 8 to 3, where the "h" now stands. A whole line has kept equal
        // to its size, so the tail is skipped.
        qsizetype head = std::min(kept + 1, shown.size());         // a "…" looks like the first letter that it stands for
        qsizetype tail = shown.size() - kept - 1;
        for (auto& span : spans) {
            add(span, from, from + head, -from);
            if (shown.size() > kept) add(span, from + length - tail, from + length, shown.size() - from - length);
        }
        return TextLine(shown, font, std::move(here), shaping);
    }
    TextLine line(TextRange range) const { return line(range.at, range.length, text.mid(range.at, range.length), range.length); }

    TextLine shortened(TextRange range, double width, Qt::TextElideMode mode) const {
        TextLine whole = line(range);
        if (whole.width() <= width || mode == Qt::ElideNone) return whole;
        // Cutting by places needs x to grow with the index, which does not hold where
        // left-to-right and right-to-left text mix. Those lines, and text without spans, go
        // through the loop below.
        if (!spans.empty() && !whole.runsBothWays()) return cutAtPlaces(whole, range, width, cutFor(mode));
        auto part = QStringView(text).mid(range.at, range.length);
        // Bolder parts and letter spacing need more room than `cut` knows of: give it less until the line fits.
        for (double room = width; room > 0;) {
            QString shown = cut(part, font, room, cutFor(mode));
            qsizetype kept = 0;
            while (kept < shown.size() && kept < part.size() && shown[kept] == part[kept]) kept++;
            // The first difference may lie behind the dots when the text has its own: "…abc" shown
            // as "…bc" matches one letter too far, and kept goes back to 0.
            if (kept < shown.size() && shown[kept] != u'…') kept = std::max(qsizetype(0), shown.indexOf(u'…'));
            TextLine result = line(range.at, range.length, shown, kept);
            if (result.width() <= width + 0.01 || shown.size() <= 1) return result;
            // A result of 108 in a width of 100 takes 8 from the room. The least step of 0.5 makes
            // the loop end even when the excess is tiny.
            room -= std::max(0.5, result.width() - width);
        }
        return TextLine();
    }

    // Parts of several looks: places in the whole line tell what fits, so that it is typeset once more, not again and again.
    TextLine cutAtPlaces(const TextLine& whole, TextRange range, double width, Cut where) const {
        const auto part = QStringView(text).mid(range.at, range.length);
        const QString dots = QStringLiteral("…");
        // The dots are measured in the shared font, though they may be drawn in a span's bolder or
        // larger one. The check after typesetting catches the difference.
        for (double room = width - widthOf(dots, font); room >= 0;) {
            // For a middle cut with 90 of room the head may take 45. If whole characters fill 42
            // of that, the tail below starts 48 before the end of the line, so the unused 3 are
            // not lost.
            const double head = where == Cut::Tail ? room : where == Cut::Head ? 0 : room / 2;
            qsizetype kept = whole.index(head);
            // The index may belong to a place beyond `head`. Stepping back to the start of a
            // character keeps the head within its share without splitting that character.
            if (kept > 0 && whole.x(kept) > head) kept = characterStart(part, kept - 1);
            qsizetype rest = part.size();
            if (where != Cut::Tail) {
                const double from = whole.width() - room + whole.x(kept);
                rest = whole.index(from);
                // The tail is rounded the other way, forward to the end of the character, because
                // starting earlier would make it too wide.
                if (rest < part.size() && whole.x(rest) < from) rest = characterEnd(part, rest);
            }
            const QString shown = part.first(kept).toString() + dots + part.sliced(rest).toString();
            TextLine result = line(range.at, range.length, shown, kept);
            if (result.width() <= width + 0.01) return result;
            room -= std::max(0.5, result.width() - width);
        }
        return TextLine();
    }
};

// What a text element remembers between builds: its content typeset at natural width, the
// selection, and the latest results for a narrower width. The results hold for the current content
// and are dropped with it.
struct Kept : Memory {
    Content content;
    double lineHeight = 0, ascent = 0;
    struct Lines {
        std::vector<TextRange> ranges;             // in the text
        std::vector<TextLine> lines;

        double width() const {
            double widest = 0;
            for (auto& line : lines) widest = std::max(widest, line.width());
            return widest;
        }
    } own;                                         // between the text's own line breaks
    QSizeF natural;
    TextRange selected;

    struct Wrapped {                               // the latest answer to "how many lines at this width"
        double width = -1;
        int count = 0;
    } wrapped;
    struct Shown {
        double width = -1;
        int most = 0;
        Qt::TextElideMode mode = Qt::ElideRight;
        Lines lines;
    } shown;

    // The same content keeps lines, caches and selection, so a rebuild does not disturb a
    // selection. A lineHeight of 0 means nothing was set yet; without that test an empty first
    // text could equal the default Content and leave a height that mostLines() divides by.
    void set(Content next) {
        if (lineHeight > 0 && next == content) return;
        content = std::move(next);
        auto sizes = qorv::measure(content.font);
        lineHeight = sizes.height();
        ascent = sizes.ascent;
        // A text without line breaks is one range and skips wrap().
        own = {content.text.contains(u'\n') ? wrap(content.text, content.font, unbounded) : whole(), {}};
        for (auto& range : own.ranges) own.lines.push_back(content.line(range));
        natural = QSizeF(own.width(), lineHeight * double(own.ranges.size()));
        selected = {};
        wrapped = {};
        shown = {};
    }

    std::vector<TextRange> whole() const { return {{0, content.text.size()}}; }

    // Remembers one width, which is enough for repeated questions about the same offer. An empty
    // text still counts as one line.
    int linesAt(double width) {
        if (wrapped.width != width) wrapped = {width, int(wrap(content.text, content.font, width).size())};
        return std::max(1, wrapped.count);
    }

    // Answers from the natural lines if they fit, then from the last shortened ones, and typesets
    // only after that. The reference points into this memory; a later call with other arguments
    // may replace the lines behind it.
    const Lines& linesFor(double width, int most, Qt::TextElideMode mode) {
        if (natural.width() <= width + 0.01 && int(own.lines.size()) <= most) return own;
        // A single line cut for 100 may come out 93 wide, and size() then reports 93. When
        // painting asks for 93, the same line is used again instead of being cut once more.
        bool stillFits = shown.width == width || (most == 1 && shown.width > width && shown.lines.width() <= width + 0.01);
        if (stillFits && shown.most == most && shown.mode == mode) return shown.lines;
        shown = {width, most, mode, {}};
        // A single line is cut from the whole text, so the dots can stand at its head or middle.
        // Several lines are wrapped first and shortened one by one where they are too wide.
        shown.lines.ranges = most == 1 ? whole() : wrap(content.text, content.font, width, most);
        for (auto& range : shown.lines.ranges) shown.lines.lines.push_back(content.shortened(range, width, mode));
        return shown.lines;
    }
};

class TextNode : public Node {
   public:
    explicit TextNode(StyledText runs) : runs(std::move(runs)) {}

    std::unique_ptr<Memory> remember(Element&) const override { return std::make_unique<Kept>(); }
    // Must come before size(), paint() and the functions for selection, which rely on the lines
    // and the line height made here.
    void update(Element& e, const Node*) const override { e.remembered<Kept>().set(contentFor(*e.style)); }

    QSizeF size(Element& e, Proposal offer) const override {
        auto& kept = e.remembered<Kept>();
        int most = mostLines(e, offer.h);
        double height = kept.lineHeight * std::min<double>(most, double(kept.own.lines.size()));
        // The first `natural` is the offer that leaves the width open; kept.natural is the
        // measured size.
        if (offer.w == natural || kept.natural.width() <= offer.w) return {kept.natural.width(), height};
        if (offer.w <= 0) return {offer.w, kept.lineHeight};
        // What follows a shortened text stands as close to it as to a whole one.
        if (most == 1) return {std::min(offer.w, kept.linesFor(offer.w, 1, *e.style->elide).width()), kept.lineHeight};
        // A wrapped text takes the full width offered. If it needs 3 lines and 2 are allowed, it
        // is 2 lines high.
        return {offer.w, kept.lineHeight * std::min(most, kept.linesAt(offer.w))};
    }

    void paint(const Element& e, const Canvas& canvas) const override {
        auto& kept = e.remembered<Kept>();
        auto& style = *e.style;
        auto& shown = linesOf(e);
        for (size_t i = 0; i < shown.lines.size(); i++) {
            auto& line = shown.lines[i];
            QPointF corner = canvas.origin + QPointF(aside(e, line), kept.lineHeight * double(i));
            if (kept.selected.length) {
                // Each row marks its share of the selection. For a selection from 3 to 12 and rows
                // 0 to 8 and 8 to 15, the first marks 3 to 8 and the second its own places 0 to 4.
                qsizetype from = std::max(kept.selected.at, shown.ranges[i].at);
                qsizetype to = std::min(kept.selected.end(), shown.ranges[i].end());
                double left = line.x(std::max(qsizetype(0), from - shown.ranges[i].at));
                double right = line.x(std::min(line.length(), to - shown.ranges[i].at));
                QRectF part(corner.x() + left, corner.y(), right - left, kept.lineHeight);
                // Rows outside the selection have from >= to and get no mark. The fill comes
                // before the letters, which therefore stay on top.
                if (from < to) fillShape(canvas.painter, part, {}, selectionColor);
            }
            QPointF baseline = corner + QPointF(0, kept.ascent);
            line.draw(canvas.painter, baseline, style.color);
            if (*style.strike) strike(canvas, baseline, line.width(), style);
        }
    }

    // Painting and textIndexAt() both take their lines from here, so a click is matched against
    // the lines that are on the screen.
    static const Kept::Lines& linesOf(const Element& e) {
        return e.remembered<Kept>().linesFor(e.size.width(), mostLines(e, e.size.height()), *e.style->elide);
    }
    static double aside(const Element& e, const TextLine& line) {
        // A line of 60 in a width of 100 starts at 20 when centred. One that is wider than the
        // element starts at its left edge rather than outside it.
        return std::max(0.0, (e.size.width() - line.width()) * horizontally(*e.style->align));
    }
    QRectF ink(const Element& e, const QRectF&) const override {
        return e.bounds().adjusted(-2, -2, 2, 2);  // slanted and tall letters
    }
    bool isSolid(const Element&) const override { return true; }
    QString text(const Element& e) const override { return e.remembered<Kept>().content.text; }

   private:
    static constexpr QColor selectionColor{0, 122, 255, 76};
    static int mostLines(const Element& e, double height) {
        double lineHeight = e.remembered<Kept>().lineHeight;
        constexpr int many = 1'000'000;
        // A height of 50 holds 2 lines of 20. The 0.01 saves a line from rounding, as with 59.995
        // for three, and even a height of 0 leaves one line.
        int fitting = height == natural || height == unbounded ? many : std::max(1, int((height + 0.01) / lineHeight));
        // The smaller limit wins; a line count of 0 or less in the style sets none.
        return *e.style->lines > 0 ? std::min(fitting, *e.style->lines) : fitting;
    }

    static void strike(const Canvas& canvas, QPointF baseline, double width, const TextStyle& style) {
        auto sizes = qorv::measure(*style.font);
        // One fourteenth of the font size, so 2 at size 28, but no thinner than 1. The bar is
        // centred half an x-height above the baseline.
        double thickness = std::max(1.0, style.font->size / 14);
        QRectF stroke(baseline.x(), baseline.y() - sizes.xHeight / 2 - thickness / 2, width, thickness);
        fillShape(canvas.painter, stroke, {}, style.strikeColor.isValid() ? style.strikeColor : style.color);
    }

    Content contentFor(const TextStyle& style) const {
        Content content{.text = {}, .spans = {}, .font = *style.font, .shaping = {.letterSpacing = *style.letterSpacing}};
        static const QString interface = qorv::font(13).family;
        content.shaping.ligatures = content.font.family == interface;      // never in code
        for (auto& run : runs) {
            // Converted before the span is measured, because upper case can change the length: "ß"
            // may become "SS". Spans count in the converted text.
            const QString text = withoutTurns(*style.upperCase ? upper(run.text) : run.text);
            Span span{.at = content.text.size(), .length = text.size(), .colour = run.color, .background = run.background,
                      .underline = run.underline, .strike = run.strike};
            Font own = content.font;
            own.weight = run.weight.value_or(own.weight);
            own.size = run.size.value_or(own.size);
            if (own != content.font) span.font = own;
            // A run that looks like the shared font needs no span. A text without spans takes the
            // simpler way in shortened().
            bool plain = !span.font && !run.color.isValid() && !run.background.isValid() && !run.underline && !run.strike;
            if (!plain && !text.isEmpty()) content.spans.push_back(std::move(span));
            content.text = runs.size() == 1 ? text : content.text + text;
        }
        return content;
    }

    StyledText runs;
};

// Gives the view its own style on first use. An empty view has none, and the setters below then
// hand it back as it came.
TextStyle* styleOf(View& view) {
    if (!view) return nullptr;
    auto& node = Node::changeable(view);
    if (!node.style) node.style = std::make_unique<TextStyle>();
    return node.style.get();
}

}  // namespace

bool isText(const Element& e) { return dynamic_cast<const TextNode*>(&e.node()); }

// The point is in the element's own coordinates. Above the first row counts as the first and below
// the last as the last, so a drag beyond the text still gives an index.
qsizetype textIndexAt(const Element& e, QPointF point) {
    auto& kept = e.remembered<Kept>();
    auto& shown = TextNode::linesOf(e);
    if (shown.lines.empty()) return 0;
    auto row = size_t(std::clamp(std::floor(point.y() / kept.lineHeight), 0.0, double(shown.lines.size() - 1)));
    auto& line = shown.lines[row];
    return shown.ranges[row].at + std::min(shown.ranges[row].length, line.index(point.x() - TextNode::aside(e, line)));
}

// Changes only the mark, so nothing is typeset or measured again. An empty range removes it.
void selectText(Element& e, TextRange range) {
    e.remembered<Kept>().selected = range;
    e.repaint();
}

// Reads the full content, so a selection reaching into a shortened part is copied with its
// letters, not with the dots.
QString selectedText(const Element& e) {
    auto& kept = e.remembered<Kept>();
    return kept.content.text.mid(kept.selected.at, kept.selected.length);
}

View Text(const QString& text) { return Text(StyledText{{.text = text}}); }
View Text(const StyledText& runs) { return View(new TextNode(runs)); }

View Component::font(this View self, const Font& font) {
    if (auto* style = styleOf(self)) style->font = font;
    return self;
}
View Component::font(this View self, double size, Weight weight, Design design) {
    return std::move(self).font(qorv::font(size, weight, design));
}
// The colour is not part of Content but read while painting. Changing it neither typesets the text
// again nor drops the selection.
View Component::color(this View self, const QColor& color) {
    if (auto* style = styleOf(self)) style->color = color;
    return self;
}
View Component::lines(this View self, int most) {
    if (auto* style = styleOf(self)) style->lines = most;
    return self;
}
// With ElideNone a line that is too wide stays whole and may reach beyond the element.
View Component::elide(this View self, Qt::TextElideMode where) {
    if (auto* style = styleOf(self)) style->elide = where;
    return self;
}
// Read by aside(), which moves the painted lines and the places of clicks together.
View Component::textAlign(this View self, Align align) {
    if (auto* style = styleOf(self)) style->align = align;
    return self;
}
// With an invalid colour the line takes the colour of the text.
View Component::strike(this View self, bool on, const QColor& color) {
    if (auto* style = styleOf(self)) {
        style->strike = on;
        style->strikeColor = color;
    }
    return self;
}
// Part of the shaping in Content, so another value typesets the text anew and clears its
// selection.
View Component::letterSpacing(this View self, double points) {
    if (auto* style = styleOf(self)) style->letterSpacing = points;
    return self;
}
// Applied when the content is made, so selecting and copying yield the upper-case letters too.
View Component::upperCase(this View self) {
    if (auto* style = styleOf(self)) style->upperCase = true;
    return self;
}

}  // namespace qorv::view
