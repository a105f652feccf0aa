/*
 * Finds out what became of changes that were left out of a commit, by comparing the list from
 * before with the one after. `of` must be called before the commit; it notes the files that were
 * not ticked, and the hashed lines left out of those ticked in part. Afterwards `fate` waits for a
 * fresh list and sorts what is missing from it into committed and lost. It also looks for left-out
 * lines that the commit has taken from files still in the list. `look` runs this and tells the
 * user.
 */
#include "store/committing/LeftOut.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "model/ChangeList.h"
#include "model/Following.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/until.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/committing/Committing.h"
#include "store/groups/ShownGroup.h"
#include "store/search/QuickOpenModel.h"
#include "store/search/Search.h"

#include <array>

namespace qorv::LeftOut {

namespace {

// Without `--root` the first commit of a repository would show no files. `--no-renames` gives both
// paths of a moved file, and `-z` keeps Git from quoting unusual names.
QSet<QString> committedFiles(const QString& hash, const Location& repo) {
    QSet<QString> files;
    const QByteArray names =
        Git::runData({"diff-tree", "--root", "--no-commit-id", "--name-only", "--no-renames", "-r", "-z", hash}, repo);
    for (const QByteArrayView name : Git::records(names)) files.insert(pathFromBytes(name));
    return files;
}

// The hashed words of all changed lines: of the removed ones, then of the added ones.
std::array<QSet<quint64>, 2> changedWords(const QStringList& versions, const QString& path, quint64 key, const Location& repo) {
    // With `-U0` there are no context lines, so what follows a hunk header is removed or added
    // text. The path is taken literally, so a name with `*` or `[` doesn't match other files.
    const QStringList command =
        versions + QStringList{"-p", "-U0", "--no-color", "--no-ext-diff", "--no-textconv", "--no-renames", "--", path};
    std::array<QSet<quint64>, 2> words;
    // The file header has lines with "---" and "+++", which would pass for a removed and an added
    // line. Nothing is counted before the first "@@".
    bool isHead = true;
    for (const QString& line : Git::run(QStringList(Git::literalPathspecs) + command, repo).split('\n')) {
        if (line.startsWith("@@")) isHead = false;
        else if (!isHead) words[line.startsWith('+')].insert(SeenLine::of(line, key).words);
    }
    return words;
}

// Lines without words, such as brackets, stand everywhere.
bool hasWords(const SeenLine& line) { return line.isOut && line.words != 0; }

// Whether the commit has some lines that were left out of this file: these are no change any more, but changed in the commit.
bool isCommittedInPart(const QString& path, const QList<SeenChange>& leftOut, const QString& hash, const Location& repo) {
    // Each part has a key of its own for its hashes, and only hashes made with the same key can be
    // compared. So both diffs are hashed anew for each part.
    return std::ranges::any_of(leftOut, [&](const SeenChange& part) {
        const auto still = changedWords({"diff", "HEAD"}, path, part.key, repo);
        const auto committed = changedWords({"diff-tree", "--root", "--no-commit-id", hash}, path, part.key, repo);
        return std::ranges::any_of(part.lines, [&](const SeenLine& line) {
            // Index 0 has the removed words and index 1 the added ones. Say an added line "retry =
            // 3;" was left out: it counts as committed if the diff to HEAD no longer adds it but
            // the commit does. If the same words are still added elsewhere in the file, this line
            // proves nothing, and another one has to.
            const auto isIn = [&](const auto& words) { return words[!line.isRemoved].contains(line.words); };
            return hasWords(line) && !isIn(still) && isIn(committed);
        });
    });
}

// Files that no longer differ, since the commit has taken all of their changes. Of a file that was ticked in part, it has others
// anyway.
QSet<QString> committedWhole(const QSet<QString>& gone, const Changes& leftOut, const QString& hash, const Location& repo) {
    QSet<QString> files = committedFiles(hash, repo) & gone;
    // A file ticked in part is in the commit anyway, so its name alone says nothing about the
    // rest. It is dropped here if lines with words are known to have been left out and none of
    // them is found in the commit; `fate` then counts it as lost. A file without such lines stays,
    // since there is only its name to go by.
    files.removeIf([&](const QString& path) {
        const QList<SeenChange> parts = leftOut.inPart.value(path);
        const auto isKnown = [](const SeenChange& part) { return std::ranges::any_of(part.lines, hasWords); };
        return std::ranges::any_of(parts, isKnown) && !isCommittedInPart(path, parts, hash, repo);
    });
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
        .message = say("They were to stay out of the commit. A hook had put them aside, and has not brought them back. "
                       "Most hooks keep them in git's stash; “pre-commit” keeps patches in ~/.cache/pre-commit.",
                       "它们本不在这次提交里。某个钩子把它们移开了，却没有放回来。"
                       "多数钩子会把它们留在贮藏里；“pre-commit”的补丁在 ~/.cache/pre-commit。"),
        .confirmTitle = say("Stashes…", "贮藏列表…"),
        .cancelTitle = say("Close", "关闭"),
        .onConfirm = [&store] { Search::toggleQuickOpen(store, QuickOpenModel::Scope::stashes); },
    });
}

}  // namespace

Changes of(const Project& project) {
    Changes leftOut;
    const TickRules rules = project.changes.shown.peek().of.rules();
    for (const FileChange& change : project.allChanges()) {
        const TickRules::Answer answer = rules.of(change);
        // A file ticked in part goes in here too, and has its left-out lines in `inPart` besides.
        // Submodules are not looked after.
        if (answer.inclusion != Inclusion::on && !change.isSubmodule)
            (change.kind == FileChange::Kind::untracked ? leftOut.newFiles : leftOut.files).insert(change.path);
        if (answer.inclusion == Inclusion::mixed && answer.without.isPart())
            leftOut.inPart[change.path] = answer.without.parts();
    }
    return leftOut;
}

Task<Fate> fate(std::shared_ptr<Project> project, Changes leftOut, std::optional<WorkingTree::CommitResult> made) {
    if (leftOut.files.isEmpty() && leftOut.newFiles.isEmpty()) co_return {};
    // The list must be newer than the commit, or files that it has taken would still seem to be
    // there.
    co_await project->following.upToDate();
    // After an error the list can't be relied on, and files missing from it would be reported as
    // lost.
    if (project->errorMessage.peek()) co_return {};
    QSet<QString> gone = leftOut.files + leftOut.newFiles;
    for (const FileChange& change : project->status.peek().changes) gone.remove(change.path);
    QSet<QString> committed;
    QStringList inPart;
    // Without a commit nothing can have been committed, so every file that is gone, other than a
    // new one, ends up as lost.
    if (made && (!gone.isEmpty() || !leftOut.inPart.isEmpty())) {
        const QString hash = made->hash.isEmpty() ? "HEAD" : made->hash;
        std::tie(committed, inPart) = co_await background([leftOut, gone, hash, repo = project->url] {
            QStringList files;
            for (const auto& [path, seen] : leftOut.inPart.asKeyValueRange())
                if (!gone.contains(path) && quietly([&] { return isCommittedInPart(path, seen, hash, repo); }))
                    files.append(path);
            // Files that are gone are judged here as a whole; the loop above has passed over them.
            const auto whole = [&] { return gone.isEmpty() ? QSet<QString>() : committedWhole(gone, leftOut, hash, repo); };
            return std::pair(quietly(whole), files);
        });
    }
    // Suppose "a" and "b" were left out, and the new file "c". If only "a" is still listed and the
    // commit has "b", then "b" is committed and nothing is lost. If the commit lacks "b", it is
    // lost. "c" may turn up as committed, but never as lost.
    co_return {.committed = (QSet<QString>(gone) & committed).values(),
               .committedInPart = inPart,
               .lost = (gone - committed - leftOut.newFiles).values()};
}

void look(AppStore& store, std::shared_ptr<Project> project, const Changes& leftOut,
          const std::optional<WorkingTree::CommitResult>& made) {
    spawn(store.shared_from_this(), [&store, project, leftOut, made]() -> Task<> {
        const Fate found = co_await fate(project, leftOut, made);
        co_await until([&store] { return !*store.group.isCommitting; });       // its message would take the place of this one
        if (!found.committed.isEmpty()) {
            const QString message = say("A hook has also committed what you had left out of %1", "钩子把你在 %1 中排除的改动也提交了");
            // `fate` fills this list only if there was a commit, so `made` has a value here. The
            // same holds for the files in part below.
            store.showToast(fill(message, named(found.committed)), Committing::undoButton(store, project, *made));
        } else if (!found.committedInPart.isEmpty()) {
            const QString message = say("A hook has also committed some of what you had left out of %1",
                                        "钩子把你在 %1 中排除的改动也提交了一部分");
            store.showToast(fill(message, named(found.committedInPart)), Committing::undoButton(store, project, *made));
        }
        if (found.lost.isEmpty()) co_return;
        co_await until([&store] { return !*store.dialog; });         // first the user reads why there is no commit
        tellLost(store, found.lost);
    });
}

}  // namespace qorv::LeftOut
