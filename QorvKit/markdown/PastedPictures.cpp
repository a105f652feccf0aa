#include "markdown/PastedPictures.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

QString freePlace(const QString& folder, const QString& name) {
    const QString ending = extension(name).isEmpty() ? QString() : '.' + extension(name);
    QString place = join(folder, name);
    for (int i = 2; files::info(place); i++) place = join(folder, stem(name) + '-' + QString::number(i) + ending);
    return place;
}

// All that would end or change an address; bytes that are no text too.
QString linkPath(const QString& path) {
    QString encoded;
    static const QByteArray hidden = "%()<>#?\\ ";
    for (qsizetype i = 0; i < path.size(); i++) {
        const char16_t c = path[i].unicode();
        const bool isForeign = c >= 0xDC80 && c <= 0xDCFF && (i == 0 || !path[i - 1].isHighSurrogate());
        if (c > ' ' && c != 127 && !isForeign && !(c < 128 && hidden.contains(char(c)))) encoded += path[i];
        else encoded += '%' + QString::number(c & 0xFF, 16).toUpper().rightJustified(2, '0');
    }
    return encoded;
}

QString linkTo(const QString& file, const QString& folder) {
    QString name = shownPath(stem(file));
    for (const char c : {'\\', '[', ']'}) name.replace(c, QString("\\") + c);
    return "![" + name + "](" + linkPath(relativePath(file, folder)) + ')';
}

}  // namespace

bool isPictureName(const QString& file) {
    static const QStringList known = {"png", "jpg", "jpeg", "gif", "webp", "svg", "bmp", "tif", "tiff", "heic", "avif", "ico"};
    return known.contains(lower(extension(file)));
}

ImageLinks markdownImageLinks(const QStringList& given, const std::optional<QByteArray>& png, const QString& folder,
                              const std::optional<QString>& root, const QDateTime& date) {
    const QString assets = join(folder, "assets");
    QStringList links, placed;
    QString problem;
    const auto add = [&](auto place) {
        try {
            links += linkTo(place(), standardPath(folder));
        } catch (const Error& error) {         // the others are still linked
            problem = error.text;
        }
    };
    for (const QString& path : given) {
        const QString file = standardPath(path);
        if (!isPictureName(file) || !files::isFile(file)) continue;
        add([&] {
            if (root && isInside(file, standardPath(*root))) return file;
            files::makeFolders(assets);
            const QString copy = freePlace(assets, lastName(file));
            files::copyContents(file, copy);
            placed += copy;
            return copy;
        });
    }
    if (png) {
        add([&] {
            files::makeFolders(assets);
            const QString place = freePlace(assets, date.toString("'image-'yyyyMMdd-HHmmss'.png'"));
            files::createFile(place, *png);
            placed += place;
            return place;
        });
    }
    return {links.join("\n\n"), problem, placed};
}

QList<PlacedPicture>& placedPictures() {
    static QList<PlacedPicture> all;
    return all;
}

bool showsPicture(const QStringList& document, const PlacedPicture& placed) {
    const QString name = linkPath(lastName(placed.picture));
    return std::ranges::any_of(document, [&](const QString& line) { return line.contains(name); });
}

}  // namespace qorv
