// Collects the shapes of a diagram. What is added later covers what was there.

#pragma once

#include "mermaid/DiagramFonts.h"
#include "mermaid/DiagramStyle.h"
#include "mermaid/MermaidDiagram.h"
#include "mermaid/Outlines.h"

namespace qorv::Mermaid {

enum class Marker {                                // at an end of a line
    none, arrow, openArrow, circle, cross, triangle, diamond, hollowDiamond, lollipop,
    one, zeroOrOne, oneOrMore, zeroOrMore,
};

struct Line {
    MermaidPaint paint = MermaidRole::edge;
    double width = 1;
    std::vector<double> dash = {};
};

struct Look {                                      // of a box
    MermaidPaint fill;
    Line outline;
    std::optional<MermaidPaint> text = {};         // none: whatever the theme has for it
};
Look lookOf(const Style&, MermaidRole fill, MermaidRole stroke);       // the roles where the style says nothing

struct Ends {
    Marker start = Marker::none, end = Marker::none;
    bool operator==(const Ends&) const = default;
};

class Drawing {
   public:
    MermaidShapes shapes;
    std::optional<QString> ownTitle = {};          // of the diagram itself, in place of that of its front matter

    void add(MermaidGeometry, const MermaidPaint& fill, const Line& outline = {.width = 0});
    void stroke(const Points&, const Line&);       // straight from point to point
    void group(const QRectF&, double radius, const MermaidPaint& fill, const Line& outline);       // a box around other shapes
    void ground(const QRectF&, MermaidRole);       // hides lines behind a text, but looks like the groups that it lies in
    // `y` is the top of the first line.
    void text(const Block&, double x, double y, MermaidAlign, const MermaidPaint&, bool underline = false);
    void centered(const Block&, QPointF center, const MermaidPaint&);
    // A smooth curve near the route's points, with its markers.
    void edge(const Points& route, const Ends&, const Line&, double markerSize);
    void marker(Marker, QPointF tip, QPointF direction, double size, const Line&);
    void title(const std::optional<QString>&, const Fonts&);       // above all that was drawn so far

    QRectF bounds() const;
    MermaidDiagram framed() &&;                    // moved to (8, 8), with as much room on the other sides

   private:
    std::vector<std::pair<QRectF, MermaidPaint>> groups;
};

std::optional<QRectF> boundsOf(const MermaidShape&);              // with its outline
std::optional<MermaidPaint> textPaintOn(const MermaidPaint& fill);     // readable on a colour of the author's; none on a role's

}  // namespace qorv::Mermaid
