/*
 * Turns a text with looks into rows, and converts between text positions, points and rectangles
 * before painting it. The constructor builds `shown`, in which looks may hide a stretch or put one
 * character in its place, then finds the directions, then breaks the rows. Public positions count
 * in the given text, while runs, rows and parts count in `shown`; position and shownAt lead from
 * one to the other. Parts of a row are typeset when first asked for and kept in `typeset` until
 * width or rows change, so even const calls write to the block.
 */
#include "richtext/TextBlock.h"

#include "platform/drawing/shapes.h"
#include "platform/text/text.h"
#include "richtext/RowBreaks.h"

#include <unicode/ubidi.h>

#include <algorithm>
#include <cmath>

namespace qorv {

namespace {

using Show = TextLook::Show;

constexpr QChar boxCharacter = u'\uFFFC', glue = u'\u00A0', toLeftMark = u'\u200F';
constexpr double besideChip = 4, aroundChip = 2, chipRadius = 4;

struct Levels {
    std::vector<unsigned char> of;
    bool runsToLeft = false;
};

// Gives one level for each UTF-16 unit; odd levels run to the left. The first strong character
// sets the direction of a paragraph, with left to right where there is none. If ICU fails, the
// zero levels make the text run to the right throughout.
Levels levelsOf(const QString& text) {
    Levels result;
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<UBiDi, void (*)(UBiDi*)> order(ubidi_open(), ubidi_close);
    const auto length = int32_t(text.size());
    ubidi_setPara(order.get(), reinterpret_cast<const UChar*>(text.utf16()), length, UBIDI_DEFAULT_LTR, nullptr, &error);
    const UBiDiLevel* levels = ubidi_getLevels(order.get(), &error);
    if (U_FAILURE(error)) return {std::vector<unsigned char>(size_t(length)), false};
    return {{levels, levels + length}, (ubidi_getParaLevel(order.get()) & 1) != 0};
}

// The stretches of one direction, as they stand from left to right.
struct VisualRun {
    Range range;
    bool toLeft = false;
};

// Neighbours of equal level form one run, and ICU then gives the order of the runs from left to
// right. Levels 1 1 2 2 1 make the runs 0-2, 2-4 and 4-5, which come out as 4-5, 2-4, 0-2. Letters
// inside a run stay in their logical order, as TextLine arranges them.
std::vector<VisualRun> visualRuns(const std::vector<unsigned char>& levels, const Range& row) {
    std::vector<VisualRun> logical;
    std::vector<UBiDiLevel> depth;
    for (int at = row.from; at < row.to; ++at) {
        if (at > row.from && levels[size_t(at)] == levels[size_t(at) - 1])
            ++logical.back().range.to;
        else {
            logical.push_back({{at, at + 1}, (levels[size_t(at)] & 1) != 0});
            depth.push_back(levels[size_t(at)]);
        }
    }
    std::vector<int32_t> order(depth.size());
    ubidi_reorderVisual(depth.data(), int32_t(depth.size()), order.data());
    std::vector<VisualRun> result;
    for (const int32_t index : order) result.push_back(logical[size_t(index)]);
    return result;
}

bool isLetters(const TextLook& look) { return look.show == Show::Text || look.show == Show::Sign; }

// Text that is drawn together: ligatures and height must not differ.
bool isDrawnTogether(const TextLook& a, const TextLook& b) {
    return a.isCode == b.isCode && a.hasChip == b.hasChip && a.rise == b.rise;
}

}  // namespace

bool hasLeftwardText(QStringView text) {
    return std::ranges::any_of(text, [](QChar c) {
        if (c < u'\u0590') return false;
        // Characters beyond U+FFFF are judged by their first half alone: these values cover
        // U+10800 to U+10FFF and U+1E800 to U+1EFFF, where scripts that run to the left have their
        // blocks. A few others there may count too, which costs time but no correctness.
        if (c.isHighSurrogate()) return c.row() == 0xD8 && (c.cell() / 2 == 1 || c.cell() / 2 == 0x1D);
        const auto way = c.direction();
        return way == QChar::DirR || way == QChar::DirAL || way == QChar::DirRLE || way == QChar::DirRLO || way == QChar::DirRLI;
    });
}

// ---------------------------------------------------------------------------------------------------- What is shown

TextBlock::TextBlock(QStringView text, TextLooks looks, const TextFrame& frame)
    : place(frame), given(std::move(looks)), length(int(text.size())) {
    showText(text);
    // `levels` stays empty for a text without leftward characters, and typesetRow and startOf take
    // that as the sign for the simple way.
    if (hasLeftwardText(shown)) {
        auto found = levelsOf(shown);
        levels = std::move(found.of);
        runsToLeft = found.runsToLeft;
    }
    breakRows();
}

// Fills `shown` and `runs`. With "**hi**" and looks that hide both pairs of stars, `shown` is "hi"
// and the one run has from 0, length 2 and source 2. The runs keep bare pointers to looks that
// `given` holds, so `given` must not change while they are in use.
void TextBlock::showText(QStringView text) {
    const auto& all = given.runs();
    if (all.size() == 1 && all.front().look->show == Show::Text) {
        shown = text.toString();
        runs = {{0, length, 0, all.front().look.get()}};
        return;
    }
    shown.reserve(length);
    runs.reserve(all.size());
    int source = 0;
    for (const auto& [end, look] : all) {
        if (end == source) continue;
        const int from = int(shown.size());
        switch (look->show) {
            case Show::Nothing: break;
            case Show::Text: shown += text.sliced(source, end - source); break;
            // A box counts as one character however much source it covers. One without height
            // becomes a no-break space, which also keeps withoutBlanks from cutting it off at a
            // row's end.
            case Show::Box: shown += look->box->size.height() > 0 ? boxCharacter : glue; break;
            case Show::Sign: shown += QString::fromUcs4(&look->sign, 1); break;
            case Show::Break: shown += rowEndMark; break;
        }
        // Hidden stretches get no run. So `from` rises strictly from run to run, and the searches
        // by `from` find a single one.
        if (shown.size() > from) runs.push_back({from, int(shown.size()) - from, source, look.get()});
        hasBoxes = hasBoxes || look->show == Show::Box;
        isDrawnIn = isDrawnIn || (look->box && look->box->paint);                  // it may be hidden
        source = end;
    }
}

// Needs at least one run and a place that is not negative. The place behind the last character
// gives the last run.
const TextBlock::Run& TextBlock::runAt(int at) const {
    return *(std::ranges::upper_bound(runs, at, {}, &Run::from) - 1);
}

int TextBlock::nextRun(int at) const {
    const auto next = std::ranges::upper_bound(runs, at, {}, &Run::from);
    return next == runs.end() ? int(shown.size()) : next->from;
}

// Behind the last shown character stands the end of the text, so what is typed there is ordinary text.
int TextBlock::position(int at) const {
    if (at >= shown.size()) return length;
    const Run& run = runAt(at);
    return run.source + at - run.from;
}

// Places in hidden text move to the end of what is shown before them. In "**hi**", where "hi" has
// source 2, positions 0 and 1 give 0, position 3 gives 1 and position 5 gives min(3, 2) = 2. A
// position inside the source of a box gives the place behind the box.
int TextBlock::shownAt(int at) const {
    const auto next = std::ranges::upper_bound(runs, at, {}, &Run::source);
    if (next == runs.begin()) return 0;
    const Run& run = *(next - 1);
    return run.from + std::min(at - run.source, run.length);
}

// ---------------------------------------------------------------------------------------------------- Rows

std::vector<double> TextBlock::places(const Range& range) const {
    std::vector<double> result{0};
    result.reserve(size_t(range.length()) + 1);
    const auto isSet = [&](size_t run) { return run < runs.size() && runs[run].from < range.to; };
    // Finds the run that holds the start of the range, which may lie in the middle of a run when
    // breakRows measures a later piece.
    size_t first = size_t(std::ranges::upper_bound(runs, range.from, {}, &Run::from) - runs.begin());
    if (first > 0) --first;
    while (isSet(first)) {
        const Run& run = runs[first++];
        // What is no text stands in `shown` as a single character, so one place for the whole run
        // keeps `result` in step with the range.
        if (!isLetters(*run.look)) {
            result.push_back(result.back() + (run.look->box ? run.look->box->size.width() : 0));
            continue;
        }
        int end = run.from + run.length;
        // Neighbours of the same font are measured together, so a word that merely changes its
        // colour in the middle is still one word to addPlaces.
        while (isSet(first) && isLetters(*runs[first].look) && runs[first].look->font == run.look->font)
            end = runs[first].from + runs[first].length, ++first;
        const int from = std::max(run.from, range.from);
        addPlaces(result, QStringView(shown).sliced(from, std::min(end, range.to) - from), run.look->font);
    }
    return result;
}

// Piece by piece, since fresh memory for the places of all characters would take longer than to find them.
void TextBlock::breakRows() {
    constexpr int onePiece = 16'000, context = 64;             // of what follows, where a row may end
    const int size = int(shown.size());
    widest = 0;
    lines.clear();
    double open = 0;                               // how wide the text is that no mark has ended yet
    // The second condition gives an empty text its one row, which caret, at and the others rely
    // on.
    for (int from = 0, length = onePiece; from < size || lines.empty();) {
        const Range piece{from, std::min(from + length, size)};
        const std::vector<double> all = places(piece);
        const QStringView text = QStringView(shown).sliced(piece.from, piece.length());
        std::vector<Range> rows = rowBreaks(text, all, place.room());
        // What follows the piece could still change a break near its end. Rows that end in the
        // last 64 characters are dropped and found again at the start of the next piece; the last
        // piece keeps its rows.
        if (piece.to < size) {
            while (!rows.empty() && rows.back().to > piece.length() - context) rows.pop_back();
        }
        // Doubling goes on until a row ends early enough or the piece reaches the end of the text,
        // so the loop comes to an end.
        if (rows.empty()) {                        // a single row is longer
            length *= 2;
            continue;
        }
        // With the whole width as room, rows end at marks alone, which gives the widths without
        // wrapping. `open` carries the last, unfinished stretch into the next piece. If the piece
        // ends right behind a mark, rowBreaks adds an empty range, so `open` is back at 0 there as
        // well.
        for (const Range& range : rowBreaks(text.first(rows.back().to), all, all.back())) {
            open += all[size_t(range.to)] - all[size_t(range.from)];
            widest = std::max(widest, open);
            if (range.to < rows.back().to) open = 0;
        }
        for (const Range& row : rows) lines.push_back({.shown = {from + row.from, from + row.to}});
        from = lines.back().shown.to;
    }
    placeRows();
}

// Stacks the rows. With height 20, 4 before and 6 after, three rows without boxes have their tops
// at 0, 24 and 44, and the last one ends at 70. A single row gets both margins.
void TextBlock::placeRows() {
    typeset.clear();
    double top = 0;
    for (Row& row : lines) {
        row.top = top;
        row.height = place.height;
        row.baseline = place.baseline;
        // Must come before the margin is added: the baseline would otherwise count the space
        // before the text as room for the box.
        if (hasBoxes) makeRoomForBoxes(row);
        if (&row == &lines.front()) row.before = place.before;
        if (&row == &lines.back()) row.after = place.after;
        row.height += row.before + row.after;
        row.baseline += row.before;
        top += row.height;
    }
}

// Grows the row until each box has 3 above and below it. With height 20, baseline 15 and a box 30
// high that drops 5, the box needs 28 above the baseline and 8 below. The baseline moves to 28,
// the height first to 33 and then to 36.
void TextBlock::makeRoomForBoxes(Row& row) const {
    constexpr double apart = 3;
    if (row.shown.isEmpty()) return;
    for (const Run* run = &runAt(row.shown.from); run != runs.data() + runs.size() && run->from < row.shown.to; ++run) {
        const TextLook& look = *run->look;
        if (look.show != Show::Box || look.box->size.height() <= 0) continue;
        const double above = look.box->size.height() - look.box->drop + apart, below = look.box->drop + apart;
        if (row.baseline < above) {
            row.height += above - row.baseline;
            row.baseline = above;
        }
        row.height = std::max(row.height, row.baseline + below);
    }
}

void TextBlock::setWidth(double width) {
    if (width == place.width) return;
    place.width = width;
    // A single row that still fits keeps its breaks. Its parts are dropped all the same, since
    // their x depends on the width when the text is centred or at the right.
    if (lines.size() > 1 || widest > place.room()) return breakRows();
    typeset.clear();
}

// Measures the whole shown text on each call, since breakRows keeps no places.
double TextBlock::widestWord() const { return qorv::widestWord(shown, places({0, int(shown.size())})); }

int TextBlock::rowOf(TextPlace at) const {
    const int shownPlace = shownAt(at.position);
    const auto next = std::ranges::upper_bound(lines, shownPlace, {}, [](const Row& row) { return row.shown.from; });
    const int row = std::max(0, int(next - lines.begin()) - 1);
    // The end of one row and the start of the next can be the same place. With rows 0-5 and 5-9,
    // place 5 belongs to the second row, or to the first if `atRowEnd` is set.
    return at.atRowEnd && row > 0 && lines[size_t(row)].shown.from == shownPlace ? row - 1 : row;
}

TextPlace TextBlock::rowStart(int row) const { return {row == 0 ? position(0) : position(lines[size_t(row)].shown.from)}; }

TextPlace TextBlock::rowEnd(int row) const {
    const Row& own = lines[size_t(row)];
    // The end is in front of the mark, because the place behind it already belongs to the next
    // row. A wrapped row has no such character and needs the `atRowEnd` flag instead.
    if (endsWithBreak(own)) return {position(own.shown.to - 1)};
    return {position(own.shown.to), row + 1 < int(lines.size())};
}

bool TextBlock::endsWithBreak(const Row& row) const { return !row.shown.isEmpty() && shown[row.shown.to - 1] == rowEndMark; }

// ---------------------------------------------------------------------------------------------------- Typesetting

const std::vector<TextBlock::Part>& TextBlock::parts(int row) const {
    // Changes the size only after `typeset` was cleared, so asking for another row leaves earlier
    // results in place. They end with the next setWidth that changes the width.
    typeset.resize(lines.size());
    auto& known = typeset[size_t(row)];
    if (known.empty()) known = typesetRow(lines[size_t(row)]);
    return known;
}

Range TextBlock::withoutBlanks(const Row& row) const {
    Range range = row.shown;
    if (endsWithBreak(row)) --range.to;
    while (range.to > range.from && shown[range.to - 1] != glue && isBlank(shown[range.to - 1].unicode())) --range.to;
    return range;
}

std::vector<TextBlock::Part> TextBlock::typesetRow(const Row& row) const {
    std::vector<Part> result;
    if (levels.empty()) {
        addParts(result, row.shown, false);
    } else {                                       // blanks at the end would stand in the midst of the row
        // Compares addresses, so `row` has to be the element of `lines` itself and not a copy.
        const bool isLast = &row == &lines.back();
        for (const auto& [range, toLeft] : visualRuns(levels, isLast ? row.shown : withoutBlanks(row)))
            addParts(result, range, toLeft);
    }
    // Even an empty row gets a part: `parts` takes an empty list as not typeset yet, and caret and
    // at need one to hold on to. Its look is null when there are no runs.
    if (result.empty())
        result.push_back({.shown = {row.shown.from, row.shown.from}, .look = runs.empty() ? nullptr : runs.back().look});
    double x = startOf(row, result);
    for (Part& part : result) {
        part.x = x;
        x += part.width;
    }
    return result;
}

void TextBlock::addParts(std::vector<Part>& result, const Range& range, bool toLeft) const {
    const auto before = result.size();
    for (int at = range.from; at < range.to;) {
        const TextLook& look = *runAt(at).look;
        int end = std::min(nextRun(at), range.to);
        if (!isLetters(look)) {
            const double width = look.box ? look.box->size.width() : 0;
            result.push_back({.shown = {at, end}, .width = width, .show = look.show, .look = runAt(at).look});
        } else {
            // Runs that differ in colour or lines, and to the right also in font, go into one
            // TextLine, so that shaping works across their borders.
            while (end < range.to) {
                const TextLook& next = *runAt(end).look;
                // What runs to the left would come out in the wrong order with several fonts in one line.
                if (!isLetters(next) || !isDrawnTogether(look, next) || (toLeft && !(next.font == look.font))) break;
                end = std::min(nextRun(end), range.to);
            }
            result.push_back(textPart({at, end}, toLeft));
        }
        at = end;
    }
    // Parts were gathered in logical order, but the first one has to stand furthest to the right.
    // What earlier ranges added to `result` keeps its order.
    if (toLeft) std::reverse(result.begin() + qsizetype(before), result.end());
}

// Makes one line of several runs, with the first look as its base and spans for what differs. In
// leftward text the mark in front moves the characters by one, so the third character of the part
// has index 3 in the line and not 2. Whoever asks `line` for a place must add `lead`, and take it
// off again from what `index` returns.
TextBlock::Part TextBlock::textPart(const Range& range, bool toLeft) const {
    const TextLook* look = runAt(range.from).look;
    Part part{.shown = range, .look = look, .lead = toLeft ? 1 : 0};
    std::vector<Span> spans;
    for (int at = range.from; at < range.to; at = nextRun(at)) {
        const TextLook& own = *runAt(at).look;
        const int end = std::min(nextRun(at), range.to);
        const bool isPlain = own.font == look->font && own.colour == look->colour && !own.underline && !own.strike;
        if (isPlain) continue;
        spans.push_back({.at = at - range.from + part.lead, .length = end - at,
                         .colour = own.colour, .underline = own.underline, .strike = own.strike});
        if (own.font != look->font) spans.back().font = own.font;
    }
    const QStringView text = QStringView(shown).sliced(range.from, range.length());
    const Shaping shaping{.tabs = 4, .ligatures = !look->isCode};
    // Marks at both sides keep the order of blanks and brackets at the ends.
    part.line = toLeft ? TextLine(toLeftMark + text.toString() + toLeftMark, look->font, std::move(spans), shaping)
                       : TextLine(text, look->font, std::move(spans), shaping);
    part.width = part.line.width();
    return part;
}

double TextBlock::startOf(const Row& row, const std::vector<Part>& all) const {
    const double left = place.indent + place.padding;
    const bool isAtRight = place.align == TextFrame::Align::Right || isMirrored();
    if (!isAtRight && place.align != TextFrame::Align::Centre)         // a chip reaches out of its text
        return all.front().look && all.front().look->hasChip ? left + besideChip : left;
    // Blanks at the end do not count, so the visible text is what gets aligned. With width 100,
    // padding 5, indent 10 and text 20 wide, `left` is 15 and `free` is 60. The row starts at 75
    // when at the right, at 45 when centred, and at 65 when mirrored, where the indent lies on the
    // right. A row that is too wide starts at the left edge.
    double width = 0;
    const int end = levels.empty() ? withoutBlanks(row).to : row.shown.to;
    for (const Part& part : all) width += part.shown.to <= end ? part.width : edge(part, std::max(end, part.shown.from)) - part.x;
    const double free = place.width - place.padding - left - width;
    return left + std::max(0.0, isAtRight ? free : free / 2) - (isMirrored() ? place.indent : 0);
}

// A box or break has two edges and nothing between them. In leftward text the result falls as `at`
// rises.
double TextBlock::edge(const Part& part, int at) const {
    if (part.show != Show::Text) return at > part.shown.from ? part.x + part.width : part.x;
    return part.x + part.line.x(at - part.shown.from + part.lead);
}

// `drop` is how far the box reaches below the baseline: with baseline 28, height 30 and drop 5 it
// goes from 3 to 33 within the row.
QRectF TextBlock::boxRect(const Part& part, const Row& row) const {
    const TextBox& box = *part.look->box;
    return {part.x, row.top + row.baseline - box.size.height() + box.drop, box.size.width(), box.size.height()};
}

// ---------------------------------------------------------------------------------------------------- Places and points

QRectF TextBlock::caret(TextPlace at) const {
    const int index = rowOf(at), from = lines[size_t(index)].shown.from;
    const Row& row = lines[size_t(index)];
    const int place = std::min(shownAt(at.position), row.shown.to);

    const auto& all = parts(index);
    const Part* holder = nullptr;
    for (const Part& part : all) {
        if (part.shown.contains(place)) holder = &part;
    }
    // Nothing holds a place at the row's end or in blanks that typesetRow left out. The part that
    // ends last in the text takes it, which in mixed directions need not be the rightmost one.
    if (!holder) holder = &*std::ranges::max_element(all, {}, [](const Part& part) { return part.shown.to; });
    const double x = edge(*holder, std::min(place, holder->shown.to));

    const auto isText = [&](int each) { return each >= from && each < row.shown.to && isLetters(*runAt(each).look); };
    // The caret takes its height from the character before it, then from the one behind it. Next
    // to boxes or in an empty row it uses the look given for that position.
    const TextLook& look = isText(place - 1) ? *runAt(place - 1).look
                           : isText(place)   ? *runAt(place).look
                                             : given.at(at.position);
    const FontSizes sizes = measure(look.font);
    const double baseline = row.top + row.baseline - look.rise;
    const double top = std::max(row.top + row.before, baseline - std::ceil(sizes.ascent) - 2);
    const double bottom = std::min(row.top + row.height - row.after, baseline + std::ceil(sizes.descent) + 2);
    return {x, top, 0, std::max(bottom - top, 1.0)};
}

// Always finds a place: points above or below the text go to the first or last row, points beside
// a row to its nearest part. A break gives the place in front of it, so a click there stays in its
// row.
TextPlace TextBlock::at(QPointF point) const {
    const auto below = std::ranges::upper_bound(lines, point.y(), {}, &Row::top);
    const int index = std::max(0, int(below - lines.begin()) - 1);
    const Row& row = lines[size_t(index)];
    const auto& all = parts(index);
    const auto distance = [&](const Part& part) {
        return std::max({part.x - point.x(), point.x() - part.x - part.width, 0.0});
    };
    const Part& part = *std::ranges::min_element(all, {}, distance);
    int place = part.shown.from;
    if (part.show == Show::Break)
        place = part.shown.from;
    else if (part.show == Show::Box)
        place = point.x() < part.x + part.width / 2 ? part.shown.from : part.shown.to;
    else
        place += std::clamp(int(part.line.index(point.x() - part.x)) - part.lead, 0, part.shown.length());
    // A place at the end of a wrapped row is also the start of the next; the flag keeps the caret
    // in the row that was hit.
    return {position(place), place == row.shown.to && index + 1 < int(lines.size())};
}

std::optional<int> TextBlock::characterAt(QPointF point) const {
    if (point.y() < 0 || point.y() >= height()) return {};
    const auto below = std::ranges::upper_bound(lines, point.y(), {}, &Row::top);
    for (const Part& part : parts(int(below - lines.begin()) - 1)) {
        if (point.x() < part.x || point.x() >= part.x + part.width || part.shown.isEmpty()) continue;
        if (part.show == Show::Box) return position(part.shown.from);
        const double x = point.x() - part.x;
        const int nearest = int(part.line.index(x)) - part.lead;
        int unit = std::clamp(nearest, 0, part.shown.length() - 1);
        // `index` gives a place between characters, so the one under the point can lie on either
        // side of it. With characters 10 wide and x at 17, the nearest place is 2, but character 1
        // covers 10 to 20 and is taken.
        for (const int each : {nearest, nearest - 1}) {
            if (each < 0 || each >= part.shown.length()) continue;
            for (const auto& [from, to] : part.line.stretches({each + part.lead, 1}))
                if (from <= x && x < to) unit = each;
        }
        const int place = part.shown.from + unit, context = std::max(part.shown.from, place - 32);
        // Goes back to the start of a character that takes several units, looking at no more than
        // 32 units before it.
        return position(context + int(characterStart(QStringView(shown).sliced(context, place + 1 - context), place - context)));
    }
    return {};
}

std::vector<QRectF> TextBlock::rects(const Range& range) const {
    std::vector<QRectF> result;
    // A range that lies wholly in hidden text becomes empty here and yields no rectangle.
    const Range wanted{shownAt(range.from), shownAt(range.to)};
    for (size_t index = 0; index < lines.size(); ++index) {
        const Row& row = lines[index];
        if (!row.shown.overlaps(wanted)) continue;
        const double top = row.top + row.before, height = row.height - row.before - row.after;
        for (const Part& part : parts(int(index))) {
            if (part.show == Show::Break) continue;
            const Range covered{std::max(part.shown.from, wanted.from), std::min(part.shown.to, wanted.to)};
            if (covered.isEmpty()) continue;
            if (part.show == Show::Box) {
                result.push_back(part.look->box->isOpaque ? boxRect(part, row) : QRectF(part.x, top, part.width, height));
                continue;
            }
            // One range can give several stretches where directions mix, and each gets its own
            // rectangle.
            for (const auto& [from, to] : part.line.stretches({covered.from - part.shown.from + part.lead, covered.length()}))
                result.emplace_back(part.x + from, top, to - from, height);
        }
    }
    return result;
}

std::vector<TextBlock::DrawnBox> TextBlock::boxes(const Range& range) const {
    std::vector<DrawnBox> result;
    const Range wanted{shownAt(range.from), shownAt(range.to)};
    // Without boxes the loop ends at once, which spares typesetting the rows.
    for (size_t index = 0; hasBoxes && index < lines.size(); ++index) {
        if (!lines[index].shown.overlaps(wanted)) continue;
        for (const Part& part : parts(int(index))) {
            if (isDrawnBox(part) && part.shown.overlaps(wanted))
                result.push_back({boxRect(part, lines[index]), part.look->box.get()});
        }
    }
    return result;
}

// ---------------------------------------------------------------------------------------------------- Drawing

void TextBlock::drawGround(QPainter& painter, QPointF corner, double top, double bottom) const {
    for (size_t index = 0; index < lines.size(); ++index) {
        const Row& row = lines[index];
        if (row.top + row.height <= top || row.top >= bottom) continue;
        for (const Part& part : parts(int(index))) {
            if (part.show != Show::Text) continue;
            for (int at = part.shown.from; at < part.shown.to; at = nextRun(at)) {
                const TextLook& look = *runAt(at).look;
                if (!look.background.isValid()) continue;
                // The runs of a part agree on having a chip, as isDrawnTogether demands. So one
                // shape goes round the rest of the part, and the loop can stop after it.
                const int end = look.hasChip ? part.shown.to : std::min(nextRun(at), part.shown.to);
                const double baseline = row.top + row.baseline - look.rise;
                const QRectF text(0, baseline - part.line.ascent(), 0, part.line.ascent() + part.line.descent());
                for (const auto& [from, to] : part.line.stretches({at - part.shown.from + part.lead, end - at})) {
                    QRectF covered(part.x + from, text.top(), to - from, text.height());
                    covered.translate(corner);
                    if (!look.hasChip)
                        painter.fillRect(covered, look.background);
                    else
                        fillShape(painter, covered.adjusted(-besideChip, -aroundChip, besideChip, aroundChip),
                                  chipRadius, look.background);
                }
                if (look.hasChip) break;
            }
        }
    }
}

void TextBlock::draw(QPainter& painter, QPointF corner, double top, double bottom) const {
    for (size_t index = 0; index < lines.size(); ++index) {
        const Row& row = lines[index];
        if (row.top + row.height <= top || row.top >= bottom) continue;
        for (const Part& part : parts(int(index))) {
            // Must come first, as the part of an empty row may have no look.
            if (part.shown.isEmpty()) continue;
            if (part.show == Show::Text)
                part.line.draw(painter, corner + QPointF(part.x, row.top + row.baseline - part.look->rise), part.look->colour);
            else if (part.look->box && part.look->box->paint)
                part.look->box->paint(painter, boxRect(part, row).translated(corner));
        }
    }
}

}  // namespace qorv
