/*
 * Shows the quick-open popup: a search field with tabs, the list of matches or a message, and a
 * foot with key hints. The state lives in the store's QuickOpenModel. Typing, arrow keys, Tab,
 * tabs and clicks call the model, and the view is drawn from the scope, query, items and problem
 * found there. The model must exist while this view is built, as it is used without a test.
 */
#include "ui/popups/QuickOpenView.h"

#include "platform/text/language.h"
#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PickList.h"
#include "ui/controls/SearchBox.h"
#include "ui/controls/Spinner.h"
#include "ui/popups/Hint.h"
#include "ui/popups/ScopeTab.h"
#include "view/access.h"

namespace qorv {

using namespace view;
using Scope = QuickOpenModel::Scope;

static QString promptFor(Scope scope) {
    switch (scope) {
        case Scope::all: return say("Search files and actions", "搜索文件和操作");
        case Scope::files: return say("Go to file — try abbreviations like \"mavm\"", "查找文件 — 支持缩写，例如 mavm");
        case Scope::actions: return say("Find an action", "查找操作");
        case Scope::recent: return say("Recent files", "最近的文件");
        case Scope::branches: return say("Compare the working tree with a branch, tag or commit", "将工作区与分支、标签或提交比较");
        case Scope::stashes: return say("Stashes", "贮藏列表");
    }
    // The switch has no default, so compilers can warn when a scope is added without a prompt.
    return {};
}

// The order of the tests decides which message wins. A problem comes before all else, even while
// reading still goes on.
static QString emptyText(const QuickOpenModel& model) {
    const bool reads = model.isIndexing;
    if (!model.problem->isEmpty()) return model.problem;
    // Branches are answered before the query is looked at, so a query without a match still brings
    // the hint that a commit hash can be typed.
    if (*model.scope == Scope::branches)
        return reads ? say("Reading branches…", "正在读取分支…") : say("No branches · type a commit hash", "没有分支 · 可输入提交哈希");
    // Tested before the query, so that a list still being read is not reported as "Nothing found".
    if (reads) return *model.scope == Scope::stashes ? say("Reading stashes…", "正在读取贮藏…") : say("Indexing files…", "正在索引文件…");
    if (!model.query->isEmpty()) return say("Nothing found", "没有找到");
    return *model.scope == Scope::stashes ? say("No stashes", "没有贮藏") : say("Type to search", "输入以搜索");
}

View QuickOpenView::body() {
    auto& model = *store->quickOpen;
    const QString message = emptyText(model);
    // The message is captured by value, so what is announced is the text that this build shows.
    const auto tell = [this, message] { announce(store->window, message); };
    const bool hasFailed = !model.problem->isEmpty();
    // Announced when it appears and again when its text changes, since focus stays in the field. A
    // problem may take three lines, other messages one.
    View words = Text(message).font(pt(12.5)).color(hasFailed ? chrome().removed : chrome().textTertiary).lines(hasFailed ? 3 : 1)
        .expandWidth().padding(16, 0).frame({.height = len(76)}).onAppear(tell).onChange(message, tell);
    // List and message can stand together: if a problem arises while there are items, the list
    // stays and the message comes below it.
    return VStack({.spacing = 0}, {
        head(),
        Fill(chrome().hairline).frame({.height = 1}),
        model.items->isEmpty() ? nothing : list(),
        model.items->isEmpty() || hasFailed ? words : nothing,
        foot(),
    });
}

View QuickOpenView::head() const {
    // The handlers below keep this plain pointer, so the model has to outlive them.
    auto* model = store->quickOpen.get();
    const auto tab = [model](const QString& title, Scope scope) {
        return ScopeTab(title, *model->scope == scope, [model, scope] { model->setScope(scope); });
    };
    // Goes by the order of the enumerators: all, files and actions must stand before the scopes
    // that have no tabs.
    const bool hasTabs = *model->scope <= Scope::actions;
    View tabs = HStack({.spacing = 2}, {
        tab(say("All", "全部"), Scope::all),
        tab(say("Files", "文件"), Scope::files),
        tab(say("Actions", "操作"), Scope::actions),
    });
    // Text typed goes through setQuery and not straight into the query, so the model learns of
    // each edit.
    return View(SearchBox{
        .text = Binding<QString>([model] { return model->query.get(); }, [model](const QString& text) { model->setQuery(text); }),
        .placeholder = promptFor(model->scope),
        .size = 16,
        .focusToken = model->focusToken,
        .onMove = [model](int step) { model->moveSelection(step); },
        .onSubmit = [model] { model->activateSelected(); },
        .onCancel = [this] { store->closePopup(true); },
        .onTab = [model](bool back) { model->cycleScope(back ? -1 : 1); },
        .beside = {Busy{.isBusy = model->isIndexing, .size = 14}, hasTabs ? tabs : nothing},
    }).padding(16, 0).frame({.height = len(52)});
}

View QuickOpenView::list() const {
    auto* model = store->quickOpen.get();
    // The callbacks look a row up in the model when they are called and hold no copy of the items.
    // A row must therefore be below the current item count.
    return PickList{
        .count = int(model->items->size()),
        .id = [model](int row) { return Id(QuickOpenModel::idOf(model->items.peek()[row])); },
        .selected = model->selected,
        .of = model->generation.get(),
        .content = [this, model](int row, bool) { return QuickOpenRow(model->items.peek()[row], *store); },
        .onClick = [model](int row, Click) { model->activate(row); },
    };
}

View QuickOpenView::foot() const {
    Views hints{Hint("↑↓", say("Navigate", "选择"))};
    switch (*store->quickOpen->scope) {
        case Scope::branches:
            hints.push_back(Hint("↩", say("Compare", "比较")));
            return hintsFoot(hints, say("Branches compare from where they forked from HEAD · or type a commit",
                                        "分支从与 HEAD 的分叉点开始比较 · 也可输入提交哈希"));
        case Scope::stashes:
            hints.push_back(Hint("↩", say("View", "查看")));
            return hintsFoot(hints, say("Apply, pop or drop it from the bar over the list", "在列表上方的横条里应用、弹出或删除"));
        // Covers all, files, actions and recent, where Return opens the item.
        default:
            hints.push_back(Hint("↩", say("Open", "打开")));
            hints.push_back(Hint("⇥", say("Switch tab", "切换标签")));
            return hintsFoot(hints, say("Tip: add :42 to jump to a line", "提示：末尾加 :42 可直接跳到该行"));
    }
}

}  // namespace qorv
