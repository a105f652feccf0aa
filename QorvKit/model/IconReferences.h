// Icons that a project's own files name: the manifests of applications and extensions, web pages and their manifests.

#pragma once

#include "model/IconPatterns.h"

namespace qorv {

// Paths below the folder, of files that exist. Nothing leads out of it.
QStringList manifestIcons(const QString& folder, IconPatterns&);
QStringList webIcons(const QString& folder);

}  // namespace qorv
