#include "git/status/StaleIndex.h"

#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"

#include <cstdio>

#include <unistd.h>

namespace qorv::Git {

FreshIndex::FreshIndex(const QString& index, const files::FileInfo& before)
    : index(index), copy(index + ending), before(before) {}

FreshIndex::~FreshIndex() { unlink(pathToBytes(copy).constData()); }

std::shared_ptr<FreshIndex> FreshIndex::make(const Location& gitDirectory, const Location& repo) {
    if (repo.isRemote()) return {};
    const QString path = gitDirectory.child("index").path();
    const auto before = files::info(path);
    if (!before) return {};
    return quietly([&] {
        std::shared_ptr<FreshIndex> fresh(new FreshIndex(path, *before));
        files::removeItem(fresh->copy);            // of a program that was killed
        files::copyContents(path, fresh->copy);
        // Git trusts no file that was written after the index: with a later time, changes would be overlooked.
        files::setTime(fresh->copy, before->mtime);
        runData({"update-index", "-q", "--refresh"}, repo,
                {.okStatuses = {0, 1}, .environment = {{"GIT_INDEX_FILE", fresh->copy}}, .startsByItself = true});
        return fresh;
    });
}

// A second name for the copy is the lock: made in one step, and only where there is none.
bool FreshIndex::putInPlace() const {
    const QByteArray lock = pathToBytes(index + ".lock");
    if (link(pathToBytes(copy).constData(), lock.constData()) != 0) return false;
    const auto now = files::info(index);
    const bool isSame = now && now->inode == before.inode && now->mtime == before.mtime && now->size == before.size;
    if (isSame && std::rename(lock.constData(), pathToBytes(index).constData()) == 0) return true;
    unlink(lock.constData());
    return false;
}

}  // namespace qorv::Git
