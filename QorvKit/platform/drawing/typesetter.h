// Turns text into glyphs at their places. `TextLine` draws what this makes.

#pragma once

#include "platform/drawing/fonts.h"

#include <QRawFont>

namespace qorv {

struct GlyphGroup {                                // glyphs of one font file, size and colour
    QRawFont font;                                 // at the shaping size
    double size = 0;
    QColor color;                                  // invalid: the line's own
    QList<quint32> glyphs;
    QList<QPointF> places;                         // from the baseline's start, in pixels
};

struct Band {                                      // a background, an underline or a strike
    double from = 0, to = 0, top = 0, height = 0;
    QColor color;                                  // invalid: the line's own
    bool behind = false;
};

struct TypesetLine {
    quint64 id = 0;                                // its name in the cache of pictures
    double width = 0, ascent = 0, descent = 0;
    double above = 0, below = 0, beside = 0;       // how far glyphs may reach, fall-back fonts included
    std::vector<double> edges = {0};               // the x of each position; inside a character that of its start
    bool ascending = true;                         // the edges; false with text that runs to the left
    std::vector<Stretch> stretches;                // of each unit that has one of its own, only in such lines
    std::vector<GlyphGroup> groups;
    std::vector<Band> bands;

    std::vector<Stretch> stretchesOf(TextRange) const;             // see TextLine
};

// The last few thousand lines are kept, by each thread for itself.
std::shared_ptr<const TypesetLine> typeset(QStringView, const Font&, const std::vector<Span>&, const Shaping&);

}  // namespace qorv
