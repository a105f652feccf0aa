/*
 * Words why an operation has stopped and how it goes on. The state of the files comes first:
 * conflicts, or a merge, decide the text by themselves. After that the reason of the stop counts,
 * as far as it is known, and failed steps are flagged as failures.
 */
#include "ui/changes/BannerTexts.h"

#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

// A count of 0 means that all is resolved. A merge is then finished by a commit, anything else by
// continuing.
static QString conflictText(int count, bool isMerge) {
    if (count > 1) {
        return fill(say("%1 files in conflict · open each to pick a side", "%1 个文件有冲突 · 逐个打开选择保留哪一边"), count);
    }
    if (count == 1) return say("1 file in conflict · open it to pick a side", "1 个文件有冲突 · 打开它选择保留哪一边");
    return isMerge ? say("All resolved · commit to finish the merge", "冲突已全部解决 · 提交即可完成合并")
                   : say("All resolved · continue", "冲突已全部解决 · 可以继续");
}

// A blank index state means that nothing of the file is staged, and untracked files do not count.
// A list without changes therefore gives true as well.
static bool bringsNothingNew(const RepoStatus& status) {
    return std::ranges::none_of(status.changes, [](const FileChange& change) {
        return change.kind != FileChange::Kind::untracked && change.indexState != u' ';
    });
}

StopText stopText(const RepoStatus& status, const std::optional<Git::RebaseStop>& stop) {
    using Reason = Git::RebaseStop::Reason;
    const bool isMerge = status.operation == RepoOperation::merge, isRebase = status.operation == RepoOperation::rebase;
    const int conflicts = status.conflictCount();
    // A merge always ends here, so what follows concerns only the other operations.
    if (conflicts > 0 || isMerge) return {conflictText(conflicts, isMerge)};
    // Without a known reason the text stays empty rather than guessing at one.
    if (!stop && (isRebase || status.isPaused)) return {};
    // A missing stop is taken as applying, the one case that does not read it. The other cases may
    // therefore dereference stop.
    switch (stop ? stop->reason : Reason::applying) {
        case Reason::applying:
            return {bringsNothingNew(status) ? say("This commit brings in nothing new · skip it", "这个提交没有带来新的改动 · 可以跳过")
                                             : conflictText(0, false)};
        case Reason::editing: return {fill(say("Stands at “%1”, to be edited · continue", "停在“%1”，等待编辑 · 可以继续"), stop->what)};
        case Reason::pause: return {say("Stopped without conflicts · continue", "停在这里，没有冲突 · 可以继续")};
        case Reason::notApplied:
            return {fill(say("Could not apply “%1” · continue to try again", "无法应用“%1” · 点“继续”再试一次"), stop->what), true};
        case Reason::command: break;
    }
    // isNext tells whether continuing runs the failed command again or goes on after it.
    const QString failed = stop->isNext ? say("“%1” has failed · continue to try again", "“%1”失败了 · 点“继续”再试一次")
                                        : say("“%1” has failed · continue behind it", "“%1”失败了 · 点“继续”从它之后往下进行");
    return {fill(failed, stop->what), true};
}

// With false, 2 and "main" this gives "↓2 only on main".
QString onlyOnText(bool newer, int count, const QString& name) {
    return (newer ? "↑" : "↓") + fill(say("%1 only on %2", "%1 只在 %2 上"), count, name);
}

}  // namespace qorv
