// Copying, moving and removing whole items. Nothing that has a name already is ever replaced, except by `replaceItem`.

#include "platform/files/files-inside.h"
#include "platform/tasks/stop.h"

#include <filesystem>

#include <stdio.h>

namespace qorv::files {

namespace {

Error notCopied(const QString& path, int code = errno) {
    return failure("“%1” could not be copied: %2.", "无法复制“%1”：%2。", path, code);
}
Error notMoved(const QString& path) {
    return failure("“%1” could not be moved: %2.", "无法移动“%1”：%2。", path, errno);
}

// Owner, mode and times as on the original. Only the superuser may give files away; a program that runs with the rights of
// its owner must not do so for another one.
void copyAttributes(const QByteArray& to, const struct stat& original) {
    const bool sameOwner = lchown(to.constData(), original.st_uid, original.st_gid) == 0;
    if (!S_ISLNK(original.st_mode)) chmod(to.constData(), original.st_mode & (sameOwner ? 07777 : 0777));
    const timespec times[] = {original.st_atim, original.st_mtim};
    utimensat(AT_FDCWD, to.constData(), times, AT_SYMLINK_NOFOLLOW);
}

bool copyBytes(int from, int to) {
    // The kernel copies best, or shares the blocks. What it cannot copy, and files that lie about their size, are left to us.
    while (copy_file_range(from, nullptr, to, nullptr, 64 << 20, 0) > 0) checkStop();
    while (true) {
        const std::optional<QByteArray> piece = readAll(from, 1 << 20);
        if (!piece || !writeAll(to, *piece)) return false;
        if (piece->isEmpty()) return true;
    }
}

// Without a name until it is whole, so that nothing is left of a copy whose process is killed.
bool copyNameless(int source, const QByteArray& target, const struct stat& original) {
    const QByteArray folder = pathToBytes(parentPath(pathFromBytes(target)));
    const Descriptor copy(open(folder.constData(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0600));
    if (!copy || !copyBytes(source, copy.get())) return false;
    const QByteArray place = "/proc/self/fd/" + QByteArray::number(copy.get());
    if (linkat(AT_FDCWD, place.constData(), AT_FDCWD, target.constData(), AT_SYMLINK_FOLLOW) != 0) return false;
    copyAttributes(target, original);
    return true;
}

void copyFile(const QString& from, const QString& to, int linkFlag) {
    const Descriptor source = openFile(from, O_RDONLY | linkFlag);
    struct stat original;
    if (!source || fstat(source.get(), &original) != 0) throw notCopied(from);
    if (!S_ISREG(original.st_mode)) throw notCopied(from, S_ISDIR(original.st_mode) ? EISDIR : EINVAL);
    const QByteArray target = pathToBytes(to);
    if (copyNameless(source.get(), target, original)) return;
    if (errno == EEXIST || lseek(source.get(), 0, SEEK_SET) != 0) throw notCopied(from);
    const Descriptor copy(open(target.constData(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (!copy) throw notCopied(from);
    try {
        if (!copyBytes(source.get(), copy.get())) throw notCopied(from);
    } catch (...) {
        unlink(target.constData());
        throw;
    }
    copyAttributes(target, original);
}

void copyTree(const QString& from, const QString& to);

void copyFolder(const QString& from, const QString& to, const struct stat& original) {
    const auto entries = list(from);
    if (!entries) throw notCopied(from);
    const QByteArray target = pathToBytes(to);
    if (mkdir(target.constData(), 0700) != 0) throw notCopied(from);
    try {
        for (const Entry& entry : *entries) copyTree(join(from, entry.name), join(to, entry.name));
    } catch (...) {
        const Shield shield;
        removeItem(to);
        throw;
    }
    copyAttributes(target, original);
}

void copyTree(const QString& from, const QString& to) {
    checkStop();
    struct stat original;
    if (lstat(pathToBytes(from).constData(), &original) != 0) throw notCopied(from);
    if (S_ISDIR(original.st_mode)) return copyFolder(from, to, original);
    if (S_ISREG(original.st_mode)) return copyFile(from, to, O_NOFOLLOW);
    const QByteArray target = pathToBytes(to);
    const auto link = linkTarget(from);
    const int made = link ? symlink(pathToBytes(*link).constData(), target.constData())
                          : mknod(target.constData(), original.st_mode, original.st_rdev);
    if (made != 0) throw notCopied(from);
    copyAttributes(target, original);
}

// Copies keep the mode of their originals, so that a folder of our own may refuse to be emptied.
void unlockFolders(const QString& path) {
    const auto found = info(path);
    if (!found || found->kind != Kind::Folder) return;
    chmod(pathToBytes(path).constData(), found->mode | S_IRWXU);
    for (const Entry& entry : list(path).value_or(std::vector<Entry>())) unlockFolders(join(path, entry.name));
}

// Both names lead to one and the same entry: a change of letter case on a disk that ignores case. Two hard links do not.
bool isOneEntry(const QByteArray& from, const QByteArray& to) {
    struct stat a, b;
    if (lstat(from.constData(), &a) != 0 || lstat(to.constData(), &b) != 0) return false;
    return a.st_dev == b.st_dev && a.st_ino == b.st_ino && (S_ISDIR(a.st_mode) || a.st_nlink == 1);
}

// For file systems that cannot refuse to replace by themselves.
bool renameCarefully(const QByteArray& from, const QByteArray& to) {
    struct stat found;
    if (lstat(from.constData(), &found) != 0) return false;
    if (!S_ISDIR(found.st_mode)) {
        if (link(from.constData(), to.constData()) == 0) {
            if (unlink(from.constData()) == 0) return true;
            const int problem = errno;
            unlink(to.constData());
            errno = problem;
            return false;
        }
        if (errno == EEXIST || errno == EXDEV) return false;
    }
    if (lstat(to.constData(), &found) == 0) {
        errno = EEXIST;
        return false;
    }
    return rename(from.constData(), to.constData()) == 0;
}

bool renameWithoutReplacing(const QByteArray& from, const QByteArray& to) {
    if (renameat2(AT_FDCWD, from.constData(), AT_FDCWD, to.constData(), RENAME_NOREPLACE) == 0) return true;
    if (errno == EEXIST && isOneEntry(from, to)) return rename(from.constData(), to.constData()) == 0;
    return (errno == EINVAL || errno == ENOSYS || errno == ENOTSUP) && renameCarefully(from, to);
}

}  // namespace

void copyItem(const QString& from, const QString& to) {
    const auto found = info(from);
    const bool isFolder = found && found->kind == Kind::Folder;
    if (isFolder && isInside(realPath(to), realPath(from))) throw notCopied(from, EINVAL);
    copyTree(from, to);
}

void copyContents(const QString& from, const QString& to) { copyFile(from, to, 0); }

void moveItem(const QString& from, const QString& to) {
    if (renameWithoutReplacing(pathToBytes(from), pathToBytes(to))) return;
    if (errno != EXDEV) throw notMoved(from);
    // To another disk. What cannot be removed here must not be copied there either.
    const QString folder = parentPath(from);
    if (!isWritable(folder.isEmpty() ? u"."_qs : folder)) throw notMoved(from);
    copyItem(from, to);
    const Shield shield;
    removeItem(from);
}

QStringList makeFolders(const QString& path, uint mode) {
    QStringList missing;
    QString existing = standardPath(path);
    for (; !existing.isEmpty() && !isFolder(existing); existing = parentPath(existing)) missing += existing;
    for (auto folder = missing.crbegin(); folder != missing.crend(); folder++) {
        if (mkdir(pathToBytes(*folder).constData(), mode) == 0 || (errno == EEXIST && isFolder(*folder))) continue;
        const Error problem = failure("The folder “%1” could not be created: %2.", "无法新建文件夹“%1”：%2。", *folder);
        removeEmptyFolders(missing);
        throw problem;
    }
    return missing;
}

void replaceItem(const QString& from, const QString& to) {
    const QString copy = nameBeside(to);
    copyItem(from, copy);
    const QByteArray fresh = pathToBytes(copy), old = pathToBytes(to);
    if (rename(fresh.constData(), old.constData()) == 0) return;
    // A file in the place of a folder, or the reverse: both change places, and the old one goes.
    const bool swapped = renameat2(AT_FDCWD, fresh.constData(), AT_FDCWD, old.constData(), RENAME_EXCHANGE) == 0;
    const Error problem = failure("“%1” could not be replaced: %2.", "无法替换“%1”：%2。", to);
    const Shield shield;
    removeItem(copy);
    if (!swapped) throw problem;
}

void removeItem(const QString& path) {
    const std::filesystem::path place(pathToBytes(path).toStdString());
    std::error_code problem;
    std::filesystem::remove_all(place, problem);
    if (problem == std::errc::permission_denied) {
        unlockFolders(path);
        std::filesystem::remove_all(place, problem);
    }
    if (problem) throw failure("“%1” could not be deleted: %2.", "无法删除“%1”：%2。", path, problem.value());
}

void removeEmptyFolders(const QStringList& folders) {
    for (const QString& folder : folders) rmdir(pathToBytes(folder).constData());
}

void touch(const QString& path) { utimensat(AT_FDCWD, pathToBytes(path).constData(), nullptr, 0); }

void setTime(const QString& path, qint64 mtime) {
    const timespec times[] = {{0, UTIME_OMIT}, {mtime / 1'000'000'000, mtime % 1'000'000'000}};
    utimensat(AT_FDCWD, pathToBytes(path).constData(), times, AT_SYMLINK_NOFOLLOW);
}

}  // namespace qorv::files
