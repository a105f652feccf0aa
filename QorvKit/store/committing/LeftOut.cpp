#include "store/committing/LeftOut.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "model/ChangeList.h"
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

// "+text" and "-text" of all changed lines.
QSet<QString> changedLines(const QStringList& versions, const QString& path, const Location& repo) {
    const QStringList command = versions + QStringList{"-p", "-U0", "--no-color", "--no-ext-diff", "--no-textconv", "--no-renames", "--", path};
    QSet<QString> lines;
    bool isHead = true;
    for (const QString& line : Git::run(QStringList(Git::literalPathspecs) + command, repo).split('\n')) {
        if (line.startsWith("@@")) isHead = false;
        else if (!isHead) lines.insert(line.endsWith('\r') ? line.chopped(1) : line);
    }
    return lines;
}

// A line that was left out is either still a change, or somebody has committed it.
bool isCommittedInPart(const QString& path, const QSet<ChangeLine>& leftOut, const QString& hash, const Location& repo) {
    QSet<QString> gone;
    for (const ChangeLine& line : leftOut) {
        const bool isWord = std::ranges::any_of(line.text, [](QChar c) { return c.isLetterOrNumber(); });
        if (isWord) gone.insert((line.removed ? '-' : '+') + line.text);     // brackets are everywhere
    }
    gone -= changedLines({"diff", "HEAD"}, path, repo);
    return !gone.isEmpty() && gone.intersects(changedLines({"diff-tree", "--root", "--no-commit-id", hash}, path, repo));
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

Changes of(const Project& project) {
    Changes leftOut;
    const auto& inPart = project.changes.shown.peek().of.choices.leftOut;
    for (const FileChange& change : project.allChanges()) {
        const bool isNew = change.kind == FileChange::Kind::untracked, isWhole = project.isIncluded(change) && !inPart.contains(change.path);
        if (!isNew && !isWhole && !change.isSubmodule) leftOut.files.insert(change.path);
        if (project.isIncluded(change) && inPart.contains(change.path) && !project.isStaging()) leftOut.lines[change.path] = inPart[change.path];
    }
    return leftOut;
}

void look(AppStore& store, std::shared_ptr<Project> project, const Changes& leftOut, const std::optional<WorkingTree::CommitResult>& made) {
    if (leftOut.files.isEmpty()) return;
    spawn(store.shared_from_this(), [&store, project, leftOut, made]() -> Task<> {
        co_await project->upToDate();
        if (project->errorMessage.peek()) co_return;
        QSet<QString> gone = leftOut.files;
        for (const FileChange& change : project->status.peek().changes) gone.remove(change.path);
        QSet<QString> committed;
        QStringList inPart;
        if (made && (!gone.isEmpty() || !leftOut.lines.isEmpty())) {
            std::tie(committed, inPart) = co_await background([leftOut, gone, hash = made->hash.isEmpty() ? "HEAD" : made->hash, repo = project->url] {
                QStringList files;
                for (const auto& [path, lines] : leftOut.lines.asKeyValueRange())
                    if (!gone.contains(path) && quietly([&] { return isCommittedInPart(path, lines, hash, repo); })) files.append(path);
                return std::pair(gone.isEmpty() ? QSet<QString>() : quietly([&] { return committedFiles(hash, repo); }), files);
            });
        }
        const QStringList added = (QSet<QString>(gone) & committed).values(), lost = (gone - committed).values();
        if (!added.isEmpty()) {
            store.showToast(fill(say("A hook has also committed what you had left out of %1", "钩子把你在 %1 中排除的改动也提交了"), named(added)),
                            Committing::undoButton(store, project, *made));
        } else if (!inPart.isEmpty()) {
            store.showToast(fill(say("A hook has also committed some of what you had left out of %1", "钩子把你在 %1 中排除的改动也提交了一部分"), named(inPart)),
                            Committing::undoButton(store, project, *made));
        }
        if (lost.isEmpty()) co_return;
        while (store.dialog.peek()) co_await sleepFor(std::chrono::milliseconds(200));       // why there is no commit
        tellLost(store, lost);
    });
}

}  // namespace qorv::LeftOut
