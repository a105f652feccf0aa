// Reads the text of a formula, as it stands between dollar signs.

#pragma once

#include "math/MathNode.h"

namespace qorv::MathParser {

// Only a formula that stands by itself (`isDisplay`) may have a number. Throws MathError at the first fault, whatever the size
// or depth of the text.
MathList parse(const QString& source, bool isDisplay);

}  // namespace qorv::MathParser
