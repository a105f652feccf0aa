/*
 * Opens a file and asks the kernel for a lease on it, which is granted only while no other open of
 * it conflicts. The constructor does this and settles `whoElse`; `read`, `write` and
 * `isBeingWritten` then work on the same descriptor. `write` gives the lease up, so whatever must
 * happen undisturbed comes before it. A `place` outlives the object and leads back to the same
 * file without its name.
 */
#include "platform/files/untouched.h"

#include "platform/files/files-inside.h"

#include <chrono>
#include <csignal>
#include <linux/magic.h>
#include <sys/vfs.h>

namespace qorv::files {

namespace {

// Without O_NONBLOCK, opening a pipe or a file that another program has leased could hang.
// O_NOFOLLOW makes a link fail with ELOOP, which `read` reports as NotRegular.
constexpr int always = O_NONBLOCK | O_CLOEXEC | O_NOCTTY | O_NOFOLLOW;

QByteArray behind(int file) { return "/proc/self/fd/" + QByteArray::number(file); }

// The client of a network's disk says "busy" for all that its server has not lent it.
bool isOnNetwork(int file) {
    struct statfs disk;
    if (fstatfs(file, &disk) != 0) return true;
    constexpr unsigned long cifs = 0xFF534D42, smb2 = 0xFE534D42;
    // `f_type` may be signed: cut to 32 bits, 0xFF534D42 compares equal even when it was
    // sign-extended.
    const auto type = static_cast<unsigned long>(disk.f_type) & 0xFFFFFFFF;
    return type == NFS_SUPER_MAGIC || type == cifs || type == smb2 || type == V9FS_MAGIC || type == CEPH_SUPER_MAGIC;
}

// Whoever opens the file sends a signal to the holder of the lease: one that nobody listens to, as the usual one ends a program.
bool takeLease(int file, int kind) { return fcntl(file, F_SETSIG, SIGURG) == 0 && fcntl(file, F_SETLEASE, kind) == 0; }

// A read lease is refused while anybody has the file open for writing, so getting one proves that
// the others just read.
bool isOnlyRead(const QByteArray& path) {
    const Descriptor file(open(path.constData(), O_RDONLY | always));
    const bool isLeased = file && takeLease(file.get(), F_RDLCK);
    if (isLeased) fcntl(file.get(), F_SETLEASE, F_UNLCK);
    return isLeased;
}

}  // namespace

Untouched::Untouched(const QString& path, Purpose purpose) : path(path) {
    const QByteArray name = pathToBytes(path);
    const auto openTo = [&](int how) {
        file = Descriptor(open(name.constData(), how | always));
        problem = file ? 0 : errno;
    };
    openTo(purpose == Purpose::Write ? O_RDWR : O_RDONLY);
    if (problem == EWOULDBLOCK) whoElse = Others::Write;       // another program does the same as this one
    if (problem == EACCES || problem == EROFS || problem == ETXTBSY) {
        // Kept aside because `openTo` resets `problem`: after EACCES a file can still be read,
        // while `write` reports the refusal.
        const int refusal = problem;
        openTo(O_RDONLY);
        problemOfWriting = refusal;
    }
    if (!file) return;
    const bool isToWrite = purpose == Purpose::Write && !problemOfWriting;
    const int lease = isToWrite ? F_WRLCK : F_RDLCK;
    isLeased = takeLease(file.get(), lease) || (errno == EAGAIN && awaitSync(file.get()) && takeLease(file.get(), lease));
    if (isLeased) whoElse = Others::None;
    // EAGAIN means a conflicting open. Other errors, such as EACCES for another owner's file,
    // prove nothing and leave Unknown.
    if (isLeased || errno != EAGAIN || isOnNetwork(file.get())) return;
    whoElse = Others::Write;
    if (!isToWrite) return;
    file.close();                                  // or it would count as one that writes
    if (isOnlyRead(name)) whoElse = Others::Read;
    openTo(O_RDWR);
}

Untouched::~Untouched() {
    if (isLeased) fcntl(file.get(), F_SETLEASE, F_UNLCK);      // whoever brings it to the disk may still have a copy
}

bool Untouched::isBeingWritten() const {
    using namespace std::chrono;
    struct stat info;
    if (whoElse != Others::Write || !file || fstat(file.get(), &info) != 0) return whoElse == Others::Write;
    // Changed 4 s ago: true; 12 s ago: false. A time in the future also gives true.
    return system_clock::now().time_since_epoch() - nanoseconds(describe(info).mtime) < 10s;
}

Contents Untouched::read(qint64 limit) {
    Contents found;
    struct stat info;
    if (!file || fstat(file.get(), &info) != 0) {
        const bool isGone = problem == ENOENT || problem == ENOTDIR, isNoFile = problem == ELOOP || problem == ENXIO;
        found.state = isGone ? ReadState::Absent : isNoFile ? ReadState::NotRegular : ReadState::Failed;
        found.problem = failure("“%1” could not be read: %2.", "无法读取“%1”：%2。", path, problem).text;
        return found;
    }
    found.info = describe(info);
    found.state = !S_ISREG(info.st_mode) ? ReadState::NotRegular : info.st_size > limit ? ReadState::TooLarge : ReadState::Read;
    if (found.state == ReadState::NotRegular) found.problem = notSaved(path, EINVAL).text;
    if (found.state != ReadState::Read) return found;
    // One byte more than allowed shows growth since `fstat`: with a limit of 100, 101 bytes mean
    // TooLarge.
    const auto bytes = lseek(file.get(), 0, SEEK_SET) == 0 ? readAll(file.get(), limit + 1) : std::nullopt;
    if (!bytes) found.state = ReadState::Failed;
    else if (bytes->size() > limit) found.state = ReadState::TooLarge;
    else found.bytes = *bytes;
    return found;
}

InPlaceResult Untouched::write(const QByteArray& old, const QByteArray& now) {
    if (problemOfWriting) return {.state = InPlace::Failed, .problem = notSaved(path, problemOfWriting).text};
    const auto result = overwrite(file.get(), path, old, now, isLeased);
    // Ended before the sync, so that those waiting to open get in; the exchange keeps the
    // destructor from doing it again.
    if (std::exchange(isLeased, false)) fcntl(file.get(), F_SETLEASE, F_UNLCK);
    if (result.state == InPlace::Written) syncLater(file.get());
    return result;
}

std::shared_ptr<const Descriptor> Untouched::place() const {
    // O_PATH neither breaks a lease nor counts as reading or writing.
    return std::make_shared<const Descriptor>(open(behind(file.get()).constData(), O_PATH | O_CLOEXEC));
}

std::optional<QByteArray> contentsOf(const Descriptor& place, qint64 limit) {
    // An O_PATH descriptor can't be read, hence the second open. O_NOFOLLOW would fail here, as
    // the entry in /proc is itself a link.
    const Descriptor file(open(behind(place.get()).constData(), O_RDONLY | O_NONBLOCK | O_CLOEXEC | O_NOCTTY));
    return file ? readAll(file.get(), limit) : std::nullopt;
}

quint64 numberOf(const Descriptor& place) {
    struct stat info;
    return fstat(place.get(), &info) == 0 ? info.st_ino : 0;
}

}  // namespace qorv::files
