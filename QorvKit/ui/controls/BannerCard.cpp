/*
 * Gives banners their rounded ground and margins, and lays out the symbol, title, details and
 * cross of a head.
 */
#include "ui/controls/BannerCard.h"

#include "themes/ChromeColors.h"
#include "ui/controls/CloseButton.h"

namespace qorv {

using namespace view;

View bannerCard(const View& content, const QColor& ground, BannerRoom room) {
    // No margin is added below the card, so whatever follows must bring its own.
    return content.padding(10, room.inside).background(ground, 8).padding({.left = 8, .top = room.above, .right = 8});
}

View bannerHead(const View& symbol, const View& title, const Views& details, const QString& closeHelp, const Action& close) {
    auto& c = chrome();
    View texts = VStack({.spacing = 2, .align = Align::Left}, {
        title.font(pt(11.5), Semibold).color(c.accent).lines(1).padding({.right = 21}),    // where the cross lies
        Group(details).font(pt(10.5)).color(c.textTertiary),
    });
    // The cross is an overlay and takes no width from the texts; the title's right padding keeps
    // it clear.
    return HStack({.spacing = 7, .align = Align::Top}, {symbol.padding({.top = 2}), texts.expandWidth(Align::Left)})
        .overlay(CloseButton{.help = closeHelp, .action = close}.color(c.textSecondary), Align::TopRight);
}

}  // namespace qorv
