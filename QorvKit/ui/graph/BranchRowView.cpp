#include "ui/graph/BranchRowView.h"

#include "platform/text/dates.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "themes/ChromeColors.h"
#include "ui/log/UnpushedMark.h"

namespace qorv {

using namespace view;

static QString favoriteHelp() { return say("Favorite · Space or right-click to remove", "已收藏 · 按空格或右键取消"); }

static QString age(const GitRef& ref, DateStyle style) {
    return relativeDateText(ref.date, QDateTime::currentDateTimeUtc(), usesChinese(), style);
}

static View triangle(bool isOpen, double width) {
    return Symbol("chevron.right", pt(8), Bold).rotated(isOpen ? 90 : 0).frame({.width = len(width)});
}

View BranchRowView::body() {
    View shown = std::visit([this](const auto& what) { return content(what); }, row.content);
    return HStack({.spacing = 6}, {shown}).color(chrome().textTertiary).padding({.left = len(16 * row.depth) + 12, .right = 12})
        .expandWidth(Align::Left).toolTip(help());
}

View BranchRowView::content(const BranchRow::Heading& section) const {
    return Group({
        triangle(section.isOpen, 12),
        Text(section.title).font(pt(10.5), Semibold).letterSpacing(0.5).upperCase().lines(1),
        Text(QString::number(section.count)).font(pt(10.5)).rigid(),
        Spacer(),
    });
}

View BranchRowView::content(const BranchRow::Folder& folder) const {
    return Group({
        triangle(folder.isOpen, 10),
        Symbol(folder.isOpen ? "folder.fill" : "folder", pt(10.5)).frame({.width = len(16)}),
        Text(folder.title).font(pt(12.5)).lines(1).elide(Qt::ElideMiddle),
        Spacer(4),
        Text(QString::number(folder.count)).font(pt(10.5)).rigid(),
    });
}

View BranchRowView::content(const BranchRow::History& history) const {
    auto& c = chrome();
    return Group({
        Symbol(history.symbol, pt(11)).color(c.textSecondary).frame({.width = len(16)}),
        Text(history.title).font(pt(12.5), Medium).color(c.textPrimary).lines(1),
        Spacer(),
    });
}

View BranchRowView::content(const GitRef& ref) const {
    auto& c = chrome();
    const QString last = ref.shortName.section('/', -1, -1, QString::SectionSkipEmpty);
    const QString name = row.fullName || last.isEmpty() ? ref.shortName : last;
    using Kind = GitRef::Kind;
    const char* symbol = ref.kind == Kind::local ? "arrow.triangle.branch" : ref.kind == Kind::remote ? "cloud" : "tag";
    const auto count = [&](const char* arrow, int commits) {
        return commits < 1 ? nothing
                           : Text(QString::fromUtf8(arrow) + QString::number(commits))
                                 .font(pt(10.5), Medium).color(c.textSecondary).rigid();
    };
    const QString date = showDate ? age(ref, DateStyle::Short) : QString();
    return Group({
        Gap(len(10)),
        (ref.isHead ? Symbol("checkmark", pt(10.5), Bold).color(c.added) : Symbol(symbol, pt(10.5))).frame({.width = len(16)}),
        Text(name).font(pt(12.5), ref.isHead ? Semibold : Regular).color(c.textPrimary)
            .lines(1).elide(Qt::ElideMiddle).priority(1),
        Spacer(4),
        favorite ? Symbol("star.fill", pt(10.5)).color(c.textSecondary).toolTip(favoriteHelp()) : nothing,
        count("↑", distance.ahead),
        count("↓", distance.behind),
        ref.upstreamGone ? Symbol("cloud.slash", pt(10)) : nothing,
        neverPushed ? UnpushedMark() : nothing,
        date.isEmpty() ? nothing : Text(date).font(pt(10.5)).lines(1).rigid(),
    });
}

QString BranchRowView::help() const {
    const GitRef* ref = row.ref();
    if (!ref) return {};
    QStringList lines = {ref->shortName};
    const QString relative = age(*ref, DateStyle::Named);
    if (!relative.isEmpty()) lines.append(fill(say("Updated %1 (%2)", "更新于 %1（%2）"), dateTime(ref->date), relative));
    lines.append(favorite ? favoriteHelp() : say("Space or right-click to add to favorites", "按空格或右键添加到收藏"));
    if (ref->upstream) {
        const QString pattern = ref->upstreamGone ? say("Upstream %1 is gone", "上游 %1 已不存在") : say("Tracking %1", "跟踪 %1");
        lines.append(fill(pattern, *ref->upstream));
    }
    if (neverPushed) lines.append(say("Not pushed: no remote has it yet", "未推送：还没有推送到任何远程"));
    return lines.join('\n');
}

}  // namespace qorv
