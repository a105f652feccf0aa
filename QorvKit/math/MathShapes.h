// The outlines of signs that grow with what they enclose or cover, in the proportions of the font that draws the rest.
//
// Delimiters, roots and integrals begin at (0, 0) and reach down to their height; accents and arrows stand on y = 0.

#pragma once

#include "math/MathNode.h"

#include <QPainterPath>

namespace qorv::MathShapes {

struct Shape {
    QPainterPath path;
    double width = 0, height = 0;
    double stroke = 0;                                 // 0: filled
};

std::optional<Shape> delimiter(const QString&, double height, double em);      // nothing: its glyph is all there is
Shape radical(double height, double em);               // the rule above the root begins at its upper right corner
Shape accent(MathAccent, double covered, double em);
Shape overArrow(bool pointsRight, double covered, double em);
Shape brace(bool isAbove, double covered, double em);  // lying, its top at y = 0

struct Integral {
    Shape sign;
    double italic = 0;                                 // the upper limit stands so much further right than the lower
    std::optional<Shape> ring;
};
Integral integral(int signs, bool hasRing, double height, double em);

}  // namespace qorv::MathShapes
