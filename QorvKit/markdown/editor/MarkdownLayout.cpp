/*
 * Keeps a markdown text, its parse and its blocks of laid-out lines in step while text, width,
 * look or revealed marks change. A change updates the source and parses it, compares a signature
 * and a reveal key per line to find what is stale, and has those blocks forgotten. Forgotten and
 * new lines stand with estimated heights until they are laid out, in portions and from the sight
 * downwards first. `firstDue`, before which no line waits, and `sight`, the height at which the
 * view begins, are shared by these steps, and both must be kept right when lines or heights move.
 * Questions about places go from a line to its block or, within a table, to the cell, and come
 * back in document coordinates.
 */
#include "markdown/editor/MarkdownLayout.h"

#include "diff/commonends.h"
#include "markdown/editor/TableCells.h"
#include "platform/text/text.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace qorv {

namespace {

using Kind = MarkdownDocument::Kind;

// Letters that are laid out in one go: some 2 ms for what is done between two looks at events, less for what nobody may see.
constexpr int inOneGo = 16'000, whenAsked = 2'000;

// What runs beside the lines follows an edit; entries of lines that were only changed stay.
template <class T>
void follow(std::vector<T>& list, const LineEdit& edit) {
    // With start 10, 2 removed and 5 inserted, three empty entries go in at 12 while 10 and 11
    // stay; with 5 removed and 2 inserted, 12 to 14 are erased.
    const auto common = list.begin() + edit.start + std::min(edit.removed, edit.inserted);
    if (edit.inserted > edit.removed)
        list.insert(common, size_t(edit.inserted - edit.removed), T());
    else
        list.erase(common, common + edit.removed - edit.inserted);
}

// A line may be long as well, and a key changes one letter of it.
void replaceWords(QString& text, const Range& range, QStringView words) {
    // What both texts have in common at their ends is left alone. Turning "cat" into "cart" keeps
    // 2 letters in front and 1 behind, so a single "r" is put in and nothing is taken out.
    const QStringView before = QStringView(text).sliced(range.from, range.length());
    const auto [start, end] = commonEnds(words, before);
    const QString changed = words.sliced(start, words.size() - start - end).toString().replace(u'\r', u' ');
    text.replace(range.from + start, before.size() - start - end, changed);
}

}  // namespace

// The hooks are set before load(), which leaves one empty line behind, so that there is a parse, a
// styler and a line to ask about from the start.
MarkdownLayout::MarkdownLayout() {
    // portion() is empty for a line that is not due, hence the lower bound of line + 1. start()
    // may reach back to lines above that have to flow into the same block.
    blocks.layOut = [this](int line) { measure({start(line), std::max(portion(line, whenAsked).to, line + 1)}); };
    askRows = [this](int table, const Range& rows) { layOutRows(table, rows); };
    load({QString()}, {});
}

// ---------------------------------------------------------------------------------------------------- Following the text

// Only what has changed is taken over: to gather a long text from its lines takes longer than to parse it.
void MarkdownLayout::read(const QStringList& words, const LineEdit& edit) {
    // Where a line starts in the source. Past the last line this is one more than the size, as if
    // the text ended with a line break, so the end of any line is the next start less 1.
    const auto start = [this](int line) {
        return line < lineCount() ? parsed.lines[size_t(line)].range.from : lineCount() > 0 ? int(source.size()) + 1 : 0;
    };
    const int from = start(edit.start), to = start(edit.start + edit.removed);
    // The break of the line stays out of the exchange, hence to - 1.
    if (edit.removed == 1 && edit.inserted == 1) {
        replaceWords(source, {from, to - 1}, words[edit.start]);
    } else {
        QString added;
        const auto inserted = std::span(words).subspan(size_t(edit.start), size_t(edit.inserted));
        const auto length = std::accumulate(inserted.begin(), inserted.end(), qsizetype(0),
                                            [](qsizetype sum, const QString& line) { return sum + line.size() + 1; });
        // The spare eighth is of use when the whole text is exchanged, since source then takes
        // over this buffer and can grow in it.
        added.reserve(length + length / 8);
        for (const QString& line : inserted) added.append(line).append(u'\n');
        added.replace(u'\r', u' ');                // one that stands alone ends no line here
        if (lineCount() > 0) source += u'\n';
        to - from == source.size() ? source.swap(added) : void(source.replace(from, to - from, added));
        source.chop(1);
    }
    // Which line is being written can be told from the new parse alone, so callers that know the
    // caret parse a second time when there is such a line.
    parse(-1);
}

// The styler is built on the parse, the source and the column, so it goes before they change and
// is made anew afterwards. The line given is remembered, for setReveal() to see whether another
// parse is due.
void MarkdownLayout::parse(int line) {
    writtenLine = line;
    styles.reset();
    parsed.read(source, line);
    styles = std::make_unique<MarkdownStyler>(parsed, source, colors, measures, boxes, column);
}

// That of the caret, when nothing but the mark of an item stands on it.
int MarkdownLayout::lineWrittenIn(const MarkdownReveal& next) const {
    // A caret is an empty selection; with letters selected, or no selection, no line counts as
    // being written.
    if (!next.selection || !next.selection->isEmpty()) return -1;
    const int index = parsed.lineIndex(next.selection->from);
    const Range line = parsed.lines[size_t(index)].range;
    // Indents and quote marks in front are passed over: "> - " leaves "- " and counts, as does a
    // lone "-", but a "*" or "1." needs the space behind it.
    QStringView words = QStringView(source).sliced(line.from, line.length());
    while (!words.isEmpty() && QStringView(u" \t>").contains(words.front())) words = words.sliced(1);
    const bool isMark = words == u"-" || words == u"- " || words == u"* " || words == u"+ " || words == u"1. " || words == u"1) ";
    return isMark ? index : -1;
}

// Takes a whole new text. It is treated as an edit that replaces the lines there were, then the
// first portion is laid out at once and the rest is left to layOutMore() or to whoever asks for a
// line.
void MarkdownLayout::load(const QStringList& words, const MarkdownReveal& reveal) {
    const int before = lineCount();
    read(words, {0, before, int(words.size())});
    if (const int written = lineWrittenIn(reveal); written >= 0) parse(written);
    revealed = reveal;
    lines.reserve(parsed.lines.size() * 9 / 8);    // or the first new line would move them all
    lines.assign(parsed.lines.size(), {});
    for (int line = 0; line < lineCount(); ++line) {
        lines[size_t(line)].signature = styles->signature(line);
        // Signatures and keys are stored now, as later changes are found by comparing with them.
        lines[size_t(line)].revealKey = styles->revealKey(line, reveal);
    }
    const Range all{0, lineCount()};
    blocks.follow({0, before, all.to}, estimates(all));
    sight = 0;
    firstDue = 0;
    blocks.settle();
    layOut(portion(0, inOneGo));
}

// Brings one edit in. The text, the entries of lines and the blocks must have followed it before
// next() is called, so that the coming reveal can be worked out from the new document.
void MarkdownLayout::change(const QStringList& words, const LineEdit& edit, const std::function<MarkdownReveal()>& next) {
    read(words, edit);
    follow(lines, edit);
    const Range changed{edit.start, edit.start + edit.inserted};
    blocks.follow(edit, estimates(changed));
    // Lines before the edit keep their numbers, so a smaller firstDue remains right as it is.
    firstDue = std::min(firstDue, edit.start);
    const MarkdownReveal coming = next();
    if (const int written = lineWrittenIn(coming); written >= 0) parse(written);
    Stale stale(lines.size(), false);
    std::fill(stale.begin() + changed.from, stale.begin() + changed.to, true);
    // An edit can change how distant lines read, as an opened fence does to what is below it;
    // their signatures show it.
    findChanged(stale);
    // A neighbour may have lost the block it shared with the edited lines. Being left with an
    // estimate is the sign of that, and renew() then gathers what belongs to it.
    for (const int beside : {changed.from - 1, changed.to}) {
        if (beside >= 0 && beside < lineCount() && blocks.isEstimated(beside)) stale[size_t(beside)] = true;
    }
    if (edit.start > 0 && together(edit.start - 1).contains(changed.to)) stale[size_t(changed.to)] = true;
    reveal(coming, stale);
    renew(stale);
}

void MarkdownLayout::findChanged(Stale& stale) {
    for (int line = 0; line < lineCount(); ++line) {
        const size_t signature = styles->signature(line);
        // The new signature is stored while it is compared, so a second call reports nothing but
        // what has changed since the first.
        if (std::exchange(lines[size_t(line)].signature, signature) != signature) stale[size_t(line)] = true;
    }
}

void MarkdownLayout::setReveal(MarkdownReveal next) {
    if (next == revealed) return;
    Stale stale(lines.size(), false);
    // A line that holds just the mark of an item is parsed in its own way, so a caret that enters
    // or leaves one needs a new parse, although the text is the same.
    if (const int written = lineWrittenIn(next); written != writtenLine) {
        parse(written);
        findChanged(stale);
        // Tables may be counted differently after that parse. The one of the open cell is looked
        // up again by where its text stands, and the cell is closed if there is no table any more.
        const auto table = next.cell ? tableOfLine(parsed, parsed.lineIndex(next.cell->text.from)) : std::nullopt;
        if (table) next.cell->table = *table;
        else next.cell.reset();
    }
    reveal(next, stale);
    renew(stale);
}

// Marks the lines whose look depends on what is revealed and has changed. It must run before
// renew(), since styled() reads `revealed`.
void MarkdownLayout::reveal(const MarkdownReveal& next, Stale& stale) {
    const Range touched = styles->revealedLines(next);
    const int table = next.cell ? parsed.tables[size_t(next.cell->table)].lines.from : -1;
    for (int line = 0; line < lineCount(); ++line) {
        size_t& key = lines[size_t(line)].revealKey;
        // Spares asking the styler about most of a long text: a key of 0 on a line that is not
        // touched now stands as it is. The first line of the open cell's table is asked
        // regardless, because the look of the table hangs on it.
        if (key == 0 && !touched.contains(line) && line != table) continue;
        const size_t now = styles->revealKey(line, next);
        if (std::exchange(key, now) != now) stale[size_t(line)] = true;
    }
    revealed = next;
}

void MarkdownLayout::setWidth(double width) {
    // Up to half a unit is ignored and column keeps its old value, so small steps add up: from
    // 600, a width of 600.4 does nothing, while 600.6 after it does.
    if (std::abs(width - column) <= 0.5) return;
    column = width;
    styles = std::make_unique<MarkdownStyler>(parsed, source, colors, measures, boxes, column);
    blocks.setWidth(width);
    // Any block may need another fit now, so the search for due lines begins at the top. Looks
    // that don't depend on the width are kept, and layOutBlock() can leave those lines unstyled.
    firstDue = 0;
    restyle([](const MarkdownLineLook& look) { return look.isWidthDependent; });
}

void MarkdownLayout::setLook(const MarkdownTheme& theme, const MarkdownMetrics& metrics) {
    if (theme == colors && metrics == measures) return;
    colors = theme;
    measures = metrics;
    boxes.theme = theme;
    boxes.metrics = metrics;
    styles = std::make_unique<MarkdownStyler>(parsed, source, colors, measures, boxes, column);
    // Old looks are dropped entirely, so that styled() has none with the former colours and fonts
    // to hand on. Reveal keys stay, as they are about the caret and not about the look.
    for (int line = 0; line < lineCount(); ++line)
        lines[size_t(line)] = {nullptr, styles->signature(line), lines[size_t(line)].revealKey, {}, {}};
    Stale stale(lines.size(), true);
    renew(stale);
}

void MarkdownLayout::restyle(const std::function<bool(const MarkdownLineLook&)>& isConcerned) {
    Stale stale(lines.size(), false);
    for (size_t line = 0; line < lines.size(); ++line) {
        // A line without a look has not been styled yet and will get the new one when its turn
        // comes.
        if (!lines[line].look || !isConcerned(*lines[line].look)) continue;
        stale[line] = true;
        lines[line].look->table.reset();           // its cells are made anew as well
    }
    renew(stale);
}

// ---------------------------------------------------------------------------------------------------- Laying out

Range MarkdownLayout::together(int line) const {
    // The lines of an html construct are handled as one; any other line stands for itself. Each
    // html line has to lie in a construct, as the result is used without a check.
    return parsed.lines[size_t(line)].kind == Kind::html ? *styles->construct(line) : Range{line, line + 1};
}

// Forgets the blocks of stale lines and lays out the first portion of what is due then.
void MarkdownLayout::renew(Stale& stale) {
    for (int line = 0; line < lineCount(); ++line) {
        if (!stale[size_t(line)]) continue;
        Range all{line, line + 1};
        for (Range before; before != all;) {       // what flowed together, or does now
            before = all;
            const Range first = blocks.sharing(all.from), last = blocks.sharing(all.to - 1);
            all = {std::min(together(first.from).from, first.from), std::max(together(last.to - 1).to, last.to)};
        }
        for (int each = all.from; each < all.to; ++each) blocks.forget(each);
        firstDue = std::min(firstDue, all.from);
        // The group has been dealt with, so the search goes on behind it.
        line = all.to - 1;
    }
    blocks.settle();
    layOut(nextPortion());
}

std::vector<double> MarkdownLayout::estimates(const Range& range) const {
    std::vector<double> heights;
    heights.reserve(size_t(range.length()));
    const double letter = 0.5 * measures.base;
    for (int line = range.from; line < range.to; ++line) {
        const auto& own = parsed.lines[size_t(line)];
        // A letter is taken to be half the base size wide. With base 16 and a column of 640, 200
        // letters make 200 * 8 / 640 = 2.5, thus 3 rows; a line without letters still gets 1.
        const double rows = own.range.length() * letter / column;
        switch (own.kind) {
            case Kind::blank: heights.push_back(measures.blankHeight); break;
            case Kind::fenceOpen:
            case Kind::fenceClose: heights.push_back(measures.fenceHeight); break;
            case Kind::code: heights.push_back(std::max(std::ceil(rows), 1.0) * measures.codeLineHeight); break;
            default: heights.push_back(std::max(std::ceil(rows), 1.0) * measures.lineHeight);
        }
    }
    return heights;
}

// A comment or a string that is left open colours what follows.
Highlighter::State MarkdownLayout::stateBefore(int line) const {
    const auto construct = styles->construct(line);
    // The first line of a construct starts afresh; those below take over the state in which the
    // line above ended, so lines must be styled from top to bottom.
    return construct && construct->from < line ? lines[size_t(line) - 1].behind : Highlighter::State();
}

bool MarkdownLayout::isDue(int line) const {
    // A laid-out line becomes due again when the line above ends in another state than it was
    // styled with. A comment opened in code thus spreads downwards line by line, and stops where
    // the states agree again.
    return blocks.isEstimated(line) || !(lines[size_t(line)].before == stateBefore(line));
}

// When nothing is due in the range, the result is its end or even beyond, as firstDue may lie
// further down. Callers therefore compare with < and not with equality.
int MarkdownLayout::nextDue(Range among) const {
    among.from = std::max(among.from, firstDue);
    while (among.from < among.to && !isDue(among.from)) ++among.from;
    return among.from;
}

// Of the block that is to hold the line.
int MarkdownLayout::start(int line) const {
    // Goes back no further than the construct, and stops below a line that is laid out already.
    const int first = together(line).from;
    while (line > first && isDue(line - 1)) --line;
    return line;
}

// Lines that are due, from this one on.
Range MarkdownLayout::portion(int line, int letters) const {
    constexpr int lineCosts = 60, figureCosts = 3'000;
    Range range{line, line};
    for (int cost = 0; range.to < lineCount() && cost < letters && isDue(range.to); ++range.to) {
        cost += parsed.lines[size_t(range.to)].range.length() + lineCosts;
        // A figure is charged once, on the first line of its construct.
        if (styles->showsFigure(range.to, revealed) && styles->construct(range.to)->from == range.to) cost += figureCosts;
    }
    return range;
}

// What is in sight and below comes before what is above it.
Range MarkdownLayout::nextPortion() {
    const int end = lineCount();
    // Moving firstDue up here saves the next search from passing the finished lines again.
    firstDue = nextDue({0, end});
    const int below = firstDue < end ? nextDue({blocks.lineAt(sight), end}) : end, line = below < end ? below : firstDue;
    return line < end ? Range{start(line), portion(line, inOneGo).to} : Range{end, end};
}

// To be called again until it returns false, which means that no line is due.
bool MarkdownLayout::layOutMore() {
    const Range next = nextPortion();
    measure(next);
    return !next.isEmpty();
}

// Makes a line and its surroundings ready, and tells whether anything had to be laid out. Real
// heights replace estimates and shift what is near, so the range is worked out anew after each
// step until nothing in it is due.
bool MarkdownLayout::layOutAround(int line, double reach) {
    for (bool isNew = isDue(line);; isNew = true) {
        const double height = blocks.block(line).height(), top = blocks.top(line);
        // Of a tall block no more than its upper part counts. With a reach of 500, one that is
        // 3000 high and starts at 1000 asks for what lies between 500 and 2000.
        const Range near{blocks.lineAt(top - reach), blocks.lineAt(top + std::min(height, reach) + reach) + 1};
        const int first = nextDue(near);
        if (first < near.to) {
            measure({start(first), near.to});
            continue;
        }
        const QRectF place = rectOfLine(line);
        // layOutTables() counts from the sight, so these document heights are turned into
        // distances from it.
        if (!layOutTables(place.top() - reach - sight, place.bottom() + reach - sight)) return isNew;
    }
}

// Lays out while the line at the top of the view keeps its place there. With sight at 900 and that
// line at 880, lines above that grow by 40 move it to 920; sight becomes 940, and it is still 20
// into the line.
void MarkdownLayout::measure(const Range& range) {
    const int top = blocks.lineAt(sight);
    const double before = blocks.top(top), height = blocks.height();
    layOut(range);
    const double moved = blocks.top(top) - before;
    sight += moved;
    if (onMeasured && (moved != 0 || blocks.height() != height)) onMeasured(moved);
}

// Makes what lies between the two distances from the sight ready, and returns whether anything was
// new. After each step it starts over, because the heights have changed; rows of tables come last,
// as their lines must have a look first.
bool MarkdownLayout::layOutSight(double above, double below) {
    for (bool isNew = false;; isNew = true) {
        const Range near{blocks.lineAt(sight + above), blocks.lineAt(sight + below) + 1};
        const int first = nextDue(near);
        const auto construct = styles->construct(near.from);               // its panel is painted from its first line on
        if (construct && isDue(construct->from))
            measure({start(construct->from), construct->from + 1});
        else if (first < near.to)
            measure({start(first), near.to});
        else if (!layOutTables(above, below))
            return isNew;
    }
}

// Rows of long ones.
bool MarkdownLayout::layOutTables(double above, double below) {
    const double top = sight + above, bottom = sight + below;
    const int first = blocks.lineAt(top), last = blocks.lineAt(bottom);
    // Works by halving, so the tables must be in the order of their lines. The box of a table
    // belongs to its first line, which lineAt() finds even if the view begins in the middle of the
    // table.
    auto table = std::ranges::lower_bound(parsed.tables, first, {}, [](const auto& each) { return each.lines.from; });
    bool isNew = false;
    for (; table != parsed.tables.end() && table->lines.from <= last; ++table) {
        const auto& look = lines[size_t(table->lines.from)].look;
        if (!look || !look->table) continue;
        const double corner = boxRect(table->lines.from).top();            // which may lay it out
        // `look` refers to the entry of the line, so it shows the new look if the line was just
        // laid out, and that one may have no table.
        if (!look->table) continue;
        const Range rows{look->table->at({0, top - corner}).row, look->table->at({0, bottom - corner}).row + 1};
        if (look->table->isReady(rows)) continue;
        constexpr int more = 50;                   // for the next steps of whoever scrolls
        // Rows 120 to 140 in sight have 70 to 190 laid out, cut off at the ends of the table.
        layOutRows(int(table - parsed.tables.begin()),
                   {std::max(0, rows.from - more), std::min(rows.to + more, look->table->rowCount())});
        isNew = true;
    }
    return isNew;
}

// What is in sight stays in its place, be it a row of the table or something below it.
void MarkdownLayout::layOutRows(int index, const Range& rows) {
    // Lays out rows of a table and mends the block that keeps room for it, without styling the
    // line again.
    const int line = parsed.tables[size_t(index)].lines.from, top = blocks.lineAt(sight);
    MarkdownTable& table = *lines[size_t(line)].look->table;
    const int row = table.at({0, sight - boxRect(line).top()}).row;
    // The fixed point is the row at the sight if the view begins in this table, otherwise the line
    // at its top. It is asked before and after, and sight moves by the difference.
    const auto place = [&] { return blocks.top(top) + (top == line ? table.rowRect(row).top() : 0); };
    const double before = place(), height = table.size().height();
    table.prepare(*styles, index, rows);
    // Rows that come out as high as assumed leave everything else in place, and nobody has to be
    // told.
    if (table.size().height() == height) return;

    const TextBlock& holder = blocks.block(line);  // of the room for the table
    // A copy is changed while the loop goes over the runs of the old block, whose ends thus stay
    // put. A run tells just its end, so its start is carried along in `from`.
    TextLooks looks = holder.looks();
    int from = 0;
    for (const auto& [end, look] : holder.looks().runs()) {
        if (look->show == TextLook::Show::Box) looks.change({from, end}, [&](TextLook& own) { own.box = table.box(); });
        from = end;
    }
    const Range& range = parsed.lines[size_t(line)].range;
    const QStringView text = QStringView(source).sliced(range.from, range.length());
    blocks.put(line, std::make_shared<TextBlock>(text, std::move(looks), holder.frame()), {0});
    blocks.settle();
    const double moved = place() - before;
    sight += moved;
    if (onMeasured) onMeasured(moved);
}

void MarkdownLayout::layOut(const Range& range) {
    // A block may flow on beyond the range; layOutBlock() returns the line after it, which also
    // ends the loop.
    for (int line = range.from; line < range.to;) line = isDue(line) ? layOutBlock(line) : line + 1;
    blocks.settle();
}

// The lines of a table show nothing of their own, and it may have thousands of them.
bool MarkdownLayout::repeatsLineAbove(int line) const {
    if (line == 0) return false;
    const auto &own = parsed.lines[size_t(line)], &above = parsed.lines[size_t(line) - 1];
    if (own.kind != Kind::tableRow || above.kind != Kind::tableRow) return false;
    // Within a quote or a list, or with prefixes, a row has something of its own to show and must
    // be styled by itself.
    const bool isInside = own.quoteDepth + own.listDepth > 0 || !parsed.prefixes(line).empty() ||
                          !parsed.prefixes(line - 1).empty();
    // The line above must not be due, as that is what ensures it has a look to read.
    return !isInside && own.index == above.index && !isDue(line - 1) && lines[size_t(line) - 1].look->isCollapsed;
}

// Lays out the block that begins with this line and returns the line after it.
int MarkdownLayout::layOutBlock(int line) {
    if (repeatsLineAbove(line)) {
        Line& own = lines[size_t(line)];
        // The look is shared and not copied, so a further row costs no styling.
        own.look = lines[size_t(line) - 1].look;
        own.before = own.behind = {};
        blocks.repeat(line);
        return line + 1;
    }
    const bool isOnlyNarrower = blocks.fit(line);
    // After a change of width a new fit can be enough. If the state before the line has changed as
    // well, it is still due and gets styled below.
    if (isOnlyNarrower && !isDue(line)) return line + 1;
    const int first = line, start = parsed.lines[size_t(line)].range.from;
    auto own = styled(line);
    std::vector<int> starts{0};
    // Gathers the lines that flow into one block. "ab" and "cd" give 2 looks, 1 for the break and
    // 2 more, matching the 5 letters of "ab\ncd", with starts at 0 and 3; were the look for the
    // break left out, those behind it would be one letter off.
    while (lines[size_t(line)].look->flowsOn && line + 1 < lineCount()) {
        const auto next = styled(++line);
        // A break before a line that shows nothing is hidden too.
        const bool showsNothing =
            std::ranges::all_of(next.looks.runs(), [](const auto& run) { return run.look->show == TextLook::Show::Nothing; });
        const auto lineBreak = showsNothing ? TextLook::Show::Nothing : TextLook::Show::Sign;
        own.looks.append(TextLooks(1, std::make_shared<TextLook>(TextLook{.show = lineBreak, .font = measures.body})));
        own.looks.append(next.looks);
        // The block ends with its last line, so the frame takes the space after it from there.
        own.frame.after = next.frame.after;
        starts.push_back(parsed.lines[size_t(line)].range.from - start);
    }
    const QStringView words = QStringView(source).sliced(start, parsed.lines[size_t(line)].range.to - start);
    blocks.put(first, std::make_shared<TextBlock>(words, std::move(own.looks), own.frame), starts);
    return line + 1;
}

MarkdownStyler::Styled MarkdownLayout::styled(int line) {
    Line& own = lines[size_t(line)];
    // Kept for isDue(), which later compares it with how the line above ends then.
    own.before = stateBefore(line);
    auto result = styles->style(line, revealed, own.before, own.look.get());
    // The old look is handed to the styler and must live until it returns. The new one is moved
    // out of the result, so callers read it from the entry of the line.
    own.look = std::make_shared<MarkdownLineLook>(std::move(result.look));
    own.behind = result.state;
    return result;
}

const MarkdownLineLook& MarkdownLayout::look(int line) const {
    // Asked for its effect and not for its result: the look is read without a check, so the line
    // must have been laid out by then.
    blocks.firstLine(line);
    return *lines[size_t(line)].look;
}

// Counts the tables whose first line has been styled and lays out nothing itself, so the width can
// grow while further portions are done.
double MarkdownLayout::widestTable() const {
    double widest = 0;
    for (const auto& table : parsed.tables) {
        const auto& header = lines[size_t(table.lines.from)].look;
        if (header && header->table) widest = std::max(widest, header->place.indent + header->table->size().width());
    }
    return widest;
}

// ---------------------------------------------------------------------------------------------------- Places

int MarkdownLayout::offset(LinePosition at) const {
    const Range& range = parsed.lines[size_t(std::clamp(at.line, 0, int(parsed.lines.size()) - 1))].range;
    // Places outside the text are drawn to the nearest one: column 99 of a line with 10 letters is
    // its end, before the break.
    return std::clamp(range.from + at.column, range.from, range.to);
}

LinePosition MarkdownLayout::position(int offset) const {
    const int line = parsed.lineIndex(offset);
    return inLine(line, offset - parsed.lines[size_t(line)].range.from);
}

LinePosition MarkdownLayout::inLine(int line, int position) const {
    return {line, std::clamp(position, 0, parsed.lines[size_t(line)].range.length())};
}

QRectF MarkdownLayout::boxRect(int line) const {
    const TextBlock& block = blocks.block(line);
    // Positions count from the start of this line, so it has to be the first of its block, as the
    // first line of a table or a figure is. Without a box the whole block stands in, across the
    // column.
    const Range text{styles->firstVisible(line) - parsed.lines[size_t(line)].range.from,
                     parsed.lines[size_t(line)].range.length()};
    const auto boxes = block.boxes(text);
    return boxes.empty() ? QRectF(0, blocks.top(line), column, block.height())
                         : boxes.front().rect.translated(0, blocks.top(line));
}

std::optional<MarkdownLayout::TableSpot> MarkdownLayout::tableAt(int line) const {
    const auto index = tableOfLine(parsed, line);
    if (!index) return {};
    const int first = parsed.tables[size_t(*index)].lines.from;
    const auto& table = look(first).table;
    // A table may have no box, and then its lines are treated as ordinary text by those who ask.
    return table ? std::optional(TableSpot{table, *index, boxRect(first).topLeft()}) : std::nullopt;
}

std::optional<MarkdownLayout::TableSpot> MarkdownLayout::tableAt(QPointF point) const {
    auto spot = tableAt(blocks.lineAt(point.y()));
    // lineAt() looks at the height alone, so a point beside a narrow table is ruled out here.
    return spot && QRectF(spot->corner, spot->table->size()).contains(point) ? spot : std::nullopt;
}

const MarkdownTable::Cell* MarkdownLayout::cell(const TableSpot& table, MarkdownTable::Place place) const {
    const auto* found = table.table->cell(place);
    // Rows of a long table may not be laid out yet, and one is made ready when asked for. If its
    // height differs from what was assumed, layOutRows() shifts sight and calls onMeasured, even
    // though this is just a question.
    if (found && !table.table->isReady({place.row, place.row + 1})) askRows(table.index, {place.row, place.row + 1});
    return found;
}

MarkdownLayout::Spot MarkdownLayout::spot(LinePosition at) const {
    if (const auto table = tableAt(at.line)) {
        const int start = parsed.lines[size_t(at.line)].range.from;
        const Range place{start + at.column, start + at.column};
        const auto& open = revealed.cell;
        // `place` is an empty range, so this holds for an open cell without text at exactly this
        // offset. Other places are left to cellHolding().
        const bool isOpen = open && open->text == place && lineOfTableRow(parsed, open->table, open->row) == at.line;
        if (const auto holder = isOpen ? open : cellHolding(parsed, source, place)) {
            const MarkdownTable::Place place{holder->row, holder->column};
            // cell() comes before textCorner(), as it may lay out the row and change heights.
            // Columns in front of the text of the cell count as its position 0.
            if (const auto* cell = this->cell(*table, place))
                return {cell->block.get(), table->corner + table->table->textCorner(place), std::max(0, at.column - cell->start)};
        }
    }
    return {&blocks.block(at.line), {0, blocks.top(at.line)}, blocks.positionInBlock(at)};
}

QRectF MarkdownLayout::caret(LinePosition at, bool atRowEnd) const {
    const Spot where = spot(at);
    return where.block->caret({where.position, atRowEnd}).translated(where.corner);
}

MarkdownLayout::Hit MarkdownLayout::at(QPointF point) const {
    const int line = blocks.lineAt(point.y());
    // Goes by the line and not by the point, so a click beside a table still finds a place in a
    // cell. characterAt() is stricter and wants the point on the table and on a letter.
    if (const auto table = tableAt(line)) {
        const auto place = table->table->at(point - table->corner);
        if (const auto* cell = this->cell(*table, place)) {
            const TextPlace found = cell->block->at(point - table->corner - table->table->textCorner(place));
            return {inLine(lineOfTableRow(parsed, table->index, place.row), cell->start + found.position), found.atRowEnd};
        }
    }
    const TextPlace found = blocks.block(line).at(point - QPointF(0, blocks.top(line)));
    const LinePosition place = blocks.fromBlock(line, found.position);
    return {inLine(place.line, place.column), found.atRowEnd};
}

std::optional<LinePosition> MarkdownLayout::characterAt(QPointF point) const {
    if (point.y() < 0 || point.y() >= blocks.height()) return {};
    const int line = blocks.lineAt(point.y());
    if (const auto table = tableAt(point)) {
        const auto place = table->table->at(point - table->corner);
        const auto* cell = this->cell(*table, place);
        const auto found = cell ? cell->block->characterAt(point - table->corner - table->table->textCorner(place))
                                : std::nullopt;
        return found ? std::optional(LinePosition{lineOfTableRow(parsed, table->index, place.row), cell->start + *found})
                     : std::nullopt;
    }
    const auto found = blocks.block(line).characterAt(point - QPointF(0, blocks.top(line)));
    return found ? std::optional(blocks.fromBlock(line, *found)) : std::nullopt;
}

const TextLook* MarkdownLayout::lookAt(QPointF point) const {
    const auto character = characterAt(point);
    if (!character) return nullptr;
    const Spot where = spot(*character);
    return &where.block->looks().at(where.position);
}

// The rectangles to mark between two places, with `from` not after `to`. Within one cell they
// follow its text; a selection that leaves the cell marks whole rows.
std::vector<QRectF> MarkdownLayout::rects(LinePosition from, LinePosition to) const {
    std::vector<QRectF> result;
    const auto add = [&](std::vector<QRectF> rects, QPointF corner) {
        for (const QRectF& rect : rects) result.push_back(rect.translated(corner));
    };
    if (from.line == to.line && tableAt(from.line)) {              // within a cell, or from one to another
        const Spot start = spot(from), end = spot(to);
        if (start.block == end.block) {
            add(start.block->rects({start.position, end.position}), start.corner);
            return result;
        }
    }
    for (int line = blocks.firstLine(from.line); line <= to.line; line = blocks.endLine(line)) {
        if (const auto table = tableAt(line)) {    // whole rows, up to the one that holds the end
            const int end = parsed.tables[size_t(table->index)].lines.to;
            const bool isBeforeLast = to.column == 0 && to.line > line;
            const int last = std::min(isBeforeLast ? to.line - 1 : to.line, end - 1);
            const auto row = [&](int each) { return table->table->rowRect(tableRowOfLine(parsed, each)); };
            add({row(line).united(row(last))}, table->corner);
            // Jumps to the last line of the table, so that the step of the loop leads behind it.
            line = end - 1;
            continue;
        }
        // The block with `from` begins there and the one with `to` ends there; blocks between them
        // are marked from start to end.
        const int last = blocks.endLine(line) - 1;
        const int start = line <= from.line ? blocks.positionInBlock(from) : 0;
        const int end = last >= to.line ? blocks.positionInBlock(to)
                                        : blocks.positionInBlock({last, parsed.lines[size_t(last)].range.length()});
        add(blocks.block(line).rects({start, end}), {0, blocks.top(line)});
    }
    return result;
}

QRectF MarkdownLayout::rectOfLine(int line) const {
    if (const auto table = tableAt(line)) {
        QRectF row = table->table->rowRect(tableRowOfLine(parsed, line)).translated(table->corner);
        const int first = parsed.tables[size_t(table->index)].lines.from;
        // Of a row 40 high, the header gets the upper 20 and the line below it the lower 20, so
        // the two lines have different places.
        if (line <= first + 1) {                   // the header and the line below it share a row
            row.setHeight(row.height() / 2);
            if (line == first + 1) row.translate(0, row.height());
        }
        return row;
    }
    const auto lines = styles->construct(line);
    if (lines && look(lines->from).isFigure) {
        const QRectF all = boxRect(lines->from);
        // Source lines of a figure have no height of their own, so its box is divided evenly: with
        // 5 lines and a height of 200, the third lies from 80 to 120. Lines that share a block are
        // treated likewise below.
        const double share = all.height() / lines->length();
        return {all.left(), all.top() + share * (line - lines->from), all.width(), share};
    }
    const int first = blocks.firstLine(line);
    const double share = blocks.block(line).height() / (blocks.endLine(line) - first);
    return {0, blocks.top(line) + share * (line - first), column, share};
}

}  // namespace qorv
