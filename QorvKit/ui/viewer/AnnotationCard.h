// Floats over the code and tells of the commit whose line the pointer rests on, in the column of blame.

#pragma once

#include "model/AnnotationHover.h"
#include "view/view.h"

namespace qorv {

struct AnnotationCard : Component {
    AnnotationHover hover;
    double lineHeight;

    View body();

   private:
    View placed(QSizeF room);                      // below the line, or above it
    View card();
};

}  // namespace qorv
