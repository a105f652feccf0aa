#include "ui/graph/BranchList.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/branches/Checkout.h"
#include "store/graph/GitGraphModel.h"
#include "store/graph/GraphMenus.h"
#include "ui/controls/KeyboardList.h"
#include "ui/controls/SearchBox.h"
#include "ui/graph/BranchRowView.h"

namespace qorv {

using namespace view;

// From the filter to the first branch that it has found, so that keys go on with that one.
static void goToFound(GitGraphModel& graph) {
    const auto& rows = graph.rows.peek();
    const auto isBranch = [](const BranchRow& row) { return row.ref() != nullptr; };
    const auto isChosen = [&](const BranchRow& row) { return isBranch(row) && row.id == graph.selectedBranchID.peek(); };
    const auto first = std::ranges::find_if(rows, isBranch);
    const bool mustChoose = graph.list.peek().filters() && std::ranges::none_of(rows, isChosen);
    if (mustChoose && first != rows.end()) graph.select(BranchRow(*first));
    graph.focusBranches();
}

View BranchList::body() {
    GitGraphModel& graph = *store->gitGraph;
    const Binding<QString> filter([&graph] { return graph.list->filter; },
                                  [&graph](const QString& text) { graph.list.modify([&](auto& list) { list.find(text); }); });
    const auto select = [&graph](const std::optional<QString>& id) {
        for (const BranchRow& row : graph.rows.peek()) {
            if (row.id == id) return graph.select(BranchRow(row));
        }
    };
    KeyboardList<BranchRow> list{
        .rows = graph.rows,
        .of = graph.list->filter,
        .selection = Binding<std::optional<QString>>([&graph] { return graph.selectedBranchID.get(); }, select),
        .multiSelection = {[&graph] { return graph.selectedBranchIDs.get(); },
                           [&graph](const QSet<QString>& ids) { graph.selectBranches(ids); }},
        .focusToken = graph.branchFocusToken,
        .name = "branches",
        .title = say("Branches", "分支"),
        .rowHeight = 26,
        .onKey = [this](const InputEvent& event, const BranchRow* current) { return handleKey(event, current); },
        .onClick = [&graph](const BranchRow& row) { graph.fold(BranchRow(row)); },
        .onDoubleClick = [this](const BranchRow& row) {
            const auto project = store->gitGraph->project();
            if (project && row.ref()) Checkout::checkOut(*store, *project, GitRef(*row.ref()));
        },
        .menu = [this](const BranchRow& row) { return row.ref() ? GraphMenus::ofRef(*store, *row.ref()) : Menu(); },
        .content = [this](const BranchRow& row, bool, bool) { return this->row(row); },
    };
    return VStack({.spacing = 0}, {
        inBox({.text = filter,
               .placeholder = say("Filter branches", "筛选分支"),
               .onMove = [&graph](int step) { graph.selectNext(step); },
               .onSubmit = [&graph] { goToFound(graph); }}).padding({.left = 8, .top = 8, .right = 8, .bottom = 2}),
        View(list).expand(),
    });
}

View BranchList::row(const BranchRow& row) const {
    GitGraphModel& graph = *store->gitGraph;
    const GitRef* ref = row.ref();
    const auto project = graph.project();
    const bool isNew = ref && ref->kind == GitRef::Kind::local && !ref->upstream &&
                       project && project->unpushed->contains(ref->target);
    return BranchRowView{
        .row = row,
        .distance = ref ? graph.distance(*ref) : Git::UpstreamDistance(),
        .neverPushed = isNew,
        .favorite = ref && graph.list->isFavorite(*ref),
        .showDate = width >= len(240),
    };
}

bool BranchList::handleKey(const InputEvent& event, const BranchRow* current) const {
    if (event.key == Key::Tab && event.mods & Mod::Shift) return false;      // back to the field
    const auto isOpen = current ? current->isOpen() : std::nullopt;
    if (isOpen && (event.key == Key::Return || event.key == (*isOpen ? Key::Left : Key::Right))) {
        store->gitGraph->fold(BranchRow(*current));
        return true;
    }
    switch (event.key) {
        case Key::Tab:
        case Key::Right: store->gitGraph->focusGraph(); return true;
        case Key::Space:
            if (event.mods) return false;
            if (current && current->ref()) store->gitGraph->toggleFavorite(GitRef(*current->ref()));
            return true;
        default: return false;
    }
}

}  // namespace qorv
