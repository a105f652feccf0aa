#pragma once

#include "view/view.h"

namespace qorv {

// One of the places that a popup can search, beside its field.
View ScopeTab(const QString& title, bool isSelected, Action action);

}  // namespace qorv
