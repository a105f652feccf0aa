// The card of the branches and the commit graph above the window: where it stands, and how its columns share its width.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct GraphLayer : Component {
    Provided<AppStore> store = {};

    View body();

   private:
    QRectF frame(QSizeF window) const;
};

// In points, without the lines between them. The commits get all that the others leave, since their subjects are what one reads.
struct GraphColumns {
    double branches = 0, commits = 0;
    double details = 0;                            // 0: there is no room, or they are not wanted
    bool hasRoomForDetails = false;

    double mostBranches = 0, mostDetails = 0;      // as far as each can be widened

    static GraphColumns of(double card, std::optional<double> branches, std::optional<double> details, bool wantsDetails);
};

}  // namespace qorv
