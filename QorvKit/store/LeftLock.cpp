/*
 * Turns a Git error caused by a leftover lock file into an offer to remove that file.
 * `offerToRemove` finds the lock, then checks in the background whether Git is still at work: if
 * so, `tellOfWork` asks the user to wait, otherwise a question leads to `remove`, which checks
 * once more. A `Refusal` carries the texts and the path through these steps.
 */
#include "store/LeftLock.h"

#include "git/LeftLock.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "store/AppStore.h"

namespace qorv::LeftLock {

namespace {

// What was asked for, and what else the user has to know.
struct Refusal {
    QString title, lock;
    std::optional<QString> detail;

    QString with(const QString& message) const { return detail ? message + "\n\n" + *detail : message; }
};

// Has no cancel button, so `LateDialogs` treats it as a failure, not as a question that can wait
// again.
void tellOfWork(AppStore& store, const Refusal& refusal) {
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = refusal.title,
        .message = refusal.with(say("Another Git command is at work in this repository. Try again once it has ended.", "另一个 Git 命令正在这个仓库里运行。等它结束后再试。")),
        .confirmTitle = say("OK", "确定"),
    });
}

// It may have begun since the question was asked.
void remove(AppStore& store, const Refusal& refusal) {
    spawn(store.shared_from_this(), [&store, refusal]() -> Task<> {
        std::optional<Error> problem;
        bool isHeld = false;
        try {
            isHeld = co_await background([lock = refusal.lock] {
                // Checked in the same background job, right before the removal, to leave little
                // time for a command to start in between.
                if (Git::isGitAtWork(lock)) return true;
                Git::removeLock(lock);
                return false;
            });
        } catch (const Error& error) {
            problem = error;
        }
        // Asked first: after an error `isHeld` is still false, and the toast would claim that the
        // lock is gone.
        if (problem) co_return store.showError(say("Could not remove the lock", "无法移除锁文件"), *problem);
        if (isHeld) co_return tellOfWork(store, refusal);
        store.showToast(say("The lock is gone · now try again", "锁文件已移除 · 请再试一次"));
    });
}

}  // namespace

bool offerToRemove(AppStore& store, const QString& title, const Error& error, const std::optional<QString>& detail) {
    const auto* project = store.selectedProject();
    // Without a selected project there is no place to look in, so the caller gets false and
    // reports the error itself.
    const auto lock = project ? Git::lockInTheWay(error, project->url) : std::nullopt;
    if (!lock) return false;
    // `refusal` is copied into the task, which outlives this call and its reference parameters.
    spawn(store.shared_from_this(), [&store, refusal = Refusal{title, *lock, detail}]() -> Task<> {
        if (co_await background([lock = refusal.lock] { return Git::isGitAtWork(lock); })) co_return tellOfWork(store, refusal);
        store.presentDialog({
            .style = DialogRequest::Style::caution,
            .symbol = "exclamationmark.triangle",
            .title = refusal.title,
            .message = refusal.with(say("The repository is locked, but no Git command is at work there any more: one was probably interrupted. Without the lock, Git can go on.",
                                        "仓库被锁住了，但里面已经没有 Git 命令在运行：可能之前有一个被中断了。移除锁文件后，Git 就能继续工作。")),
            .output = shownPath(refusal.lock),
            .confirmTitle = say("Remove the Lock", "移除锁文件"),
            .cancelTitle = say("Cancel", "取消"),
            .onConfirm = [&store, refusal] { remove(store, refusal); },
        });
    });
    // Returned before the check has ended: one of the two dialogs follows, so the caller shows
    // none of its own.
    return true;
}

}  // namespace qorv::LeftLock
