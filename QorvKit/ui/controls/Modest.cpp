/*
 * Lets one text understate its natural width, and shrink to nothing when offered too little.
 */
#include "ui/controls/Modest.h"

#include <algorithm>

namespace qorv {

using namespace view;

View Modest(const View& text, double claim, double least) {
    auto size = [=](Children& c, Proposal offer) {
        const QSizeF whole = c.size(0);
        if (offer.w == natural) return QSizeF(std::min(whole.width(), claim), whole.height());
        // With `least` 24, an offer of 20 leaves a text of width 100 no room, but one of width 15
        // still shows.
        return QSizeF(offer.w < std::min(least, whole.width()) ? 0 : c.size(0, offer).width(), whole.height());
    };
    auto place = [](Children& c, QSizeF box) { c.place(0, {0, 0}, {box.width(), natural}); };
    return Layout(size, place, {text});
}

}  // namespace qorv
