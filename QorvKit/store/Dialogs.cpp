/*
 * Carries the dialog on screen to its end, and turns errors into dialogs. Each way of ending one
 * checks that a dialog is there, keeps the store alive, takes the request out of `dialog` and only
 * then runs its action. Picks and the check box change the shown request in place, which is where
 * the answer reads them. showError may end in a toast or in another question instead of an error
 * dialog.
 */
#include "git/Said.h"
#include "git/branches/HalfCheckout.h"
#include "model/Project.h"
#include "platform/text/language.h"
#include "remote/SSHError.h"
#include "store/AppStore.h"
#include "store/LateDialogs.h"
#include "store/committing/Identity.h"

namespace qorv {

void AppStore::presentDialog(DialogRequest request) { lateDialogs->present(std::move(request)); }

// The actions of a dialog run when it is gone, so that they may present the next one. They may also end the window: whoever runs
// one keeps the store until then.
DialogRequest AppStore::takeDialog() {
    // Copied out first, because emptying `dialog` on the next line ends the shown request. The
    // callers have checked that there is one.
    DialogRequest request = *dialog.peek();
    dialog.set({});
    closePopup(true);
    return request;
}

void AppStore::answerDialog(bool confirm, const std::optional<QString>& text, const std::optional<QString>& secondText) {
    if (!dialog.peek()) return;
    const auto kept = shared_from_this();
    const ErrandScope whose(lateDialogs->answered());
    if (!confirm) {
        auto request = takeDialog();
        if (request.onCancel) request.onCancel();
        return;
    }
    // Worked out while the dialog is still up: when a text is refused, nothing is taken down and
    // no action runs.
    const auto answer = dialog.peek()->answer(text, secondText);
    if (answer) takeDialog().onConfirm(*answer);
}

void AppStore::takeDialogAlternate() {
    if (!dialog.peek()) return;
    const auto kept = shared_from_this();
    const ErrandScope whose(lateDialogs->answered());
    auto request = takeDialog();
    if (request.onAlternate) request.onAlternate();
}

void AppStore::dialogItemAction(int item, int action) {
    if (!dialog.peek()) return;
    const auto& items = dialog.peek()->items;
    // Checked against the dialog that is shown now, before it is taken down: an index that doesn't
    // fit leaves it open and runs nothing.
    if (item < 0 || item >= items.size() || action < 0 || action >= items[item].actions.size()) return;
    const auto kept = shared_from_this();
    const ErrandScope whose(lateDialogs->answered());
    auto request = takeDialog();
    if (request.onItemAction) request.onItemAction(item, action);
}

void AppStore::pickDialogChoice(int index) {
    if (!dialog.peek() || dialog.peek()->choices.isEmpty()) return;
    // With three choices, 5 picks the last one (2) and -1 the first (0). An empty list was turned
    // away above, since the upper bound would be -1, below the lower one.
    dialog.modify([&](auto& shown) { shown->choice = std::clamp(index, 0, int(shown->choices.size()) - 1); });
}

void AppStore::toggleDialogOption() {
    if (!dialog.peek() || !dialog.peek()->option) return;
    dialog.modify([](auto& shown) { shown->option->isOn = !shown->option->isOn; });
}

// Of what Git was doing on a host, perhaps to its good end.
static QString afterTheCut(const Error& error, const std::optional<QString>& detail) {
    const QString truth =
        say("It may have been done all the same: Git goes on there. The lists show it as soon as the host answers again.",
            "操作可能仍然完成了：Git 会在那里继续。主机恢复响应后，列表会显示结果。");
    return error.text + "\n\n" + truth + (detail ? "\n\n" + *detail : QString());
}

void AppStore::showError(const QString& title, const Error& error, const std::optional<QString>& detail) {
    // The new error carries the detail within its text, so none is passed on and it isn't shown
    // twice.
    if (error.code == SSHError::mayBeDone)
        return showError(say("The connection broke while Git was at work", "Git 工作时连接断开了"), Error{afterTheCut(error, detail)});
    // A stop that the user asked for needs no dialog, unless there is a detail to read.
    if (error.code == Git::stoppedByUser && !detail) return showToast(fill(say("%1 · it was stopped", "%1 · 已停止"), title));
    if (const auto* project = selectedProject(); project && Identity::isMissing(error)) return Identity::ask(*this, project->url);
    DialogRequest request{.style = DialogRequest::Style::caution,
                          .symbol = "exclamationmark.triangle",
                          .title = title,
                          .confirmTitle = say("OK", "确定")};
    if (error.isOutput) {
        request.output = error.text;
        request.width = 640;                       // lines of 80 letters
        QStringList above(detail.value_or(QString()));
        if (const auto hook = Git::refusingHook(error))
            above.append(fill(say("The hook “%1” has refused:", "钩子“%1”没有通过："), *hook));
        // A missing detail has left an empty entry in the list; without this, the message would
        // begin with an empty paragraph.
        above.removeAll(QString());
        request.message = above.join("\n\n");
    } else {
        request.message = detail ? error.text + "\n\n" + *detail : error.text;
    }
    presentDialog(std::move(request));
}

}  // namespace qorv
