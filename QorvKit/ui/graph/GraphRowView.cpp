#include "ui/graph/GraphRowView.h"

#include "git/history/Emoji.h"
#include "platform/text/dates.h"
#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "themes/CodeFont.h"
#include "ui/log/AuthorAvatar.h"
#include "ui/log/GraphLanes.h"
#include "ui/log/UnpushedMark.h"

namespace qorv {

using namespace view;

double GraphRowView::fullWidth() { return len(600); }

View GraphRowView::body() {
    auto& c = chrome();
    const Commit& commit = row.commit;
    const bool hasAvatars = avatars != Settings::AuthorAvatars::off;
    const QString age = relativeDateText(commit.date, QDateTime::currentDateTimeUtc(), usesChinese(), DateStyle::Short);
    View subject = Text(replaceEmojiShortcodes(commit.subject)).font(pt(12.5)).color(c.textPrimary).lines(1);
    View labels = commit.refs.isEmpty() ? nothing : RefLabels(RefLabel::labels(commit.refs), 8);
    View author = HStack({.spacing = 5}, {CommitAvatar(commit, avatars, onGitHub, 14), Text(commit.author).lines(1)})
        .frame({.width = len(hasAvatars ? 120 : 104)}, Align::Left);
    View cells = HStack({.spacing = 8}, {
        Gap(GraphLanes::laneWidth() * lanes + 6),
        HStack({.spacing = 6}, {LabelsAndSubject(labels, subject, 8), unpushed ? UnpushedMark() : nothing}).padding({.right = 16})
            .expandWidth(Align::Left),
        width >= len(520) ? author : nothing,
        width >= len(360) ? Text(age).lines(1).frame({.width = len(70)}, Align::Right) : nothing,
        width >= fullWidth() ? Text(commit.hash.left(7)).font(codeTextFont(11)).frame({.width = len(58)}, Align::Right) : nothing,
    }).font(pt(11.5)).color(c.textTertiary).padding({.left = 8, .right = 14}).expand();
    GraphLanes drawing{.row = row, .inset = 8, .lanes = lanes, .menu = menu, .chips = chips, .fill = under};
    return cells.overlay(drawing).onMarks<QList<RefLabel>>([this](const RefChipFrames& frames) {
        chips = frames;
        onChips(frames);
    });
}

}  // namespace qorv
