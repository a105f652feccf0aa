// Writing contents so that neither a full disk nor somebody else's change costs a byte.

#include "platform/files/files-inside.h"
#include "platform/tasks/stop.h"
#include "platform/text/hash.h"

#include <QRandomGenerator>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <set>
#include <system_error>
#include <thread>
#include <utility>

namespace qorv::files {

Error notSaved(const QString& path, int code) {
    return failure("“%1” could not be saved: %2.", "无法保存“%1”：%2。", path, code);
}

namespace {

// Where the bytes belong: at the end of all links, even if nothing is there yet.
QString behindLinks(QString path) {
    for (int steps = 0; steps < 40; steps++) {
        const std::optional<QString> next = linkTarget(path);
        if (!next) return path;
        path = next->startsWith(u'/') ? *next : join(parentPath(path), *next);
    }
    throw notSaved(path, ELOOP);
}

// A new file that vanishes again unless it was finished.
class FreshFile {
   public:
    FreshFile(const QString& path, uint mode)
        : bytes(pathToBytes(path)), file(open(bytes.constData(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode)) {}
    ~FreshFile() {
        if (file) unlink(bytes.constData());
    }
    explicit operator bool() const { return bool(file); }
    int descriptor() const { return file.get(); }
    const char* name() const { return bytes.constData(); }
    void keep() { file.close(); }

   private:
    QByteArray bytes;
    Descriptor file;
};

bool writeAt(int file, qint64 place, QByteArrayView bytes) {
    return lseek(file, place, SEEK_SET) == place && writeAll(file, bytes);
}

// One write of a file at a time. Two windows that save the same file at the same moment would both find the old text, and the
// second would overwrite the first.
class Turn {
   public:
    explicit Turn(const struct stat& opened) : file(opened.st_dev, opened.st_ino) {
        std::unique_lock lock(mutex);
        ended.wait(lock, [this] { return taken.insert(file).second; });
    }
    ~Turn() {
        const std::lock_guard lock(mutex);
        taken.erase(file);
        ended.notify_all();
    }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

   private:
    const std::pair<dev_t, ino_t> file;
    static inline std::mutex mutex;
    static inline std::condition_variable ended;
    static inline std::set<std::pair<dev_t, ino_t>> taken;
};

// Puts new bytes into an open file. Room for a longer text is reserved first, so that a full disk shows before anything is
// overwritten. The length of the file only grows as it is written, so that no other program reads zeros at its end.
bool exchange(int file, const QByteArray& old, const QByteArray& now) {
    const qsizetype growth = now.size() - old.size();
    const bool hasRoom = growth <= 0 || fallocate(file, FALLOC_FL_KEEP_SIZE, old.size(), growth) == 0 ||
                         errno == EOPNOTSUPP;      // this disk can't reserve room, so the write will tell
    const qsizetype same = std::ranges::mismatch(old, now).in1 - old.begin();
    return hasRoom && writeAt(file, same, now.sliced(same)) && ftruncate(file, now.size()) == 0;
}

// If the process is killed while it overwrites a file, that is half old and half new. So both versions are kept beside it until
// the write is done, and the next start finishes it (`finishInterruptedWrites`).
class Aside {
   public:
    Aside(const QString& path, const QByteArray& old, const QByteArray& now) {
        constexpr qsizetype most = 64 << 20;
        if (old.size() + now.size() > most) return;
        try {
            name = join(processTemporaryFolder(), prefix + QString::number(QRandomGenerator::system()->generate64(), 36));
            createFile(name, pathToBytes(path) + '\0' + QByteArray::number(old.size()) + '\0' + old + now, 0600);
        } catch (const Error&) {                   // no room for it; the write itself tells when there is none either
            name.clear();
        }
    }
    ~Aside() {
        if (!name.isEmpty()) unlink(pathToBytes(name).constData());
    }
    Aside(const Aside&) = delete;
    Aside& operator=(const Aside&) = delete;

    static inline const QString prefix = "saving-";

   private:
    QString name;
};

// Whether the file begins as the new version and goes on as the old one.
bool isHalfWritten(const QByteArray& found, const QByteArray& old, const QByteArray& now) {
    const qsizetype written = std::ranges::mismatch(found, now).in1 - found.begin();
    return found.sliced(written) == old.sliced(std::min(written, old.size()));
}

void finishWrite(const QByteArray& aside) {
    const qsizetype pathEnd = aside.indexOf('\0'), sizeEnd = aside.indexOf('\0', pathEnd + 1);
    if (pathEnd < 0 || sizeEnd < 0) return;        // killed while it was put aside: nothing has been written yet
    const qsizetype size = aside.sliced(pathEnd + 1, sizeEnd - pathEnd - 1).toLongLong();
    const QByteArray versions = aside.sliced(sizeEnd + 1);
    if (size > versions.size()) return;
    const QByteArray old = versions.first(size), now = versions.sliced(size);
    const QString path = pathFromBytes(aside.first(pathEnd));
    const Contents found = read(path, std::max(old.size(), now.size()));
    if (found.state != ReadState::Read || found.bytes == old || found.bytes == now || !isHalfWritten(found.bytes, old, now))
        return;
    writeInPlace(path, now, sha256(found.bytes), found.bytes.size());
}

}  // namespace

void finishInterruptedWrites() {
    for (const QString& folder : foldersOfDeadProcesses()) {
        for (const Entry& entry : list(folder).value_or(std::vector<Entry>())) {
            if (!entry.name.startsWith(Aside::prefix)) continue;
            const QString aside = join(folder, entry.name);
            finishWrite(read(aside, 128 << 20).bytes);
            unlink(pathToBytes(aside).constData());
        }
    }
}

bool writeAll(int descriptor, QByteArrayView bytes) {
    while (!bytes.isEmpty()) {
        const ssize_t written = write(descriptor, bytes.data(), size_t(bytes.size()));
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return false;
        bytes = bytes.sliced(written);
    }
    return true;
}

void writeAtomic(const QString& path, const QByteArray& bytes, uint mode, Links links) {
    writeAtomic(path, [&](const Write& write) { write(bytes); }, mode, links);
}

void writeAtomic(const QString& path, const std::function<void(const Write&)>& produce, uint mode, Links links) {
    const QString place = links == Links::Follow ? behindLinks(path) : path;
    struct stat old;
    const bool exists = lstat(pathToBytes(place).constData(), &old) == 0;
    if (exists && S_ISLNK(old.st_mode)) throw notSaved(path, ELOOP);
    if (exists && !S_ISREG(old.st_mode)) throw notSaved(path, S_ISDIR(old.st_mode) ? EISDIR : EINVAL);
    FreshFile fresh(nameBeside(place), exists ? 0600 : mode);
    if (!fresh) throw notSaved(path);
    // Only the superuser may give files away, and must: else the user is locked out of the own preferences after one `sudo`.
    if (exists) {
        const bool sameOwner = fchown(fresh.descriptor(), old.st_uid, old.st_gid) == 0;
        fchmod(fresh.descriptor(), old.st_mode & (sameOwner ? 07777 : 0777));
    }
    produce([&](QByteArrayView bytes) {
        if (!writeAll(fresh.descriptor(), bytes)) throw notSaved(path);
    });
    if (fsync(fresh.descriptor()) != 0) throw notSaved(path);
    if (rename(fresh.name(), pathToBytes(place).constData()) != 0) throw notSaved(path);
    fresh.keep();
}

void createFile(const QString& path, const QByteArray& bytes, uint mode) {
    FreshFile fresh(path, mode);
    if (!fresh) throw failure("“%1” could not be created: %2.", "无法新建“%1”：%2。", path);
    if (!writeAll(fresh.descriptor(), bytes)) throw notSaved(path);
    fresh.keep();
}

namespace {

// The files that are being brought to the disk, by their numbers there.
struct Syncing {
    std::mutex mutex;
    std::condition_variable ended;
    std::multiset<std::pair<dev_t, ino_t>> files;
};
Syncing& syncing() {
    static auto& all = *new Syncing;               // never destroyed: the program may end before its disk
    return all;
}

std::pair<dev_t, ino_t> numbersOf(int file) {
    struct stat found = {};
    fstat(file, &found);
    return {found.st_dev, found.st_ino};
}

}  // namespace

// Forcing the bytes to the disk can take 100 ms; the caller's next steps need not wait for it. It needs no right to write, which
// would look as if somebody still wrote the file (untouched.h).
void syncLater(int file) {
    const int copy = open(("/proc/self/fd/" + QByteArray::number(file)).constData(), O_RDONLY | O_CLOEXEC);
    if (copy < 0) return;
    const auto numbers = numbersOf(copy);
    const auto end = [copy, numbers] {
        close(copy);
        const std::lock_guard lock(syncing().mutex);
        syncing().files.erase(syncing().files.find(numbers));
        syncing().ended.notify_all();
    };
    {
        const std::lock_guard lock(syncing().mutex);
        syncing().files.insert(numbers);
    }
    try {
        std::thread([copy, end] {
            fdatasync(copy);
            end();
        }).detach();
    } catch (const std::system_error&) {
        end();                                     // no thread to be had: the system writes it in its own time
    }
}

bool awaitSync(int file) {
    const auto numbers = numbersOf(file);
    std::unique_lock lock(syncing().mutex);
    if (!syncing().files.contains(numbers)) return false;
    return syncing().ended.wait_for(lock, std::chrono::seconds(2), [&] { return !syncing().files.contains(numbers); });
}

InPlaceResult writeInPlace(const QString& path, const QByteArray& now, const QString& expectedSha256, qint64 limit, Links links) {
    const auto failed = [&](int code) { return InPlaceResult{.state = InPlace::Failed, .problem = notSaved(path, code).text}; };
    const int noLinks = links == Links::Refuse ? O_NOFOLLOW : 0;
    const Descriptor file = openFile(path, O_RDWR | noLinks);
    if (!file) return errno == ENOENT || errno == ENOTDIR ? InPlaceResult{.state = InPlace::Gone} : failed(errno);
    struct stat found;
    if (fstat(file.get(), &found) != 0) return failed(errno);
    if (!S_ISREG(found.st_mode)) return failed(EINVAL);
    const Turn turn(found);
    if (fstat(file.get(), &found) != 0) return failed(errno);

    InPlaceResult result{.state = InPlace::Changed, .info = describe(found)};
    if (found.st_size > limit) return result;
    const std::optional<QByteArray> old = readAll(file.get(), limit + 1);
    if (!old) return failed(errno);
    if (old->size() > limit) return result;
    result.onDisk = *old;
    if (sha256(*old) != expectedSha256) return result;

    result = overwrite(file.get(), path, *old, now);
    if (result.state == InPlace::Written) syncLater(file.get());
    return result;
}

InPlaceResult overwrite(int file, const QString& path, const QByteArray& old, const QByteArray& now, bool isLeased) {
    const Shield shield;                           // from here on it is all or nothing
    const Aside aside(path, old, now);
    InPlaceResult result;
    // That has taken milliseconds, and nobody can be kept out of a file that others have open.
    constexpr qint64 most = 128 << 20;
    const auto found = lseek(file, 0, SEEK_SET) == 0 ? readAll(file, most) : std::nullopt;
    // He may have asked for its length, as Git does: a longer text would be cut off, and a shorter one refused.
    const bool isAwaited = isLeased && fcntl(file, F_GETLEASE) != F_WRLCK;
    if (isAwaited || (found && *found != old)) {
        result.state = InPlace::Changed;
        result.onDisk = found.value_or(old);
    } else if (exchange(file, old, now)) {
        result.state = InPlace::Written;
    } else {
        result.problem = notSaved(path).text;
        const bool restored = writeAt(file, 0, old) && ftruncate(file, old.size()) == 0;
        result.onDisk = restored || lseek(file, 0, SEEK_SET) != 0 ? old : readAll(file, old.size() + now.size() + 1).value_or("");
    }
    struct stat info;
    if (fstat(file, &info) == 0) result.info = describe(info);
    return result;
}

}  // namespace qorv::files
