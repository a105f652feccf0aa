// The look of Qt's own widgets: Fusion, with a few habits changed.

#pragma once

class QAction;
class QStyle;

namespace qorv {

QStyle* newStyle();
void markDestructive(QAction&, bool);              // its title is red

}  // namespace qorv
