/*
 * Fills its area with the sidebar colour and shows nothing else.
 */
#include "ui/FileTreePanel.h"

#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View FileTreePanel::body() { return Fill(chrome().sidebar); }

}  // namespace qorv
