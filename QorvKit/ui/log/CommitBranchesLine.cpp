/*
 * Writes the line that names the branches holding a commit, with a tooltip that lists more of
 * them. Both tell three cases apart by the optional list: not read yet, read and empty, or filled.
 * While nothing is read, the line shows a blank and only later a text.
 */
#include "ui/log/CommitBranchesLine.h"

#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "ui/log/UnpushedMark.h"

namespace qorv {

using namespace view;

namespace {

// Keeps the line free at first: for a moment with each selected commit, the text would only flicker.
struct ReadingBranches : Component {
    QString commit;
    State<bool> lasts = false;

    View body() {
        // The task belongs to the commit: another one starts it anew, which hides the text and
        // waits 400 ms again. The blank is a space and not an empty string, to hold the line's
        // height.
        return Text(lasts ? say("Reading branches…", "正在读取分支…") : " ").task(commit, [this]() -> Task<> {
            lasts = false;
            co_await sleepFor(std::chrono::milliseconds(400));
            lasts = true;
        });
    }
};

View shownBranches(const QString& commit, const std::optional<QStringList>& branches) {
    constexpr qsizetype most = 6;
    if (!branches) return ReadingBranches{.commit = commit};
    if (branches->isEmpty()) return Text(say("On no branch", "不在任何分支上"));
    const QString names = branches->first(qMin(most, branches->size())).join(say(", ", "、"));
    if (branches->size() <= most) return Text(names).lines(2);
    // The Chinese phrase counts all branches, the English one those left out: of 10 branches six
    // are named, followed by 10 or by "4 more".
    const QString rest = usesChinese() ? fill(" 等 %1 个分支", branches->size()) : fill(" and %1 more", branches->size() - most);
    return Text(names + rest).lines(2);
}

}  // namespace

static QString help(const std::optional<QStringList>& branches) {
    constexpr qsizetype most = 40;
    // Unread and empty lists share the general sentence, since there is nothing to list.
    if (!branches || branches->isEmpty()) return say("The branches that hold this commit", "包含这个提交的分支");
    QStringList lines = branches->first(qMin(most, branches->size()));
    lines.prepend(say("Branches that hold this commit:", "包含这个提交的分支："));
    if (branches->size() > most) lines.append("…");
    return lines.join('\n');
}

View CommitBranchesLine(const QString& commit, const std::optional<QStringList>& branches, bool unpushed) {
    return HStack({.spacing = 5}, {
        Symbol("arrow.triangle.branch", pt(9.5)),
        shownBranches(commit, branches).expandWidth(Align::Left),
        unpushed ? UnpushedMark() : nothing,
    }).font(pt(11)).color(chrome().textTertiary).toolTip(help(branches));
}

}  // namespace qorv
