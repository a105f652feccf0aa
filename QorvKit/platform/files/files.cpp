// Questions about files, and reading them.

#include "platform/files/files-inside.h"
#include "platform/tasks/stop.h"

#include <QHashFunctions>
#include <QRandomGenerator>

#include <dirent.h>

#include <chrono>
#include <climits>
#include <cstring>
#include <thread>

namespace qorv::files {

namespace {

Kind kindOf(mode_t mode) {
    if (S_ISREG(mode)) return Kind::File;
    if (S_ISDIR(mode)) return Kind::Folder;
    return S_ISLNK(mode) ? Kind::Link : Kind::Other;
}

std::optional<FileInfo> question(const QString& path, int flags) {
    struct stat found;
    if (path.isEmpty() || fstatat(AT_FDCWD, pathToBytes(path).constData(), &found, flags) != 0) return {};
    return describe(found);
}

bool isAllowed(const QString& path, int access) {
    return !path.isEmpty() && faccessat(AT_FDCWD, pathToBytes(path).constData(), access, AT_EACCESS) == 0;
}

Kind kindOf(int folder, const dirent& entry) {
    switch (entry.d_type) {
        case DT_REG: return Kind::File;
        case DT_DIR: return Kind::Folder;
        case DT_LNK: return Kind::Link;
        case DT_UNKNOWN: break;                                        // some file systems do not tell
        default: return Kind::Other;
    }
    struct stat found;
    return fstatat(folder, entry.d_name, &found, AT_SYMLINK_NOFOLLOW) == 0 ? kindOf(found.st_mode) : Kind::Other;
}

Contents unread(ReadState state, const QString& path, int code) {
    Contents result{.state = state};
    if (state == ReadState::Failed) result.problem = failure("“%1” could not be read: %2.", "无法读取“%1”：%2。", path, code).text;
    return result;
}

}  // namespace

FileInfo describe(const struct stat& found) {
    return {.kind = kindOf(found.st_mode),
            .size = found.st_size,
            .mtime = qint64(found.st_mtim.tv_sec) * 1'000'000'000 + found.st_mtim.tv_nsec,
            .changed = qint64(found.st_ctim.tv_sec) * 1'000'000'000 + found.st_ctim.tv_nsec,
            .mode = found.st_mode & 07777,
            .device = found.st_dev,
            .inode = found.st_ino};
}

size_t versionOf(const FileInfo& info) { return qHashMulti(1, info.size, info.mtime, info.changed, info.inode); }

std::optional<FileInfo> info(const QString& path) { return question(path, AT_SYMLINK_NOFOLLOW); }
std::optional<FileInfo> target(const QString& path) { return question(path, 0); }

std::optional<std::vector<Entry>> list(const QString& folder) {
    const std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(pathToBytes(folder).constData()), closedir);
    if (!open) return {};
    std::vector<Entry> entries;
    errno = 0;
    while (const dirent* entry = readdir(open.get())) {
        if (!std::strcmp(entry->d_name, ".") || !std::strcmp(entry->d_name, "..")) continue;
        entries.push_back({pathFromBytes(entry->d_name), kindOf(dirfd(open.get()), *entry)});
        errno = 0;
    }
    if (errno) return {};
    return entries;
}

bool exists(const QString& path) { return target(path).has_value(); }
bool isFolder(const QString& path) {
    const auto found = target(path);
    return found && found->kind == Kind::Folder;
}
bool isFile(const QString& path) {
    const auto found = target(path);
    return found && found->kind == Kind::File;
}
bool isExecutableFile(const QString& path) { return isFile(path) && isAllowed(path, X_OK); }
bool isWritable(const QString& path) { return isAllowed(path, W_OK); }
bool isEmptyFolder(const QString& path) {
    const auto entries = list(path);
    return entries && entries->empty();
}

std::optional<QString> linkTarget(const QString& path) {
    char bytes[PATH_MAX];
    const ssize_t length = readlink(pathToBytes(path).constData(), bytes, sizeof bytes);
    if (length < 0) return {};
    return pathFromBytes(QByteArrayView(bytes, length));
}

bool sameItem(const QString& a, const QString& b) {
    const auto first = info(a), second = info(b);
    return first && second && first->device == second->device && first->inode == second->inode;
}

std::optional<QByteArray> readAll(int descriptor, qint64 most) {
    struct stat found;
    const qint64 expected = fstat(descriptor, &found) == 0 ? found.st_size : 0;
    // One byte more than expected, so that the end shows without another buffer.
    QByteArray bytes(qsizetype(std::min(most, expected + 1)), Qt::Uninitialized);
    qint64 length = 0;
    while (length < most) {
        if (length == bytes.size()) bytes.resize(qsizetype(std::min(most, std::max<qint64>(length * 2, 65536))));
        const ssize_t got = ::read(descriptor, bytes.data() + length, size_t(bytes.size() - length));
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) return {};
        if (got == 0) break;
        length += got;
        checkStop();
    }
    bytes.truncate(qsizetype(length));
    return bytes;
}

Descriptor openFile(const QString& path, int flags) {
    constexpr int mostTries = 1000;
    const QByteArray name = pathToBytes(path);
    for (int tries = 1;; ++tries) {
        Descriptor file(open(name.constData(), flags | O_NONBLOCK | O_CLOEXEC | O_NOCTTY));
        if (file || errno != EWOULDBLOCK || tries == mostTries) return file;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

Contents read(const QString& path, qint64 limit, Links links) {
    if (path.isEmpty()) return unread(ReadState::Absent, path, ENOENT);
    const Descriptor file = openFile(path, O_RDONLY | (links == Links::Refuse ? O_NOFOLLOW : 0));
    if (!file) {
        const int code = errno;
        if (code == ENOENT || code == ENOTDIR) return unread(ReadState::Absent, path, code);
        const bool isLink = code == ELOOP && links == Links::Refuse;
        return unread(isLink || code == ENXIO ? ReadState::NotRegular : ReadState::Failed, path, code);
    }
    struct stat found;
    if (fstat(file.get(), &found) != 0) return unread(ReadState::Failed, path, errno);
    Contents result{.state = ReadState::NotRegular, .info = describe(found)};
    if (result.info.kind != Kind::File) return result;
    result.state = ReadState::TooLarge;
    if (result.info.size > limit) return result;
    std::optional<QByteArray> bytes = readAll(file.get(), limit + 1);
    if (!bytes) return unread(ReadState::Failed, path, errno);
    if (bytes->size() > limit) return result;                          // it grew meanwhile, or its size was a lie as in /proc
    result.state = ReadState::Read;
    result.bytes = std::move(*bytes);
    return result;
}

QByteArray readHead(const QString& path, qint64 most) {
    const Descriptor file = openFile(path, O_RDONLY);
    struct stat found;
    if (!file || fstat(file.get(), &found) != 0 || !S_ISREG(found.st_mode)) return {};
    return readAll(file.get(), most).value_or(QByteArray());
}

QString stamp(const QString& path) {
    const auto found = target(path);
    return found ? QString::number(found->mtime) + u' ' + QString::number(found->size) : u"absent"_qs;
}

QString nameBeside(const QString& path) {
    return join(parentPath(path), u".qorvel-"_qs + QString::number(QRandomGenerator::system()->generate64(), 36));
}

}  // namespace qorv::files
