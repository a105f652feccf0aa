#include "git/status/OwnFilters.h"

#include "git/Configuration.h"
#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"

#include <algorithm>

namespace qorv::Git {

// The answer of `rev-parse --git-common-dir`, which may be relative to where it was asked.
static QString commonFolder(const process::Output& answer, const QString& folder) {
    const QString path = dropLineEnd(pathFromBytes(answer.out));
    return standardPath(path.startsWith('/') ? path : join(folder, path));
}

bool bringsFilters(const Location& repo) {
    if (!repo.isRemote() && !mayName("filter", ownConfiguration(repo))) return false;
    const QStringList question = {"rev-parse", "--git-common-dir"};
    const auto answers = runTogether({questionAboutOwnEntries("filter"), question, QStringList{"-C", ".."} + question}, repo);
    const auto isProgram = [](const ConfigEntry& entry) { return entry.variable == "clean" || entry.variable == "process"; };
    if (answers[2].exit != process::Exit() || std::ranges::none_of(ownEntries(answers[0].out), isProgram)) return false;
    // A linked worktree may lie in its own repository.
    const QString here = repo.isRemote() ? hostPath(repo) : realPath(repo.path());
    return commonFolder(answers[1], here) != commonFolder(answers[2], parentPath(here));
}

}  // namespace qorv::Git
