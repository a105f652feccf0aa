// Giving a file or a folder another path, which renames or moves it.

#pragma once

#include "git/files/Record.h"

#include <functional>
#include <optional>

namespace qorv::WorkingTree {

// Never replaces anything. What the index has of it moves along; missing folders are made.
Record move(const QString& from, const QString& to, const Location& repo);
// A submodule, or a folder with some. Only Git can move them, since the way to its folder is written in each, and `.gitmodules`
// names their places. All else goes along, but leaves the index: Git would refuse to move a deleted file or a conflict.
void moveSubmodules(const QString& from, const QString& to, const Location& repo);
// Where a path leads when `from` has become `to`, be it a folder above.
QString movedPath(const QString& path, const QString& from, const QString& to);

// For the text field in which people type the new path.
QString normalizedPath(const QString& text);
// What is wrong with it; none: it will do. `exists` is asked for the normalized path.
std::optional<QString> validateName(const QString& text, const QString& current,
                                    const std::function<bool(const QString&)>& exists);

}  // namespace qorv::WorkingTree
