// What the Find in Files popup searches.

#pragma once

#include "platform/tasks/observe.h"
#include "view/focustoken.h"

#include <QString>

#include <memory>
#include <optional>

namespace qorv {

class AppStore;

class FindInPathModel {
   public:
    std::weak_ptr<AppStore> store;

    Observed<QString> query;
    Observed<FocusToken> focusToken;               // of the search field

    void open(const std::optional<QString>& query);      // makes it ready; the store shows it. None: the last one again
};

}  // namespace qorv
