// A button that may make all texts larger or smaller: it stays under the pointer, and the card around it moves instead.

#pragma once

#include "view/view.h"

namespace qorv {

// Provided by the card.
struct MovingCard {
    std::function<void(QPointF distance)> moveBy = {};
    Action moveBack = {};
};

struct SteadyButton : Component {
    View button;
    view::Provided<MovingCard, false> card = {};
    view::Own<bool> isUnderPointer = {};
    view::Own<QPointF> place = {};
    view::Own<double> textSize = {};

    View body();

   private:
    void placed(QPointF now);
};

}  // namespace qorv
