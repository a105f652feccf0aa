/*
 * Builds the rows for the programs and the proxy the app works with. Most of the menus have one
 * shape: an entry for no choice, what Installed found, the present command if it is not among
 * those, and a way to enter another. An absent optional stands for the first entry. Changes that
 * need more than writing a preference go through WiderSettings, EditorLauncher or the command line
 * installer. Handlers keep plain pointers to the store or references to its settings, so the store
 * must outlive the menus.
 */
#include "platform/desktop/edition.h"
#include "platform/files/paths.h"
#include "platform/processes/programs.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "platform/windows/panels.h"
#include "settings/ProjectSettings.h"
#include "settings/TerminalSettings.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/CommandLineTool.h"
#include "store/EditorLauncher.h"
#include "store/WiderSettings.h"
#include "store/assistant/Questions.h"
#include "terminal/Shell.h"
#include "themes/ChromeColors.h"
#include "ui/controls/BannerButton.h"
#include "ui/settings/Installed.h"
#include "ui/settings/Sections.h"
#include "ui/settings/SettingsRow.h"

#include <algorithm>

namespace qorv {

using namespace view;

namespace {

using Choose = std::function<void(std::optional<QString>)>;

QString notSet() { return say("Not set", "未设置"); }

// Nothing, what was found on this computer, the present command when it is none of that, and a way to type another one.
Menu commandMenu(const QString& none, Choices<QString> found, const std::optional<Choice<QString>>& now,
                 const Choose& choose, Action ask) {
    // Compares commands and not titles. With a and b found and c set, the menu lists a, b and c
    // with c checked; with b set nothing is added. The list is taken by value, so the caller's
    // copy does not grow.
    if (now && std::ranges::find(found, now->value, &Choice<QString>::value) == found.end()) found.push_back(*now);
    // Reduced to the command alone, to compare with each item's value. When nothing is set it is
    // empty, which equals the first item's value and checks it.
    const auto chosen = now ? std::optional(now->value) : std::nullopt;
    Menu menu{menuChoice({none, std::nullopt}, chosen, choose), MenuItem::separator()};
    for (const auto& [title, command] : found) menu.push_back(menuChoice({title, command}, chosen, choose));
    menu.push_back(MenuItem::separator());
    menu.push_back({.title = say("Custom Command…", "自定义命令…"), .run = std::move(ask)});
    return menu;
}

// Without the password, since others may see the screen. An address may come without "http://".
QString shownProxy(const QString& address) {
    // An address without a scheme gets "://" in front for the masking, and mid(3) takes those
    // three characters off again.
    return address.contains("://") ? maskPassword(address) : maskPassword("://" + address).mid(3);
}

// ---------------------------------------------------------------------------------------------------- Rows

View proxyRow(AppStore* store) {
    const auto proxy = store->settings.tools.networkProxy.get();
    const Choose choose = [store](const auto& chosen) { WiderSettings::setNetworkProxy(*store, chosen); };
    Menu menu{menuChoice({notSet(), std::nullopt}, proxy, choose)};
    // Only the title is masked; the item's value is the whole address, so picking it again writes
    // the proxy back unchanged.
    if (proxy) menu.push_back(menuChoice({shownProxy(*proxy), proxy}, proxy, choose));
    menu.push_back(MenuItem::separator());
    menu.push_back({.title = proxy ? say("Change Proxy…", "修改代理…") : say("Set Proxy…", "设置代理…"),
                    .run = [store] { WiderSettings::askForNetworkProxy(*store); }});
    return menuRow(say("Network proxy", "网络代理"), menu,
                   helpText(say("Fetch, pull and push of HTTPS and SSH remotes go through it", "HTTPS 和 SSH 远程的获取、拉取、推送都走这个代理")));
}

// The preference holds a whole editor while the menu deals in commands, so a choice has to be
// turned back into an editor.
View editorRow(AppStore* store) {
    const auto editor = store->settings.tools.editor.get();
    Choices<QString> found;
    for (const auto& [name, command] : Installed::shared().editors.get()) found.push_back({name, command});
    const auto now = editor ? std::optional(Choice<QString>{editor->name, editor->command}) : std::nullopt;
    const Choose choose = [store, editor](const auto& command) {
        const auto& editors = Installed::shared().editors.peek();
        // The projection wraps each command in an optional because the chosen command is one, and
        // both sides of the comparison need the same type.
        const auto known = std::ranges::find(editors, command, [](const auto& editor) { return std::optional(editor.command); });
        // Three cases: no command clears the preference, a detected command stores that editor
        // with its name, and any other can only be the present custom editor, which is kept. For
        // that last case the handler holds a copy of the editor.
        store->settings.tools.editor.set(!command ? std::nullopt : known == editors.end() ? editor : std::optional(*known));
    };
    const QString label = say("External editor", "外部编辑器");
    const QString keys = shownKeys(CommandKeys::shortcutLabel(*store, "file.openInEditor"));
    // The shortcut is added in brackets only if there is one; otherwise the label would end in an
    // empty pair.
    return menuRow(keys.isEmpty() ? label : fill(say("%1 (%2)", "%1（%2）"), label, keys),
                   commandMenu(notSet(), found, now, choose, [store] { EditorLauncher::editCustomCommand(*store); }));
}

// What a double click in the file tree opens.
struct TreeAppRow : Component {
    Provided<AppStore> store = {};
    State<QString> name = {};                      // of the chosen program, which its desktop entry tells

    View body();

   private:
    Task<> readName();
    void chooseFile();
};

View TreeAppRow::body() {
    auto& preference = store->settings.projects.treeOpenApp;
    const auto app = preference.get();
    const Choose choose = [&preference](const auto& chosen) { preference.set(chosen); };
    Menu menu{menuChoice({say("Show in Qorvel", "在 Qorvel 里查看"), std::nullopt}, app, choose), MenuItem::separator()};
    // The title uses the name that readName() fills in, so it can change shortly after the row
    // appears.
    if (app) menu.push_back(menuChoice({fill(say("Open in %1", "用 %1 打开"), name.get()), app}, app, choose));
    menu.push_back(MenuItem::separator());
    Menu programs;
    for (const auto& program : Installed::shared().programs.get())
        programs.push_back(menuChoice({shownPath(program.name), std::optional(program.path)}, app, choose));
    // The submenu is left out while no programs are known. The entry after it opens a file panel
    // and is there in either case.
    if (!programs.empty()) menu.push_back({.title = say("Choose App", "选择应用"), .items = std::move(programs)});
    menu.push_back({.title = say("Choose App…", "选择应用…"), .run = [this] { chooseFile(); }});
    // The task is keyed by the chosen program, so that another choice has its name read anew; no
    // choice counts as an empty key.
    return menuRow(say("Double-click in file tree", "双击文件树里的文件"), menu)
        .task(app.value_or(QString()), [this] { return readName(); });
}

Task<> TreeAppRow::readName() {
    const auto entry = store->settings.projects.treeOpenApp.peek();
    if (!entry) co_return;
    // The file's stem serves as the name until the entry has been read, and remains if no program
    // is found there.
    name = shownPath(stem(*entry));
    if (const auto program = co_await qorv::background([&] { return programAt(*entry); })) name = program->name;
}

// Also one that no menu of the desktop has, as a program in a folder of the user's.
void TreeAppRow::chooseFile() {
    const OpenPanel panel{.title = say("Choose the app a double-click in the file tree opens files in", "选择双击文件树里的文件时用来打开它的应用"),
                          .button = say("Choose", "选择"),
                          .start = "/usr/share/applications"};
    // The callback holds the store and not this row, which may be gone by the time the user
    // answers the panel.
    openPanel(panel, store->window, [store = &*store](const QStringList& chosen) {
        // An empty list means that nothing was chosen; the preference stays as it is.
        if (chosen.isEmpty()) return;
        spawn(store->weak_from_this(), [store, path = chosen.first()]() -> Task<> {
            // Checked in the background before anything is stored. A path that yields no program
            // only brings a message, and the earlier choice stays.
            const bool isProgram = co_await qorv::background([path] { return programAt(path).has_value(); });
            if (isProgram) store->settings.projects.treeOpenApp.set(path);
            else store->showToast(fill(say("%1 is no program", "%1 不是应用程序"), shownPath(lastName(path))));
        });
    });
}

// The menu of a preference that holds a command as it is typed.
Menu commandMenu(const QString& none, const QStringList& found, Observed<std::optional<QString>>& preference, Action ask) {
    Choices<QString> choices;
    // The command serves as both title and value, so a typed command appears in the menu exactly
    // as it is stored.
    for (const QString& command : found) choices.push_back({command, command});
    const auto now = preference.get();
    return commandMenu(none, choices, now ? std::optional(Choice<QString>{*now, *now}) : std::nullopt,
                       [&preference](const auto& chosen) { preference.set(chosen); }, std::move(ask));
}

// Uses the menu for typed commands: suggestions come from Installed, and askForAICommand() takes
// one that is not listed.
View assistantRow(AppStore* store) {
    return menuRow(say("AI command", "AI 命令"),
                   commandMenu(notSet(), Installed::shared().assistants, store->settings.tools.aiCommand,
                               [store] { askForAICommand(*store); }),
                   helpText(say("Writes commit messages (✨ by Commit) and reviews commits (a commit's menu). "
                                "It runs on this computer; Qorvel stores no keys",
                                "生成提交说明（提交按钮旁的 ✨）并审查提交（提交的右键菜单）。命令在本机运行，Qorvel 不保存任何密钥")));
}

View shellRow(AppStore* store) {
    return menuRow(say("Terminal shell", "终端 shell"),
                   commandMenu(fill(say("Automatic (%1)", "自动（%1）"), lastName(Shell::loginShell())), Installed::shared().shells,
                               store->settings.terminals.terminalShell, [store] { WiderSettings::askForTerminalShell(*store); }),
                   helpText(say("New terminals run it; repositories on another computer use the shell there",
                                "新开的终端用它；其他电脑上的仓库用那边的 shell")));
}

View commandLineRow(AppStore* store) {
    const auto install = [store] {
        // Writes the result into the flag that this row reads, so the button can give way to the
        // text without another look at the computer.
        installCommandLineTool(*store, [](bool installed) { Installed::shared().commandLineTool.set(installed); });
    };
    return settingsRow(say("Command line", "命令行"),
                       Installed::shared().commandLineTool
                           ? Text(say("qorvel is installed", "已安装 qorvel 命令")).font(pt(13)).color(chrome().textSecondary)
                           : View(BannerButton{.title = say("Install qorvel Command…", "安装 qorvel 命令…"), .action = install}),
                       helpText(say("qorvel [folder] in a terminal opens the folder's repositories in a window of their own",
                                    "在终端中输入 qorvel [文件夹]，在单独的窗口中打开其中的仓库")));
}

}  // namespace

View ToolsSection::body() {
    // This edition gets the proxy row alone; the rows for editors, assistants, shells and the
    // command line tool are not even built.
    if (edition() == Edition::appStore) return settingsRows({proxyRow(store)});
    return settingsRows({
        proxyRow(store),
        editorRow(store),
        TreeAppRow{},
        assistantRow(store),
        shellRow(store),
        commandLineRow(store),
    });
}

}  // namespace qorv
