#include "git/rewriting/SpareCommits.h"

#include "git/Git.h"
#include "platform/tasks/background.h"
#include "platform/tasks/quietly.h"
#include "remote/SSHLocation.h"
#include "remote/Scratch.h"

#include <future>

namespace qorv::Git {

using Folder = std::unique_ptr<const ScratchFolder>;

struct CopiedCommits {
    ~CopiedCommits() {
        *isUnwanted = true;
        // The last one to forget it may be a window, which has no time to delete a large file.
        runOnWorker(Lane::Work, nullptr, [folder = std::move(folder)] {});
    }
    const std::shared_ptr<std::atomic<bool>> isUnwanted = std::make_shared<std::atomic<bool>>(false);
    std::shared_future<Folder> folder;
};

static void runScript(const QString& script, const Folder& folder, const QStringList& arguments, const Location& repo) {
    const QString alias = "alias.spare-commits=!spare() { folder=$1 && shift && " + script + "; }; spare";
    runData(QStringList{"-c", alias, "spare-commits", hostPath(folder->folder.url)} + arguments, repo);
}

// They are rarely needed, so they are packed fast and not tightly. `pack-objects` reads only folders that differ, `rev-list` all.
static const QString save = R"sh(git rev-parse "$@" >"$folder/tips" &&
    git pack-objects --revs --quiet --window=0 --compression=1 --stdout <"$folder/tips" >"$folder/pack")sh";

static SpareCommits spareCommits(const QStringList& revisions, const Location& repo) {
    std::packaged_task<Folder()> copy([=] {
        Folder folder = std::make_unique<ScratchFolder>(repo);
        runScript(save, folder, revisions, repo);
        return folder;
    });
    const auto spare = std::make_shared<CopiedCommits>();
    spare->folder = copy.get_future();
    runOnWorker(Lane::Work, spare->isUnwanted,
                [copy = std::move(copy), counted = std::make_unique<BackgroundCall>()]() mutable { copy(); });
    return spare;
}

// The commit that it was made on has a branch or a reflog.
SpareCommits spareStash(const QString& hash, const Location& repo) { return spareCommits({hash, '^' + hash + "^1"}, repo); }

SpareCommits spareOf(const QString& object, const Location& repo) { return spareCommits({object, "--not", "--all"}, repo); }

// While it is still being made, Git has them.
void giveBack(const SpareCommits& spare, const Location& repo) {
    const auto isMade = [&] { return spare->folder.wait_for(std::chrono::seconds(0)) == std::future_status::ready; };
    if (spare && isMade()) quietly([&] { runScript(R"(git unpack-objects -q <"$folder/pack")", spare->folder.get(), {}, repo); });
}

}  // namespace qorv::Git
