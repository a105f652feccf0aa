/*
 * Turns the store's projects and groups into one flat list that can be searched, walked with the
 * keys and opened. `entries` builds it from the query and `body` draws it, while `move` and
 * `openPicked` build it afresh when a key comes. They meet in `picked`, which holds an entry's id
 * and not its index, since the rows may differ from one build to the next. Hovering and stepping
 * change only `picked`; opening an entry also closes the list.
 */
#include "ui/frame/AllProjectsList.h"

#include "model/Project.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/Groups.h"
#include "store/ProjectNames.h"
#include "store/SidebarTree.h"
#include "store/Viewing.h"
#include "themes/ChromeColors.h"
#include "ui/controls/CountBadge.h"
#include "ui/controls/PickList.h"
#include "ui/controls/ProjectAvatar.h"
#include "ui/controls/SearchBox.h"
#include "ui/sidebar/ProjectCounts.h"

namespace qorv {

using namespace view;

// A project, the folder of a group, or neither: the heading of the less used ones.
struct AllProjectsList::Entry {
    // The project's id, "group:" with the folder, or "heading". It has to stay the same between
    // builds, or `picked` would lose its entry.
    QString id;
    Project* project = nullptr;
    QString group = {};
    QString title = {};
    int depth = 0;
    QList<Project*> members = {};                  // of the group, with those nested under them

    bool isHeading() const { return !project && group.isEmpty(); }
};

// ---------------------------------------------------------------------------------------------------- Entries

QList<AllProjectsList::Entry> AllProjectsList::entries() const {
    const auto& all = *store->projects;
    const QStringList& groups = store->projectGroups;

    // A search shows what it finds wherever that stands, else the list is folded like the sidebar.
    QString searched = trimBlanks(*query).toString();
    auto lines = SidebarTree::sidebarLines(*store);
    if (!searched.isEmpty()) {
        QStringList keys;
        for (const auto& project : all) keys += project->key;
        // These rows hold indices into the store's projects, so `keys` must list every project in
        // the store's order, not just those found.
        const auto rows = SidebarTree::sidebarRows(*store, SidebarTree::projectIndices(*store, searched));
        lines = ProjectTree::sidebarLines(rows, keys, groups, {});
    }

    // The indices in a line point into `all` and `groups`, so the lines must come from the same
    // state of the store as these two.
    auto entry = [&](const ProjectTree::Line& line) -> Entry {
        if (auto* group = std::get_if<ProjectTree::Group>(&line)) {
            const QString& folder = groups[group->index];
            return {.id = "group:" + folder, .group = folder, .title = groupName(folder),
                    .members = SidebarTree::withNestedProjects(*store, group->members)};
        }
        auto& row = std::get<ProjectTree::Row>(line);
        Project* project = all[row.index].get();
        auto group = row.depth > 0 ? ProjectTree::deepestGroup(project->key, groups) : std::nullopt;
        // A nested project is named by what its key adds to its parent's, or else to its deepest
        // group's. With neither, it gets its full shown name.
        QString title = row.parent ? project->keySuffix(all[*row.parent]->key)
                        : group    ? project->keySuffix(groups[*group])
                                   : shownName(*project, *store);
        return {.id = project->id.toString(), .project = project, .title = shownPath(title), .depth = row.depth};
    };
    auto sections = SidebarTree::splitSetAside(*store, lines);
    QList<Entry> entries;
    for (const auto& line : sections.main) entries += entry(line);
    // The heading is an entry with neither project nor group, and it is left out when nothing
    // follows it.
    if (!sections.aside.isEmpty()) entries += Entry{.id = "heading"};
    for (const auto& line : sections.aside) entries += entry(line);
    return entries;
}

// Steps through the entries without the heading, so positions here can differ from those on
// screen. That does no harm, as only the id is kept.
void AllProjectsList::move(int step) {
    auto all = entries();
    all.removeIf([](const Entry& entry) { return entry.isHeading(); });
    if (all.isEmpty()) return;
    auto current = std::ranges::find(all, *picked, &Entry::id);
    // With nothing picked, a step down starts at the first entry and a step up at the last. The
    // clamp stops at the ends: with 5 entries, a step of 1 from index 4 gives 5, which becomes 4.
    qsizetype next = current != all.end() ? current - all.begin() + step : step > 0 ? 0 : all.size() - 1;
    picked = all[std::clamp<qsizetype>(next, 0, all.size() - 1)].id;
}

// Return opens the picked entry. If none is picked or it is no longer listed, the first one that
// is not the heading opens, so typing and Return are enough.
void AllProjectsList::openPicked() {
    auto all = entries();
    auto found = std::ranges::find(all, *picked, &Entry::id);
    if (found == all.end()) found = std::ranges::find_if_not(all, &Entry::isHeading);
    if (found != all.end()) open(*found);
}

// The entry must not be the heading, which would count as a group with an empty name. Both callers
// see to that.
void AllProjectsList::open(const Entry& entry) {
    entry.project ? Viewing::select(*store, *entry.project) : Groups::openGroup(*store, entry.group);
    close();
}

// ---------------------------------------------------------------------------------------------------- Look

View AllProjectsList::body() {
    auto& c = chrome();
    // The callbacks below run after `body` has returned. Sharing one list with them keeps it alive
    // and makes their indices match the rows drawn.
    auto shown = std::make_shared<const QList<Entry>>(entries());
    View search = inBox({
        .text = query,
        .placeholder = say("Search projects", "搜索项目"),
        .focusToken = focusToken,
        .onMove = [this](int step) { move(step); },
        .onSubmit = [this] { openPicked(); },
        .onCancel = close,
    }).padding(8);
    // When the picked id is not among the entries, the list is given -1 for no selection. Its
    // binding has no setter: `picked` is changed by keys and hovering instead.
    auto place = std::ranges::find(*shown, *picked, &Entry::id);
    View list = PickList{
        .count = int(shown->size()),
        .id = [shown](int index) { return Id(shown->at(index).id); },
        .selected = Binding<int>([now = place == shown->end() ? -1 : int(place - shown->begin())] { return now; }, {}),
        .of = *query,
        .content = [this, shown](int index, bool) { return row(shown->at(index)); },
        .onClick = [this, shown](int index, Click) { if (!shown->at(index).isHeading()) open(shown->at(index)); },
        .most = unbounded,
        .heightOf = [shown](int index) { return len(shown->at(index).isHeading() ? 26 : 40); },
        .ground = c.hover,
    };
    View none = Text(say("No projects match", "没有匹配的项目")).font(pt(12)).color(c.textTertiary).expand();
    // The heading counts as a full row here. 3 entries give 14 + 120 + 46 = 180, and from 11 on
    // the limit of 480 holds. An empty list still gets the height of one row, for the message.
    double height = std::min(len(14) + len(40) * std::max(1.0, double(shown->size())) + len(46), len(480));
    // A new query drops the old pick, so Return goes to the first match again. The list also
    // closes when a popup of the store appears or goes.
    return VStack({.spacing = 0}, {search, Fill(c.hairline).frame({.height = 1}), shown->isEmpty() ? none : list})
        .frame({len(320), height}, Align::Top).onChange(*query, [this] { picked = std::nullopt; })
        .onChange(store->popup.get().has_value(), close)
        .onAppear([this] { focusToken = FocusToken::next(); });
}

View AllProjectsList::row(const Entry& entry) {
    auto& c = chrome();
    if (entry.isHeading()) {
        // Returns before the hover handler is attached, so the heading can't become `picked`.
        return Text(say("Less Used", "不常用")).font(pt(11), Medium).color(c.textTertiary)
            .padding({.top = 6, .bottom = 2}).expandWidth(Align::Left);
    }
    Project* project = entry.project;
    View picture = !project               ? ProjectTile("folder", 20, 9.5)
                   : *project->worktreeOf ? ProjectTile("square.on.square", 20, 9.5)
                                          : View(ProjectAvatar{.name = project->name, .icon = project->icon, .size = 20});
    View detail = project ? HStack({.spacing = 3}, {
        Symbol("arrow.triangle.branch", pt(8.5), Semibold),
        Text(project->branchTitle()).lines(1).elide(Qt::ElideMiddle),
        Text(aheadBehindText(project->status)).rigid(),
    }) : Text(repositoriesText(entry.members)).lines(1);
    // A group's badge counts the changes of all its members, nested ones included.
    int changes = changeCount(project ? QList{project} : entry.members);

    auto activeGroup = Groups::activeGroup(*store);
    // While a group is active, only its own entry is marked, not that of the selected project.
    bool isCurrent = project ? *store->selectedProjectID == project->id && !activeGroup : activeGroup == entry.group;
    QColor ground = isCurrent ? c.selection : QColor(Qt::transparent);
    return HStack({
        picture,
        VStack({.spacing = 1, .align = Align::Left}, {
            Text(entry.title).font(pt(12.5), Medium).color(c.textPrimary).lines(1),
            detail.font(pt(10.5)).color(c.textSecondary),
        }),
        Spacer(4),
        changes > 0 ? CountBadge(changes) : nothing,
    }).padding({.left = len(14) * entry.depth}).frame({.height = len(40)}).background(Fill(ground, 7).padding(-6, 0))
        .onHover([this, id = entry.id](bool entered) {
            // Rows that scroll below a resting pointer are not meant.
            bool moved = currentEvent() && currentEvent()->type == InputEvent::MouseMove;
            if (entered && moved) picked = id;
        });
}

}  // namespace qorv
