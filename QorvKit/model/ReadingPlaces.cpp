/*
 * Holds the places in one list for the whole program, from the oldest write to the newest, for as
 * long as it runs. Writing a place moves its file to the end, while reading one leaves the order
 * alone. Files are found by a linear search for path and root, which the limit of 200 keeps short.
 */
#include "model/ReadingPlaces.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr qsizetype mostFiles = 200;

struct Kept {
    Location root;
    QString path;
    ReadingPlace place;
};
QList<Kept> kept;                                  // the last one at the end

auto find(const Location& root, const QString& path) {
    return std::ranges::find_if(kept, [&](const Kept& each) { return each.path == path && each.root == root; });
}

}  // namespace

void keepReadingPlace(const Location& root, const QString& path, const ReadingPlace& place) {
    if (const auto known = find(root, path); known != kept.end()) kept.erase(known);
    // The file's old entry is gone by now, so writing a known file again in a full list pushes out
    // no other.
    if (kept.size() == mostFiles) kept.removeFirst();
    kept.append({root, path, place});
}

std::optional<ReadingPlace> readingPlace(const Location& root, const QString& path) {
    const auto known = find(root, path);
    return known == kept.end() ? std::nullopt : std::optional(known->place);
}

void forgetTypedPlace(const Location& root, const QString& path) {
    if (const auto known = find(root, path); known != kept.end()) known->place.typed.reset();
}

}  // namespace qorv
