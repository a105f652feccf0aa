// The picture that a repository already holds of itself: an application's icon, a web site's, a logo. Only reads, and only the
// repository's own files. Takes a while: for the `Quiet` lane.

#pragma once

#include <QImage>
#include <QString>

#include <optional>

namespace qorv::ProjectIcon {

// The most telling one that can be drawn, its longer side at most `mostPixels` long.
std::optional<QImage> find(const QString& folder, int mostPixels);

}  // namespace qorv::ProjectIcon
