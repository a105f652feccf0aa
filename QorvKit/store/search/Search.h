// The popups that search all repositories of a window.

#pragma once

#include "store/search/QuickOpenModel.h"

namespace qorv::Search {

void toggleQuickOpen(AppStore&, QuickOpenModel::Scope);        // opens it there, or closes it when it shows that already
void findInFiles(AppStore&);                       // the text selected in the viewer, else the last one

}  // namespace qorv::Search
