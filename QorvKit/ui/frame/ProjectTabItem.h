// One tab of the bar along the top of a window.

#pragma once

#include "model/TopTab.h"
#include "view/view.h"

namespace qorv {

class AppStore;
class Project;

struct ProjectTabItem : Component {
    TopTab tab;
    bool isActive;
    bool isDragged;
    Provided<AppStore> store = {};
    State<bool> hovering = false, closeHovering = false;

    View body();

   private:
    Project* project() const;                      // none: a group, or the project is gone
    View content(bool showsClose, double widestTitle = view::unbounded) const;
    View picture() const;
    View status() const;
    View closeButton();
    QString toolTipText() const;
    Menu menu() const;
};

QString tabTitle(const TopTab&, const AppStore&);

}  // namespace qorv
