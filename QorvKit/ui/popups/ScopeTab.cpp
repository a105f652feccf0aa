/*
 * Builds one tab of a popup's scopes as a button that is as wide as its title; the caller says
 * whether it is selected, since the tab keeps no state itself.
 */
#include "ui/popups/ScopeTab.h"

#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

View ScopeTab(const QString& title, bool isSelected, Action action) {
    auto& c = chrome();
    View face = Text(title).font(pt(11.5), isSelected ? Semibold : Regular)
        .color(isSelected ? c.textPrimary : c.textSecondary).lines(1)
        .padding(8, 3).background(isSelected ? c.chip : QColor(Qt::transparent), 5);
    return View(PlainButton{.label = face, .shape = 5, .action = std::move(action)}).rigid().selected(isSelected);
}

}  // namespace qorv
