// One visible row of a project's file tree, or one file found by its filter.

#pragma once

#include "git/status/FileChange.h"

#include <memory>

namespace qorv {

struct TreeRow {
    QString id;                                    // from RowIds.h
    QString path;                                  // of a chain of folders in one row: of the deepest
    QString name;                                  // the last component; of a chain "a/b/c"
    int depth = 0;
    bool isDirectory = false;
    bool isExpanded = false;
    std::shared_ptr<const FileChange> change = {}; // of a file; few have one, and there are many rows
    int changedBelow = 0;                          // changes anywhere inside the folder
    QList<int> positions = {};                     // what the filter found, as offsets into the path's UTF-8 form
    bool isIgnored = false;
    bool operator==(const TreeRow&) const = default;
};

// The rows of the folders around a row, outermost first.
QList<TreeRow> ancestorRows(int row, const QList<TreeRow>& rows);

}  // namespace qorv
