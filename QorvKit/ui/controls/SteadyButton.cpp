/*
 * Stores where the button stands, and lets the card shift instead when a new text size moves it
 * under the pointer.
 */
#include "ui/controls/SteadyButton.h"

#include "platform/drawing/fonts.h"

namespace qorv {

View SteadyButton::body() {
    return button.onFrame([this](QRectF frame) { placed(frame.center()); }).onHover([this](bool isInside) {
        *isUnderPointer = isInside;
        if (!isInside && card) card->moveBack();
    });
}

void SteadyButton::placed(QPointF now) {
    const QPointF moved = *place - now;
    const bool isOtherSize = *textSize != interfaceSize();
    // Returns before storing, so later frames are still measured from the old place: going from x
    // 100 to 110 moves the card by -10.
    if (isOtherSize && *isUnderPointer && card && moved.manhattanLength() >= 1) return card->moveBy(moved);
    *textSize = interfaceSize();
    *place = now;
}

}  // namespace qorv
