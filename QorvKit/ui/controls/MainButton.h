// The colours of a button that does what its panel or dialog is there for.

#pragma once

#include <QColor>

namespace qorv {

struct MainButtonColors {
    QColor ink, ground;
};

MainButtonColors mainButtonColors(bool isPossible);

}  // namespace qorv
