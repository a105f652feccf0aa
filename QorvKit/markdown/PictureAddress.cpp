/*
 * Sorts the address of a picture into data, web, local file or file of a revision, without
 * touching any of them. Schemes are tested first, on the address as written; what remains is a
 * path, which loses its query and fragment, is decoded, and is then resolved against the revision,
 * the repository or the folder of the document.
 */
#include "markdown/PictureAddress.h"

#include "platform/files/paths.h"
#include "platform/text/text.h"

namespace qorv {

namespace {

// Nothing when the path climbs out of the repository.
std::optional<QString> repositoryPath(const QString& written, const QString& folder) {
    // From the folder "docs/guide", "../img/a.png" becomes "docs/img/a.png", while
    // "../../../a.png" has nothing left to remove and gives no path.
    const QString whole = written.startsWith('/') || folder.isEmpty() ? written : folder + '/' + written;
    QStringList parts;
    for (const QString& part : whole.split('/', Qt::SkipEmptyParts)) {
        if (part == ".") continue;
        if (part != "..") parts += part;
        else if (parts.isEmpty()) return {};
        else parts.removeLast();
    }
    return parts.isEmpty() ? std::nullopt : std::optional(parts.join('/'));
}

}  // namespace

Location PictureSource::file(const QString& path) const {
    const auto host = root.sshTarget();
    return host ? host->location(path) : Location::folder(path);
}

PictureAddress pictureAddress(const QString& written, const PictureSource& source) {
    using Kind = PictureAddress::Kind;
    const QString address = trimBlanks(written).toString();
    const auto begins = [&](const char* start) { return address.startsWith(start, Qt::CaseInsensitive); };
    if (begins("data:")) return {Kind::data, address};
    if (begins("//")) return {Kind::web, "https:" + address};
    if (begins("http://") || begins("https://")) return {Kind::web, address};

    const auto end = std::find_if(address.begin(), address.end(), [](QChar c) { return c == '#' || c == '?'; });
    const QString place = address.first(end - address.begin());
    const auto bytes = percentDecode(place);
    // Where the percent signs make no valid encoding, the address is taken literally.
    const QString path = bytes ? pathFromBytes(*bytes) : place;
    if (path.isEmpty()) return {};
    if (begins("file://")) {
        const QString named = path.sliced(QString("file://").size() + (begins("file://localhost/") ? 9 : 0));
        return named.startsWith('/') ? PictureAddress{Kind::file, standardPath(named)} : PictureAddress();
    }
    if (source.revision) {
        const auto inRepository = repositoryPath(path, source.revision->folder);
        return inRepository ? PictureAddress{Kind::revision, *inRepository} : PictureAddress();
    }
    const QString start = (path.startsWith('/') ? source.root : source.folder).path();
    // Without a known start, a relative path would mean whatever folder the program runs in.
    return start.isEmpty() ? PictureAddress() : PictureAddress{Kind::file, standardPath(join(start, path))};
}

std::optional<QByteArray> dataOf(const QString& address) {
    const auto comma = address.indexOf(',');
    if (comma < 0 || !address.startsWith("data:", Qt::CaseInsensitive)) return {};
    const QStringView payload = QStringView(address).sliced(comma + 1);
    // Four characters of base64 hold three bytes, so the size is judged before anything is
    // decoded: 34,952,536 characters are the first too many.
    if (payload.size() / 4 * 3 > largestPicture) return {};
    if (address.first(comma).endsWith(";base64", Qt::CaseInsensitive)) return fromBase64(payload.toLatin1());
    return percentDecode(payload);
}

}  // namespace qorv
