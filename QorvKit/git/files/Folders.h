// Folders of a working tree that come and go with its files, here or on a host.

#pragma once

#include "platform/files/location.h"

#include <QStringList>

namespace qorv::WorkingTree {

// Files and links where these files need a folder. Git would replace them without a word, and others write through the links.
QStringList filesInTheWay(const QStringList& paths, const Location& repo);

void makeFolder(const QString& path, const Location& repo);              // with the folders around it; "" is there already
void removeEmptyFolders(const QStringList& paths, const Location& repo);           // each is tried once, in order; never fails

}  // namespace qorv::WorkingTree
