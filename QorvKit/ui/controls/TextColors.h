// The colours of Qt's own text widgets, which stand on the ground of their panel.

#pragma once

class QWidget;

namespace qorv {

void colorText(QWidget& widget);                   // reads the theme: call it while the view is built

}  // namespace qorv
