// What counts as one word for the caret and the mouse, in code as in any language.

#pragma once

#include "diff/TextPosition.h"

#include <QString>

namespace qorv {

enum class WordClass {
    Blank,
    Word,  // letters, digits, "_" and nearly everything beyond ASCII
    Other,
};
WordClass wordClassOf(QChar unit);
// The neighbours of the same class around a column. Languages without blanks have their words told by a dictionary.
Range wordRunAt(const QString& line, int column);

}  // namespace qorv
