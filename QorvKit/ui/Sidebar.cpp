/*
 * Fills its area with the sidebar colour of the theme.
 */
#include "ui/Sidebar.h"

#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View Sidebar::body() { return Fill(chrome().sidebar); }

}  // namespace qorv
