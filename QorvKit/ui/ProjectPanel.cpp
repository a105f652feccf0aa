/*
 * Fills its area with the panel colour of the theme.
 */
#include "ui/ProjectPanel.h"

#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View ProjectPanel::body() { return Fill(chrome().panel); }

}  // namespace qorv
