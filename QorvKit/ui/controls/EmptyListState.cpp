#include "ui/controls/EmptyListState.h"

#include "platform/text/language.h"
#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View EmptyListState(const QString& symbol, const QString& title, const QString& detail) {
    auto& c = chrome();
    return VStack({.spacing = 8}, {
        Symbol(symbol, pt(28), Light).color(c.textTertiary),
        Text(title).font(pt(13), Medium).color(c.textSecondary),
        detail.isEmpty() ? nothing : Text(detail).font(pt(11.5)).color(c.textTertiary).textAlign(Align::Center).lines(4),
    }).padding(24).expand();
}

View UnreadableState(const QString& error) {
    return EmptyListState("exclamationmark.triangle", say("Could not read repository", "无法读取仓库"), error);
}

}  // namespace qorv
