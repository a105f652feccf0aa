// One row's piece of the commit graph: the lines that pass through it, and the dot of its commit.

#pragma once

#include "git/history/GraphRow.h"
#include "ui/log/RefLabels.h"
#include "view/view.h"

namespace qorv {

struct GraphLanes : Component {
    GraphRow row;
    double inset = 0;                              // of the first lane
    int lanes;                                     // so many are shown
    // The menu for the labels of the chip that was clicked on, or of the commit itself.
    std::function<Menu(const std::optional<QList<RefLabel>>& chip)> menu = {};
    RefChipFrames chips = {};                      // in the same frame as the lanes
    QColor fill = {};                              // inside hollow dots; none: the colour of the window

    static double laneWidth();
    static int inAQuarterOf(double width, int lanes);      // how many of them a list of this width draws

    View body();

   private:
    void drawDot(QPainter&, QPointF center, const QColor& color, const QColor& inside) const;
};

}  // namespace qorv
