// The log of a project, and which of the files that its selected commits changed is shown.

#include "git/Git.h"
#include "git/branches/GitRef.h"
#include "git/remotes/Hosting.h"
#include "git/remotes/Remotes.h"
#include "model/ChangeList.h"
#include "model/CommitLog.h"
#include "model/Project.h"
#include "platform/tasks/quietly.h"
#include "remote/BrokenLine.h"

#include <algorithm>

namespace qorv {

void Project::loadUnpushed() {
    unpushedTask.replace(weak_from_this(), [this]() -> Task<> {
        auto [addresses, hashes] = co_await untilAnswered(url, [repo = url] {
            const auto remotes = Git::parseRemoteList(quietly([&] { return Git::run({"remote", "-v"}, repo); }));
            return std::pair(remotes, Git::unpushedCommits(remotes, repo));
        });
        unpushed.set(std::move(hashes));
        onGitHub.set(hasGitHubRemote(addresses));
        remotes = std::move(addresses);
    });
}

// As far as it was loaded: whoever has scrolled down stays there. Branches that were chosen may be gone; without any of them the
// current one is shown.
void Project::reloadStaleLog() {
    if (!log.isStale || tab.peek() != ProjectTab::log) return;
    const QStringList chosen = log.query.peek().refs;
    if (chosen.isEmpty() || log.query.peek().showsAllBranches()) return log.refresh();
    log.isStale = false;
    spawn(weak_from_this(), [this, chosen]() -> Task<> {
        const auto there = co_await background([&, repo = url] {
            return quietly([&] { return std::optional(Git::existing(chosen, repo)); });
        });
        LogQuery query = log.query.peek();
        if (query.refs != chosen) co_return;
        if (!there || *there == chosen) co_return log.refresh();
        query.refs = *there;
        log.show(query);
    });
}

void Project::toggleLogRef(const QString& fullName) {
    LogQuery query = log.query.peek();
    if (query.showsAllBranches()) query.refs.clear();
    if (!query.refs.removeOne(fullName)) query.refs.append(fullName);
    query.range.reset();
    log.show(query);
}

static void showRefs(const QStringList& refs, CommitLog& log) {
    LogQuery query = log.query.peek();
    query.refs = refs;
    query.range.reset();
    log.show(query);
}

void Project::showCurrentBranch() { showRefs({}, log); }

void Project::showAllBranches() { showRefs(LogQuery::allBranches(), log); }

void Project::clearPushRange() {
    if (const auto& range = log.query.peek().range; range && range->heading) showRefs(log.query.peek().refs, log);
}

// ---------------------------------------------------------------------------------------------------- Files of the commits

void Project::loadCommitDetails(std::function<void()> then) {
    const auto choose = [this, then = std::move(then)] {
        selectedCommitFileID.set(commitFileToShow());
        if (then) then();
    };
    log.loadDetails([this, choose] {
        if (!commitFiles.isBehind()) return choose();
        spawn(weak_from_this(), [this, choose]() -> Task<> {             // thousands of files, whose rows are on their way
            co_await commitFiles.settled();
            choose();
        });
    });
}

// The file whose history the log shows, under the name that it had then; else the one that was shown; else the first in the list.
std::optional<QString> Project::commitFileToShow() const {
    const auto& details = log.details.peek();
    if (!details) return {};
    const auto find = [&](auto matches) -> std::optional<QString> {
        const auto found = std::ranges::find_if(details->files, matches);
        return found == details->files.end() ? std::nullopt : std::optional(ChangeTree::rowID(*found));
    };
    if (const auto& history = log.query.peek().history; history && !details->combined) {
        const QString& path = history->path;
        const QString name = log.pathAt(details->hash);
        if (auto same = find([&](const FileChange& file) { return file.path == name; })) return same;
        if (auto moved = find([&](const FileChange& file) { return file.oldPath == name || file.path == path; })) return moved;
    }
    const std::optional<QString>& shown = selectedCommitFileID.peek();
    if (find([&](const FileChange& file) { return ChangeTree::rowID(file) == shown; })) return shown;
    const QList<ChangeRow>& rows = commitFiles.shown.peek().open;
    const auto first = std::ranges::find_if(rows, &ChangeRow::file);
    return first == rows.end() ? std::nullopt : std::optional(first->id);
}

}  // namespace qorv
