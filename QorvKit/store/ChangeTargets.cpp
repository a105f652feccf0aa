// Which changes of a project's list an action applies to. What the list hides, by its filter or in a closed folder, is never
// touched.

#include "store/ChangeTargets.h"

#include "model/ChangeList.h"
#include "model/Project.h"
#include "model/RowIds.h"
#include "model/Ticks.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "store/AppStore.h"

namespace qorv {

using Kind = FileChange::Kind;

// Filters its own copy of the list, so the caller's stays whole and the order is kept. An
// untracked file has no committed state to go back to, hence it drops out here.
QList<FileChange> rollable(QList<FileChange> changes) {
    changes.removeIf([](const FileChange& change) {
        return change.kind == Kind::untracked || change.isSubmodule || change.isOfOperation;
    });
    return changes;
}

QList<FileChange> newFiles(QList<FileChange> changes) {
    changes.removeIf([](const FileChange& change) {
        return (change.kind != Kind::added && change.kind != Kind::untracked) || change.isOfOperation;
    });
    return changes;
}

// Gives a reason only when each of the changes came with the operation: one ordinary change among
// them and there is none. The check for an empty list is needed because `all_of` is true for it.
std::optional<QString> keptByOperation(const QList<FileChange>& changes, const Project& project) {
    const auto& operation = project.status.peek().operation;
    if (!operation || changes.isEmpty() || !std::ranges::all_of(changes, &FileChange::isOfOperation)) return {};
    // One conflicted file is enough to choose this text over the general one.
    if (std::ranges::any_of(changes, [](const FileChange& change) { return change.kind == Kind::conflicted; }))
        return say("Resolve the conflicts first", "请先解决冲突");
    return fill(say("This came with the %1, so its commit always includes it", "这是%1带来的改动，它的提交一定会包含它"),
                operationName(*operation));
}

// `one` takes the file's name, `several` the count. An empty list also gets `several`, with 0.
QString aboutFiles(const QList<FileChange>& files, const QString& one, const QString& several) {
    return files.size() == 1 ? fill(one, shownPath(lastName(files.first().path))) : fill(several, int(files.size()));
}

static QList<FileChange> changesIn(const QSet<QString>& rows, const Project& project) {
    return ChangeTree::changesForRows(rows, project.changes.listed().files);
}

static QSet<QString> selectedRows(const Project& project) {
    return ChangeTree::selectedRows(project.selectedChangeIDs, project.selectedChangeID, project.changes.listed().rows);
}

QList<FileChange> selectedChanges(const Project& project) { return changesIn(selectedRows(project), project); }

QList<FileChange> actionChanges(const ChangeRow& row, const Project& project) {
    const auto& selected = *project.selectedChangeIDs;
    // With a and b selected, an action on b means both, while one on c means c alone and leaves
    // the selection out of it.
    if (selected.size() > 1 && selected.contains(row.id)) return selectedChanges(project);
    return changesIn({row.id}, project);
}

// Files below a folder that is there itself need no line of their own.
QList<IgnoreTarget> ignoreTargets(const ChangeRow& row, const Project& project) {
    const auto selected = selectedRows(project);
    const QSet<QString> rows = selected.contains(row.id) ? selected : QSet<QString>{row.id};
    // The ID with an empty path serves as prefix: what follows it in a row's ID is the folder's
    // path.
    const QString inUntracked = RowIds::folder("unversioned", u"");
    QStringList folders, files;
    for (const QString& id : rows) {
        if (id.startsWith(inUntracked)) folders.append(id.mid(inUntracked.size()));
    }
    for (const FileChange& change : project.allChanges()) {
        if (change.kind == Kind::untracked && rows.contains(ChangeTree::rowID(change))) files.append(change.path);
    }
    // Puts a parent before what lies in it, "docs" before "docs/img", since `isCovered` knows only
    // the targets added so far.
    folders.sort();
    files.sort();

    QList<IgnoreTarget> targets;
    const auto isCovered = [&](const QString& path) {
        return std::ranges::any_of(targets,
                                   [&](const auto& target) { return target.isDirectory && isInside(path, target.path); });
    };
    for (const QString& folder : folders) {
        if (!isCovered(folder)) targets.append({folder, true});
    }
    // Folders had to come first. From the folders docs and docs/img and the files docs/a.txt and
    // b.txt, only docs and b.txt are left.
    for (const QString& file : files) {
        if (isCovered(file)) continue;
        const bool isDirectory = file.endsWith('/');       // another repository
        // "lib/" becomes the directory "lib", which then covers later files below it too.
        targets.append({isDirectory ? file.chopped(1) : file, isDirectory});
    }
    return targets;
}

// Works through `meaning`, which gets the rows and the function that carries out the tick. Project
// and store must both be owned by a `shared_ptr`, or `shared_from_this` throws.
static void toggle(const QSet<QString>& rows, Project& project, AppStore& store) {
    const auto apply = [&store, kept = project.shared_from_this()](const ChangesAsked::Tick& tick) {
        if (tick.files.isEmpty()) return;
        kept->ticks.setIncluded(tick.include, tick.files);
        const auto isFixed = [rules = kept->changes.shown->of.rules()](const auto& change) { return rules.of(change).isFixed; };
        // The reason is told only for an untick in which all files are fixed. If even one is not,
        // no message comes.
        if (tick.include || !std::ranges::all_of(tick.files, isFixed)) return;
        if (const auto reason = keptByOperation(tick.files, *kept)) store.showToast(*reason);
    };
    project.changes.meaning(rows, store.shared_from_this(), apply);
}

void toggleIncluded(AppStore& store, Project& project) { toggle(selectedRows(project), project, store); }

// Unlike `actionChanges`, takes this row alone, even when it is part of a larger selection.
void toggleIncluded(AppStore& store, const ChangeRow& row, Project& project) { toggle({row.id}, project, store); }

}  // namespace qorv
