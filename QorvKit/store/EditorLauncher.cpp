/*
 * Builds a command line from the chosen editor's command and starts it as a separate process.
 * openFile and openFolder turn away what is remote or gone, then go on to launch(), or to
 * chooseEditor() with themselves as the next step when no editor is kept. launch() has typed text
 * saved before the editor starts, and shows a failure in a dialog that leads back to
 * chooseEditor(). The choice is read from the shared settings at each use, so a change counts from
 * the next call on. openWithTreeApp goes its own way, with a program from another setting.
 */
#include "store/EditorLauncher.h"

#include "canvas/CodeScrollContainer.h"
#include "model/Project.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/desktop/edition.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/process.h"
#include "platform/processes/programs.h"
#include "platform/tasks/briefly.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "platform/windows/panels.h"
#include "settings/ProjectSettings.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"

#include <algorithm>

namespace qorv::EditorLauncher {

namespace {

// Decides nothing but the title of the failure dialog.
enum class Opened { File, Project };

std::optional<ExternalEditor> chosenEditor() { return Settings::shared().tools.editor; }

void keepEditor(const ExternalEditor& editor) {
    Settings::shared().tools.editor.set(editor);
}

// Where the user is in this file, if it is the one on screen.
LinePosition placeIn(const AppStore& store, const Location& root, const QString& path) {
    const ViewerModel& viewer = *store.viewer;
    const auto& shown = viewer.request.peek();
    // The root has to match as well, since two repositories may hold the same path. For a file
    // that isn't shown, the place is a default LinePosition.
    const bool isShown = shown && shown->root == root && shown->path == path;
    return isShown ? viewer.placeLookedAt() : LinePosition();
}

QString openTitle(const QString& in, const QString& without) {
    const auto editor = chosenEditor();
    // A custom command may have ended up without a name; the general title serves then, as it does
    // when no editor is chosen.
    return editor && !editor->name.isEmpty() ? fill(in, editor->name) : without;
}

void showFailure(AppStore& store, const QString& name, const QString& output, Opened opened) {
    const QString title = opened == Opened::File ? say("Could not open the file in %1", "没能在 %1 中打开文件")
                                                 : say("Could not open the project in %1", "没能在 %1 中打开项目");
    store.presentDialog({.style = DialogRequest::Style::caution,
                         .symbol = "exclamationmark.triangle",
                         .title = fill(title, name),
                         .message = say("The editor command failed:", "编辑器命令失败了："),
                         .output = output,
                         .confirmTitle = say("Change Editor…", "更换编辑器…"),
                         .cancelTitle = say("Close", "关闭"),
                         .onConfirm = [&store] { chooseEditor(store); }});
}

// The program's own words come first. Without them the signal is told, and failing that the
// status: a silent exit with 3 reads "… exited with status 3."
QString problemOf(const QString& program, const process::Exit& exit, const QByteArray& errors) {
    const QString text = trimmedText(errors);
    if (!text.isEmpty()) return text;
    if (exit.signal) return fill(say("%1 was ended by signal %2.", "%1 被信号 %2 终止。"), program, exit.signal);
    return fill(say("%1 exited with status %2.", "%1 退出，状态码 %2。"), program, exit.status);
}

// The editor lives on after us. Its end is told only when it was a bad one.
void launch(AppStore& store, const ExternalEditor& editor, const std::optional<QStringList>& words, const QString& folder,
            Opened opened) {
    // No words could be made of the command, so the command itself is shown in place of an output,
    // for the user to see what has to change.
    if (!words) return showFailure(store, editor.name, editor.command, opened);
    store.viewer->typed->userLeft();
    const auto tell = [&store, editor, opened](const QString& problem) { showFailure(store, editor.name, problem, opened); };
    // The editor may run longer than the store lives. `tell` holds a plain reference to the store,
    // so it is bound to it weakly here.
    const std::function<void(QString)> report = weakly(store.shared_from_this(), tell);
    spawn(store.weak_from_this(), [&store, words, folder, report]() -> Task<> {
        // Awaited before the program starts, so that the editor finds on disk what was typed here.
        co_await store.viewer->typed->saveWhole(Location::folder(folder), std::chrono::seconds(0));
        const QString program = words->first();
        const auto ended = [program, report](const process::Exit& exit, const QByteArray& errors) {
            // A default Exit stands for a good end. It is passed over even when the program has
            // written to its error output.
            if (exit != process::Exit()) report(problemOf(program, exit, errors));
        };
        // The search and the start run in the background, with copies of what they need. The text
        // that comes back is empty when the program has started; a bad end after that arrives
        // through `ended` instead.
        const QString problem = co_await background([=] {
            const Environment environment = processEnvironment(2);
            const auto found = findExecutable(program, environment);
            if (!found) return fill(say("%1 was not found.", "找不到 %1。"), program);
            try {
                process::launch({.program = *found, .args = words->mid(1), .folder = folder, .environment = environment}, ended);
                return QString();
            } catch (const Error& error) {
                return error.text;
            }
        });
        if (!problem.isEmpty()) report(problem);
    });
}

void presentEditors(AppStore& store, const QList<ExternalEditor>& editors, const Action& then) {
    QList<DialogRequest::Choice> choices;
    for (const ExternalEditor& editor : editors) {
        // Below the name stands the program, the first word of the command, or nothing if the
        // command can't be split.
        choices.append({editor.name, ExternalEditor::splitWords(editor.command).value_or(QStringList()).value(0)});
    }
    // Has to stay the last one: its index is then editors.size(), by which onConfirm knows it.
    // With three editors, choices 0 to 2 are theirs and 3 is the custom command.
    choices.append({say("Custom Command…", "自定义命令…"), say("For any editor that opens a file at a line from the command line",
                                                          "适用于任何能用命令行打开文件并跳到指定行的编辑器")});
    const auto chosen = chosenEditor();
    // Found by command, not by name. A custom command that matches none of the editors leaves the
    // first row picked.
    const auto current = std::ranges::find(editors, chosen ? chosen->command : QString(), &ExternalEditor::command);
    store.presentDialog(
        {.style = DialogRequest::Style::info,
         .symbol = "square.and.pencil",
         .title = say("Open files in which editor?", "用哪个编辑器打开文件？"),
         .message = say("The file on screen opens there, at the line you are on. You can change it in Settings.",
                        "当前文件会在这里选的编辑器中打开，并跳到你所在的行。之后可以在设置里更改。"),
         .confirmTitle = then ? say("Open", "打开") : say("Choose", "选择"),
         .cancelTitle = say("Cancel", "取消"),
         .choices = choices,
         .choice = current == editors.end() ? 0 : int(current - editors.begin()),
         .onConfirm = [&store, editors, then](const DialogRequest::Answer& answer) {
             if (answer.choice >= editors.size()) return editCustomCommand(store, then);
             keepEditor(editors[answer.choice]);
             if (then) then();
         }});
}

}  // namespace

void openShownFile(AppStore& store) {
    const auto request = store.viewer->request.peek();
    if (!request) return;
    openFile(store, request->root, request->path, placeIn(store, request->root, request->path));
}

void openFile(AppStore& store, const Location& root, const QString& path, LinePosition place) {
    if (root.isRemote())
        return store.showToast(say("A file on another computer can't be opened in an editor here", "另一台电脑上的文件不能在这里用编辑器打开"));
    const QString file = join(root.path(), path);
    // If briefly() brings no answer, the file is taken to be there, so that a slow disk doesn't
    // lead to a false message.
    if (!briefly([file] { return files::exists(file); }).value_or(true))
        return store.showToast(fill(say("%1 is not in the working tree", "工作区里没有 %1"), shownPath(lastName(path))));
    const auto editor = chosenEditor();
    // Comes back to the start of this function with the same place once an editor is kept. The
    // file is then looked for again, as it may have gone while the dialog was open.
    if (!editor) return chooseEditor(store, [=, &store] { openFile(store, root, path, place); });
    // Columns are counted from 0 here and from 1 in the command: column 4 is handed over as 5.
    const auto words = ExternalEditor::arguments(editor->command, file, LineNumber::ofIndex(place.line), place.column + 1);
    launch(store, *editor, words, root.path(), Opened::File);
}

void openFolder(AppStore& store, const Project& project) {
    const Location folder = project.url;
    if (folder.isRemote())
        return store.showToast(say("A folder on another computer can't be opened in an editor here", "另一台电脑上的文件夹不能在这里用编辑器打开"));
    if (!briefly([=] { return files::exists(folder.path()); }).value_or(true))
        return store.showToast(fill(say("The folder %1 is gone", "文件夹 %1 不存在了"), folder.name()));
    const auto editor = chosenEditor();
    if (!editor) {
        // Keeps the id and not the project, which may be gone by the time an editor is chosen.
        // Nothing is opened then.
        return chooseEditor(store, [&store, id = project.id] {
            if (const Project* kept = store.project(id)) openFolder(store, *kept);
        });
    }
    launch(store, *editor, ExternalEditor::folderArguments(editor->command, folder.path()), folder.path(), Opened::Project);
}

void addMenuItem(AppStore& store, Menu& menu, const Location& root, const QString& path) {
    if (edition() == Edition::appStore || root.isRemote()) return;
    // The place is read when the item is picked, not when the menu is built.
    menu.push_back({.title = openInTitle(), .run = [=, &store] { openFile(store, root, path, placeIn(store, root, path)); }});
}

QString openInTitle() { return openTitle(say("Open in %1", "在 %1 中打开"), say("Open in Editor…", "在编辑器中打开…")); }

QString openProjectTitle() {
    return openTitle(say("Open Project in %1", "在 %1 中打开项目"), say("Open Project in Editor…", "在编辑器中打开项目…"));
}

// Looks for installed editors in the background, then shows the list, or goes straight to the
// custom command when there are none. `then` is handed on and runs after an editor has been kept;
// cancelling drops it.
void chooseEditor(AppStore& store, Action then) {
    spawn(store.weak_from_this(), [&store, then]() -> Task<> {
        const QList<ExternalEditor> editors = co_await background([] { return ExternalEditor::detect(); });
        if (editors.isEmpty())
            editCustomCommand(store, then);
        else
            presentEditors(store, editors, then);
    });
}

void editCustomCommand(AppStore& store, Action then) {
    const ExternalEditor current = chosenEditor().value_or(ExternalEditor());
    store.presentDialog(
        {.style = DialogRequest::Style::info,
         .symbol = "terminal",
         .title = say("Editor command", "编辑器命令"),
         .message = say("The command that opens a file at a line. Qorvel fills in {file}, {line} and {column}; a program that is "
                        "not in a standard place is looked up in your shell's PATH.",
                        "用来打开文件并跳到指定行的命令。Qorvel 会把 {file}、{line} 和 {column} 换成文件路径、行号和列号；不在常用位置的程序会按你的 "
                        "shell 的 PATH 查找。"),
         .confirmTitle = then ? say("Open", "打开") : say("Save", "保存"),
         .cancelTitle = say("Cancel", "取消"),
         .input = DialogRequest::Input{.placeholder = "goland --line {line} --column {column} {file}",
                                       .text = current.command,
                                       .problem = ExternalEditor::problem},
         .onConfirm = [current, then](const DialogRequest::Answer& answer) {
             const QString& command = answer.text;
             // An unchanged command keeps the name it had, such as that of a detected editor; a
             // changed one gets a name made from the command. The text arrives trimmed and has
             // passed ExternalEditor::problem.
             keepEditor({command == current.command ? current.name : ExternalEditor::nameOf(command), command});
             if (then) then();
         }});
}

bool openWithTreeApp(AppStore& store, const Location& file) {
    const auto entry = Settings::shared().projects.treeOpenApp.peek();
    if (!entry || file.isRemote()) return false;
    const auto program = programAt(*entry);
    // The setting may outlast the program. The user is told, and false lets the caller show the
    // file itself.
    if (!program) {
        store.showToast(fill(say("%1 is not there any more: choose another app in Settings", "找不到 %1，请在设置里重新选择应用"),
                             stem(*entry)));
        return false;
    }
    if (!openWith(*program, {file.path()}))
        store.showToast(fill(say("%1 could not open %2", "%1 无法打开 %2"), program->name, file.name()));
    // Also after a failed start: the toast has told of it, and false would make the caller show
    // the file on top.
    return true;
}

}  // namespace qorv::EditorLauncher
