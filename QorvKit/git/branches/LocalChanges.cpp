/*
 * Deals with local edits that stand in the way of a step, before it and after it. Before a merge
 * or a pick, the edited files are compared with those about to change, and an overlap throws a
 * refusal worded like Git's own. After a refusal, the file names are read out of Git's message,
 * and the step gets one more try if those files prove to be unedited.
 */
#include "git/branches/LocalChanges.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Said.h"
#include "git/committing/IndexEntries.h"
#include "git/committing/UneditedFiles.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"

namespace qorv::Git {

bool isBlockedByLocalChanges(const QString& message) { return says(message, Said::localChangesInTheWay); }

bool areUnknownFilesInTheWay(const QString& message) { return says(message, Said::unknownFilesInTheWay); }

// `changing` are commands that list the files which are about to change. Should one fail, Git will say by itself what is wrong.
static void refuseEdits(const QList<QStringList>& changing, const Location& repo) {
    const auto names = [&](const QStringList& command) {
        const QStringList form = {command.first(), "--name-only", "--no-renames", "-z"};
        return quietly([&] { return namesIn(runData(form + command.sliced(1) + QStringList("--"), repo)); });
    };
    WorkingTree::refreshIndex(repo);
    // Staged and unstaged edits both count, but not what was edited inside a submodule.
    QStringList edited = names({"diff", "--ignore-submodules", "HEAD"});
    for (const QStringList& command : changing) {
        if (edited.isEmpty()) return;
        const QStringList changed = names(command);
        // Only files that every command lists remain. With a, b and c edited, a first list of b
        // and c and a second of c and d, just c is refused. A command that failed gives an empty
        // list, which leaves nothing to refuse.
        edited.removeIf([&](const QString& path) { return !changed.contains(path); });
    }
    if (edited.isEmpty()) return;
    // As Git puts it where it looks by itself.
    throw Failure{{.text = "error: Your local changes to the following files would be overwritten by merge:\n\t" +
                           edited.join("\n\t") + "\nPlease commit your changes or stash them before you merge.",
                   .code = 1,
                   .isOutput = true}};
}

void refuseEditsByMerging(const QString& other, const Location& repo) {
    // The first command lists what the other side has changed since the merge base, the second
    // what differs from HEAD. A file that both sides changed alike is in the first only, and so is
    // no obstacle.
    refuseEdits({{"diff", "HEAD..." + other}, {"diff", "HEAD", other}}, repo);
}

void refuseEditsByPicking(const QStringList& commits, const Location& repo) {
    refuseEdits({QStringList{"log", "--no-walk", "--format="} + commits}, repo);
}

// The step may run twice, so it must bear being repeated after a refusal. A failure of the second
// run goes to the caller.
void passUneditedFiles(const std::function<void()>& step, const Location& repo) {
    try {
        return step();
    } catch (const Failure& refusal) {
        const QStringList files = areUnknownFilesInTheWay(refusal.text) ? QStringList() : overwrittenFiles(refusal.text);
        if (files.isEmpty() || !WorkingTree::acceptUneditedFiles(repo, files)) throw;
    }
    step();
}

// Each list begins after a line with these words, and its files stand behind tabs.
QStringList overwrittenFiles(const QString& message) {
    const bool areUnknown = areUnknownFilesInTheWay(message);
    QStringList files;
    bool inList = false;
    // Lines between the heading and its first file are skipped; once a file was found, a line
    // without a tab ends the list. A later heading can open it again.
    for (const QStringView line : lines(message, Breaks::Lf)) {
        if (line.contains(u"would be overwritten by"))
            inList = !areUnknown || areUnknownFilesInTheWay(line.toString());
        else if (inList && line.startsWith(u'\t'))
            files.append(line.sliced(1).toString());
        else if (!files.isEmpty())
            inList = false;
    }
    return files;
}

}  // namespace qorv::Git
