#include "platform/files/writers.h"

#include "platform/files/files-inside.h"
#include "platform/files/files.h"

#include <csignal>
#include <linux/magic.h>
#include <sys/vfs.h>

namespace qorv::files {

// The client of a network's disk says "busy" for all that its server has not lent it.
static bool isOnNetwork(int file) {
    struct statfs disk;
    if (fstatfs(file, &disk) != 0) return true;
    constexpr unsigned long cifs = 0xFF534D42, smb2 = 0xFE534D42;
    const auto type = static_cast<unsigned long>(disk.f_type) & 0xFFFFFFFF;
    return type == NFS_SUPER_MAGIC || type == cifs || type == smb2 || type == V9FS_MAGIC || type == CEPH_SUPER_MAGIC;
}

// The system lends a file for reading only while nobody has it open to write.
bool isBeingWritten(const QString& path) {
    const Descriptor file(open(pathToBytes(path).constData(), O_RDONLY | O_NONBLOCK | O_CLOEXEC | O_NOCTTY | O_NOFOLLOW));
    // Who opens it meanwhile sends a signal: one that nobody listens to, as the usual one ends a program.
    if (!file || fcntl(file.get(), F_SETSIG, SIGURG) != 0) return false;
    if (fcntl(file.get(), F_SETLEASE, F_RDLCK) != 0) return errno == EAGAIN && !isOnNetwork(file.get());
    fcntl(file.get(), F_SETLEASE, F_UNLCK);
    return false;
}

bool isReadWhole(const QString& path, const QString& before) { return !isBeingWritten(path) && stamp(path) == before; }

}  // namespace qorv::files
