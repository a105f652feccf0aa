/*
 * Works out where the lines of the list stand without drawing them. The layout walks the entries
 * once, adds up heights and spacing, and keeps the tops of the lines that others can be dropped in
 * front of; dropAt() turns a height into a target from these. entryAt() makes the same sums to
 * find what was grabbed, so both have to agree with the heights that the list is drawn with.
 */
#include "ui/sidebar/ProjectListLayout.h"

#include "platform/drawing/fonts.h"

namespace qorv {

double projectLineHeight() { return len(40); }
double setAsideDividerHeight() { return len(26); }

double ProjectListEntry::height() const { return line ? projectLineHeight() : setAsideDividerHeight(); }

bool ProjectListEntry::isNested() const {
    auto* row = line ? std::get_if<ProjectTree::Row>(&*line) : nullptr;
    return row && row->depth > 0;
}

const ProjectListEntry* entryAt(double y, const QList<ProjectListEntry>& entries) {
    double top = 0;
    for (const auto& entry : entries) {
        if (y >= top && y < top + entry.height()) return &entry;
        top += entry.height() + projectLineSpacing;
    }
    return nullptr;
}

ProjectListLayout::ProjectListLayout(const QList<ProjectListEntry>& entries, bool isFolded, std::optional<QUuid> firstAside)
    : isFolded(isFolded), firstAside(firstAside) {
    for (const auto& entry : entries) {
        if (!entry.line) {
            dividerTop = end;
        } else if (!entry.isNested() && !entry.projects.isEmpty()) {
            // Nested lines are left out, so a drop on one goes in front of the next top line. A
            // line without projects is no target either, having no id to name.
            roots.append({end, entry.aside, entry.projects.first()});
        }
        end += entry.height() + projectLineSpacing;
    }
}

ProjectDrop ProjectListLayout::dropAt(double y) const {
    const bool below = dividerTop && *dividerTop <= y;
    // While the section is folded, everything from the top of the divider down counts as the
    // divider.
    if (below && isFolded) return {.before = firstAside, .aside = true, .onDivider = true};
    if (below && std::ranges::none_of(roots, &Root::aside)) return {.aside = true, .onDivider = true};
    // The upper half of a line means in front of it, the lower half in front of the next on the
    // same side. With lines of 40 at 0 and 42, y = 30 is past 20 but not past 62, so the drop goes
    // before the second, marked at 41.
    for (const auto& root : roots) {
        if (root.aside == below && y < root.top + projectLineHeight() / 2)
            return {.before = root.first, .aside = below, .lineY = root.top - 1};
    }
    return {.aside = below, .lineY = (below || !dividerTop ? end : *dividerTop) - 1};
}

double naturalListHeight(const ProjectListRoom& room) {
    const double pitch = projectLineHeight() + projectLineSpacing;
    constexpr double bottom = 6;                   // of the list's own room below its last line
    double height = room.divider + std::max(room.lines, 1) * pitch - projectLineSpacing + bottom;
    const double most = std::max(room.leastLines * pitch, std::min(0.34 * room.sidebar, 6.5 * pitch));
    // Cuts to whole lines and a half. With a pitch of 42 and most = 272, that is 6.47 lines, so
    // the list gets 5.5 of them, or 231.
    if (height > most) height = (std::floor(most / pitch - 0.5) + 0.5) * pitch;
    return std::max(0.0, std::min(height, room.most));
}

}  // namespace qorv
