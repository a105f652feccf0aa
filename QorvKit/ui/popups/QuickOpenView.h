// A field with the files, commands, branches or stashes that match it.

#pragma once

#include "store/search/QuickOpenModel.h"
#include "view/view.h"

namespace qorv {

struct QuickOpenView : Component {
    Provided<AppStore> store = {};

    View body();

   private:
    View head() const;
    View list() const;
    View foot() const;
};

View QuickOpenRow(const QuickOpenModel::Item&, const AppStore&);

}  // namespace qorv
