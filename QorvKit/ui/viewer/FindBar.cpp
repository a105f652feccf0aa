/*
 * Builds the find bar on top of the viewer's find model, which holds the query, the count and the
 * current index. The search box edits the query, a change of it calls update(true), and counter()
 * shows what the model then holds. Arrows, Return and the buttons all step through the same model.
 * The counter is also read out after a pause, by a timer kept in the bar.
 */
#include "ui/viewer/FindBar.h"

#include "model/Find.h"
#include "model/ViewerModel.h"
#include "platform/input/input.h"
#include "platform/input/keys.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/SearchBox.h"
#include "view/access.h"

namespace qorv {

using namespace view;

// Asks the event being handled; without one, Shift counts as not held and a submit steps forward.
static bool isShiftHeld() {
    const auto* event = currentEvent();
    return event && event->mods.testFlag(Mod::Shift);
}

View FindBar::body() {
    auto& c = chrome();
    auto button = [](const char* symbol, const QString& title, const QString& keys, Action action) {
        const QString help = title + " (" + shownKeys(keys) + ')';
        return IconButton{.symbol = symbol, .help = help, .size = 11, .action = std::move(action)};
    };
    auto& viewer = *store->viewer;
    // Only the direction of a move counts: -3 goes back by one match, and 0 goes forward. The
    // focus callback takes the viewer itself instead of the bar, so it does not depend on the bar
    // when it runs.
    return View(SearchBox{
        .text = viewer.find->query,
        .placeholder = say("Find in file", "在文件中查找"),
        .size = 13,
        .focusToken = viewer.find->focusToken,
        .onMove = [this](int step) { store->viewer->find->step(step < 0 ? -1 : 1); },
        .onSubmit = [this] { store->viewer->find->step(isShiftHeld() ? -1 : 1); },
        .onCancel = [this] { store->viewer->find->close(); },
        .onFocusChange = [viewer = store->viewer](bool has) { viewer->find->hasKeyboard = has; },
        .beside = {
            counter(),
            button("chevron.up", say("Previous", "上一个"), "⇧⌘G", [this] { store->viewer->find->step(-1); }),
            button("chevron.down", say("Next", "下一个"), "⌘G", [this] { store->viewer->find->step(1); }),
            button("xmark", say("Close", "关闭"), "⎋", [this] { store->viewer->find->close(); }),
        },
    }).padding(12, 0).frame({.height = len(34)}).background(c.panel)
        .overlay(Fill(c.hairline).frame({.height = 1}), Align::Bottom)
        .onChange(*store->viewer->find->query, [this] { store->viewer->find->update(true); });
}

View FindBar::counter() {
    auto& c = chrome();
    auto& viewer = *store->viewer;
    if (viewer.find->query->isEmpty()) return nothing;
    // A count of 0 under a query that is not empty means no results. At index 3 of 12 the bar
    // shows "3/12" and the spoken text is "Match 3 of 12".
    int count = viewer.find->count;
    QString text = count ? QString("%1/%2").arg(*viewer.find->index).arg(count) : say("No results", "无结果");
    const QString heard = count ? fill(say("Match %1 of %2", "第 %1 处，共 %2 处"), *viewer.find->index, count) : text;
    const auto tell = [this, heard] {              // not between two letters, which are read out themselves
        *telling = after(std::chrono::milliseconds(600), alive([this, heard] { announce(store->window, heard); }));
    };
    return Text(text).font(pt(11), Regular, Design::Rounded).color(count ? c.textTertiary : c.removed).rigid()
        .onAppear(tell).onChange(heard, tell);
}

}  // namespace qorv
