// Rows below a field that keeps the keyboard. The owner moves the selection; the list shows it and brings it into sight. It is as
// high as its rows, and lower where there is less room.

#pragma once

#include "view/view.h"

namespace qorv {

struct PickList : Component {
    int count;
    double rowHeight = 30;                         // at interface size 13
    std::function<view::Id(int)> id = {};
    Binding<int> selected;                         // -1: none
    view::Id of = {};                              // what was searched: another search begins the list anew, more rows do not
    std::function<View(int row, bool selected)> content;
    std::function<void(int row, const view::Click&)> onClick;
    double margin = 6;                             // above the first row and below the last
    double most = 440;                             // its greatest height, at every interface size
    std::function<double(int)> heightOf = {};      // for rows of several heights, instead of `rowHeight`
    QColor ground = {};                            // of the selected row; none: the usual one
    view::Scroller scroller = {};

    View body();

   private:
    View row(int index);
};

}  // namespace qorv
