// The line whose blame lies below the pointer.
#pragma once

#include "git/history/LineAnnotations.h"

#include <QPointF>

namespace qorv {

struct AnnotationHover {
    LineAnnotation line;
    QPointF anchor;                                // where a card about it may stand, in the canvas
};

}  // namespace qorv
