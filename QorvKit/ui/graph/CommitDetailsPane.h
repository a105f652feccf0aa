// What the selected commit of the graph says and changed. Its files lead to their differences in the Log.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;
struct Commit;
struct CommitDetails;

struct CommitDetailsPane : Component {
    Provided<AppStore> store = {};
    State<std::optional<QString>> selectedFile = {};

    View body();

   private:
    View message(const Commit&, const CommitDetails*) const;
    View facts(const Commit&, const CommitDetails*) const;
    View files(const Commit&, const CommitDetails*);
};

}  // namespace qorv
