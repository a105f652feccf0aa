/*
 * Gathers the pictures that may be a project's icon, ranks them and draws the first that can be
 * drawn. `candidates` goes through the tiers in order, adds what the project's own files name, and
 * has each new path judged by `check` from the file's beginning. Tier and `score` then give the
 * order, and `find` draws down that list until a picture comes out.
 */
#include "model/IconSearch.h"

#include "model/IconHeader.h"
#include "model/IconPatterns.h"
#include "model/IconReferences.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <QSet>

#include <algorithm>

namespace qorv::IconSearch {

namespace {

std::optional<Candidate> check(const QString& path, int tier, const QString& folder) {
    const QString file = join(folder, path);
    const auto info = files::info(file);           // never a link, which may lead out of the repository
    // Empty files drop out here, among them those in a host's sketch whose bytes were not fetched.
    if (!info || info->kind != files::Kind::File || info->size < 1 || info->size > largestFile) return {};
    const auto header = iconHeader(files::readHead(file, 4096));
    if (!header) return {};
    if (header->size) {
        int smaller = std::min(header->size->width(), header->size->height());
        int larger = std::max(header->size->width(), header->size->height());
        // Sides may differ up to 5:4: 128x160 passes, 100x126 does not. A picture of unknown size
        // skips this test.
        if (smaller < 16 || smaller * 1.25 < larger) return {};
    }
    return Candidate{path, tier, header->format, header->size};
}

// The lower the better. Around 128 pixels a picture is sharp and yet quickly read; an SVG is as good.
int score(const Candidate& candidate) {
    if (candidate.format == ImageFormat::Svg) return 0;
    if (!candidate.size) return 500;
    const int side = std::min(candidate.size->width(), candidate.size->height());
    // 64 pixels give 64, 512 give 384, 32 give 1320. An unknown size, at 500, thus loses to 512
    // pixels but beats 1024, which give 896.
    return side < 64 ? 1000 + 10 * (64 - side) : std::abs(side - 128);
}

QSize fitted(QSize size, int longerSide) {
    // The lower bound keeps a very flat picture from vanishing: 1000x1 fitted to 128 would round
    // to a height of 0.
    return QSizeF(size).scaled(longerSide, longerSide, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
}

std::optional<QImage> draw(const Candidate& candidate, const QString& folder, int mostPixels) {
    const QByteArray bytes = files::read(join(folder, candidate.path), largestFile, files::Links::Refuse).bytes;
    if (candidate.format == ImageFormat::Svg) {
        const auto info = imageInfo(bytes);
        if (!info || info->size.isEmpty()) return {};
        const QImage drawn = drawSvg(bytes, fitted(info->size, mostPixels));
        return drawn.isNull() ? std::nullopt : std::optional(drawn);
    }
    // Widened before multiplying, as the square of a large `mostPixels` would overflow an int.
    const auto image = decodeImage(bytes, qint64(mostPixels) * mostPixels);
    if (!image || std::max(image->width(), image->height()) <= mostPixels) return image;
    return scaledImage(*image, fitted(image->size(), mostPixels));
}

}  // namespace

QList<Candidate> candidates(const QString& folder) {
    IconPatterns patterns(folder);
    QList<Candidate> found;
    QSet<QString> seen;
    auto take = [&](const QStringList& paths, int tier) {
        for (const QString& path : paths) {
            const QString key = lower(path);
            if (seen.contains(key)) continue;
            // Remembered even if `check` refuses it, so a path is examined once and keeps the
            // lowest tier that names it.
            seen.insert(key);
            if (auto candidate = check(path, tier, folder)) found.append(*candidate);
        }
    };
    for (int tier = 0; tier < iconTiers().size(); tier++) {
        // Before guessing, ask the files that name an icon.
        if (tier == applicationTier) take(manifestIcons(folder, patterns), tier);
        if (tier == webTier) take(webIcons(folder), tier);
        for (const QString& pattern : iconTiers()[tier]) take(patterns.files(pattern), tier);
    }
    // The tier outweighs the score; equal pairs stay in the order found, with icons named by
    // manifests before guessed ones.
    std::ranges::stable_sort(found, {}, [](const Candidate& candidate) { return std::pair(candidate.tier, score(candidate)); });
    return found;
}

std::optional<QImage> find(const QString& folder, int mostPixels, const std::function<void(const QString&)>& complete) {
    for (const Candidate& candidate : candidates(folder)) {
        // Must come before drawing: for a host's repository this call fetches the rest of a file
        // of which only the beginning is there.
        if (complete) complete(candidate.path);
        if (auto image = draw(candidate, folder, mostPixels)) return image;
    }
    return {};
}

}  // namespace qorv::IconSearch
