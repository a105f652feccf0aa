// The menus of the commit graph. They always act on the project that the graph shows, whichever is selected by then.

#pragma once

#include "git/history/RefLabel.h"
#include "platform/windows/menu.h"

namespace qorv {

class AppStore;
struct GitRef;

namespace GraphMenus {

Menu ofCommit(AppStore&, int row);                 // selects it, unless it belongs to two that can be compared
Menu ofRef(AppStore&, const GitRef&);
Menu ofLabels(AppStore&, const QList<RefLabel>&);  // of one chip; empty when none of them is known

void checkOut(AppStore&, const QList<RefLabel>&);  // the first of them

}  // namespace GraphMenus
}  // namespace qorv
