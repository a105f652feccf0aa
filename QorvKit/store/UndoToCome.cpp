// Stand-ins for engines that are being written. Each gives way to the real one; the file goes with the last of them.

#include "git/Deleting.h"
#include "git/HunkRollBack.h"
#include "git/Undoing.h"
#include "git/Untracking.h"
#include "git/WorkingTree.h"
#include "platform/language.h"

namespace qorv::WorkingTree {

static Failure toCome() { return Failure{{say("This comes later.", "稍后提供。")}}; }

[[gnu::weak]] Deleted deleteNewFiles(const QList<FileChange>&, const Location&) { throw toCome(); }
[[gnu::weak]] Deleted deleteItems(const QStringList&, const Location&) { throw toCome(); }
[[gnu::weak]] HunkResult rollBackHunk(const DiffRequest&, const Hunk&, const QStringList&, const QStringList&) { throw toCome(); }
[[gnu::weak]] UndoOutcome undo(const Record& record) { return {.failed = 1, .rest = record, .error = toCome()}; }
[[gnu::weak]] ForcedUndo undoAnyway(const Record&) { throw toCome(); }
[[gnu::weak]] std::optional<Record> appendPatterns(const QStringList&, const Location&, const Location&) { throw toCome(); }
[[gnu::weak]] Location excludeFile(const Location&) { throw toCome(); }
[[gnu::weak]] std::optional<Untracked> untrack(const QString&, bool, bool, const Location&) { throw toCome(); }

}  // namespace qorv::WorkingTree
