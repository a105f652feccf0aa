// How a kind of change is marked in every list: by a letter and a colour.

#pragma once

#include "git/status/FileChange.h"

#include <QColor>

namespace qorv {

QString changeLetter(FileChange::Kind);            // "M", "A", "D", "R", "U", "!"
QColor changeColor(FileChange::Kind);              // of the theme, read like `chrome()`

}  // namespace qorv
