// A window's projects and groups to search and pick from, where its tabs have no room for all.

#pragma once

#include "view/focustoken.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct AllProjectsList : Component {
    Action close;
    Provided<AppStore> store = {};
    State<QString> query = {};
    State<std::optional<QString>> picked = {};     // the id of an entry
    State<FocusToken> focusToken = {};

    View body();

    struct Entry;

   private:
    QList<Entry> entries() const;
    View row(const Entry&);
    void move(int step);
    void openPicked();
    void open(const Entry&);
};

}  // namespace qorv
