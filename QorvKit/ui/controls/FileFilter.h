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

// One that is there only while the list is long or somebody writes in it. Once left, it stays until the list changes:
// else the rows would move under the pointer.
struct LongListFilter : Component {
    qsizetype count;                               // of all files
    Binding<QString> text;
    Action focusRows;
    view::Own<bool> isBeingWritten = {};

    View body();
};

// Rows below their filter. In a low window they give way, so that one can still commit.
View filteredRows(LongListFilter filter, View rows);

View noFilesMatch();

}  // namespace qorv
