// The picture that a repository already holds of itself: an application's icon, a web site's, a logo. Only reads, and takes a
// while: for the `Quiet` lane.

#pragma once

#include "platform/drawing/images.h"
#include "platform/files/location.h"

#include <functional>

namespace qorv::IconSearch {

// The most telling one that can be drawn. An SVG is drawn with its longer side `mostPixels` long, others are never enlarged.
// `complete` is called with the path of each file that is about to be drawn.
std::optional<QImage> find(const QString& folder, int mostPixels, const std::function<void(const QString& path)>& complete = {});
std::optional<QImage> findOnHost(const Location& repo, int mostPixels);

inline constexpr qint64 largestFile = 5 * 1024 * 1024;

struct Candidate {
    QString path;                                  // below the folder
    int tier = 0;                                  // of the places where it may stand; the lowest tells most
    ImageFormat format = ImageFormat::Unknown;
    std::optional<QSize> size = {};                // when the file's beginning tells
    bool operator==(const Candidate&) const = default;
};
QList<Candidate> candidates(const QString& folder);                // the best first

}  // namespace qorv::IconSearch
