// The fonts of formulas. They come with the program, since all measures are theirs.

#pragma once

#include "math/MathLayout.h"
#include "platform/drawing/fonts.h"

namespace qorv {

Font mathFont(MathFace, double size);

struct MathMeasure { double width = 0, height = 0, depth = 0; };       // in em; how far the ink reaches, not the line
MathMeasure mathMeasure(const QString&, MathFace);

}  // namespace qorv
