// For a text in a row that drops parts for want of room: none is dropped for more of this text than `claim`. What it needs beyond
// that, the others must leave over. It rather goes than be shorter than `least`.

#pragma once

#include "view/view.h"

namespace qorv {

View Modest(const View& text, double claim, double least = 0);

}  // namespace qorv
