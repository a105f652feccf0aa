// A line of the file tree: a folder, or a file with what has become of it.

#pragma once

#include "model/TreeRow.h"
#include "view/view.h"

namespace qorv {

// How far each level of the tree is moved in: less where it is deep or narrow, so that names keep most of the width.
double treeIndent(const QList<TreeRow>& rows, double width);

struct TreeRowView : Component {
    TreeRow row;
    double indent;
    bool isFiltering;                              // the rows are what the filter has found, without their folders
    std::optional<int> guideLevel;                 // whose line stands out, since the selected row is in the same folder
    bool isFlashing;                               // it was looked for and shall be seen
    bool isOpened;                                 // in the viewer
    State<bool> isLit = false;

    View body();

   private:
    View folder() const;
    View file() const;
    View guides() const;
    void flash();
};

}  // namespace qorv
