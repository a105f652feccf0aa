// How a kind of change is marked in every list: by a letter and a colour.

#pragma once

#include "git/status/FileChange.h"
#include "view/view.h"

#include <QColor>

namespace qorv {

View ChangeMark(FileChange::Kind);                 // "M", "A", "D", "R", "U", "!"; read out as a word
QColor changeColor(FileChange::Kind);              // of the theme, read like `chrome()`

}  // namespace qorv
