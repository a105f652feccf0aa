#include "git/branches/SpareCommits.h"

#include "git/Git.h"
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

static SpareCommits spareCommits(const QStringList& revisions, const Location& repo) {
    const Shield shield;
    return quietly([&] {
        const auto spare = std::make_shared<const ScratchFolder>(repo);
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
