/*
 * Turns projects and repository states into counts and short texts for display.
 */
#include "ui/sidebar/ProjectCounts.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv {

int changeCount(const QList<Project*>& projects) {
    qsizetype count = 0;
    for (auto* project : projects) count += project->status->changes.size();
    return int(count);
}

QString changesText(int count) {
    return counted(count, say("1 change", "1 处改动"), say("%1 changes", "%1 处改动"));
}

QString repositoriesText(const QList<Project*>& projects) {
    // A project with worktreeOf set is skipped: a repository and its two linked worktrees give "1
    // repository".
    auto count = std::ranges::count_if(projects, [](auto* project) { return !*project->worktreeOf; });
    return counted(count, say("1 repository", "1 个仓库"), say("%1 repositories", "%1 个仓库"));
}

QString aheadBehindText(const RepoStatus& status) {
    QStringList parts;
    // A zero adds no part, so 0 ahead and 3 behind give "↓3" without a stray space.
    if (status.ahead > 0) parts += u'↑' + QString::number(status.ahead);
    if (status.behind > 0) parts += u'↓' + QString::number(status.behind);
    return parts.join(' ');
}

}  // namespace qorv
