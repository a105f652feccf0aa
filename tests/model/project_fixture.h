// A project of a real repository, without any window.

#pragma once

#include "model/CommitLog.h"
#include "model/Following.h"
#include "model/Project.h"
#include "support/application.h"
#include "support/repository.h"
#include "support/subjects.h"

#include <QEventLoop>
#include <QTimer>

namespace qorv::test {

inline std::shared_ptr<Project> projectOf(const Location& place) {
    application();
    return std::make_shared<Project>(place);
}

inline bool refreshed(Project& project) {
    project.following.refresh();
    return waitFor([&] { return !project.isRefreshing.peek(); });
}

// Lets what is under way go on, to see that nothing comes of it.
inline void pass(std::chrono::milliseconds time) {
    QEventLoop loop;
    QTimer::singleShot(time, &loop, &QEventLoop::quit);
    loop.exec();
}

inline QStringList paths(const QList<FileChange>& changes) {
    QStringList all;
    for (const FileChange& change : changes) all.append(change.path);
    return all;
}

}  // namespace qorv::test
