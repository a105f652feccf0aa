/*
 * Turns the store's projects and groups into one flat list of entries, then draws it and lets keys
 * and drags work on it. content() gathers the lines, narrows them by tab or search, and puts the
 * divider between the used and the less used. body() draws from that, while handleKey(),
 * menuPlace() and drag() build it again, so they act on the store as it is at that moment.
 * Selection and folding live in the store; the running drag, its target and the keyboard focus
 * live in the component. A drag has to set `dragged` before it asks for the content, because the
 * divider then belongs to the layout even with nothing below it.
 */
#include "ui/sidebar/ProjectList.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/Groups.h"
#include "store/SidebarTree.h"
#include "store/Viewing.h"
#include "themes/ChromeColors.h"
#include "ui/sidebar/GroupRow.h"
#include "ui/sidebar/ProjectRow.h"
#include "ui/sidebar/SetAsideDivider.h"
#include "view/currentrow.h"
#include "view/focus.h"

namespace qorv {

using namespace view;
using ProjectTree::Line;

// A snapshot that content() builds and nobody updates. The indices in its lines, and in the sets
// below, point into store->projects and store->projectGroups, so they mean something only as long
// as those lists keep their order.
struct ProjectList::Content {
    QList<ProjectListEntry> entries;
    bool isTree = false;                           // some line stands below another one
    bool isFolded = false;                         // the section of the less used
    int asideCount = 0;                            // of its lines that stand below no other
    std::optional<QUuid> firstAside;
    // Stays empty without a query, so projectRow() asks for the query first before it dims what is
    // not in here.
    QSet<int> found;                               // by the search
    QSet<int> first, last;                         // of those projects that can change places

    ProjectListLayout layout() const { return ProjectListLayout(entries, isFolded, firstAside); }
};

static bool isTop(const Line& line) {
    auto* row = std::get_if<ProjectTree::Row>(&line);
    return !row || row->depth == 0;
}

// Only top lines are compared with the tab's key, and the nested ones take over the answer. With
// A, A1 below it, and B, the key of A turns `inside` on at A, keeps A1 and turns it off at B. This
// needs every nested line to follow its top line directly.
QList<Line> linesOfTab(const QString& tabKey, const AppStore& store) {
    QList<Line> lines;
    bool inside = false;                           // nested lines stay with the one above them
    for (const auto& line : SidebarTree::sidebarLines(store)) {
        if (isTop(line)) inside = SidebarTree::asideKey(store, line) == tabKey;
        if (inside) lines.append(line);
    }
    return lines;
}

// An open group wins over the selected project: while one is active no project line counts as
// shown, even if selectedProjectID still names it.
static bool isShown(const Line& line, const AppStore& store) {
    const auto active = Groups::activeGroup(store);
    if (auto* group = std::get_if<ProjectTree::Group>(&line)) return active == store.projectGroups->at(group->index);
    return !active && *store.selectedProjectID == store.projects->at(std::get<ProjectTree::Row>(line).index)->id;
}

// Has to give the same id that content() gives the entry of this line, since body() hands it to
// keepInSight() to find the line. With neither a group nor a project shown the id is empty.
static Id shownLine(const AppStore& store) {
    if (const auto group = Groups::activeGroup(store)) return *group;
    const auto& project = *store.selectedProjectID;
    return project ? Id(*project) : Id();
}

// ---------------------------------------------------------------------------------------------------- What is listed

ProjectList::Content ProjectList::content() const {
    Content content;
    const auto all = tabKey ? linesOfTab(*tabKey, *store) : SidebarTree::sidebarLines(*store);
    // Taken from all lines before the search narrows them, so the room for arrows does not come
    // and go while the user types.
    content.isTree = std::ranges::any_of(all, [](const Line& line) {
        auto* row = std::get_if<ProjectTree::Row>(&line);
        return !row || row->hasChildren || row->depth > 0;
    });
    // A project without siblings is both first and last, so it can move neither up nor down. Each
    // list has to hold at least one index, as first() and last() need.
    for (const auto& siblings : SidebarTree::siblingLists(*store)) {
        content.first.insert(siblings.first());
        content.last.insert(siblings.last());
    }

    auto shown = all;
    if (!query.isEmpty()) {                        // groups are made anew around what was found, and nothing is folded
        QStringList keys;
        // One key for each project, in the order of store->projects, so that a position in `keys`
        // and a project index are the same number.
        for (const auto& project : *store->projects) keys.append(project->key);
        content.found = SidebarTree::projectIndices(*store, query);
        shown = ProjectTree::sidebarLines(SidebarTree::sidebarRows(*store, content.found), keys, store->projectGroups, {});
    }
    // A tab shows its lines whole, also those that are set aside: everything goes to `main`, and
    // there is no divider.
    auto [main, aside] = tabKey ? SidebarTree::SidebarSections{.main = shown, .aside = {}}
                                : SidebarTree::splitSetAside(*store, shown);
    // A search opens the section, otherwise matches among the less used would stay hidden behind
    // the divider.
    content.isFolded = query.isEmpty() && store->setAsideFolded;
    // A group with two repositories below it counts as one, because only its own line is a top
    // line.
    content.asideCount = int(std::ranges::count_if(aside, isTop));

    auto append = [&](const QList<Line>& lines, bool isAside) {
        for (const auto& line : lines) {
            auto* row = std::get_if<ProjectTree::Row>(&line);
            // Projects are known by their id and groups by their key. The ids have to stay the
            // same from one snapshot to the next, as drag() finds its entry again by id.
            content.entries.append({
                .id = row ? Id(store->projects->at(row->index)->id) : Id(SidebarTree::asideKey(*store, line)),
                .line = line,
                .aside = isAside,
                .key = SidebarTree::asideKey(*store, line),
                .projects = SidebarTree::projectIDs(*store, line),
            });
        }
    };
    append(main, false);
    // During a drag the divider is there even with nothing set aside, otherwise there would be no
    // place to drop the first one.
    if (!aside.isEmpty() || *dragged) content.entries.append({.id = "divider"});
    // Read from `aside` and not from the entries, which lack these lines while the section is
    // folded. A drop on the folded divider still needs to know which project to go in front of.
    if (!aside.isEmpty()) {
        auto projects = SidebarTree::projectIDs(*store, aside.first());
        if (!projects.isEmpty()) content.firstAside = projects.first();
    }
    if (!content.isFolded) append(aside, true);
    return content;
}

View ProjectList::body() {
    // Shared with the callbacks of the list below, which are called after body() has returned and
    // would otherwise refer to a local that is gone.
    const auto content = std::make_shared<const Content>(this->content());
    const auto& entries = content->entries;
    auto folded = *store->collapsedProjects;
    // The divider counts as one more folded key, so that folding the less used reaches
    // keepInSight() in the same way as folding a project.
    if (content->isFolded) folded.insert("divider");
    keepInSight(scroller, {.id = [this] { return shownLine(*store); }, .of = query, .folded = folded});
    KeyCatcher keys{
        .name = "projects",
        .onKey = [this](const InputEvent& event) { return handleKey(event); },
        .onFocusChange = [this](bool has) { hasKeyboard = has; },
        .menuPlace = [this] { return menuPlace(); },
    };
    View none = Text(say("No projects match", "没有匹配的项目")).font(pt(12)).color(chrome().textTertiary);
    // heightOf has to agree with the frame and padding in row() and with the sums in
    // ProjectListLayout, entryAt() and menuPlace(). Each entry brings its spacing along below it,
    // also the last one, so the bottom margin is 6 - 2 = 4 to leave 6 in all. The key catcher is
    // left out when there are no entries.
    return List({.count = int(entries.size()),
                 .id = [content](int index) { return content->entries[index].id; },
                 .row = [this, content](int index) { return row(content->entries[index], *content); },
                 .margin = {.left = 8, .right = 8, .bottom = 6 - projectLineSpacing},
                 .scroller = scroller,
                 .heightOf = [content](int index) { return content->entries[index].height() + projectLineSpacing; }})
        .overlay(dropLine(), Align::TopLeft).clip()
        .onDrag([this](const Drag& drag) { return this->drag(drag); }, {.scrolls = true})
        .overlay(!query.isEmpty() && entries.isEmpty() ? none : nothing)
        .provide(&keyOwner).background(entries.empty() ? nothing : View(keys), Align::TopLeft).list(say("Projects", "项目"));
}

View ProjectList::row(const ProjectListEntry& entry, const Content& content) const {
    // The outline appears only while the list has the keyboard; the divider has no line and never
    // gets it.
    const bool isCurrent = hasKeyboard && entry.line && isShown(*entry.line, *store);
    return line(entry, content).frame({.height = entry.height()}).opacity(*dragged == entry.id ? 0.45 : 1)
        .overlay(isCurrent ? Stroke(chrome().accent, 1.5, 8).clickThrough() : nothing)
        .padding({.bottom = projectLineSpacing});
}

View ProjectList::line(const ProjectListEntry& entry, const Content& content) const {
    if (!entry.line) {
        // `drop` keeps its last value after a drag has ended, so `dragged` has to be asked as
        // well, or the divider would stay lit.
        return SetAsideDivider{
            .count = content.asideCount,
            .isFolded = content.isFolded,
            .dropsHere = *dragged && drop->onDivider,
            .canFold = query.isEmpty(),
        };
    }
    auto* group = std::get_if<ProjectTree::Group>(&*entry.line);
    return group ? groupRow(*group) : projectRow(std::get<ProjectTree::Row>(*entry.line), content);
}

// While searching, what was not found itself is only there to show where the others stand.
constexpr double contextOpacity = 0.5;

View ProjectList::groupRow(const ProjectTree::Group& group) const {
    return GroupRow{.folder = store->projectGroups->at(group.index), .members = group.members, .canFold = query.isEmpty()}
        .opacity(query.isEmpty() ? 1 : contextOpacity);
}

View ProjectList::projectRow(const ProjectTree::Row& row, const Content& content) const {
    const auto& project = store->projects->at(row.index);
    std::optional<QString> folder;
    // The parent project comes before the group, being the nearer of the two; a row with neither
    // shows its usual name. ProjectRow cuts this folder off the front of the path.
    if (row.parent) {
        folder = store->projects->at(*row.parent)->key;
    } else if (auto group = ProjectTree::deepestGroup(project->key, store->projectGroups)) {
        folder = store->projectGroups->at(*group);
    }
    // During a search nothing is folded, so the rows get no arrow. A project that is still
    // selected behind an open group is not marked.
    return ProjectRow{
        .project = project,
        .isSelected = *store->selectedProjectID == project->id && !Groups::activeGroup(*store),
        .depth = row.depth,
        .hasChildren = row.hasChildren && query.isEmpty(),
        .isInTree = content.isTree,
        .folder = folder,
        .canMoveUp = !content.first.contains(row.index),
        .canMoveDown = !content.last.contains(row.index),
    }.opacity(query.isEmpty() || content.found.contains(row.index) ? 1 : contextOpacity);
}

// ---------------------------------------------------------------------------------------------------- Keys

bool ProjectList::handleKey(const InputEvent& event) {
    // With a modifier held the key is left to others. Up and Down count as handled even at the
    // ends of the list, where nothing happens.
    if (event.mods) return false;
    const auto entries = content().entries;
    QList<Line> lines;
    // Without the divider, so that the arrow keys step over it from the last used project to the
    // first less used one.
    for (const auto& entry : entries) {
        if (entry.line) lines.append(*entry.line);
    }
    // The shown line can be missing, for instance below a folded divider or outside the search.
    // Down then starts at the first line, Up does nothing, and Left and Right are not handled.
    const auto shown = std::ranges::find_if(lines, [this](const Line& line) { return isShown(line, *store); });
    const bool isListed = shown != lines.end();
    switch (event.key) {
        case Key::Up:
            if (isListed && shown != lines.begin()) show(*std::prev(shown));
            return true;
        case Key::Down:
            if (!isListed && !lines.isEmpty()) show(lines.first());
            else if (isListed && std::next(shown) != lines.end()) show(*std::next(shown));
            return true;
        case Key::Home:
        case Key::End:
            if (!lines.isEmpty()) show(event.key == Key::Home ? lines.first() : lines.last());
            return true;
        case Key::Left:
        case Key::Right: return isListed && fold(*shown, event.key == Key::Right);
        case Key::Return: store->focusList(); return true;
        default: return false;
    }
}

void ProjectList::show(const Line& line) {
    if (auto* group = std::get_if<ProjectTree::Group>(&line)) Groups::openGroup(*store, store->projectGroups->at(group->index));
    else Viewing::select(*store, *store->projects->at(std::get<ProjectTree::Row>(line).index));
}

// The store only offers toggles, so the state is compared first. With open = true a folded line is
// toggled and an open one left alone; with open = false it is the other way round. The result says
// whether the line can fold at all, not whether something changed.
bool ProjectList::fold(const Line& line, bool open) {
    const auto& folded = store->collapsedProjects.peek();
    if (auto* group = std::get_if<ProjectTree::Group>(&line)) {
        const QString folder = store->projectGroups->at(group->index);
        if (folded.contains(folder) == open) SidebarTree::toggleGroupCollapsed(*store, folder);
        return true;
    }
    auto& row = std::get<ProjectTree::Row>(line);
    auto& project = *store->projects->at(row.index);
    if (row.hasChildren && folded.contains(project.key) == open) SidebarTree::toggleProjectCollapsed(*store, project);
    return row.hasChildren;
}

// In the middle of the line that is shown.
QPointF ProjectList::menuPlace() const {
    // Starts above the visible part by as much as is scrolled away, which gives a place in the
    // view and not in the content. If len(40) is 40 and nothing is scrolled, the second line
    // begins at 42 and the menu opens at 62. If the shown line is not listed, it opens at the top.
    double top = -scroller.offset();
    for (const auto& entry : content().entries) {
        if (entry.line && isShown(*entry.line, *store)) return {len(40), top + entry.height() / 2};
        top += entry.height() + projectLineSpacing;
    }
    return {len(40), 1};
}

// ---------------------------------------------------------------------------------------------------- Dragging

View ProjectList::dropLine() const {
    // lineY is the middle of the mark within the content. For a line that begins at 42 it is 41,
    // so the mark, 2 high, covers 40 to 42, just the gap between the lines.
    if (!*dragged || !drop->lineY) return nothing;
    return Fill(chrome().accent, 1).frame({.height = 2}).padding(10, 0)
        .offset(0, *drop->lineY - 1 - scroller.offset()).clickThrough();
}

bool ProjectList::drag(const Drag& drag) {
    const double above = scroller.offset();        // of the content, where the lines have their places
    // The first event decides what is dragged, by where the drag began and not by where the
    // pointer is now. Refused are tabs, searches, gaps, the divider and nested lines, which move
    // with the line above them.
    if (!*dragged) {
        const auto entries = content().entries;
        auto* entry = tabKey || !query.isEmpty() ? nullptr : entryAt(drag.start.y() + above, entries);
        if (!entry || !entry->line || entry->isNested()) return false;
        dragged = entry->id;
    }
    // Built again after `dragged` is set, since the divider may have been added by that and the
    // layout has to know it.
    const auto content = this->content();
    drop = content.layout().dropAt(drag.place.y() + above);
    if (drag.state == Drag::Moved) return true;

    // Looked up anew by id, because the list may have changed during the drag; if the entry is
    // gone, nothing is moved. An end other than Ended drops the drag without moving anything.
    auto entry = std::ranges::find(content.entries, *dragged.peek(), &ProjectListEntry::id);
    if (drag.state == Drag::Ended && entry != content.entries.end()) finishDrag(*entry);
    dragged = std::nullopt;
    return true;
}

void ProjectList::finishDrag(const ProjectListEntry& entry) {
    const auto target = drop.peek();
    // Asks the store and not the entry, and writes only when the divider was crossed. All projects
    // of the entry move together; without `before` they go to the end.
    const bool wasAside = store->setAsideProjects.peek().contains(entry.key);
    if (wasAside != target.aside) SidebarTree::setAside(*store, entry.key, target.aside);
    SidebarTree::moveProjects(*store, entry.projects, target.before);
}

}  // namespace qorv
