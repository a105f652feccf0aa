#include "git/branches/SpareCommits.h"

#include "git/Git.h"
#include "platform/tasks/background.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "remote/SSHLocation.h"

namespace qorv::Git {

static void runScript(const QString& script, const SpareCommits& spare, const QStringList& arguments, const Location& repo) {
    const QString alias = "alias.spare-commits=!spare() { folder=$1 && shift && " + script + "; }; spare";
    runData(QStringList{"-c", alias, "spare-commits", hostPath(spare->folder.url)} + arguments, repo);
}

// They are rarely needed, so they are packed fast and not tightly. `pack-objects` reads only folders that differ, `rev-list` all.
static const QString save = R"sh(git rev-parse "$@" >"$folder/tips" &&
    git pack-objects --revs --quiet --window=0 --compression=1 --stdout <"$folder/tips" >"$folder/pack")sh";

// The last one to forget it may be a window, which has no time to delete a large file.
static void removeLater(const ScratchFolder* spare) {
    runOnWorker(Lane::Work, nullptr, [spare] { delete spare; });
}

static SpareCommits spareCommits(const QStringList& revisions, const Location& repo) {
    const Shield shield;
    return quietly([&] {
        const SpareCommits spare(new ScratchFolder(repo), removeLater);
        runScript(save, spare, revisions, repo);
        return spare;
    });
}

// The commit that it was made on has a branch or a reflog.
SpareCommits spareStash(const QString& hash, const Location& repo) { return spareCommits({hash, '^' + hash + "^1"}, repo); }

SpareCommits spareOf(const QString& object, const Location& repo) { return spareCommits({object, "--not", "--all"}, repo); }

void giveBack(const SpareCommits& spare, const Location& repo) {
    if (spare) quietly([&] { runScript(R"(git unpack-objects -q <"$folder/pack")", spare, {}, repo); });
}

}  // namespace qorv::Git
