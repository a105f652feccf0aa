#include "git/StaleIndex.h"

#include "git/Git.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"

#include <cstdio>

#include <unistd.h>

namespace qorv::Git {

namespace {

bool isSame(const std::optional<files::FileInfo>& a, const std::optional<files::FileInfo>& b) {
    return a && b && a->inode == b->inode && a->mtime == b->mtime && a->size == b->size;
}

// A second name for the copy is the lock: made in one step, and only where there is none.
bool putInPlace(const QString& copy, const QString& index, const files::FileInfo& expected) {
    const QByteArray lock = pathToBytes(index + ".lock");
    if (link(pathToBytes(copy).constData(), lock.constData()) != 0) return false;
    if (isSame(files::info(index), expected) && std::rename(lock.constData(), pathToBytes(index).constData()) == 0) return true;
    unlink(lock.constData());
    return false;
}

}  // namespace

bool freshenIndex(const Location& gitDirectory, const Location& repo) {
    if (repo.isRemote()) return false;
    const QString index = gitDirectory.child("index").path(), copy = fill("%1.qorvel-%2", index, getpid());
    const auto before = files::info(index);
    if (!before) return false;
    return quietly([&] {
        files::removeItem(copy);
        files::copyContents(index, copy);
        // Git trusts no file that was written after the index: with a later time, changes would be overlooked.
        files::setTime(copy, before->mtime);
        const auto copied = files::info(copy);
        bool isDone = false;
        try {
            runData({"-c", "core.hooksPath=/dev/null", "update-index", "-q", "--refresh"}, repo,
                    {.okStatuses = {0, 1}, .environment = {{"GIT_INDEX_FILE", copy}}});
            isDone = !isSame(files::info(copy), copied) && putInPlace(copy, index, *before);
        } catch (const Error&) {
            // Then the index stays as it is.
        }
        files::removeItem(copy);
        return isDone;
    });
}

}  // namespace qorv::Git
