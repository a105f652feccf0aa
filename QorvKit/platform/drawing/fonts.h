// Fonts and typeset lines: the one path by which everything that we paint measures and draws its text.
//
// Sizes are fractions of a pixel and exact: 12.5 is 12.5. QFont rounds them, so it is for real widgets only (`widgetFont`).
// Measuring works on any thread; a TextLine is drawn only in the thread that made it.

#pragma once

#include "platform/text/text.h"

#include <QColor>
#include <QFont>
#include <QPainter>
#include <QString>
#include <QStringList>

#include <compare>
#include <memory>
#include <optional>
#include <tuple>
#include <vector>

namespace qorv {

enum class Weight { Light, Regular, Medium, Semibold, Bold, Heavy };
enum class Design { System, Rounded, Mono, Math };

struct Font {
    QString family = {};                           // empty: the interface's own
    double size = 13;                              // device-independent pixels
    Weight weight = Weight::Regular;
    bool italic = false;
    bool operator==(const Font&) const = default;
    std::partial_ordering operator<=>(const Font& other) const {
        if (int order = family.compare(other.family)) return order <=> 0;
        return std::tie(size, weight, italic) <=> std::tie(other.size, other.weight, other.italic);
    }
};

Font font(double size, Weight = Weight::Regular, Design = Design::System);
std::optional<Font> fontForFamily(const QString& exactName, double size);      // nothing when another family would take its place
QFont widgetFont(const Font&);                     // for real widgets: rounded pixels
QFont widgetFont(const Font&, QStringView text);   // for those that show what people write: "->" is no arrow

void addOwnFonts();                                // those that come with the program; before any other is asked for
QString shownFamily(Design);                       // the family that is really used
bool covers(const Font&, char32_t codePoint);      // the font itself, without its fall-backs
QStringList monospacedFontFamilies();              // sorted; takes a while: Lane::Quiet
QStringList missingFontFamilies();                 // of those the interface is made for; asked once at start

struct FontSizes {
    double ascent = 0, descent = 0, leading = 0, xHeight = 0, capHeight = 0, advanceOfW = 0;
    double height() const { return ascent + descent; }             // of a line
};
FontSizes measure(const Font&);

// A part of a line that looks different. Later spans win where they overlap; an invalid colour changes nothing.
struct Span {
    qsizetype at = 0, length = 0;
    std::optional<Font> font = {};
    QColor colour = {}, background = {};
    bool underline = false, strike = false;
    bool operator==(const Span&) const = default;
};

struct Shaping {
    double tabs = 8;                               // tabs stop at each multiple of so many spaces' widths
    bool ligatures = true;                         // off for code
    double letterSpacing = 0;                      // added after each character, in pixels
    bool operator==(const Shaping&) const = default;
};

struct Stretch {                                   // from left to right
    double from = 0, to = 0;
    bool isEmpty() const { return from >= to; }
};

struct TypesetLine;

// One typeset line; immutable and cheap to copy. Line breaks inside it are drawn as spaces.
class TextLine {
   public:
    TextLine();                                    // empty
    TextLine(QStringView, const Font&, std::vector<Span> = {}, Shaping = {});

    qsizetype length() const;                      // UTF-16 units
    double width() const;
    double ascent() const;                         // of the main font, whatever fall-back fonts say
    double descent() const;
    QRectF ink() const;                            // what the glyphs really cover, from the baseline's start

    double x(qsizetype index) const;               // inside a character: its start
    qsizetype index(double x) const;               // the nearest edge of a character
    bool runsBothWays() const;                     // bidi: some of it runs to the left, so places do not grow with the index
    std::vector<Stretch> stretches(TextRange) const;   // what a range covers, from left to right: several parts in such a line

    void draw(QPainter&, QPointF baseline, const QColor&) const;
    // The same line, clipped to [x(from), x(to)).
    void drawPart(QPainter&, QPointF baseline, const QColor&, qsizetype from, qsizetype to) const;

   private:
    std::shared_ptr<const TypesetLine> line;
};

double widthOf(QStringView, const Font&);
// For thousands of lines that are measured but not drawn: `x` of every position of such a TextLine, without making its glyphs.
// Nothing where a character depends on its neighbours: with ligatures, marks, joining letters or text that runs to the left.
// Otherwise each unit is a character.
std::optional<std::vector<double>> summedPlaces(QStringView, const Font&, const Shaping&);

enum class Cut { Head, Middle, Tail };             // where the "…" stands
QString cut(QStringView, const Font&, double width, Cut where);                // the text itself when it fits

// The lines of a text, broken at line breaks and between words, inside a word only when it alone is too wide. White at a
// break belongs to no line. With `most` above 0 the last line holds all the rest: cut it.
std::vector<TextRange> wrap(QStringView, const Font&, double width, int most = 0);

// The scale of the interface: sizes in the code are those at interface size 13. Radii and strokes do not scale.
// Main thread; a view that reads it while it is built is built anew when the scale changes.
double interfaceSize();
void setInterfaceSize(double);
double len(double);                                // lengths, rounded to whole pixels
double pt(double);                                 // font sizes, not rounded

}  // namespace qorv
