#pragma once

#include "view/view.h"

namespace qorv {

// A card that floats above the window.
View popupCard(View view, double cornerRadius);

}  // namespace qorv
