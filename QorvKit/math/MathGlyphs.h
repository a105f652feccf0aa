// What is known of single characters beyond what the font tells: their forms in other alphabets, and how far their ink
// reaches. All lengths are in em and belong to the font that comes with the program.

#pragma once

#include "math/MathNode.h"

namespace qorv::MathGlyphs {

std::optional<char32_t> styled(char32_t, MathVariant);         // A to 𝐀; nothing where an alphabet lacks a character
bool isItalicLetter(char32_t);                                 // set in italics unless something else is said

struct Ink { double height = 0, depth = 0; };
std::optional<Ink> ink(char32_t, bool isSlanted);              // nothing: ask the font
double italicCorrection(char32_t);                             // how far a slanted letter leans over its right edge
double skew(char32_t);                                         // how far right of the middle its accent stands

}  // namespace qorv::MathGlyphs
