// What the Quick Open popup searches.

#pragma once

#include "platform/tasks/observe.h"
#include "view/focustoken.h"

#include <QString>

#include <memory>

namespace qorv {

class AppStore;

class QuickOpenModel {
   public:
    enum class Scope { all, files, actions, recent, branches, stashes };

    std::weak_ptr<AppStore> store;

    Observed<Scope> scope = Scope::all;
    Observed<QString> query;
    Observed<FocusToken> focusToken;               // of the search field

    void open(Scope);                              // makes it ready; the store shows it
};

}  // namespace qorv
