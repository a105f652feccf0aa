/*
 * Draws the three tabs that choose between all details, the message and the files. The tabs keep
 * no choice of their own: a click calls `pick`, and the mark follows `selection`, which the owner
 * has to change.
 */
#include "ui/log/DetailTabs.h"

#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;
using LogDetails = Settings::LogDetails;

namespace {

struct DetailTab : Component {
    QString title;
    bool isSelected;
    Action action;
    State<bool> hovering = false;

    View body() {
        auto& c = chrome();
        View face = Text(title).font(pt(11), isSelected ? Semibold : Regular)
            .color(isSelected ? c.textPrimary : c.textTertiary).lines(1)
            .padding(8, 3).background(isSelected ? c.chip : hovering ? c.hover : QColor(Qt::transparent), 5);
        return PlainButton{.label = face, .shape = 5, .action = action}.onHover(hovering).selected(isSelected);
    }
};

}  // namespace

View DetailTabs::body() {
    const auto tab = [this](LogDetails details) {
        return DetailTab{.title = Settings::title(details), .isSelected = selection == details,
                         .action = [this, details] { pick(details); }};
    };
    return HStack({.spacing = 2}, {
        tab(LogDetails::all),
        tab(LogDetails::message),
        tab(LogDetails::files),
        Spacer(),
    }).padding(10, 0);
}

}  // namespace qorv
