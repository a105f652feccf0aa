// The private working folder of this process.

#include "platform/files/files-inside.h"

#include <QRandomGenerator>

#include <signal.h>

#include <ctime>
#include <mutex>

namespace qorv {

namespace {

std::mutex folderLock;
QString folderOfProcess;                           // empty until it is needed

QString workFolders() { return join(cacheFolder(), u"work"_qs); }

bool isAlive(pid_t process) { return process > 0 && (kill(process, 0) == 0 || errno == EPERM); }

}  // namespace

QString processTemporaryFolder() {
    const std::lock_guard guard(folderLock);
    if (folderOfProcess.isEmpty()) {
        const QString random = QString::number(QRandomGenerator::system()->generate64(), 36);
        folderOfProcess = join(workFolders(), QString::number(getpid()) + u'-' + random);
    }
    files::makeFolders(folderOfProcess, 0700);     // made again if somebody swept it away
    return folderOfProcess;
}

QString newLocalFolder() {
    QByteArray folder = pathToBytes(join(processTemporaryFolder(), u"XXXXXX"_qs));
    if (!mkdtemp(folder.data())) {
        throw files::failure("A temporary folder could not be made in “%1”: %2.", "无法在“%1”中新建临时文件夹：%2。", workFolders());
    }
    return pathFromBytes(folder);
}

void removeProcessTemporaryFolder() {
    const std::lock_guard guard(folderLock);
    if (folderOfProcess.isEmpty()) return;
    try {
        files::removeItem(folderOfProcess);
    } catch (const Error&) {
        // Swept at a later start.
    }
    folderOfProcess.clear();
}

void sweepTemporaryFolders() {
    const qint64 sevenDaysAgo = (qint64(std::time(nullptr)) - 7 * 24 * 3600) * 1'000'000'000;
    const QString folders = workFolders();
    for (const files::Entry& entry : files::list(folders).value_or(std::vector<files::Entry>())) {
        const QString folder = join(folders, entry.name);
        const auto found = files::info(folder);
        if (!found || found->mtime > sevenDaysAgo || isAlive(entry.name.section(u'-', 0, 0).toInt())) continue;
        try {
            files::removeItem(folder);
        } catch (const Error&) {
            // Another start may have more luck.
        }
    }
}

int unlinkedFile() {
    const QByteArray folder = pathToBytes(processTemporaryFolder());
    const int file = open(folder.constData(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600);
    if (file >= 0) return file;
    QByteArray name = folder + "/XXXXXX";          // file systems that know no nameless files
    const int named = mkostemp(name.data(), O_CLOEXEC);
    if (named < 0) throw files::failure("A temporary file could not be made in “%1”: %2.", "无法在“%1”中新建临时文件：%2。", workFolders());
    unlink(name.constData());
    return named;
}

}  // namespace qorv
