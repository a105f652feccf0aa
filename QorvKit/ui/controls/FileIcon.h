#pragma once

#include "view/view.h"

namespace qorv {

// A symbol in the colour of the file's kind, by its extension.
View FileIcon(const QString& path, double size);
QPixmap fileIconImage(const QString& path, double size);       // of a file or folder that exists, for drags

}  // namespace qorv
