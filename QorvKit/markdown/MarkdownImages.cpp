/*
 * Finds the pictures that Markdown texts name and hands out their sizes and pixels without making
 * the caller wait. `find` answers from a store that all instances share and, where an entry is
 * missing or too old, starts a search whose result is entered there and announced to the instances
 * that asked for its key. `image` does the same for pixels: it returns what is there, perhaps in
 * another size, and starts decoding. The store has no lock, so work in the background gets copies,
 * and results are entered only after the `co_await`.
 */
#include "markdown/MarkdownImages.h"

#include "git/comparing/LargeFiles.h"
#include "platform/desktop/net.h"
#include "platform/drawing/images.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/timers.h"
#include "platform/text/hash.h"
#include "remote/BrokenLine.h"
#include "remote/HostFiles.h"

#include <QCache>

namespace qorv {

namespace {

// `isSought` is set before a search starts and cleared when it ends, which keeps a second one for
// the same key from starting.
struct Known {
    std::optional<MarkdownPicture> picture;
    double checked = 0;                                // when its search ended; 0: it was not sought yet
    bool isSought = false;
    QString stamp = {};                                // of a file on a host, as far as is known without asking there
    std::optional<HostFiles::Attributes> there = {};
};

// What all windows share.
struct Store {
    QHash<QString, Known> pictures;
    QHash<QString, QString> webFiles;
    // Entries are counted in KB too, see `decode`.
    QCache<QString, QImage> drawn{96 << 10};           // KB
    QHash<QString, QString> latest;                    // of each file the last key in `drawn`
    QSet<QString> decoding;
    int texts = 0;                                     // that are shown
    Timer forgetting;
    Signal<const QString&> arrived;
    Signal<> drawable;
};

// Never deleted, so that destructors at the end of the program still find it.
Store& store() {
    static auto& only = *new Store;
    return only;
}

std::optional<MarkdownPicture> measured(const QString& file, const QByteArray& bytes) {
    const auto info = imageInfo(bytes);
    if (!info || info->size.isEmpty()) return {};
    // From a resolution of 143 on, two pixels make one unit: 800 x 600 at 144 is shown as 400 x
    // 300.
    return MarkdownPicture{file, QSizeF(info->size) / (info->resolution >= 143 ? 2 : 1), files::stamp(file)};
}

// Empty bytes stand for a failed read and give no picture. The file is named after the key, so a
// later version replaces the earlier one.
std::optional<MarkdownPicture> kept(const QString& key, const QByteArray& bytes) {
    if (bytes.isEmpty() || bytes.size() > largestPicture) return {};
    const QString folder = join(processTemporaryFolder(), "pictures"), file = join(folder, sha256(key.toUtf8()).first(32));
    files::makeFolders(folder, 0700);
    files::writeAtomic(file, bytes, 0600);
    return measured(file, bytes);
}

// On a worker; web pictures are downloaded before.
std::optional<MarkdownPicture> sought(const QString& key, const PictureAddress& address, const PictureSource& source) {
    switch (address.kind) {
        case PictureAddress::Kind::data: return kept(key, dataOf(address.target).value_or(QByteArray()));
        case PictureAddress::Kind::revision: {
            const SideBytes blob = readBlob(source.revision->commit, address.target, source.root, largestPicture);
            return kept(key, withLargeFile(blob, source.root, largestPicture).ifRead().value_or(QByteArray()));
        }
        // A local file is used where it lies; the other kinds get a copy, since decoding reads
        // from a file.
        case PictureAddress::Kind::file: {
            const auto contents = files::read(address.target, largestPicture);
            return contents.state == files::ReadState::Read ? measured(address.target, contents.bytes) : std::nullopt;
        }
        default: return {};
    }
}

// Only asks for its size and time, where it is the same as before.
Task<> seekOnHost(QString key, Location file) {
    const auto read = [=, before = store().pictures[key]] {
        Known now = before;
        now.there = HostFiles::attributes(file);
        // Unknown attributes never count as unchanged: then the file is read.
        if (now.there && now.there == before.there) return now;
        const SideBytes bytes = readWorkingFile(file, LinkContents::Target, largestPicture);
        now.picture = kept(key, bytes.ifRead().value_or(QByteArray()));
        return now;
    };
    Known found = store().pictures[key];
    try {
        found = co_await untilAnswered(file, read);
    } catch (const Error&) {                       // the disk for copies may be full: a later look tries again
    }
    // Set after a failure as well, so the next try waits. The earlier picture stays in that case.
    found.checked = seconds();
    found.isSought = false;
    const bool isNew = std::exchange(store().pictures[key], found).picture != found.picture;
    if (isNew) store().arrived.post(key);
}

// Takes its arguments by value, because it goes on after the caller has returned.
Task<> seek(QString key, PictureAddress address, PictureSource source) {
    const std::optional<MarkdownPicture> before = store().pictures[key].picture;
    std::optional<MarkdownPicture> found;
    try {
        if (address.kind == PictureAddress::Kind::web) {
            const QByteArray bytes =
                co_await fetch(address.target, {.mostBytes = largestPicture, .deadline = std::chrono::seconds(20)});
            found = co_await background([&] { return kept(key, bytes); });
            if (found) store().webFiles[address.target] = found->file;
        } else {
            found = co_await background([&] {
                // An unchanged stamp spares reading the file again.
                const bool isSame = before && address.kind == PictureAddress::Kind::file &&
                                    files::stamp(before->file) == before->stamp;
                return isSame ? before : sought(key, address, source);
            });
        }
    } catch (const Error&) {
        // The name of the picture stands in its place.
    }
    // Looked up only now, as the hash may have grown during the wait. A failed search replaces an
    // earlier picture by none.
    Known& known = store().pictures[key];
    const bool isNew = known.picture != found;
    known = {found, seconds(), false};
    if (isNew) store().arrived.post(key);
}

QImage decoded(const QString& file, QSize pixels) {
    const auto contents = files::read(file, largestPicture);
    if (contents.state != files::ReadState::Read) return {};
    // Drawn in the wanted size; other formats are only ever made smaller, and only if they exceed
    // it both ways.
    if (imageFormat(contents.bytes) == ImageFormat::Svg) return drawSvg(contents.bytes, pixels);
    const QImage whole = decodeImage(contents.bytes).value_or(QImage());
    return whole.width() > pixels.width() && whole.height() > pixels.height() ? scaledImage(whole, pixels) : whole;
}

Task<> decode(QString key, QString file, QSize pixels) {
    const QImage image = co_await background([&] { return decoded(file, pixels); }, Lane::Quiet);
    auto& all = store();
    all.decoding.remove(key);
    // The added 1 gives even an empty image a cost: 480,000 bytes count as 468 + 1. A failed
    // decoding is kept as an empty image and not tried again while it stays in the cache.
    all.drawn.insert(key, new QImage(image), int(image.sizeInBytes() / 1024) + 1);
    all.latest[file] = key;
    all.drawable.post();
}

// The first word keeps the kinds apart. Inline data is hashed, since its address is the picture
// itself.
QString keyOf(const PictureAddress& address, const PictureSource& source) {
    switch (address.kind) {
        case PictureAddress::Kind::data: return "data " + sha256(address.target.toUtf8());
        case PictureAddress::Kind::revision:
            return "git " + source.root.projectKey() + ' ' + source.revision->commit + ':' + address.target;
        case PictureAddress::Kind::web: return "web " + address.target;
        default: return "file " + source.file(address.target).projectKey();
    }
}

}  // namespace

MarkdownImages::MarkdownImages()
    : arrivals(store().arrived.listen([this](const QString& key) { hear(key); })), drawables(store().drawable.listen([this] {
          if (onDrawable) onDrawable();
      })) {
    store().texts++;
    // Stops a clearing that the end of the last text may have set off.
    store().forgetting.stop();
}

// Whoever goes back to a text soon finds its pictures; after the last one nobody needs their memory.
MarkdownImages::~MarkdownImages() {
    auto& all = store();
    if (--all.texts > 0) return;
    // Drops only the pixels; sizes and files of the pictures stay known.
    all.forgetting = after(std::chrono::minutes(1), [&all] {
        all.drawn.clear();
        all.latest.clear();
    });
}

std::optional<MarkdownPicture> MarkdownImages::find(const QString& written) {
    const PictureAddress address = pictureAddress(written, source);
    if (address.kind == PictureAddress::Kind::none || (address.kind == PictureAddress::Kind::web && !fetchesWeb)) return {};
    const QString key = keyOf(address, source);
    // Remembered even if the picture is known, for `hear` and `lookAgain`.
    asked[key] = address;
    return known(key, address);
}

// Files are looked at anew, what could not be had from the web or a commit is tried again.
std::optional<MarkdownPicture> MarkdownImages::known(const QString& key, const PictureAddress& address) const {
    Known& known = store().pictures[key];
    const double age = seconds() - known.checked;
    if (address.kind == PictureAddress::Kind::file && source.root.isRemote()) {
        const QString stamp = HostFiles::stamp(relativePath(address.target, source.root.path()), source.root);
        // A changed stamp asks the host at once, an unchanged one after a minute.
        const bool isCurrent = known.checked > 0 && age < 60 && stamp == known.stamp;
        if (known.isSought || isCurrent) return known.picture;
        known.isSought = true;
        known.stamp = stamp;
        spawn([=, file = source.file(address.target)] { return seekOnHost(key, file); });
        return known.picture;
    }
    // Local files are checked again after a second. Others are sought again only if nothing was
    // found, after a minute.
    const bool isOld = address.kind == PictureAddress::Kind::file ? age > 1 : !known.picture && age > 60;
    if (!known.isSought && (known.checked == 0 || isOld)) {
        known.isSought = true;
        spawn([=, source = source] { return seek(key, address, source); });
    }
    return known.picture;
}

// Cheap to call often: `known` starts a search only where an entry is due.
void MarkdownImages::lookAgain() {
    for (auto each = asked.cbegin(); each != asked.cend(); ++each)
        if (each.value().kind == PictureAddress::Kind::file) known(each.key(), each.value());
}

void MarkdownImages::hear(const QString& key) {
    if (!asked.contains(key) || !isTold) return;
    // Several arrivals before the main thread gets to it make one call. The flag is set back
    // before `onArrival`, so that news during it are told again.
    isTold = false;
    onMain(alive([this] {
        isTold = true;
        if (onArrival) onArrival();
    }));
}

QImage MarkdownImages::image(const MarkdownPicture& picture, QSize pixels) {
    auto& all = store();
    // The stamp is part of the key, so a changed file is decoded anew. Stamp and file go in
    // together, which leaves percent signs in them alone.
    const QString key = QString("%1 %2 %3 %4").arg(pixels.width()).arg(pixels.height()).arg(picture.stamp, picture.file);
    if (const QImage* image = all.drawn.object(key)) return *image;
    if (!pixels.isEmpty() && !all.decoding.contains(key)) {
        all.decoding.insert(key);
        spawn([=, file = picture.file] { return decode(key, file, pixels); });
    }
    // Until the wanted size is ready, the file's last decoded image serves, if the cache still has
    // it.
    const QImage* other = all.drawn.object(all.latest.value(picture.file));
    return other ? *other : QImage();
}

QHash<QString, QString> MarkdownImages::webFiles() { return store().webFiles; }

}  // namespace qorv
