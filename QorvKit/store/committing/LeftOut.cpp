#include "store/committing/LeftOut.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/committing/Committing.h"
#include "store/search/QuickOpenModel.h"
#include "store/search/Search.h"

namespace qorv::LeftOut {

namespace {

QSet<QString> committedFiles(const QString& hash, const Location& repo) {
    QSet<QString> files;
    const QByteArray names = Git::runData({"diff-tree", "--root", "--no-commit-id", "--name-only", "--no-renames", "-r", "-z", hash}, repo);
    for (const QByteArrayView name : Git::records(names)) files.insert(pathFromBytes(name));
    return files;
}

QString named(const QStringList& files) {
    return files.size() == 1 ? shownPath(lastName(files.first())) : Committing::filesText(int(files.size()));
}

void tellLost(AppStore& store, const QStringList& files) {
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = fill(say("Changes of %1 have vanished", "%1 的改动不见了"), named(files)),
        .message = say("They were to stay out of the commit. A hook had put them aside, and has not brought them back. Most hooks keep them in "
                       "git's stash; “pre-commit” keeps patches in ~/.cache/pre-commit.",
                       "它们本不在这次提交里。某个钩子把它们移开了，却没有放回来。多数钩子会把它们留在贮藏里；“pre-commit”的补丁在 ~/.cache/pre-commit。"),
        .confirmTitle = say("Stashes…", "贮藏列表…"),
        .cancelTitle = say("Close", "关闭"),
        .onConfirm = [&store] { Search::toggleQuickOpen(store, QuickOpenModel::Scope::stashes); },
    });
}

}  // namespace

QSet<QString> files(const Project& project) {
    QSet<QString> paths;
    const auto& inPart = project.excludedLines.peek();
    for (const FileChange& change : project.allChanges()) {
        const bool isNew = change.kind == FileChange::Kind::untracked, isWhole = project.isIncluded(change) && !inPart.contains(change.path);
        if (!isNew && !isWhole && !change.isSubmodule) paths.insert(change.path);
    }
    return paths;
}

void look(AppStore& store, std::shared_ptr<Project> project, const QSet<QString>& leftOut, const std::optional<WorkingTree::CommitResult>& made) {
    if (leftOut.isEmpty()) return;
    spawn(store.shared_from_this(), [&store, project, leftOut, made]() -> Task<> {
        co_await project->upToDate();
        if (project->errorMessage.peek()) co_return;
        QSet<QString> gone = leftOut;
        for (const FileChange& change : project->status.peek().changes) gone.remove(change.path);
        if (gone.isEmpty()) co_return;
        QSet<QString> committed;
        if (made) {
            committed = co_await background([hash = made->hash.isEmpty() ? "HEAD" : made->hash, repo = project->url] {
                return quietly([&] { return committedFiles(hash, repo); });
            });
        }
        const QStringList added = (QSet<QString>(gone) & committed).values(), lost = (gone - committed).values();
        if (!added.isEmpty()) {
            store.showToast(fill(say("A hook has also committed what you had left out of %1", "钩子把你在 %1 中排除的改动也提交了"), named(added)),
                            Committing::undoButton(store, project, *made));
        }
        if (lost.isEmpty()) co_return;
        while (store.dialog.peek()) co_await sleepFor(std::chrono::milliseconds(200));       // why there is no commit
        tellLost(store, lost);
    });
}

}  // namespace qorv::LeftOut
