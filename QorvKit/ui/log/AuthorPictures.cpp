/*
 * Finds the pictures of authors in the memory, then in the cache folder, then at the service. A
 * request starts at most one load per address; load does its file work and decoding in the
 * background and puts the result into the observed images, from which image() answers. That a
 * service has no picture is remembered as well, as an empty marker file.
 */
#include "ui/log/AuthorPictures.h"

#include "platform/desktop/net.h"
#include "platform/drawing/images.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/hash.h"
#include "platform/text/text.h"

#include <QDateTime>
#include <QUrl>

namespace qorv {

namespace {

constexpr char nobody[] = "nobody@invalid";        // no such address can exist
constexpr qint64 mostBytes = (1 << 20) - 1;
constexpr qint64 week = 7 * 24 * 60 * 60;

QString normalized(const QString& email) { return lower(trim(email)); }

QString fileOf(const QString& address) { return join(cacheFolder(), "avatars/" + sha256(address.toUtf8())); }
QString markerOf(const QString& address) { return fileOf(address) + ".none"; }

// The modification time is in nanoseconds, hence the division. A missing file is not fresh, and
// one that is 604800 seconds old or more has to be fetched again.
bool isFresh(const QString& path) {
    const auto info = files::info(path);
    return info && QDateTime::currentSecsSinceEpoch() - info->mtime / 1'000'000'000 < week;
}

// Empty bytes: the service has no picture. Nothing: it is not known.
std::optional<QByteArray> kept(const QString& address) {
    // A fresh picture that cannot be read falls through to the marker, and without a fresh marker
    // to a download.
    if (isFresh(fileOf(address))) {
        const auto contents = files::read(fileOf(address), mostBytes);
        if (contents.state == files::ReadState::Read) return contents.bytes;
    }
    return isFresh(markerOf(address)) ? std::optional(QByteArray()) : std::nullopt;
}

void keep(const QString& address, const QByteArray& picture) {
    const QString file = fileOf(address), marker = markerOf(address);
    // Picture and marker exclude each other: the new one is written first, then the other is
    // removed, so a later read does not meet an outdated answer.
    quietly([&] {
        files::makeFolders(parentPath(file), 0700);
        files::writeAtomic(picture.isEmpty() ? marker : file, picture);
        files::removeItem(picture.isEmpty() ? file : marker);
    });
}

}  // namespace

AuthorPictures& AuthorPictures::shared() {
    // Never destroyed, so loads that still hold `this` when the program ends do not lose it.
    static auto& only = *new AuthorPictures(QStringLiteral(QORV_AVATAR_HOST));
    return only;
}

std::optional<QImage> AuthorPictures::image(const QString& email) const {
    const auto found = images->find(normalized(email));
    return found == images->end() ? std::nullopt : std::optional(*found);
}

void AuthorPictures::request(const QString& email) {
    const QString address = normalized(email);
    if (!hasService() || !address.contains('@') || asked.contains(address)) return;
    // Noted before the load starts, so many rows by one author cause one load. A failed one is not
    // repeated until the next run.
    asked.insert(address);
    spawn([this, address] { return load(address); });
}

Task<> AuthorPictures::load(QString address) {
    auto bytes = co_await background([&] { return kept(address); });
    if (!bytes) {
        // A failure writes neither picture nor marker, so it is not mistaken for "has no picture".
        try {
            bytes = co_await download(address);
        } catch (const Error&) {
            co_return;
        }
        co_await background([&] { keep(address, *bytes); });
    }
    auto picture = co_await background([&] { return decodeImage(*bytes); });
    if (picture) images.modify([&](auto& all) { all.insert(address, *picture); });
}

Task<QByteArray> AuthorPictures::download(QString address) {
    QByteArray picture = co_await ask(address);
    // The first download starts this task and later ones await the same result. A picture with the
    // same hash as the one for strangers counts as none.
    if (!placeholder) placeholder.emplace([this]() -> Task<QString> { co_return sha256(co_await ask(nobody)); });
    const QString strangers = co_await *placeholder;
    co_return sha256(picture) == strangers ? QByteArray() : picture;
}

Task<QByteArray> AuthorPictures::ask(QString address) const {
    // A plus sign in the address becomes %2B; left bare in a query it could be read as a space.
    const QString escaped = QString::fromLatin1(QUrl::toPercentEncoding(address, "@"));
    return fetch("https://" + host + "/u/e?email=" + escaped + "&s=64",
                 {.mostBytes = mostBytes, .deadline = std::chrono::seconds(15)});
}

}  // namespace qorv
