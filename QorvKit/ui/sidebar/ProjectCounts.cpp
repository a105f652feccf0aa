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
    return count == 1 ? say("1 change", "1 处改动") : fill(say("%1 changes", "%1 处改动"), count);
}

QString repositoriesText(const QList<Project*>& projects) {
    auto count = std::ranges::count_if(projects, [](auto* project) { return !*project->worktreeOf; });
    return count == 1 ? say("1 repository", "1 个仓库") : fill(say("%1 repositories", "%1 个仓库"), qint64(count));
}

QString aheadBehindText(const RepoStatus& status) {
    QStringList parts;
    if (status.ahead > 0) parts += u'↑' + QString::number(status.ahead);
    if (status.behind > 0) parts += u'↓' + QString::number(status.behind);
    return parts.join(' ');
}

}  // namespace qorv
