/*
 * Sets text into lines of glyphs, edges and bands, and caches them by text, font, spans and
 * shaping. A line is cut into parts at tabs, at changes of font and where it grows long; plain
 * signs take their glyphs from the face's table, while the rest goes through a `QTextLayout` at
 * the shaping size and is scaled. `line.width` serves as the pen: a part is placed from where it
 * stands and then moves it on. Bands are added last, because they need the finished edges.
 * `summedPlaces` only adds up known widths and gives up where a character depends on its
 * neighbours.
 */
#include "platform/drawing/typesetter.h"

#include "platform/drawing/faces.h"
#include "platform/tasks/perthread.h"

#include <QCache>
#include <QGlyphRun>

#include <unicode/uchar.h>

#include <array>
#include <atomic>
#include <map>

namespace qorv {

namespace {

// Qt finds the place of a character by adding up all before it, so long lines are shaped in parts.
constexpr qsizetype longestPart = 256;

// Letters that join, stack or carry marks, and emoji made of several characters: glyph by glyph they could not be read.
// Characters that nobody sees would push what follows aside.
bool needsShaping(QStringView text) {
    // Whole code points are needed here: half of a surrogate pair has neither a script nor the
    // properties asked for below.
    return std::ranges::any_of(text.toUcs4(), [](char32_t c) {
        // Zero-width joiners, soft hyphens and variation selectors are among these.
        if (u_hasBinaryProperty(UChar32(c), UCHAR_DEFAULT_IGNORABLE_CODE_POINT)) return true;
        switch (QChar::script(c)) {
            // Flags and skin tones belong to no script of their own.
            case QChar::Script_Common: return (c >= 0x1F1E6 && c <= 0x1F1FF) || (c >= 0x1F3FB && c <= 0x1F3FF);
            // Below this lie the separate letters that combine into syllables; the finished
            // syllables have one glyph each.
            case QChar::Script_Hangul: return c < 0x1200;
            // Plain Hebrew letters stand side by side; only points and accents have to be placed
            // on them.
            case QChar::Script_Hebrew: return QChar::category(c) == QChar::Mark_NonSpacing;
            case QChar::Script_Latin:
            case QChar::Script_Greek:
            case QChar::Script_Cyrillic:
            case QChar::Script_Armenian:
            case QChar::Script_Georgian:
            case QChar::Script_Han:
            case QChar::Script_Hiragana:
            case QChar::Script_Katakana:
            case QChar::Script_Bopomofo: return false;
            // Scripts not listed count as needing it, and so do combining accents, whose script is
            // "inherited". A script may join the list above only if its letters neither join nor
            // stack.
            default: return true;
        }
    });
}

// -1: to the left, 1: to the right, 0: that of its neighbours.
int naturalWay(QChar c) {
    // Numbers keep running to the right inside text that runs to the left, so digits belong with
    // the Latin letters.
    switch (c.direction()) {
        case QChar::DirR:
        case QChar::DirAL: return -1;
        case QChar::DirL:
        case QChar::DirEN:
        case QChar::DirAN: return 1;
        default: return 0;
    }
}

// One such character is enough, since it can reorder its surroundings. The control characters that
// force a direction count as well, even among Latin letters.
bool runsToLeft(QStringView text) {
    return std::ranges::any_of(text.toUcs4(), [](char32_t c) {
        switch (QChar::direction(c)) {
            case QChar::DirR:
            case QChar::DirAL:
            case QChar::DirRLE:
            case QChar::DirRLO:
            case QChar::DirRLI: return true;
            default: return false;
        }
    });
}

QFont withoutShaping(QFont font) {                 // the fall-back for Chinese and emoji stays
    // Added to the strategy that the font already has, so its other preferences remain.
    font.setStyleStrategy(QFont::StyleStrategy(font.styleStrategy() | QFont::PreferNoShaping));
    return font;
}

// The widths, at the shaping size, of characters that neither change their neighbours nor are changed by them in text without
// ligatures. Fall-back fonts are included. Each is read when it is first needed.
class Advances {
   public:
    // The default stands for a character that has to be laid out with its neighbours; `addUpPart`
    // gives up when it meets one.
    struct Advance {
        float width = -1;                          // below 0: neighbours matter
        float overhang = 0;                        // how far it makes a text longer that ends in it
    };
    // The high byte chooses the page and the low byte the entry: U+0416 is entry 0x16 of page 4.
    // Pages are created on demand and never replaced, so the returned reference lasts as long as
    // the table.
    const Advance& of(QChar c, const Face& face) {
        auto& page = pages[c.row()];
        if (!page) page = std::make_unique<Page>();
        auto& known = (*page)[c.cell()];
        return known ? *known : *(known = read(c, face));
    }

   private:
    using Page = std::array<std::optional<Advance>, 256>;

    // Half of a surrogate pair has no width of its own. Control characters and marks that extend
    // the character before them fail by their cluster class, while whole Hangul syllables pass.
    static bool standsAlone(QChar c) {
        if (c.isSurrogate() || isSymbol(c)) return false;
        const int kind = u_getIntPropertyValue(c.unicode(), UCHAR_GRAPHEME_CLUSTER_BREAK);
        const bool isCharacter = kind == U_GCB_OTHER || kind == U_GCB_LV || kind == U_GCB_LVT;
        return isCharacter && !needsShaping(QStringView(&c, 1)) && !runsToLeft(QStringView(&c, 1));
    }

    // Those that our families lack come from a font that Qt chooses by the script around them.
    static bool isSymbol(QChar c) { return c >= u'\u2060' && c < u'\u2E80' && c.script() == QChar::Script_Common; }

    static Advance read(QChar c, const Face& face) {
        if (!standsAlone(c)) return {};
        // Set up as `shape` does for text without joins, so that the sums agree with its edges.
        QTextLayout layout(c, withoutShaping(face.font));
        prepareLayout(layout, face, QTextOption::NoWrap);
        layout.beginLayout();
        QTextLine line = layout.createLine();
        line.setLineWidth(1e6);
        layout.endLayout();
        // The cursor's place behind the character is where the next one starts. The natural width
        // can be larger, when the glyph leans beyond it; that difference counts once, at the end
        // of a part.
        const double width = line.cursorToX(1);
        return {float(width), float(line.naturalTextWidth() - width)};
    }

    // 256 pages of 256 entries cover every value of a QChar.
    std::array<std::unique_ptr<Page>, 256> pages;
};

// The address is the key, so two faces never share widths. Entries of a map stay where they are,
// which keeps references to them valid while others are added.
struct KnownAdvances {
    std::map<const Face*, Advances> faces;
};

// Good for one call of `run` or `addUp`, since both start from a width of 0 and add to it. The
// first four members refer to what the caller owns, and it has to outlive this object.
struct Typesetter {
    QStringView text;
    const Font& font;
    const std::vector<Span>& spans;
    const Shaping& shaping;
    TypesetLine line = {};
    std::vector<const Span*> fontSpans = {}, colorSpans = {};      // for each unit, when there are spans

    void run() {
        // Shared by all threads, so no two lines get the same id and a picture cached under it
        // cannot belong to another text. The first id is 1.
        static std::atomic<quint64> lastId = 0;
        line.id = ++lastId;
        const FontSizes sizes = measure(font);
        // `ascent` and `descent` stay those of the main font; `above` and `below` grow with each
        // group and tell how much room the glyphs may take.
        line.ascent = line.above = sizes.ascent;
        line.descent = line.below = sizes.descent;
        line.edges.assign(size_t(text.size()) + 1, 0);
        // Has to come before the parts, because `partEnd` and `place` read the font of each unit.
        spreadSpans();
        eachPart([&](qsizetype from, qsizetype to) {
            place(from, to);
            return true;
        });
        // Edges that never go back describe the line completely, so the stretches are dropped.
        // `stretchesOf`, which the bands use, depends on this flag, and so they follow it.
        line.ascending = std::is_sorted(line.edges.begin(), line.edges.end());
        if (line.ascending) line.stretches.clear();
        for (const Span& span : spans) addBands(span);
    }

    // Sets one part after the other, with the tabs between them. False when `set` gives up.
    template <class Set>
    bool eachPart(Set set) {
        for (qsizetype at = 0; at < text.size();) {
            if (text[at] == u'\t') {
                // A tab begins where the text before it ends, and the next part starts at the
                // stop.
                line.edges[at++] = line.width;
                moveToNextTab();
            } else {
                const qsizetype end = partEnd(at);
                if (!set(at, end)) return false;
                at = end;
            }
        }
        // One edge more than there are units: the last is the end of the line, also for an empty
        // text.
        line.edges.back() = line.width;
        return true;
    }

    // The edges that `run` would find, by adding up widths. False when a character depends on its neighbours.
    bool addUp() {
        // With ligatures or letter spacing the width of a character alone does not tell where the
        // next one starts.
        if (shaping.ligatures || shaping.letterSpacing != 0) return false;
        const Face& face = faceOf(font);
        Advances& advances = perThread<KnownAdvances>().faces[&face];
        line.edges.resize(size_t(text.size()) + 1);
        return eachPart([&](qsizetype from, qsizetype to) { return addUpPart(from, to, face, advances); });
    }

    // After a width of 20, advances of 50 and 60 at scale 0.1 give edges 20 and 25 and a new width
    // of 31, if nothing hangs over. When it gives up, some edges are already written, so the
    // caller has to discard the line.
    bool addUpPart(qsizetype from, qsizetype end, const Face& face, Advances& advances) {
        const double start = line.width, scale = font.size / shapingSize;
        double sum = 0;
        bool hasOnlySigns = true;
        for (qsizetype at = from; at < end; at++) {
            const float width = advances.of(text[at], face).width;
            // The width of the last character is checked here too, so its overhang below is a
            // measured one.
            if (width < 0) return false;
            line.edges[at] = start + sum * scale;
            sum += width;
            hasOnlySigns = hasOnlySigns && Face::isSign(text[at]);
        }
        // Qt lets a part reach as far as its last glyph, `placeSigns` does not.
        if (!hasOnlySigns) sum += advances.of(text[end - 1], face).overhang;
        line.width = start + sum * scale;
        return true;
    }

    // Where spans overlap the later one wins, separately for font and colour: a span that sets
    // only a colour leaves the font of an earlier one. The entries point into `spans` and are not
    // copies.
    void spreadSpans() {
        if (spans.empty()) return;
        fontSpans.assign(text.size(), nullptr);
        colorSpans.assign(text.size(), nullptr);
        for (const Span& span : spans) {
            const TextRange range = inside(span);
            if (span.font) std::fill_n(fontSpans.begin() + range.at, range.length, &span);
            if (span.colour.isValid()) std::fill_n(colorSpans.begin() + range.at, range.length, &span);
        }
    }

    // Cuts off what lies beyond the text: in a text of 10 units, a span at 8 with length 5 becomes
    // 8 with length 2.
    TextRange inside(const Span& span) const {
        const qsizetype from = std::clamp<qsizetype>(span.at, 0, text.size());
        return {from, std::clamp<qsizetype>(span.length, 0, text.size() - from)};
    }

    void moveToNextTab() {
        // At least one pixel, so the division below is never by zero.
        const double stop = std::max(1.0, shaping.tabs * faceOf(font).space * font.size);
        // With stops every 32, a width of 40 moves to 64. The small addition lets 31.99999999
        // count as 32, which also moves to 64; without it such a tab would have almost no width.
        line.width = (std::floor(line.width / stop + 1e-6) + 1) * stop;
    }

    // Where the font changes, at a tab, or after a space when the rest is long.
    qsizetype partEnd(qsizetype from) const {
        // A part has at least one unit, so `eachPart` always gets on. Spans are compared by
        // address, so two of them with equal fonts still end a part between them.
        qsizetype end = from + 1;
        while (end < text.size() && text[end] != u'\t' && (spans.empty() || fontSpans[end] == fontSpans[from])) {
            if (end - from == longestPart) return longPartEnd(from, end);
            end++;
        }
        return end;
    }

    // Called only while `end` is inside the text, since one unit beyond the part is read to see
    // whether a character would be cut there.
    qsizetype longPartEnd(qsizetype from, qsizetype end) const {
        const qsizetype space = text.sliced(from, end - from).lastIndexOf(u' ');
        // A space at the very start does not count, as it would make a part of a single unit.
        if (space > 0) return from + space + 1;
        const qsizetype start = characterStart(text.sliced(from, end - from + 1), end - from);
        // A start of 0 means that one character fills the whole part. It is cut then, because an
        // empty part would never end.
        return start > 0 ? from + start : end;
    }

    // The font of the first unit holds for the whole part, because `partEnd` stops where it
    // changes.
    void place(qsizetype from, qsizetype end) {
        const Font& used = !spans.empty() && fontSpans[from] ? *fontSpans[from]->font : font;
        // The quick way is tried on the whole part first; it changes nothing when it refuses.
        if (placeSigns(from, end, used)) return;
        if (shaping.ligatures) return shape(from, end, used, true);

        // Shaping would make ligatures of code, so only those words get it that need it. What runs to the
        // left is ordered as a whole.
        const bool isOrdered = runsToLeft(text.sliced(from, end - from));
        // A word includes the space behind it, so words in a row leave no gap. In text that runs
        // to the left the word is the whole rest, because its order cannot be found piece by
        // piece.
        const auto wordEnd = [&](qsizetype at) {
            const qsizetype space = isOrdered ? -1 : text.indexOf(u' ', at);
            return space >= 0 && space < end ? space + 1 : end;
        };
        // Only shaping turns brackets round.
        const auto isShaped = [&](qsizetype at) { return isOrdered || needsShaping(text.sliced(at, wordEnd(at) - at)); };
        while (from < end) {
            const bool shaped = isShaped(from);
            // Neighbouring words of the same kind are taken together: three Latin words before a
            // Devanagari one make a single piece, and the Devanagari word with its space makes the
            // next.
            qsizetype next = wordEnd(from);
            while (next < end && isShaped(next) == shaped) next = wordEnd(next);
            if (shaped || !placeSigns(from, next, used)) shape(from, next, used, shaped);
            from = next;
        }
    }

    // Most of all code: one glyph after the other, without a question to anybody.
    bool placeSigns(qsizetype from, qsizetype end, const Font& used) {
        // These checks come before any edge is written, so the caller can still hand the same
        // range to `shape`.
        if (shaping.ligatures || shaping.letterSpacing != 0) return false;
        if (!std::ranges::all_of(text.sliced(from, end - from), Face::isSign)) return false;
        const Face& face = faceOf(used);
        for (qsizetype at = from; at < end;) {
            // Each sign is a character of its own, so a colour may begin at any of them.
            const qsizetype next = colorEnd(at, end, [](qsizetype) { return true; });
            GlyphGroup group{face.raw, used.size, colorOf(at), QList<quint32>(next - at), QList<QPointF>(next - at)};
            for (qsizetype i = 0; at < next; i++, at++) {
                const Face::Sign& sign = face.sign(text[at]);
                line.edges[at] = line.width;
                group.glyphs[i] = sign.glyph;
                group.places[i] = {line.width, 0};
                // Widths in the face's table are for a font of size 1.
                line.width += sign.width * used.size;
            }
            addGroup(std::move(group));
        }
        return true;
    }

    // Everything in here is placed from `line.width`, which stands still until the last line.
    // `joins` asks for real shaping; without it the layout serves to find glyphs in other fonts,
    // not to connect them.
    void shape(qsizetype from, qsizetype end, const Font& used, bool joins) {
        const double scale = used.size / shapingSize;
        QTextLayout layout(withoutBreaks(text.sliced(from, end - from)), shapingFont(used, scale, joins));
        prepareLayout(layout, faceOf(used), QTextOption::NoWrap);
        if (joins && !shaping.ligatures) keepSignsApart(layout);
        layout.beginLayout();
        QTextLine shaped = layout.createLine();
        // Wide enough for any part, so nothing is wrapped and one line holds it all.
        shaped.setLineWidth(1e6);
        layout.endLayout();

        // The first unit counts as an edge whatever Qt answers, so the loop below never takes an
        // edge from the part before.
        const auto isEdge = [&](qsizetype at) { return at == from || layout.isValidCursorPosition(int(at - from)); };
        if (!placeEdges(shaped, from, end, scale)) {
            for (qsizetype at = from; at < end; at++) {    // inside a character Qt answers its end
                line.edges[at] = isEdge(at) ? line.width + shaped.cursorToX(int(at - from)) * scale : line.edges[at - 1];
            }
        }
        // Uses the edges found above and the width as it is before this part is added.
        if (runsToLeft(text.sliced(from, end - from))) addStretches(shaped, from, end, scale);
        for (qsizetype at = from; at < end;) {
            // Colours are applied to the finished glyphs, so a change of colour does not break a
            // joined word. It takes effect only at an edge: a character keeps the colour of its
            // first unit.
            const qsizetype next = colorEnd(at, end, isEdge);
            for (const QGlyphRun& run : shaped.glyphRuns(int(at - from), int(next - at))) {
                addGlyphs(run, shaped.ascent(), used.size, colorOf(at));
            }
            at = next;
        }
        line.width += shaped.naturalTextWidth() * scale;
    }

    // Beside letters that have to be joined, "!=" stays two characters too: text is shaped in one go up to where a format begins.
    static void keepSignsApart(QTextLayout& layout) {
        // An empty format of one unit is enough to split the shaping. In "!==" the second and
        // third sign get one each, so three pieces result; letters, digits and spaces are left
        // alone.
        const QString text = layout.text();
        auto formats = layout.formats();
        const auto joins = [](QChar c) { return Face::isSign(c) && c != u' ' && !c.isLetterOrNumber(); };
        for (qsizetype at = 1; at < text.size(); at++) {
            if (joins(text[at - 1]) && joins(text[at])) formats.append({.start = int(at), .length = 1, .format = {}});
        }
        layout.setFormats(formats);
    }

    // Where each character has a glyph of its own, that tells its place. To ask for the place of each takes half of all the time.
    bool placeEdges(const QTextLine& shaped, qsizetype from, qsizetype end, double scale) {
        // The edges are written only after all checks. A second run, from another font or
        // direction, or a number of glyphs that differs from that of the units makes `shape` ask
        // for each cursor place instead.
        if (!std::ranges::all_of(text.sliced(from, end - from), Face::isSign)) return false;
        const auto runs = shaped.glyphRuns(0, int(end - from));
        if (runs.size() != 1) return false;
        const auto places = runs.first().positions();
        if (places.size() != end - from) return false;
        for (qsizetype i = 0; i < places.size(); i++) line.edges[from + i] = line.width + places[i].x() * scale;
        return true;
    }

    // Among others that run the same way, a character reaches to the edge of the next. Where the way turns, Qt may answer with
    // either end, so the glyphs are asked; for all of them that would take far too long.
    void addStretches(const QTextLine& shaped, qsizetype from, qsizetype end, double scale) {
        // Sized for the whole line. Parts that run to the right leave their entries empty, and
        // `stretchesOf` takes the edges there.
        line.stretches.resize(text.size());
        const auto way = [&](qsizetype at) {
            // The edge behind the part is not yet set, so its last unit has no way. That sends the
            // units at both ends of the part to their glyphs.
            const double step = at >= from && at + 1 < end ? line.edges[at + 1] - line.edges[at] : 0;
            return step < 0 ? -1 : step > 0 ? 1 : 0;
        };
        for (qsizetype at = from; at < end; at++) {
            const int natural = naturalWay(text[at]), own = way(at);
            // Both neighbours must agree, and so must the character's own direction if it has one.
            // A digit in text that runs to the left, for example, is looked up.
            const bool isAmongOthers = own != 0 && own == way(at - 1) && own == way(at + 1) && (natural == 0 || natural == own);
            if (isAmongOthers) {
                const auto [left, right] = std::minmax(line.edges[at], line.edges[at + 1]);
                line.stretches[at] = {left, right};
            } else {
                line.stretches[at] = stretchOf(shaped.glyphRuns(int(at - from), 1), scale);
            }
        }
    }

    // From the leftmost to the rightmost edge of all the glyphs, as one unit may have several. A
    // unit without a glyph gives the default stretch.
    Stretch stretchOf(const QList<QGlyphRun>& runs, double scale) const {
        Stretch stretch;
        for (const QGlyphRun& run : runs) {
            const auto places = run.positions(), advances = run.rawFont().advancesForGlyphIndexes(run.glyphIndexes());
            for (qsizetype i = 0; i < places.size(); i++) {
                const double left = line.width + places[i].x() * scale, right = left + advances[i].x() * scale;
                stretch = stretch.isEmpty() ? Stretch{left, right}
                                            : Stretch{std::min(stretch.from, left), std::max(stretch.to, right)};
            }
        }
        return stretch;
    }

    // Replaced one for one, so indices into the layout still fit the text, and the single line
    // that `shape` creates holds the whole part.
    static QString withoutBreaks(QStringView part) {
        QString result = part.toString();
        for (QChar& c : result) {
            if (isLineBreak(c.unicode())) c = u' ';
        }
        return result;
    }

    QFont shapingFont(const Font& used, double scale, bool joins) const {
        QFont result = joins ? faceOf(used).font : withoutShaping(faceOf(used).font);
        // The layout works at the shaping size and is scaled afterwards, so the spacing is
        // enlarged beforehand: 1 pixel at scale 0.1 is set as 10 and comes out as 1.
        if (shaping.letterSpacing != 0) result.setLetterSpacing(QFont::AbsoluteSpacing, shaping.letterSpacing / scale);
        return result;
    }

    template <class IsEdge>
    qsizetype colorEnd(qsizetype from, qsizetype end, IsEdge isEdge) const {
        // Without spans there are no colours to look up and `colorSpans` is empty, so this check
        // has to come first.
        if (spans.empty()) return end;
        qsizetype next = from + 1;
        while (next < end && (colorSpans[next] == colorSpans[from] || !isEdge(next))) next++;
        return next;
    }

    // An invalid colour means that of the text, which is known only when the line is painted. So
    // one set line serves all text colours.
    QColor colorOf(qsizetype at) const { return !spans.empty() && colorSpans[at] ? colorSpans[at]->colour : QColor(); }

    void addGlyphs(const QGlyphRun& run, double baseline, double size, const QColor& color) {
        if (run.isEmpty()) return;
        const double scale = size / shapingSize;
        GlyphGroup group{run.rawFont(), size, color, run.glyphIndexes(), run.positions()};
        // Layout places count down from the top of its line; taking off the ascent makes them
        // count from the baseline.
        for (QPointF& place : group.places) place = {line.width + place.x() * scale, (place.y() - baseline) * scale};
        addGroup(std::move(group));
    }

    void addGroup(GlyphGroup group) {
        const double scale = group.size / shapingSize;
        // Fonts that Qt falls back on may be taller than the main one; without this the line's
        // picture would cut their glyphs off.
        line.above = std::max(line.above, group.font.ascent() * scale);
        line.below = std::max(line.below, group.font.descent() * scale);
        // A quarter of the font size is left at both ends for slanted or overhanging glyphs.
        line.beside = std::max(line.beside, group.size * 0.25);
        line.groups.push_back(std::move(group));
    }

    // One span may give several bands of a kind, since in text that runs both ways its characters
    // need not lie side by side.
    void addBands(const Span& span) {
        const TextRange range = inside(span);
        if (range.length == 0) return;
        const Font& used = span.font ? *span.font : font;
        const Face& face = faceOf(used);
        const double scale = used.size / shapingSize, thickness = face.raw.lineThickness() * scale;
        // The upper edge of a line centred on half the height of the small letters; upwards is
        // negative. With an x-height of 0.5, size 20 and thickness 1 it is -5.5, and the band
        // reaches to -4.5.
        const double middle = -(face.sizes.xHeight * used.size + thickness) / 2;
        for (const auto [from, to] : line.stretchesOf(range)) {
            if (span.background.isValid()) {
                // Takes its height from the main font, so backgrounds of spans with different
                // fonts line up.
                line.bands.push_back({from, to, -line.ascent, line.ascent + line.descent, span.background, true});
            }
            if (span.underline) line.bands.push_back({from, to, face.raw.underlinePosition() * scale, thickness, span.colour});
            if (span.strike) line.bands.push_back({from, to, middle, thickness, span.colour});
        }
    }
};

struct LineKey {
    QString text;
    Font font;
    std::vector<Span> spans;
    Shaping shaping;
    bool operator==(const LineKey&) const = default;
};

// Leaves out the shaping and the fonts of spans. Keys that differ only there share a hash and are
// told apart by comparison, so equal keys still have equal hashes.
size_t qHash(const LineKey& key, size_t seed = 0) {
    seed = qHashMulti(seed, key.text, key.font.size, int(key.font.weight), key.spans.size());
    for (const Span& span : key.spans) seed = qHashMulti(seed, span.at, span.length, span.colour.rgba());
    return seed;
}

// The cache owns pointers to shared pointers, so a line that is pushed out lives on for whoever
// still holds it.
struct KnownLines {
    QCache<LineKey, std::shared_ptr<const TypesetLine>> lines{6000};
};

}  // namespace

// A widget draws its text by itself with one font, so a single word that needs shaping turns it on
// for the whole text.
QFont widgetFont(const Font& font, QStringView text) {
    const QFont result = widgetFont(font);
    return needsShaping(text) || runsToLeft(text) ? result : withoutShaping(result);
}

std::vector<Stretch> TypesetLine::stretchesOf(TextRange range) const {
    const qsizetype length = qsizetype(edges.size()) - 1;
    const qsizetype from = std::clamp<qsizetype>(range.at, 0, length), to = std::clamp(range.end(), from, length);
    // The usual case: one stretch from the first to the last edge, even when the range is empty.
    if (ascending) return {{edges[from], edges[to]}};
    const auto unitAt = [&](qsizetype at) { return stretches[at].isEmpty() ? Stretch{edges[at], edges[at + 1]} : stretches[at]; };
    // A single unit is answered as it is, even if its stretch is empty; longer ranges leave empty
    // ones out.
    if (to == from + 1) return {unitAt(from)};
    std::vector<Stretch> units, parts;
    for (qsizetype at = from; at < to; at++) {
        if (const Stretch unit = unitAt(at); !unit.isEmpty()) units.push_back(unit);
    }
    // In order from the left, one pass can merge what touches. The tolerance closes gaps from
    // rounding: 0 to 10 and 10.005 to 20 become 0 to 20, while 35 to 40 stays apart.
    std::ranges::sort(units, {}, &Stretch::from);
    for (const Stretch& unit : units) {
        if (parts.empty() || unit.from > parts.back().to + 0.01)
            parts.push_back(unit);
        else
            parts.back().to = std::max(parts.back().to, unit.to);
    }
    return parts;
}

std::shared_ptr<const TypesetLine> typeset(QStringView text, const Font& font, const std::vector<Span>& spans,
                                           const Shaping& shaping) {
    auto& known = perThread<KnownLines>().lines;
    // Borrows the caller's characters, so that looking up a known line copies no text.
    LineKey key{QString::fromRawData(text.data(), text.size()), font, spans, shaping};
    if (const auto* line = known.object(key)) return *line;
    Typesetter typesetter{text, font, spans, shaping};
    typesetter.run();
    auto line = std::make_shared<const TypesetLine>(std::move(typesetter.line));
    // The kept key needs characters of its own, since those of the caller may be gone afterwards.
    key.text = text.toString();
    // Long lines take more of the 6000: one of 1000 units costs 6, one below 200 costs 1. `line`
    // holds its own share, so the result is valid even if the cache drops it at once.
    known.insert(key, new std::shared_ptr(line), 1 + int(text.size() / 200));
    return line;
}

std::optional<std::vector<double>> summedPlaces(QStringView text, const Font& font, const Shaping& shaping) {
    // The braces matter: they keep the temporary empty list of spans alive as long as the
    // typesetter that refers to it.
    Typesetter typesetter{text, font, {}, shaping};
    if (!typesetter.addUp()) return {};
    // Neither an id nor glyphs are made here and nothing is cached. There is one edge more than
    // units, as in a set line.
    return std::move(typesetter.line.edges);
}

}  // namespace qorv
