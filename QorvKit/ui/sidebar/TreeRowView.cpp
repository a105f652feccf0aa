/*
 * Draws one row of the file tree. body() sets the indent, the guide lines and the flash behind the
 * row, and leaves the content to folder() or file(). The indent comes from treeIndent(), worked
 * out over all rows, so that text, arrows and guides of neighbouring rows line up. The flash
 * follows isFlashing from outside, while isLit holds what is drawn at the moment.
 */
#include "ui/sidebar/TreeRowView.h"

#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "themes/ChromeColors.h"
#include "ui/controls/ChangeMark.h"
#include "ui/controls/FileIcon.h"
#include "ui/controls/HighlightMatches.h"

namespace qorv {

using namespace view;

double treeIndent(const QList<TreeRow>& rows, double width) {
    // Starting at 1 keeps the division below from meeting zero in a flat or empty list.
    int deepest = 1;
    for (const auto& row : rows) deepest = std::max(deepest, row.depth);
    // All levels together may take 30% of the width, within limits. With len(12) at 12 and a width
    // of 240, a depth of 4 would give 18 and gets 12, a depth of 10 gets 7, and a depth of 20 gets
    // the least, 5.
    return std::min(len(12), std::max(5.0, std::floor(width * 0.3 / deepest)));
}

View TreeRowView::body() {
    QString help = shownPath(row.path);
    if (row.isIgnored) help += " — " + say("ignored by Git", "已被 Git 忽略");
    View flashed = Fill(chrome().accent, 6).padding(6, 0).opacity(isLit ? 0.32 : 0);
    // flash() is tied to both events because a row may come into being with isFlashing already
    // set, when there is no change to notice.
    return HStack({.spacing = 5}, {row.isDirectory ? folder() : file()}).lines(1)
        .padding({.left = row.depth * indent + 8, .right = 12}).expand(Align::Left)
        .background(row.depth > 0 ? guides() : nothing).background(flashed).toolTip(help)
        .onAppear([this] { flash(); }).onChange(isFlashing, [this] { flash(); });
}

void TreeRowView::flash() {
    // Nothing to do when the light is as wanted, as for an ordinary row that appears.
    if (isLit.peek() == isFlashing) return;
    animate({.spring = false, .seconds = isFlashing ? 0.12 : 0.6}, [this] { isLit = isFlashing; });
}

View TreeRowView::folder() const {
    auto& c = chrome();
    // Without a slash, -1 + 1 gives 0 and the dim part is empty. For src/main/java it is 9:
    // "src/main/" is dimmed and "java" stands out.
    const auto start = row.name.lastIndexOf('/') + 1;      // folders that hold only one other share a row with it
    StyledText name{{.text = shownPath(row.name.first(start)), .color = c.textTertiary},
                    {.text = shownPath(row.name.sliced(start)), .color = row.isIgnored ? c.ignored : c.textPrimary}};
    View badge = Text(QString::number(row.changedBelow)).font(pt(10), Semibold, Design::Rounded).color(c.modified)
        .rigid().padding(5, 0.5).background(faded(c.modified, 0.14), Shape::Capsule)
        .toolTip(counted(row.changedBelow, say("1 changed file inside", "里面有 1 个文件有变更"),
                         say("%1 changed files inside", "里面有 %1 个文件有变更")));
    return Group({
        Symbol("chevron.right", pt(8.5), Bold).color(c.textTertiary).rotated(row.isExpanded ? 90 : 0)
            .frame({len(12), len(16)}).expanded(row.isExpanded),
        Text(name).font(pt(12.5), Medium).elide(Qt::ElideLeft),
        Spacer(4),
        row.changedBelow > 0 ? badge : nothing,
    });
}

View TreeRowView::file() const {
    auto& c = chrome();
    const auto* change = row.change ? &*row.change : nullptr;
    const QColor color = row.isIgnored ? c.ignored : change ? changeColor(change->kind) : c.textPrimary;
    auto marked = [&](const QString& text, int offset, const QColor& color, double size) {
        // Matches are marked on the raw text, and the runs are made presentable afterwards, so
        // that the positions still fit.
        auto runs = highlightMatches(text, row.positions, offset, color, size);
        for (auto& run : runs) run.text = shownPath(run.text);
        return Text(runs).elide(Qt::ElideMiddle);
    };
    // The offset counts UTF-8 bytes, not characters of the QString: for é/a.txt it is 8 - 5 = 3,
    // though the name starts at character 2. The folder is the beginning of the path and so has
    // the offset 0 below.
    const int nameOffset = int(row.path.toUtf8().size() - row.name.toUtf8().size());
    const QString folder = isFiltering ? parentPath(row.path) : QString();
    return Group({
        FileIcon(row.path, 11.5).frame({.width = len(12)}),
        marked(row.name, nameOffset, color, 12.5).font(pt(12.5), isOpened ? Semibold : Regular)
            .strike(change && change->kind == FileChange::Kind::deleted, faded(c.deleted, 0.7)).priority(1),
        folder.isEmpty() ? nothing : marked(folder, 0, c.textTertiary, 11).font(pt(11)),
        Spacer(4),
        change ? ChangeMark(change->kind).frame({.width = len(12)}) : nothing,
    });
}

// A line below the arrow of each folder around. Those of neighbouring rows join.
View TreeRowView::guides() const {
    auto& c = chrome();
    // The values are copied into the lambda, so painting does not depend on this component.
    // Without a guide level, no line equals `active` and all stay quiet.
    auto draw = [depth = row.depth, indent = indent, active = guideLevel, quiet = faded(c.textTertiary, 0.28),
                 strong = faded(c.accent, 0.8)](QPainter& painter, QSizeF size) {
        for (int level = 0; level < depth; level++) {
            // The 8 is the row's left padding, and half of len(12) is the middle of the arrow's
            // column. With an indent of 12, level 2 is drawn at 24 + 6 + 8 = 38, right below the
            // arrow of a folder at depth 2.
            double x = rounded(level * indent + len(12) / 2 + 8);
            painter.fillRect(QRectF(x, 0, 1, size.height()), level == active ? strong : quiet);
        }
    };
    return Drawing(draw).clickThrough();
}

}  // namespace qorv
