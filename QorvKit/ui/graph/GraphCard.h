// Branches, the commit graph and the details of a commit, side by side below a line of buttons.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct GraphCard : Component {
    double width;
    Provided<AppStore> store = {};
    State<std::optional<double>> detailsStart = {};        // their width when the drag of their edge began

    View body();

   private:
    View header() const;
    void resizeDetails(std::optional<double> moved, double shown, double most);
};

}  // namespace qorv
