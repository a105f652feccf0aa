// The field above a list or a tree of files, and what stands in place of the rows when none is left.

#pragma once

#include "view/view.h"

namespace qorv {

// Stands by itself, so that a letter builds the list anew only when its rows have followed.
struct FileFilter : Component {
    Binding<QString> text;
    Action focusRows;
    std::function<void(bool)> onFocusChange = {};

    View body();
};

// The same above a list that needs it only while it is long. Whoever writes in it keeps it; it goes with the next change of the
// list then, and not at once, since the rows would move under the pointer.
struct LongListFilter : Component {
    qsizetype count;                               // of all files
    Binding<QString> text;
    Action focusRows;
    view::Own<bool> isBeingWritten = {};

    View body();
};

View noFilesMatch();

}  // namespace qorv
