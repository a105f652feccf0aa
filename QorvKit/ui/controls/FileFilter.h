// The field above a list or a tree of files, and what stands in place of the rows when none is left.

#pragma once

#include "view/view.h"

namespace qorv {

// Stands by itself, so that a letter builds the list anew only when its rows have followed.
struct FileFilter : Component {
    Binding<QString> text;
    Action focusRows;

    View body();
};

View noFilesMatch();

}  // namespace qorv
