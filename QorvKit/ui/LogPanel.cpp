/*
 * Takes up its room with a spacer and draws nothing.
 */
#include "ui/LogPanel.h"

namespace qorv {

using namespace view;

View LogPanel::body() { return Spacer(); }

}  // namespace qorv
