/*
 * Puts the parts of a project together and ties them to each other by listeners: a pick or a
 * change of tab opens the viewer again, the purpose of the message box tells the list of changes
 * whether to amend, and the details of the log fill the list of commit files. The listeners hold a
 * bare `this`, and `reactions` keeps them.
 */
#include "model/Project.h"

#include "model/ChangeList.h"
#include "model/CommitLog.h"
#include "model/Following.h"
#include "model/ProjectFiles.h"
#include "model/ProjectTree.h"
#include "model/Ticks.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/realplaces.h"
#include "platform/tasks/briefly.h"
#include "platform/text/language.h"

namespace qorv {

namespace {

Location standardized(const Location& location) {
    return location.isRemote() ? location : Location::folder(standardPath(location.path()));
}

}  // namespace

// Members are made in the order of the header, not of this list: `key` stands before `name`, which
// reads it. `Following` and `ProjectFiles` are given a project whose `changes`, `ticks` and `log`
// don't exist yet, so their constructors must not touch these.
Project::Project(const Location& location)
    : url(standardized(realPlace(location))), key(location.projectKey()), name(Location::fromProjectKey(key).name()),
      work(RepositoryWork::of(url)), ownedFollowing(std::make_unique<Following>(*this)),
      ownedFiles(std::make_unique<ProjectFiles>(*this)), following(*ownedFollowing), files(*ownedFiles),
      ownedChanges(std::make_unique<ChangeList>()), ownedCompared(std::make_unique<ChangeList>()),
      ownedCommitFiles(std::make_unique<ChangeList>()), changes(*ownedChanges),
      ownedTicks(std::make_unique<Ticks>(*this)), ticks(*ownedTicks),
      ownedLog(std::make_unique<CommitLog>(url, 200)), log(*ownedLog), commitFiles(*ownedCommitFiles), compared(*ownedCompared) {
    // A picked file is shown, also the one that was picked already.
    for (auto* shown : {&selectedChangeID, &selectedCommitFileID, &compareSelectedID, &browsedPath}) {
        reactions.push_back(shown->onWrite([this, shown](const std::optional<QString>&) {
            if (shown == &browsedPath) following.followIgnored();
            if (shown->peek()) viewerClosed.set(false);
        }));
    }
    reactions.push_back(tab.onWrite([this](ProjectTab old) {
        // Unlike a pick, writing the same tab again leaves a closed viewer closed.
        if (tab.peek() != old) viewerClosed.set(false);
    }));
    reactions.push_back(files.expanded.onWrite([this](const auto&) {
        files.readOpenFolders();
        following.followIgnored();
    }));
    changes.onShown = [this] { followList(); };
    reactions.push_back(messageBox.purpose.onWrite([this](const auto&) {
        // From no purpose to a merge `amends()` stays false, and the list isn't asked again.
        if (messageBox.amends() != changes.asked.peek().amends)
            changes.ask([this](ChangesAsked& asked) { asked.amends = messageBox.amends(); });
    }));
    commitFiles.ask([](ChangesAsked& asked) { asked.hasSections = false; });
    reactions.push_back(log.details.onWrite([this](const auto&) {
        const auto& details = log.details.peek();
        commitFiles.ask([&](ChangesAsked& asked) { asked.status.changes = details ? details->files : QList<FileChange>(); });
    }));
    log.onRead = [this] { loadUnpushed(); };
    reactions.push_back(RepositoryWork::moved().listen([this](const RepositoryWork& moved) {
        if (&moved == work.get()) following.refresh();
    }));
}

// Stands here because the header only declares the classes that its `unique_ptr`s own, and
// deleting needs them whole.
Project::~Project() = default;

QString Project::branchTitle() const {
    if (status->branch) return *status->branch;
    if (status->headOID) return status->headOID->first(qMin(7, status->headOID->size()));
    return status->isInitial ? say("no commits", "无提交") : "—";
}

// The slash keeps neighbours out: `/a/bc` is not below `/a/b`.
QString Project::keySuffix(const QString& folder) const {
    // A linked worktree may lie anywhere; its path says nothing.
    return !*worktreeOf && key.startsWith(folder + '/') ? ProjectTree::pathBelow(folder, key) : *name;
}

QStringList Project::existingFiles(const QList<FileChange>& changes) const {
    if (url.isRemote()) return {};
    QStringList expected;
    for (const FileChange& change : changes)
        if (change.kind != FileChange::Kind::deleted) expected.append(join(url.path(), change.path));
    // The task has its own copy of the paths. If no answer comes, all of them are returned
    // unchecked, so a caller may get one that doesn't exist.
    const auto there = briefly([expected] {
        QStringList found = expected;
        found.removeIf([](const QString& path) { return !files::exists(path); });
        return found;
    });
    return there.value_or(expected);
}

}  // namespace qorv
