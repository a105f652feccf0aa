/*
 * Mounts small tmpfs file systems and read-only bind mounts over temporary folders. The
 * constructors throw when a mount fails; the destructors unmount first, and only then does the
 * base class or member remove the folder.
 */
#include "support/disks.h"

#include "platform/files/paths.h"
#include "platform/processes/descriptor.h"
#include "platform/tasks/error.h"

#include <fcntl.h>
#include <sys/mount.h>

#include <cerrno>

namespace qorv::test {

namespace {

void check(int result, const char* what) {
    if (result != 0) throw Error{what + systemReason(errno), errno};
}

// Detaching works even while a file in it is still open, where a plain unmount fails as busy.
void unmount(const QString& place) { umount2(pathToBytes(place).constData(), MNT_DETACH); }

}  // namespace

bool canMount() {
    // Found out by a real mount, once for the process; later calls get the kept answer.
    static const bool allowed = [] {
        const Folder place;
        if (mount("tmpfs", pathToBytes(place.path()).constData(), "tmpfs", 0, "size=64k") != 0) return false;
        unmount(place.path());
        return true;
    }();
    return allowed;
}

SmallDisk::SmallDisk(qint64 bytes) {
    const QByteArray options = "size=" + QByteArray::number(bytes);
    check(mount("tmpfs", pathToBytes(path()).constData(), "tmpfs", 0, options.constData()), "no small disk: ");
}

SmallDisk::~SmallDisk() { unmount(path()); }

void SmallDisk::fill() const {
    const Descriptor filler(open(pathToBytes(path("filler")).constData(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600));
    const QByteArray page(4096, 'x');
    while (::write(filler.get(), page.constData(), size_t(page.size())) > 0) continue;
}

ReadOnlyView::ReadOnlyView(const QString& folder) {
    const QByteArray from = pathToBytes(folder), to = pathToBytes(place.path());
    check(mount(from.constData(), to.constData(), nullptr, MS_BIND, nullptr), "no second view: ");
    // Linux ignores the read-only flag when a bind mount is made, so a second call has to set it.
    check(mount(nullptr, to.constData(), nullptr, MS_BIND | MS_REMOUNT | MS_RDONLY, nullptr), "no read-only view: ");
}

ReadOnlyView::~ReadOnlyView() { unmount(path()); }

}  // namespace qorv::test
