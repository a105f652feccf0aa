#pragma once

#include "view/view.h"

namespace qorv {

// The heading of a part of a list.
View SectionLabel(const QString& text);

}  // namespace qorv
