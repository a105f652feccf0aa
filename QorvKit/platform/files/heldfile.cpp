/*
 * Marks a file as owned through a flock that lasts while the descriptor is open, so a file whose
 * lock can be had has no owner left. write() puts a locked new file in the place of the old one,
 * and append() goes on with the descriptor that write() or takeAbandoned() left open. remove()
 * gives up name and lock together.
 */
#include "platform/files/heldfile.h"

#include "platform/files/files-inside.h"

#include <sys/file.h>

#include <cstdio>

namespace qorv {

namespace {

constexpr auto unfinished = ".new";

Error notWritten(const QString& path) { return files::failure("“%1” could not be saved: %2.", "无法保存“%1”：%2。", path); }

bool lock(const Descriptor& file) { return file && flock(file.get(), LOCK_EX | LOCK_NB) == 0; }

// Its owner may just have put a newer one in its place.
bool isStillThere(const Descriptor& file, const QByteArray& path) {
    struct stat opened, named;
    // An inode number is unique only within one device, so both must match.
    return fstat(file.get(), &opened) == 0 && lstat(path.constData(), &named) == 0 && opened.st_ino == named.st_ino &&
           opened.st_dev == named.st_dev;
}

}  // namespace

HeldFile::HeldFile(const QString& path) : place(path) {}

void HeldFile::write(const QByteArray& bytes) {
    files::makeFolders(parentPath(place), 0700);
    const QByteArray name = pathToBytes(place), fresh = name + unfinished;
    Descriptor next(open(fresh.constData(), O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC, 0600));
    // The lock comes before the rename, so the file never stands under its final name without an
    // owner.
    if (!lock(next) || !files::writeAll(next.get(), bytes) || std::rename(fresh.constData(), name.constData()) != 0) {
        // Built before unlink, which can change errno.
        const Error problem = notWritten(place);
        if (next) unlink(fresh.constData());
        throw problem;
    }
    file = std::move(next);
}

void HeldFile::append(const QByteArray& bytes) {
    if (!file) throw notWritten(place);
    if (lseek(file.get(), 0, SEEK_END) < 0 || !files::writeAll(file.get(), bytes)) throw notWritten(place);
}

void HeldFile::remove() {
    // The name goes while the lock is still held.
    if (file) unlink(pathToBytes(place).constData());
    file.close();
}

std::vector<HeldFile> HeldFile::takeAbandoned(const QString& folder) {
    std::vector<HeldFile> taken;
    for (const files::Entry& entry : files::list(folder).value_or(std::vector<files::Entry>())) {
        if (entry.kind != files::Kind::File) continue;
        HeldFile found(join(folder, entry.name));
        const QByteArray name = pathToBytes(found.place);
        found.file = Descriptor(open(name.constData(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
        // flock counts each open separately, so files held by this same process are passed over
        // too.
        if (!lock(found.file) || !isStillThere(found.file, name)) continue;
        if (entry.name.endsWith(QLatin1String(unfinished))) found.remove();
        else taken.push_back(std::move(found));
    }
    return taken;
}

}  // namespace qorv
