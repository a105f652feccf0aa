// Reads the texts out of widgets: painted views by their tree, Qt's own by what they tell assistive tools.

#pragma once

#include "Screen.h"

namespace qorv::drive {

std::vector<Seen> seenIn(QWidget& layer);          // places are in it

}  // namespace qorv::drive
