// The look that all banners above a list share.

#pragma once

#include "view/view.h"

namespace qorv {

struct BannerRoom {
    double inside = 7;                             // above and below the content
    double above = 8;
};
View bannerCard(const View& content, const QColor& ground, BannerRoom room = {});

// Its first lines, with a cross at their end that closes what the banner tells of.
View bannerHead(const View& symbol, const View& title, const Views& details, const QString& closeHelp, const Action& close);

}  // namespace qorv
