/*
 * Turns dropped or pasted pictures into Markdown image links. Each picture is either linked where
 * it lies or written into the assets folder first, and the path that comes out of this is made
 * relative to the document and encoded. Errors are caught for each picture, so one failure costs
 * one link. The same encoding serves later to find out whether a document still mentions a
 * picture.
 */
#include "markdown/PastedPictures.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"

#include <algorithm>

namespace qorv {

namespace {

// Under this name, or with a number if there is another one.
QString put(const QByteArray& bytes, const QString& name, const Location& folder) {
    using HostFiles::Expected, HostFiles::WriteOutcome;
    const QString ending = extension(name).isEmpty() ? QString() : '.' + extension(name);
    for (int i = 1;; i++) {
        const Location place = folder.child(i == 1 ? name : stem(name) + '-' + QString::number(i) + ending);
        // This look only saves useless writes. A file that appears after it makes the write report
        // `changed`, and the loop tries the next name: photo.png, then photo-2.png, photo-3.png.
        if (HostFiles::attributes(place)) continue;
        WriteOutcome outcome = HostFiles::writeInPlace(bytes, place, Expected::absent());
        if (outcome.isUnanswered) outcome = HostFiles::writeInPlace(bytes, place, Expected::absent());
        if (outcome.kind == WriteOutcome::Kind::written) return place.path();
        if (outcome.kind != WriteOutcome::Kind::changed) throw Error(outcome.message);
    }
}

// All that would end or change an address; bytes that are no text too.
QString linkPath(const QString& path) {
    QString encoded;
    static const QByteArray hidden = "%()<>#?\\ ";
    for (qsizetype i = 0; i < path.size(); i++) {
        const char16_t c = path[i].unicode();
        // A low surrogate without its high one stands for a raw byte of the file name, kept in the
        // lower eight bits: 0xDCE9 becomes %E9. In a proper pair it is part of a character and
        // stays.
        const bool isForeign = c >= 0xDC80 && c <= 0xDCFF && (i == 0 || !path[i - 1].isHighSurrogate());
        if (c > ' ' && c != 127 && !isForeign && !(c < 128 && hidden.contains(char(c)))) encoded += path[i];
        else encoded += '%' + QString::number(c & 0xFF, 16).toUpper().rightJustified(2, '0');
    }
    return encoded;
}

QString linkTo(const QString& file, const QString& folder) {
    QString name = shownPath(stem(file));
    // The backslash comes first, or those just put before the brackets would be doubled.
    for (const char c : {'\\', '[', ']'}) name.replace(c, QString("\\") + c);
    return "![" + name + "](" + linkPath(relativePath(file, folder)) + ')';
}

}  // namespace

bool isPictureName(const QString& file) {
    static const QStringList known = {"png", "jpg", "jpeg", "gif", "webp", "svg", "bmp", "tif", "tiff", "heic", "avif", "ico"};
    return known.contains(lower(extension(file)));
}

ImageLinks markdownImageLinks(const QStringList& given, const std::optional<QByteArray>& png, const Location& folder,
                              const Location& root, const QDateTime& date) {
    const Location assets = folder.child("assets");
    QStringList links, placed;
    QString problem;
    const auto putNew = [&](const QByteArray& bytes, const QString& name) {
        placed += put(bytes, name, assets);
        return placed.last();
    };
    const auto add = [&](auto place) {
        try {
            links += linkTo(place(), standardPath(folder.path()));
        } catch (const Error& error) {         // the others are still linked
            problem = error.text;
        }
    };
    for (const QString& path : given) {
        const QString file = standardPath(path);
        if (!isPictureName(file) || !files::isFile(file)) continue;
        add([&] {
            // A remote document cannot point at a file of this computer, so there even a path that
            // seems to be inside is copied.
            if (!root.isRemote() && isInside(file, standardPath(root.path()))) return file;
            const auto contents = files::read(file, HostFiles::mostBytes);
            if (contents.state != files::ReadState::Read) throw Error(contents.problem);
            return putNew(contents.bytes, lastName(file));
        });
    }
    // The inner quotes keep letters of "image" from being read as parts of the time, such as "m"
    // for minutes.
    if (png) add([&] { return putNew(*png, date.toString("'image-'yyyyMMdd-HHmmss'.png'")); });
    return {links.join("\n\n"), problem, placed};
}

QList<PlacedPicture>& placedPictures() {
    static QList<PlacedPicture> all;
    return all;
}

bool showsPicture(const QStringList& document, const PlacedPicture& placed) {
    // Encoded as linkTo() writes it, or a name with blanks would not be found. Without its folder,
    // the name still matches when the path before it has changed.
    const QString name = linkPath(lastName(placed.picture));
    return std::ranges::any_of(document, [&](const QString& line) { return line.contains(name); });
}

}  // namespace qorv
