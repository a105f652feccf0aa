// The bar of tabs along the top of a window: its groups and repositories, which are put into order by dragging them.

#pragma once

#include "model/TopTab.h"
#include "view/view.h"

#include <QHash>

namespace qorv {

class AppStore;

// Where the tabs stand in the bar. Nobody is told when they move.
struct TabFrames {
    QHash<QString, QRectF> tabs;                   // by key; those of tabs that have gone do no harm
    QRectF lessUsed;                               // of the menu
};

// What letting go a tab at a point would do.
struct TabDrop {
    std::optional<QUuid> before = {};              // the project that then follows; none: it goes to the end
    std::optional<double> mark = {};               // where a line shows that
    bool onLessUsed = false;
    bool operator==(const TabDrop&) const = default;
};
TabDrop tabDrop(QPointF point, const QList<TopTab>& shown, const TabFrames&);

struct ProjectTabBar : Component {
    struct Dragged {
        TopTab tab;
        QPointF point;
        bool operator==(const Dragged& other) const { return tab.key == other.tab.key && point == other.point; }
    };

    Provided<AppStore> store = {};
    State<std::optional<Dragged>> dragged = {};
    State<bool> listOpen = false;
    view::Own<TabFrames> frames = {};
    view::Scroller scroller = {};

    View body();

   private:
    View tabs(const QList<TopTab>& shown, const std::optional<QString>& active);
    View lessUsedMenu(const QList<TopTab>& aside, bool isTarget);
    View allProjectsButton();
    void drag(const TopTab&, const view::Drag&);
};

}  // namespace qorv
