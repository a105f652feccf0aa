#include "app/MenuBar.h"

#include "model/Find.h"
#include "model/ViewerModel.h"
#include "platform/input/input.h"
#include "platform/tasks/timers.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/focus.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/Stepping.h"
#include "store/Undo.h"
#include "store/terminals/TerminalManager.h"

namespace qorv {

namespace {

// An item that is in no command table: its keys are fixed.
struct FixedItem {
    QString title;                                 // empty: a line between others
    Chord keys = {};
    Action run = {};
    std::function<bool()> enabled = {};            // none: always
};
using FixedItems = std::vector<FixedItem>;
const FixedItem line;

FixedItems programItems(AppStore& store, const ProgramActions& program) {
    return {
        {say("About Qorvel", "关于 Qorvel"), {}, program.showAbout},
        line,
        {say("Settings…", "设置…"), {",", Mod::Command}, [&store] { store.showPopup(Popup::settings); }},
        line,
        {say("Quit Qorvel", "退出 Qorvel"), {"q", Mod::Command}, program.quit},
    };
}

// ---------------------------------------------------------------------------------------------------- Edit

bool isInTerminal(const AppStore& store) { return store.terminals->focusedID.peek().has_value(); }

// What was typed comes first: in the text field or the code editor that has the keyboard. Only then what was done last.
FixedItem undoItem(AppStore& store) {
    // A terminal cannot undo, and a disabled item would pass the keys on: Ctrl+Z suspends the program.
    const Chord keys = isInTerminal(store) ? Chord() : Chord{"z", Mod::Command};
    const bool typed = canPerform(focusedView(store.window), StandardEdit::Undo);
    const UndoItem* done = Undo::nextUndo(store);
    if (!typed && !isInTerminal(store) && !done && Undo::isBehindCommit(store))
        return {say("Undo", "撤销"), keys, [&store] { Undo::undo(store); }};
    if (typed || isInTerminal(store) || !done) {
        return {say("Undo", "撤销"), keys, [&store] { perform(focusedView(store.window), StandardEdit::Undo); },
                [typed] { return typed; }};
    }
    constexpr int most = 60;                       // a name may be endless
    const QString whole = Undo::summaryWithPlace(store, *done);
    const QString what = whole.size() > most ? firstCharacters(whole, most) + u'…' : whole;
    return {fill(say("Undo: %1", "撤销：%1"), what), keys, [&store] { Undo::undo(store); }};
}

// Ctrl+Z that is held, or pressed again and again, is meant for what was typed. So it stops where the text is as it was, and does
// not go on to what was done before, perhaps in another repository.
FixedItem undoByKey(AppStore& store) {
    static double lastInText = 0;
    constexpr double pause = 3;
    FixedItem item = undoItem(store);
    const bool isInText = canPerform(focusedView(store.window), StandardEdit::Undo);
    item.run = [&store, isInText, run = item.run] {
        const bool isHeld = currentEvent() && currentEvent()->repeat;
        const bool goesOn = lastInText > keyboardMovedByUser() && seconds() - lastInText < pause;
        if (isInText || goesOn) lastInText = seconds();
        if (isInText || (!isHeld && !goesOn)) return run();
        if (goesOn) Undo::offerNext(store);
    };
    return item;
}

FixedItem editItem(AppStore& store, const QString& title, const Chord& keys, StandardEdit edit) {
    return {title, keys, [&store, edit] { perform(focusedView(store.window), edit); },
            [&store, edit] { return canPerform(focusedView(store.window), edit); }};
}

// Their keys reach the view with the keyboard by themselves.
FixedItems standardEditItems(AppStore& store) {
    return {
        editItem(store, say("Redo", "重做"), {"z", Mod::Shift | Mod::Command}, StandardEdit::Redo),
        line,
        editItem(store, say("Cut", "剪切"), {"x", Mod::Command}, StandardEdit::Cut),
        editItem(store, say("Copy", "复制"), {"c", Mod::Command}, StandardEdit::Copy),
        editItem(store, say("Paste", "粘贴"), {"v", Mod::Command}, StandardEdit::Paste),
        editItem(store, say("Select All", "全选"), {"a", Mod::Command}, StandardEdit::SelectAll),
    };
}

FixedItems findItems(AppStore& store) {
    return {
        {say("Find…", "查找…"), {"f", Mod::Command}, [&store] { store.viewer->find->show(); }},
        {say("Find Next", "查找下一个"), {"g", Mod::Command}, [&store] { store.viewer->find->step(1); }},
        {say("Find Previous", "查找上一个"), {"g", Mod::Shift | Mod::Command}, [&store] { store.viewer->find->step(-1); }},
    };
}

// What Ctrl+W closes: the terminal tab, popup or file that its user is in. None: the window.
Action closing(AppStore& store) {
    if (isInTerminal(store)) return buildCommand("term.close", store)->action;
    if (store.popup.peek()) return [&store] { store.closePopup(true); };
    if (store.viewer->request.peek()) return [&store] { Stepping::closeViewer(store); };
    return {};
}

// In no menu, though their keys work.
FixedItems hiddenItems(AppStore& store) {
    const Mods mods = Mod::Control | Mod::Option | Mod::Shift;
    return {
        {"Close", {"w", Mod::Command}, closing(store)},
        {"Next Change", {keyCharacter(Key::Down), mods}, [&store] { Stepping::stepDifference(store, 1); }},
        {"Previous Change", {keyCharacter(Key::Up), mods}, [&store] { Stepping::stepDifference(store, -1); }},
    };
}

// ---------------------------------------------------------------------------------------------------- Window

// Held, the key that has closed a file would close the window as well.
void close(AppStore& store) {
    if (!currentEvent() || !currentEvent()->repeat) store.window->close();
}

FixedItems windowItems(AppStore& store, const ProgramActions& program) {
    return {
        {say("Minimize", "最小化"), {"m", Mod::Command}, [&store] { store.window->showMinimized(); }},
        {say("Maximize", "最大化"), {}, [&store] { store.window->toggleZoom(); }},
        {store.isFullScreen.peek() ? say("Exit Full Screen", "退出全屏") : say("Enter Full Screen", "进入全屏"),
         {"f", Mod::Control | Mod::Command},
         [&store] { store.window->setFullScreen(!store.isFullScreen.peek()); }},
        line,
        {say("Main Window", "主窗口"), {}, program.showMainWindow},
        line,
        {say("Close Window", "关闭窗口"), closing(store) ? Chord() : Chord{"w", Mod::Command}, [&store] { close(store); }},
    };
}

// ---------------------------------------------------------------------------------------------------- Menus

void append(Menu& menu, const FixedItems& items, const AppStore& store) {
    for (const auto& item : items) {
        const Chord keys = keysToPress(item.keys, store.window);
        menu.push_back({.title = item.title, .run = item.run, .enabled = item.enabled,
                        .keys = keys.key.isEmpty() ? QString() : shownKeys(keys)});
    }
}

Menu editMenu(AppStore& store) {
    Menu menu;
    append(menu, {undoItem(store)}, store);
    append(menu, standardEditItems(store), store);
    menu.push_back(MenuItem::separator());
    append(menu, findItems(store), store);
    return menu;
}

Menu windowMenu(AppStore& store, const ProgramActions& program) {
    Menu menu;
    append(menu, windowItems(store, program), store);
    menu.push_back(MenuItem::separator());
    std::ranges::move(qorv::windowItems(), std::back_inserter(menu));
    return menu;
}

}  // namespace

Menu menuBar(AppStore& store, const ProgramActions& program) {
    using Group = AppCommand::Group;
    const auto commands = [&](Group group) {
        return MenuItem{.title = AppCommand::groupTitle(group), .items = CommandKeys::commandMenu(store, group)};
    };
    Menu own;
    append(own, programItems(store, program), store);
    Menu bar = {
        {.title = "Qorvel", .items = own},
        commands(Group::file),
        {.title = say("Edit", "编辑"), .items = editMenu(store)},
        commands(Group::view),
        commands(Group::navigate),
        commands(Group::git),
        commands(Group::terminal),
        {.title = say("Window", "窗口"), .items = windowMenu(store, program)},
    };
    for (size_t i = 0; i < bar.size(); i++) bar[i].letter = QLatin1String("QFEVNGTW")[i];
    std::erase_if(bar, [](const MenuItem& menu) { return menu.items.empty(); });   // an edition may have no terminals
    return bar;
}

std::optional<KeyCommand> commandForKeys(const Chord& keys, AppStore& store, const ProgramActions& program) {
    const auto menus = {programItems(store, program), {undoByKey(store)}, findItems(store), windowItems(store, program),
                        hiddenItems(store)};
    for (const auto& items : menus) {
        for (const auto& item : items) {
            if (!item.keys.key.isEmpty() && item.keys == keys) return KeyCommand{!item.enabled || item.enabled(), item.run};
        }
    }
    return CommandKeys::commandForKeys(store, keys);
}

}  // namespace qorv
