/*
 * Dresses a view as a floating card: raised ground, rounded corners, hairline border and a shadow
 * that falls downwards.
 */
#include "ui/controls/PopupCard.h"

#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View popupCard(View view, double cornerRadius) {
    auto& c = chrome();
    return view.background(c.elevated).clip(cornerRadius).border(c.hairline, 1, cornerRadius)
        .shadow({.color = QColor(0, 0, 0, 89), .blur = 15, .offset = {0, 14}});
}

}  // namespace qorv
