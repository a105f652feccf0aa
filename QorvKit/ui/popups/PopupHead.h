#pragma once

#include "view/view.h"

namespace qorv {

// The title of a popup without a search field, with a line below it.
View PopupHead(const QString& title, const QString& hint = {});

}  // namespace qorv
