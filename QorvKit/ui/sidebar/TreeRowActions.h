// What can be done with a file or folder of the tree, by what has become of it.

#pragma once

#include "model/TreeRow.h"
#include "store/ChangeTargets.h"

#include <optional>

namespace qorv {

class Project;

bool isOnDisk(const TreeRow&, const Project&);     // else only Git knows it
// New to Git, so that it can be ignored: a file, or a folder with nothing else inside.
std::optional<IgnoreTarget> ignoreTarget(const TreeRow&, const Project&);
// What rolling back a file throws away: its staged half, if it has one, which takes the other along. None: there is no way back.
std::optional<FileChange> changeToRollBack(const TreeRow&, const Project&);
bool canStopTracking(const TreeRow&, const Project&);      // a folder: something inside it

struct FileMove {
    QString from, to;
    bool isDirectory;
};
// What dropping files on a row would move: the first that can go into its folder.
std::optional<FileMove> moveOnto(const TreeRow&, const QStringList& files, const Project&);

}  // namespace qorv
