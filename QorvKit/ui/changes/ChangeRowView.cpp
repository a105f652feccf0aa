/*
 * Draws one row of the changes: a repository, a group, a folder or a file. The body picks the
 * content overload by the kind of the row and gives them all the same indentation and margin.
 * Chevron and tick are shared parts that report to the callbacks given to the row. How much of a
 * file is staged shows as a dot and in the tool tip, both decided by shownShare.
 */
#include "ui/changes/ChangeRowView.h"

#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "ui/changes/CommitCheckbox.h"
#include "ui/controls/ChangeMark.h"
#include "ui/controls/FileIcon.h"
#include "ui/controls/Modest.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/StatBadge.h"

namespace qorv {

using namespace view;
using IndexShare = FileChange::IndexShare;

// Fixed, while the other colours here follow the theme.
static const QColor folderBlue(124, 156, 203);

static QString shareText(IndexShare share) {
    // Any share other than all reads as partly staged.
    if (share == IndexShare::all) return say("Staged", "已暂存（Staged）");
    return say("Partly staged: the working tree has changed since", "部分已暂存（工作区仍有未暂存的新修改）");
}

static View fileCount(int count) {
    QString text = counted(count, say("1 file", "1 个文件"), say("%1 files", "%1 个文件"));
    return Text(text).font(pt(11)).color(chrome().textTertiary).rigid();
}

View ChangeRowView::body() {
    const auto line = [this](const View& shown) {
        // Each level adds 12 to a margin of 6, so depth 2 begins at 30.
        return HStack({.spacing = 5}, {Gap(row.depth * 12 + 6), shown}).lines(1).padding({.right = 14});
    };
    const View whole = line(std::visit([this](const auto& kind) { return content(kind); }, row.kind));
    const auto* change = row.file();
    // A file row comes in two versions, and the one without numbers is used when the full one does
    // not fit. The full one has to stand first, or the numbers would never show.
    return (change ? FirstThatFits(Qt::Horizontal, {whole, line(content(*change, false))}) : whole).toolTip(help());
}

View ChangeRowView::chevron() const {
    // One symbol serves both states: turned by 90 degrees it points down.
    View arrow = Symbol("chevron.right", pt(8.5), Bold).color(chrome().textTertiary).rotated(row.isExpanded ? 90 : 0);
    QString name = row.isExpanded ? say("Collapse", "折叠") : say("Expand", "展开");
    return PlainButton{.label = arrow.frame({len(12), len(16)}), .name = name, .action = onToggle}.expanded(row.isExpanded);
}

View ChangeRowView::tick() const {
    // Without an inclusion there is no tick at all, which differs from an empty one.
    return inclusion ? View(CommitCheckbox{.state = *inclusion, .staging = staging, .action = onToggleInclusion}) : nothing;
}

View ChangeRowView::content(const ChangeRow::Repository& repository) const {
    auto& c = chrome();
    const bool hasChanges = repository.count > 0;          // else it tells why it cannot be read
    // The chevron is hidden rather than left out, so that it keeps its room and the title stays in
    // line with other repositories.
    return Group({
        chevron().hidden(!hasChanges),
        tick(),
        Symbol("shippingbox", pt(11)).color(c.textSecondary),
        Text(shownPath(repository.title)).font(pt(12), Semibold).color(c.textPrimary).elide(Qt::ElideLeft).priority(1),
        repository.branch ? Text(*repository.branch).font(pt(11)).color(c.textTertiary).elide(Qt::ElideMiddle) : nothing,
        Spacer(4),
        hasChanges ? fileCount(repository.count) : nothing,
    });
}

View ChangeRowView::content(const ChangeRow::Group& section) const {
    View title = Text(section.title).font(pt(12), Semibold).color(chrome().textPrimary);
    return Group({chevron(), tick(), title, fileCount(section.count), Spacer()});
}

View ChangeRowView::content(const ChangeRow::Directory& folder) const {
    auto& c = chrome();
    return Group({
        chevron(),
        tick(),
        Symbol("folder.fill", pt(11)).color(folderBlue),
        Text(shownPath(folder.name)).font(pt(12.5)).color(c.textSecondary).elide(Qt::ElideLeft),
        Text(QString::number(folder.count)).font(pt(10.5)).color(c.textTertiary).rigid(),
        Spacer(),
    });
}

// A name that would shrink to a few letters takes the room of the numbers.
View ChangeRowView::content(const FileChange& change, bool showsNumbers) const {
    auto& c = chrome();
    QColor color = changeColor(change.kind);
    // An empty folder adds nothing to the row, be it unwanted or absent.
    QString folder = showDirectory ? parentPath(change.path) : QString();
    auto share = shownShare();
    // The gap is as wide as a chevron, which puts the ticks of files in line with those of folders
    // at the same depth. The name may shrink before the numbers go, but keeps a minimum of 80.
    return Group({
        Gap(len(12)),
        tick(),
        FileIcon(change.path, 12),
        Modest(Text(shownPath(lastName(change.path))).font(pt(12.5)).color(color).elide(Qt::ElideMiddle)
                   .strike(change.kind == FileChange::Kind::deleted, faded(c.deleted, 0.7)), len(80)).priority(1),
        share ? View(IndexShareDot{.share = *share}) : nothing,
        folder.isEmpty() ? nothing : Modest(Text(shownPath(folder)).font(pt(11)).color(c.textTertiary).elide(Qt::ElideLeft), 0),
        Spacer(4),
        showsNumbers ? StatBadge(change.additions, change.deletions, 10.5) : nothing,
        ChangeMark(change.kind).frame({.width = len(14)}),
    });
}

// Where the ticks show what is staged, the dot would say it twice.
std::optional<IndexShare> ChangeRowView::shownShare() const {
    // The dot thus needs a row with a tick, ticks that do not stand for staging, and a file. A
    // file with nothing to report gives none either.
    return inclusion && !staging && row.file() ? row.file()->indexShare() : std::nullopt;
}

QString ChangeRowView::help() const {
    auto* change = row.file();
    // Only files have a tool tip on the whole row.
    if (!change) return {};
    QString text = shownPath(change->path);
    // A renamed file reads "old.txt → new.txt", and its share follows on a line of its own.
    if (change->oldPath) text = shownPath(*change->oldPath) + " → " + text;
    if (auto share = shownShare()) text += '\n' + shareText(*share);
    return text;
}

View IndexShareDot::body() {
    QColor color = chrome().added;
    // Filled when everything is staged, a mere ring when only a part is. The same text serves as
    // tool tip and label, since the dot has no words of its own.
    View dot = share == IndexShare::all ? Fill(color, Shape::Capsule) : Stroke(color, pt(1.5), Shape::Capsule);
    return dot.frame({len(7), len(7)}).padding({.left = 1}).toolTip(shareText(share)).label(shareText(share));
}

}  // namespace qorv
