/*
 * Builds the rows for committing, fetching and author pictures. Help texts are picked from the
 * preference's present value, so they describe what is in force and not the alternatives. The
 * staging choice is written through WiderSettings, which gets the whole store; the others set
 * their preference directly. Author pictures also depend on whether a picture service exists, so
 * the choice shown can differ from the one stored.
 */
#include "platform/text/language.h"
#include "settings/ChangesSettings.h"
#include "settings/HistorySettings.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "store/WiderSettings.h"
#include "ui/log/AuthorPictures.h"
#include "ui/settings/Sections.h"
#include "ui/settings/SettingsRow.h"

namespace qorv {

using namespace view;

namespace {

// Zero means no fetching, and 60 gets words of its own instead of "Every 60 minutes". Other values
// are filled in, so 5 gives "Every 5 minutes".
QString intervalTitle(int minutes) {
    if (minutes == 0) return say("Off", "关闭");
    return minutes == 60 ? say("Every hour", "每小时") : fill(say("Every %1 minutes", "每 %1 分钟"), minutes);
}

// The github case leaves the switch and takes the last return, so the function returns a text on
// each path.
QString meaningOf(Settings::AuthorAvatars avatars) {
    using enum Settings::AuthorAvatars;
    switch (avatars) {
        case off: return say("The Log and the Git graph show authors by name alone", "“历史”和 Git 树里只显示作者的名字");
        case letters: return say("A letter in a circle before each author's name", "作者名字前显示首字母圆形头像");
        case github: break;
    }
    return say("For repositories on github.com, GitHub's picture of the commit email, no sign-in needed; others get initials",
               "托管在 github.com 的仓库按提交邮箱向 GitHub 取头像，不需要登录；其他仓库显示首字母");
}

// Where there is no service to ask, initials take its place. The preference stays, for a build that has one.
View authorPictures(Settings& settings) {
    using enum Settings::AuthorAvatars;
    const bool hasService = AuthorPictures::shared().hasService();
    // With github stored and no service, letters is what the row marks and explains. This is only
    // a local value: the stored github is replaced only when the user picks something.
    const auto chosen = hasService || settings.history.authorAvatars != github ? settings.history.authorAvatars.get() : letters;
    Choices<Settings::AuthorAvatars> choices{{Settings::title(off), off}, {Settings::title(letters), letters}};
    // Offered under the same condition that chosen uses above. If the two differed, chosen could
    // be a value with no segment, and none would be selected.
    if (hasService) choices.push_back({Settings::title(github), github});
    const auto choose = [&settings](Settings::AuthorAvatars avatars) { settings.history.authorAvatars.set(avatars); };
    // The help text follows chosen and not the stored value, so it agrees with the marked segment.
    return choiceRow<Settings::AuthorAvatars>(say("Author pictures", "作者头像"), chosen, choices, choose,
                                              helpText(meaningOf(chosen)));
}

}  // namespace

View GitSection::body() {
    auto& settings = store->settings;
    Menu intervals;
    // The minutes are stored as they stand, with 0 for off. A stored number that is not in this
    // list, such as 15, leaves no item checked.
    for (int minutes : {0, 5, 10, 30, 60}) {
        intervals.push_back(menuChoice({intervalTitle(minutes), minutes}, settings.tools.autoFetchMinutes.get(),
                                       [&settings](int chosen) { settings.tools.autoFetchMinutes.set(chosen); }));
    }
    // This row uses the choiceRow that takes a value and a callback, since the change has to go
    // through WiderSettings with the store. A plain set() on the preference would bypass that.
    return settingsRows({
        choiceRow<bool>(say("Commit takes", "提交的内容"), settings.changes.useStagingArea,
                        {{say("Ticked files", "勾选的文件"), false}, {say("Staging area", "暂存区"), true}},
                        [this](bool on) { WiderSettings::setUsesStagingArea(*store, on); },
                        helpText(settings.changes.useStagingArea
                                     ? say("Staged and unstaged changes are listed apart; a tick stages, as git add does",
                                           "已暂存和未暂存的改动分开列出；勾选即暂存，和 git add 一样")
                                     : say("Ticks pick what to commit; git's staging area is left alone",
                                           "勾选决定提交哪些内容，不动 git 的暂存区"))),
        choiceRow(say("Commit and Push", "提交并推送"), settings.changes.confirmCommitPush,
                  {{say("Confirm the push", "先确认推送"), true}, {say("Push at once", "直接推送"), false}},
                  helpText(settings.changes.confirmCommitPush
                               ? say("After the commit, the commits to push are listed for a last look", "提交后先列出要推送的提交，确认后再推送")
                               : say("Pushes to the upstream right after the commit; a new branch still asks",
                                     "提交后直接推送到上游分支；新分支仍会先问你"))),
        menuRow(say("Fetch automatically", "自动获取"), intervals,
                helpText(say("Fetches all projects so ↓ shows what to pull; never asks for a password",
                             "定时获取各项目的远程分支，有待拉取的提交时显示 ↓，不会弹出密码框"))),
        authorPictures(settings),
    });
}

}  // namespace qorv
