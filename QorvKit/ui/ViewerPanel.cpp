#include "ui/ViewerPanel.h"

#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View ViewerPanel::body() { return Fill(chrome().window); }

}  // namespace qorv
