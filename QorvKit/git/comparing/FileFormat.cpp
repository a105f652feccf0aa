/*
 * Sorts files by their extension alone, without regard to case, and derives from it how many bytes
 * may be shown.
 */
#include "git/comparing/FileFormat.h"

#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <QSet>

namespace qorv {

static bool hasExtension(const QString& path, const QSet<QString>& extensions) {
    return extensions.contains(lower(extension(path)));
}

bool isPicture(const QString& path) {
    static const QSet<QString> extensions = {"png", "jpg", "jpeg", "gif", "webp", "bmp", "tiff", "tif", "ico", "icns"};
    return hasExtension(path, extensions);
}

bool isKnownBinary(const QString& path) {
    static const QSet<QString> extensions = {"heic", "pdf"};
    return hasExtension(path, extensions);
}

// In MiB, 128 and 12: a picture of 20 MiB is within its limit, a text of that size is not.
qint64 mostShownBytes(const QString& path) { return isPicture(path) ? 128 << 20 : 12 << 20; }

}  // namespace qorv
