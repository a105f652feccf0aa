// The private working folder of this process.

#include "platform/files/files-inside.h"
#include "platform/files/thrownaway.h"

#include <QRandomGenerator>

#include <signal.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <ctime>
#include <mutex>

namespace qorv {

namespace {

std::mutex folderLock;
QStringList foldersOfProcess;                      // at most one in each place

struct Place {
    QString folder;
    QString prefix;                                // how names of our folders begin there; empty in a place that is ours alone
};

// The second one is for a home folder that is full or read-only.
std::array<Place, 2> places() {
    const QString shared = pathFromBytes(qgetenv("TMPDIR"));
    return {{{join(cacheFolder(), u"work"_qs), {}}, {shared.startsWith(u'/') ? shared : u"/tmp"_qs, u"qorvel-"_qs}}};
}

bool hasRoom(const Place& place) {
    constexpr quint64 needed = 16 << 20;
    try {
        files::makeFolders(place.folder, 0700);
    } catch (const Error&) {
        return false;
    }
    const QByteArray folder = pathToBytes(place.folder);
    struct statvfs disk;
    return access(folder.constData(), W_OK) == 0 && statvfs(folder.constData(), &disk) == 0 &&
           disk.f_bavail * disk.f_frsize >= needed;
}

// A secret that marks our folders in places that all can write to. Otherwise anybody could put a folder with such a name there,
// and have its files moved and deleted. Only this user can read it. Empty: the home folder could never store it.
const QByteArray& sign() {
    static const QByteArray kept = [] {
        constexpr qsizetype length = 32;
        const QString place = join(dataFolder(), u"temporary-folders"_qs);
        const auto found = [&] {
            const QByteArray bytes = files::read(place, length, files::Links::Refuse).bytes;
            return bytes.size() == length ? bytes : QByteArray();
        };
        if (const QByteArray old = found(); !old.isEmpty()) return old;
        QByteArray fresh(length, '\0');
        QRandomGenerator::system()->generate(fresh.begin(), fresh.end());
        try {
            files::writeAtomic(place, fresh, 0600);
        } catch (const Error&) {
            // What a killed process leaves in /tmp then stays there until the system sweeps it.
        }
        return found();
    }();
    return kept;
}

const QString signName = u".sign"_qs;

bool isAlive(pid_t process) { return kill(process, 0) == 0 || errno == EPERM; }

bool isOurOwn(const QString& folder, const Place& place) {
    struct stat found;
    if (lstat(pathToBytes(folder).constData(), &found) != 0 || !S_ISDIR(found.st_mode) || found.st_uid != getuid()) return false;
    if (place.prefix.isEmpty()) return true;
    return !sign().isEmpty() && files::read(join(folder, signName), sign().size(), files::Links::Refuse).bytes == sign();
}

QStringList deadIn(const Place& place) {
    QStringList dead;
    for (const files::Entry& entry : files::list(place.folder).value_or(std::vector<files::Entry>())) {
        if (!entry.name.startsWith(place.prefix)) continue;
        const int process = entry.name.sliced(place.prefix.size()).section(u'-', 0, 0).toInt();
        const QString folder = join(place.folder, entry.name);
        if (process > 0 && !isAlive(process) && isOurOwn(folder, place)) dead.append(folder);
    }
    return dead;
}

}  // namespace

QString processTemporaryFolder() {
    static const QString name = QString::number(getpid()) + u'-' + QString::number(QRandomGenerator::system()->generate64(), 36);
    const std::lock_guard guard(folderLock);
    sign();                                        // made early, while the home folder still has room for it
    const auto all = places();
    const auto roomy = std::ranges::find_if(all, hasRoom);
    const Place& place = roomy == all.end() ? all.front() : *roomy;
    const QString folder = join(place.folder, place.prefix + name);
    const bool isNew = !files::makeFolders(folder, 0700).isEmpty();          // again if somebody swept it away
    if (isNew && !place.prefix.isEmpty()) files::createFile(join(folder, signName), sign(), 0600);
    if (!foldersOfProcess.contains(folder)) foldersOfProcess.append(folder);
    return folder;
}

QString newLocalFolder() {
    const QString parent = processTemporaryFolder();
    QByteArray folder = pathToBytes(join(parent, u"XXXXXX"_qs));
    if (!mkdtemp(folder.data())) {
        throw files::failure("A temporary folder could not be made in “%1”: %2.", "无法在“%1”中新建临时文件夹：%2。", parent);
    }
    return pathFromBytes(folder);
}

void removeProcessTemporaryFolder() {
    const std::lock_guard guard(folderLock);
    for (const QString& folder : std::exchange(foldersOfProcess, {})) {
        if (!putAllCopiesInTrash(folder)) continue;
        try {
            files::removeItem(folder);
        } catch (const Error&) {
            // Swept at a later start.
        }
    }
}

QStringList files::foldersOfDeadProcesses() {
    QStringList dead;
    for (const Place& place : places()) dead += deadIn(place);
    return dead;
}

void sweepTemporaryFolders() {
    const qint64 sevenDaysAgo = (qint64(std::time(nullptr)) - 7 * 24 * 3600) * 1'000'000'000;
    for (const QString& folder : files::foldersOfDeadProcesses()) {
        const auto found = files::info(folder);        // first: what goes to the trash changes its time
        putAllCopiesInTrash(folder);
        if (!found || found->mtime > sevenDaysAgo) continue;
        try {
            files::removeItem(folder);
        } catch (const Error&) {
            // Another start may have more luck.
        }
    }
}

int unlinkedFile() {
    const QString parent = processTemporaryFolder();
    const QByteArray folder = pathToBytes(parent);
    const int file = open(folder.constData(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600);
    if (file >= 0) return file;
    QByteArray name = folder + "/XXXXXX";          // file systems that know no nameless files
    const int named = mkostemp(name.data(), O_CLOEXEC);
    if (named < 0) throw files::failure("A temporary file could not be made in “%1”: %2.", "无法在“%1”中新建临时文件：%2。", parent);
    unlink(name.constData());
    return named;
}

}  // namespace qorv
