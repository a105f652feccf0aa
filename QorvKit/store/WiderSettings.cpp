/*
 * Changes preferences and carries some of them on to Git and the projects. The setters and the two
 * dialogs write to the store's settings and do not touch a project themselves. `followSettings`
 * then compares the staging mode and the ignored-files choice with what each project holds and
 * updates those that differ, and it hands the proxy to `Git`. Both dialogs end in a setter that
 * goes through `typed`, so an emptied field clears the preference.
 */
#include "store/WiderSettings.h"

#include "git/Git.h"
#include "model/ChangeList.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "settings/ChangesSettings.h"
#include "settings/LookSettings.h"
#include "settings/ProjectSettings.h"
#include "settings/TerminalSettings.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "store/PickingLines.h"

namespace qorv::WiderSettings {

// Declared ahead because the dialog's callback above the definition calls it.
static void setTerminalShell(AppStore&, const QString& command);

// An emptied field means: none.
static std::optional<QString> typed(const QString& text) {
    // Trimmed before the test, so a field that holds only blanks counts as emptied too.
    QString trimmed = trim(text).toString();
    return trimmed.isEmpty() ? std::nullopt : std::optional(trimmed);
}

void setUsesStagingArea(AppStore& store, bool on) {
    // An unchanged value ends here, so the toast appears only for a real switch.
    if (on == store.settings.changes.useStagingArea.peek()) return;
    store.settings.changes.useStagingArea.set(on);
    store.showToast(on ? say("Using the staging area: a tick stages, Commit takes what is staged",
                             "使用暂存区：勾选即暂存，提交的是暂存区里的内容")
                       : say("Not using the staging area: ticks pick what to commit", "不使用暂存区：勾选决定提交哪些内容"));
}

void adjustInterfaceFontSize(AppStore& store, double step) {
    // The sum is clamped, not the step: 16.5 plus 1 gives 17.5 and is stored as 17.
    store.settings.look.uiFontSize.set(std::clamp(store.settings.look.uiFontSize.peek() + step, 11.0, 17.0));
}

void adjustTerminalFontSize(AppStore& store, double step) {
    // Same rule with a wider range: 9.5 minus 1 gives 8.5 and is stored as 9.
    store.settings.terminals.terminalFontSize.set(std::clamp(store.settings.terminals.terminalFontSize.peek() + step, 9.0, 24.0));
}

void toggleIgnoredFiles(AppStore& store) {
    store.settings.projects.showIgnoredFiles.set(!store.settings.projects.showIgnoredFiles.peek());
}

// Applies the preferences that a window and its projects depend on, whichever window has changed them.
void followSettings(AppStore& store) {
    struct Wanted {
        bool staging, ignored;
        std::optional<QString> proxy;
    };
    // The three values are taken together, so every project in this pass is measured against the
    // same set.
    const auto wanted = store.followedSettings.track([&store] {
        return Wanted{store.settings.changes.useStagingArea, store.settings.projects.showIgnoredFiles,
                      store.settings.tools.networkProxy};
    });
    // Handed over on each pass without a comparison, so an emptied proxy reaches Git as well.
    Git::setProxy(wanted.proxy);
    for (const auto& project : store.projects.peek()) {
        // What the project itself holds is compared, so one that already agrees keeps its
        // selection and is not refreshed.
        if (project->changes.asked.peek().usesStagingArea != wanted.staging) {
            // The new mode and the emptied selection are in place before the refresh is asked for.
            project->changes.ask([&](ChangesAsked& asked) { asked.usesStagingArea = wanted.staging; });
            project->selectedChangeIDs.set({});
            project->following.refresh();
            // The viewer follows the selected project, so a change in another one leaves its
            // exclusions alone.
            if (project.get() == store.selectedProject()) PickingLines::updateViewerExclusions(store);
        }
        if (project->files.showsIgnored != wanted.ignored) {
            project->files.showsIgnored = wanted.ignored;
            // Each project that differs gets this mark, but only the selected one reloads at once.
            project->files.forceReload = true;
            project->following.followIgnored();
            if (project.get() == store.selectedProject()) project->files.reload();
        }
    }
}

void askForTerminalShell(AppStore& store) {
    // The callback holds the store by reference, so the store must outlive the dialog. The setting
    // changes only when the dialog is confirmed.
    store.presentDialog({
        .symbol = "apple.terminal",
        .title = say("Terminal shell", "终端 shell"),
        .message = say("The command new terminals run, such as /usr/bin/fish: a program alone starts as a login shell, "
                       "else with the arguments as written. Leave it empty for your login shell. "
                       "Terminals of repositories on another computer use the shell there.",
                       "新开的终端运行的命令，例如 /usr/bin/fish：只写程序时按登录 shell 启动，否则原样带上写的参数。"
                       "留空则用你的登录 shell。其他电脑上的仓库，终端仍用那边的 shell。"),
        .confirmTitle = say("Save", "保存"),
        .cancelTitle = say("Cancel", "取消"),
        .input = DialogRequest::Input{.placeholder = "/usr/bin/fish",
                                      .text = store.settings.terminals.terminalShell.peek().value_or("")},
        .onConfirm = [&store](const DialogRequest::Answer& answer) { setTerminalShell(store, answer.text); },
    });
}

// Open terminals keep the shell they have.
static void setTerminalShell(AppStore& store, const QString& command) {
    // A blank answer is stored as none, which the dialog shows as an empty field next time.
    store.settings.terminals.terminalShell.set(typed(command));
}

void askForNetworkProxy(AppStore& store) {
    // Serves as both the placeholder and %1 in the message, so the two agree. Each translation
    // needs both marks, as they are filled after the language is chosen.
    static const char example[] = "http://127.0.0.1:7890";
    store.presentDialog({
        .symbol = "globe",
        .title = say("Network proxy", "网络代理"),
        .message = fill(say("Fetch, pull and push go through it, for HTTPS and SSH remotes alike, such as %1 or %2. "
                            "Leave it empty to use git's own settings. "
                            "Where git is already told how to run ssh (core.sshCommand, GIT_SSH_COMMAND), that is kept.\n\n"
                            "A password in the address is saved as it stands, in a file that only you can read.",
                            "HTTPS 和 SSH 远程的获取、拉取、推送都走这个代理，例如 %1 或 %2。留空则用 git 自己的设置。"
                            "已经给 git 指定了 ssh 命令（core.sshCommand、GIT_SSH_COMMAND）的，保持不变。\n\n"
                            "地址里的密码会原样保存在只有你能读取的文件里。"),
                        example, "socks5://127.0.0.1:1080"),
        .confirmTitle = say("Save", "保存"),
        .cancelTitle = say("Cancel", "取消"),
        .input = DialogRequest::Input{.placeholder = example, .text = store.settings.tools.networkProxy.peek().value_or("")},
        .onConfirm = [&store](const DialogRequest::Answer& answer) { setNetworkProxy(store, answer.text); },
    });
}

void setNetworkProxy(AppStore& store, const std::optional<QString>& proxy) {
    // None and blank text end alike: none becomes an empty string here, and `typed` turns that
    // back into none.
    store.settings.tools.networkProxy.set(typed(proxy.value_or("")));
}

}  // namespace qorv::WiderSettings
