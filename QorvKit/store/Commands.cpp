/*
 * Defines the commands in one constant table and turns its rows into AppCommands for a given
 * store. Rows hold plain function pointers; forProject and forStatus wrap those that need a single
 * repository or a status that has been read. isOffered filters the rows by edition, and build
 * binds the rest to the store through a weak pointer, so that a command kept by a menu does
 * nothing once the store is gone. Titles and default keys are worked out anew on each build, while
 * the user's own keys are laid over them elsewhere, by command id.
 */
#include "markdown/MarkdownMode.h"
#include "model/BlameColumn.h"
#include "model/Following.h"
#include "model/MarkdownPanes.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/desktop/edition.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/windows/appearance.h"
#include "remote/SSHConnection.h"
#include "settings/ChangesSettings.h"
#include "settings/LookSettings.h"
#include "settings/ProjectSettings.h"
#include "settings/ViewerSettings.h"
#include "settings/WindowLayout.h"
#include "store/AddingProjects.h"
#include "store/AppCommand.h"
#include "store/AppStore.h"
#include "store/Comparisons.h"
#include "store/DeletingFiles.h"
#include "store/EditorLauncher.h"
#include "store/FolderAccess.h"
#include "store/Groups.h"
#include "store/History.h"
#include "store/LateDialogs.h"
#include "store/Regions.h"
#include "store/RollingBack.h"
#include "store/SavedProjects.h"
#include "store/SelectedRow.h"
#include "store/Stepping.h"
#include "store/Tabs.h"
#include "store/Undo.h"
#include "store/ViewedFile.h"
#include "store/Viewing.h"
#include "store/WiderSettings.h"
#include "store/assistant/Review.h"
#include "store/branches/Branches.h"
#include "store/branches/Checkout.h"
#include "store/branches/RemotesEditor.h"
#include "store/committing/Amending.h"
#include "store/committing/CommitProblems.h"
#include "store/committing/Committing.h"
#include "store/export/MarkdownExport.h"
#include "store/graph/GraphPopup.h"
#include "store/hosts/AddingOverSSH.h"
#include "store/rewriting/Operations.h"
#include "store/search/Search.h"
#include "store/stashes/Stashes.h"
#include "store/sync/Fetching.h"
#include "store/sync/Pulling.h"
#include "store/sync/Pushing.h"
#include "store/terminals/TerminalManager.h"

namespace qorv {

namespace {

using Group = AppCommand::Group;
using Preset = WindowLayout::Preset;
using Region = WindowLayout::Region;
using Scope = QuickOpenModel::Scope;

// ---------------------------------------------------------------------------------------------------- Tests

// A window that is gone has nothing open.
bool showsMarkdown(const AppStore* store) { return store && store->viewer->markdown->mode.get().has_value(); }
// Like the other tests here, it takes a pointer that may be null, because build calls it with
// whatever is left of a weak pointer.
bool canShowBothSides(const AppStore* store) { return store && !store->viewer->isNarrow; }
bool showsFile(const AppStore* store) { return store && store->viewer->request; }
bool showsTabs(const AppStore* store) { return store && Regions::showsProjectTabs(*store); }
// Also stands in for a missing test in the rows of the git group; see build.
bool hasProject(const AppStore* store) { return store && store->selectedProject(); }
bool hasWaiting(const AppStore* store) { return store && !store->lateDialogs->waiting->isEmpty(); }
// Two sources count: a recorded step that can be taken back, and the state that isBehindCommit
// reports. Either one enables the command.
bool canUndo(const AppStore* store) { return store && (Undo::nextUndo(*store) || Undo::isBehindCommit(*store)); }

// ---------------------------------------------------------------------------------------------------- Longer actions

void save(AppStore& store) {
    // There are three outcomes: an open editor is saved; without one, the reason for being
    // read-only is shown; and with neither, nothing happens.
    if (const auto& editor = store.viewer->editor) {
        // Saving by hand tries the host anew, whatever failed before.
        if (const auto host = editor->root.sshTarget()) SSHConnection::connection(*host).clearFailure();
        // This answer means that the save has been put off by other work in the repository. The
        // user is told what it waits for, since otherwise nothing would show that the text is not
        // saved yet.
        if (store.viewer->typed->save() == TextState::waits) {
            const QString reason = RepositoryWork::of(editor->root)->whatKeepsStill();
            store.showToast(fill(say("Saved as soon as “%1” has ended", "“%1”结束后就会保存"), reason));
        }
    } else if (const auto& reason = store.viewer->readOnlyReason.peek()) {
        store.showToast(*reason);
    }
}

void toggleFlatList(AppStore& store) { store.settings.changes.flatList.set(!store.settings.changes.flatList.peek()); }

void switchAppearance(AppStore& store) {
    // Starts from the appearance that is in effect, not from the stored setting, so the switch
    // goes to the opposite of what the user sees. Whatever was stored before, the setting is then
    // a plain Light or Dark.
    bool dark = appearance() == Appearance::Dark;
    store.settings.look.appearance.set(dark ? Appearance::Light : Appearance::Dark);
}

void showDiff(AppStore& store) {
    // The row of this command is marked as being about a file, so showMeantFile has succeeded
    // before this runs and a file is there to compare.
    SelectedRow::compareShown(store);
    store.viewer->focus();
}

void stepMarkdownMode(AppStore& store) {
    using enum MarkdownMode;
    // Goes round in a circle: rendered, split, source and back to rendered. Without a mode there
    // is no Markdown to switch, and nothing is set; the command's test says the same, but is not
    // asked again when the action runs.
    auto mode = store.viewer->markdown->mode.peek();
    if (mode) store.viewer->markdown->setMode(*mode == rendered ? split : *mode == split ? source : rendered);
}

void goToLine(AppStore& store) {
    // Both parts are needed: there may be no document yet, and one that is not text has no lines
    // to go to.
    const auto& document = store.viewer->document.peek();
    if (document && document->isText()) store.showPopup(Popup::goToLine);
}

// Does nothing without a selected project. Of a group that would be one of many, while its user means all.
template <class Act>
constexpr auto forProject(Act) {
    // Only the type of the argument is used: Act() makes the function object anew on each call.
    // The returned lambda therefore captures nothing and converts to the plain function pointer
    // that a Row holds. This works only for lambdas without captures, as others can't be
    // default-constructed; what an action needs must come from the store or the project.
    return [](AppStore& store) {
        // Asked before the selected project, so with an active group the action never runs on one
        // repository picked from it. The message tells the user why nothing happened.
        if (Groups::activeGroup(store))
            return store.showToast(say("Select a single repository first · a group can only be committed",
                                       "请先选中单个仓库 · 分组只能一起提交"));
        if (auto* project = store.selectedProject()) Act()(store, *project);
    };
}

// For what depends on the branch or the changes. Until the first status has come, for which a host may take seconds, and where it
// could not be read, a project seems to have none.
template <class Act>
constexpr auto forStatus(Act) {
    // Built on forProject, so a group is turned away and a missing project ignored before any of
    // this runs.
    return forProject([](AppStore& store, Project& project) {
        // The short way: with a status that has been read without an error, the action runs at
        // once, within the key press or click.
        if (project.hasLoaded.peek() && !project.errorMessage.peek()) return Act()(store, project);
        // Starts a reading only if none is under way; one that is running serves as well, as it is
        // waited for below.
        if (!project.isRefreshing.peek()) SavedProjects::readAgain(project);
        // The project is kept alive over the wait, and the action applies to it even if the user
        // has selected another one meanwhile. If Push is chosen before the first status has come,
        // the reading is started, the wait follows, and then the repository that was selected at
        // the time of the command is pushed.
        spawn(store.weak_from_this(), [&store, kept = project.shared_from_this()]() -> Task<> {
            co_await kept->following.upToDate();
            // Asked again after the wait, since the new reading may have failed too. The action
            // then does not run on a status that looks empty, and the message says why.
            const auto problem = unreadable(*kept);
            problem ? store.showToast(*problem) : Act()(store, *kept);
        });
    });
}

void closeTerminal(AppStore& store) {
    // Closes only the session that has the keyboard; without one it does nothing.
    if (auto* tab = store.terminals->focusedSession()) store.terminals->closeSession(*tab);
}

// ---------------------------------------------------------------------------------------------------- The table

struct Row {
    // Also the name under which the user's keys are stored. Renaming an id cuts existing entries
    // off from their command, which then falls back to its default keys. Some ids are compared
    // literally as well: project.grantAccess in isOffered, and help.settings where the menus are
    // built.
    const char* id;
    Group group;
    const char* english;
    const char* chinese;
    const char* symbol;
    const char* keys;                              // in the notation of the keymap
    // Null means no test of its own: a row of the git group then needs a selected project, and
    // other rows are not tested.
    bool (*isEnabled)(const AppStore*) = nullptr;
    // A plain pointer, not a std::function, so that the whole table can be a compile-time
    // constant. Lambdas fit in as long as they capture nothing.
    void (*run)(AppStore&) = nullptr;
    // Gets the settings alone, so a tick can only show something that is stored there. Null means
    // that the command is no switch and never has a tick.
    bool (*isOn)(const Settings&) = nullptr;
    // A second default chord. The user can't change it, but it stops working as soon as the keymap
    // has an entry for the command.
    const char* otherKeys = "";
    bool isSeparated = false;
    bool isHeardElsewhere = false;
    bool isDirectOnly = false;
    bool isAboutFile = false;

    constexpr Row separated() const { return with(&Row::isSeparated); }              // by a line above it
    constexpr Row heardElsewhere() const { return with(&Row::isHeardElsewhere); }    // its keys are only shown
    constexpr Row directOnly() const { return with(&Row::isDirectOnly); }            // what an app store does not allow
    constexpr Row aboutFile() const { return with(&Row::isAboutFile); }              // the selected one, in a list of files
    constexpr Row switches(bool (*test)(const Settings&)) const {        // what is on gets a tick
        Row row = *this;
        row.isOn = test;
        return row;
    }
    // The first keys stay as they are. In view.terminal, for example, ⇧F12 is the first chord and
    // ⌥F12 the other one, which is shown in labels only if the first can't be pressed.
    constexpr Row alsoBy(const char* other) const {                      // keys that some desktops keep for themselves
        Row row = *this;
        row.otherKeys = other;
        return row;
    }

   private:
    // Sets one flag in a copy, named by a pointer to the member. As each modifier returns a new
    // Row and leaves its own untouched, they can be chained in any order within a constant
    // expression, as in .separated().aboutFile().
    constexpr Row with(bool Row::*property) const {
        Row row = *this;
        row.*property = true;
        return row;
    }
};

constexpr Row command(const char* id, Group group, std::pair<const char*, const char*> title, const char* symbol,
                      const char* keys, void (*run)(AppStore&), bool (*isEnabled)(const AppStore*) = nullptr) {
    // Filled in by position: the first eight fields of Row must stay in this order. Several
    // neighbours are of type const char*, so swapping two of them would still compile and would
    // mix up, say, symbols and keys. The fields after run keep their defaults until a modifier
    // sets them.
    return {id, group, title.first, title.second, symbol, keys, isEnabled, run};
}

// Menus and lists keep this order.
constexpr Row table[] = {
    command("project.add", Group::file, {"Add Project…", "添加项目…"}, "plus.rectangle.on.folder", "⌘N",
        [](AppStore& store) { AddingProjects::chooseProjectsToAdd(store); }),
    command("project.addSSH", Group::file, {"Add Repository over SSH…", "通过 SSH 添加仓库…"}, "network", "",
        AddingOverSSH::ask).directOnly(),
    command("project.openWindow", Group::file, {"Open Folder in New Window…", "在新窗口中打开文件夹…"}, "macwindow.badge.plus", "",
        [](AppStore& store) { AddingProjects::chooseFolderForNewWindow(store); }),
    command("git.refresh", Group::file, {"Refresh", "刷新"}, "arrow.clockwise", "⌘R",
        [](AppStore& store) { SavedProjects::refreshProjects(store); }),
    command("file.save", Group::file, {"Save", "保存"}, "square.and.arrow.down", "⌘S",
        save),
    command("file.exportHTML", Group::file, {"Export as HTML…", "导出为 HTML…"}, "safari", "",
        [](AppStore& store) { MarkdownExport::ask(store, MarkdownExportFormat::html); }, MarkdownExport::isPossible).separated(),
    command("file.exportPDF", Group::file, {"Export as PDF…", "导出为 PDF…"}, "doc.richtext", "",
        [](AppStore& store) { MarkdownExport::ask(store, MarkdownExportFormat::pdf); }, MarkdownExport::isPossible),
    command("file.reveal", Group::file, {"Show in File Manager", "在文件管理器中显示"}, "folder", "",
        [](AppStore& store) { Viewing::revealInFileManager(store); }).separated().aboutFile(),
    command("file.openInEditor", Group::file, {"Open in Editor", "在编辑器中打开"}, "square.and.pencil", "F4",
        EditorLauncher::openShownFile).directOnly().aboutFile(),
    command("project.openInEditor", Group::file, {"Open Project in Editor", "在编辑器中打开项目"}, "arrow.up.forward.app", "⇧F4",
        forProject([](AppStore& store, Project& project) { EditorLauncher::openFolder(store, project); }),
        hasProject).directOnly(),
    command("file.copyPath", Group::file, {"Copy Path", "复制路径"}, "doc.on.doc", "⇧⌘C",
        [](AppStore& store) { ViewedFile::copyPath(store, false); }).aboutFile(),
    command("file.copyReference", Group::file, {"Copy Path with Line Number", "复制路径和行号"}, "number", "⌥⇧⌘C",
        [](AppStore& store) { ViewedFile::copyPath(store, true); }).aboutFile(),
    command("view.projects", Group::view, {"Sidebar", "侧边栏"}, "sidebar.left", "⌃⌘S",
        [](AppStore& store) { Regions::toggleSidebar(store); }),
    command("view.files", Group::view, {"Project Files", "项目文件"}, "folder", "⌘1",
        [](AppStore& store) { Regions::showFileTree(store); }),
    command("view.changes", Group::view, {"Local Changes", "本地变更"}, "list.bullet.indent", "⌘0",
        [](AppStore& store) { Regions::showListTab(store, ProjectTab::changes); }),
    command("view.log", Group::view, {"Git Log", "提交历史"}, "clock.arrow.circlepath", "⌘9",
        [](AppStore& store) { Regions::showListTab(store, ProjectTab::log); }),
    command("view.terminal", Group::view, {"Terminal", "终端"}, "terminal", "⇧F12",
        [](AppStore& store) { store.terminals->toggle(); }).alsoBy("⌥F12").directOnly(),
    command("view.viewer", Group::view, {"Diff (Show/Hide)", "diff（显示 / 隐藏）"}, "doc.text.magnifyingglass", "",
        [](AppStore& store) { Regions::toggleViewer(store); }),
    command("view.maximize", Group::view, {"Diff Only", "只看 diff"}, "arrow.up.left.and.arrow.down.right", "⇧⌘F12",
        [](AppStore& store) { Regions::toggleMaximize(store, Region::viewer); }),
    command("view.closeFile", Group::view, {"Close File", "关闭文件"}, "xmark", "",
        [](AppStore& store) { Stepping::closeViewer(store); }, showsFile).alsoBy("⌘W"),
    command("view.layout.standard", Group::view, {"Layout: Standard", "布局：标准"}, "rectangle.3.group", "",
        [](AppStore& store) { Regions::applyLayout(store, Preset::standard); }),
    command("view.layout.terminalBottom", Group::view, {"Layout: Full-Width Terminal", "布局：终端通栏"}, "rectangle.3.group", "",
        [](AppStore& store) { Regions::applyLayout(store, Preset::terminalBottom); }),
    command("view.layout.terminalRight", Group::view, {"Layout: Terminal Right", "布局：终端在右"}, "rectangle.3.group", "",
        [](AppStore& store) { Regions::applyLayout(store, Preset::terminalRight); }),
    command("view.layout.listRight", Group::view, {"Layout: Changes Right", "布局：变更在右"}, "rectangle.3.group", "",
        [](AppStore& store) { Regions::applyLayout(store, Preset::listRight); }),
    command("view.layout.listTop", Group::view, {"Layout: Changes on Top", "布局：变更在上"}, "rectangle.3.group", "",
        [](AppStore& store) { Regions::applyLayout(store, Preset::listTop); }),
    command("view.layout.compact", Group::view, {"Layout: Compact", "布局：紧凑"}, "rectangle.3.group", "",
        [](AppStore& store) { Regions::applyLayout(store, Preset::compact); }),
    command("view.unified", Group::view, {"Toggle Side-by-Side / Unified", "切换 并排 / 统一 视图"}, "rectangle.split.2x1", "⌥⌘V",
        [](AppStore& store) { store.viewer->toggleUnified(); }, canShowBothSides).separated(),
    command("view.whitespace", Group::view, {"Ignore Whitespace", "忽略空白差异"}, "space", "⌥⌘W",
        [](AppStore& store) { store.viewer->toggleIgnoreWhitespace(); })
        .switches([](const Settings& settings) { return settings.viewer.ignoreWhitespace.get(); }),
    command("view.fold", Group::view, {"Collapse Unchanged Lines", "折叠未变更的行"}, "arrow.down.and.line.horizontal.and.arrow.up", "",
        [](AppStore& store) { store.viewer->toggleFoldUnchanged(); })
        .switches([](const Settings& settings) { return settings.viewer.foldUnchanged.get(); }),
    command("view.wrap", Group::view, {"Soft-Wrap Lines", "自动换行"}, "arrow.turn.down.left", "",
        [](AppStore& store) { store.viewer->toggleWrapLines(); })
        .switches([](const Settings& settings) { return settings.viewer.wrapLines.get(); }),
    command("view.markdown", Group::view, {"Switch Markdown View: Rendered / Side by Side / Source",
        "切换 Markdown 视图：渲染 / 并排 / 源码"}, "doc.richtext", "⇧⌘M",
        stepMarkdownMode, showsMarkdown),
    command("view.flat", Group::view, {"Toggle Tree / Flat List", "切换 目录树 / 平铺列表"}, "list.bullet", "",
        toggleFlatList),
    command("view.fontUp", Group::view, {"Increase Font Size", "增大字号"}, "textformat.size.larger", "⌃⇧.",
        [](AppStore& store) { store.viewer->adjustFontSize(1); }).separated(),
    command("view.fontDown", Group::view, {"Decrease Font Size", "减小字号"}, "textformat.size.smaller", "⌃⇧,",
        [](AppStore& store) { store.viewer->adjustFontSize(-1); }),
    command("view.uiFontUp", Group::view, {"Increase Interface Font Size", "增大界面字号"}, "plus.magnifyingglass", "",
        [](AppStore& store) { WiderSettings::adjustInterfaceFontSize(store, 1); }),
    command("view.uiFontDown", Group::view, {"Decrease Interface Font Size", "减小界面字号"}, "minus.magnifyingglass", "",
        [](AppStore& store) { WiderSettings::adjustInterfaceFontSize(store, -1); }),
    command("view.theme", Group::view, {"Switch Light / Dark Theme", "切换 浅色 / 深色 主题"}, "circle.lefthalf.filled", "",
        switchAppearance),
    command("nav.everywhere", Group::navigate, {"Search Everywhere", "随处搜索"}, "magnifyingglass", "⇧⇧",
        [](AppStore& store) { Search::toggleQuickOpen(store, Scope::all); }),
    command("nav.file", Group::navigate, {"Go to File…", "查找文件…"}, "doc.text.magnifyingglass", "⇧⌘O",
        [](AppStore& store) { Search::toggleQuickOpen(store, Scope::files); }),
    command("nav.findInPath", Group::navigate, {"Find in Files…", "在文件中查找…"}, "text.magnifyingglass", "⇧⌘F",
        Search::findInFiles),
    command("nav.action", Group::navigate, {"Find Action…", "查找操作…"}, "command", "⇧⌘A",
        [](AppStore& store) { Search::toggleQuickOpen(store, Scope::actions); }),
    command("nav.recent", Group::navigate, {"Recent Files", "最近的文件"}, "clock", "⌘E",
        [](AppStore& store) { Search::toggleQuickOpen(store, Scope::recent); }),
    command("nav.line", Group::navigate, {"Go to Line…", "跳转到行…"}, "arrow.right.to.line", "⌘L",
        goToLine),
    command("nav.outline", Group::navigate, {"Markdown Outline…", "Markdown 大纲…"}, "list.bullet.indent", "⇧⌘L",
        [](AppStore& store) { store.showPopup(Popup::outline); }, showsMarkdown).alsoBy("⌘F12"),
    command("view.openWaiting", Group::navigate, {"Open the Waiting Message", "打开等待中的消息"}, "tray.full", "F9",
        [](AppStore& store) { store.lateDialogs->openNext(); }, hasWaiting).separated(),
    command("nav.nextDiff", Group::navigate, {"Next Difference", "下一处差异"}, "arrow.down", "F7",
        [](AppStore& store) { Stepping::stepDifference(store, 1); }).separated(),
    command("nav.prevDiff", Group::navigate, {"Previous Difference", "上一处差异"}, "arrow.up", "⇧F7",
        [](AppStore& store) { Stepping::stepDifference(store, -1); }),
    command("nav.nextFile", Group::navigate, {"Compare Next File", "下一个文件"}, "arrow.right.doc.on.clipboard", "⇧⌘]",
        [](AppStore& store) { store.viewer->stepFile(1); }),
    command("nav.prevFile", Group::navigate, {"Compare Previous File", "上一个文件"}, "arrow.left.doc.on.clipboard", "⇧⌘[",
        [](AppStore& store) { store.viewer->stepFile(-1); }),
    command("nav.locate", Group::navigate, {"Select Opened File in Tree", "在文件树中定位当前文件"}, "scope", "⇧F1",
        [](AppStore& store) { ViewedFile::locateInTree(store); }).alsoBy("⌥F1"),
    command("view.ignoredFiles", Group::view, {"Show Ignored Files in Tree", "在文件树中显示被忽略的文件"}, "eye", "",
        [](AppStore& store) { WiderSettings::toggleIgnoredFiles(store); })
        .switches([](const Settings& settings) { return settings.projects.showIgnoredFiles.get(); }),
    command("nav.showDiff", Group::navigate, {"Show Diff", "查看差异"}, "arrow.left.arrow.right", "⌘D",
        showDiff).separated().aboutFile(),
    command("nav.nextProject", Group::navigate, {"Next Project", "下一个项目"}, "chevron.down.square", "⌥⌘]",
        [](AppStore& store) { Regions::stepProject(store, 1); }),
    command("nav.prevProject", Group::navigate, {"Previous Project", "上一个项目"}, "chevron.up.square", "⌥⌘[",
        [](AppStore& store) { Regions::stepProject(store, -1); }),
    command("nav.nextTab", Group::navigate, {"Next Project Tab", "下一个项目标签"}, "chevron.right.square", "⌘⇟",
        [](AppStore& store) { Tabs::switchTab(store, 1); }, showsTabs).alsoBy("⌥⌘→"),
    command("nav.prevTab", Group::navigate, {"Previous Project Tab", "上一个项目标签"}, "chevron.left.square", "⌘⇞",
        [](AppStore& store) { Tabs::switchTab(store, -1); }, showsTabs).alsoBy("⌥⌘←"),
    command("help.keymap", Group::navigate, {"Keymap…", "快捷键…"}, "keyboard", "⌘/",
        [](AppStore& store) { store.showPopup(Popup::keymap); }).separated(),
    command("help.settings", Group::navigate, {"Settings…", "设置…"}, "gearshape", "⌘,",
        [](AppStore& store) { store.showPopup(Popup::settings); }).heardElsewhere(),
    command("git.commit", Group::git, {"Commit…", "提交…"}, "checkmark.circle", "⌘K",
        [](AppStore& store) { Committing::revealChanges(store); }),
    command("git.commitPush", Group::git, {"Commit and Push…", "提交并推送…"}, "arrow.up.circle", "⌥⌘K",
        Pushing::commitAndPush),
    command("git.amend", Group::git, {"Amend Last Commit", "修改上次提交 (Amend)"}, "pencil.circle", "",
        forProject([](AppStore& store, Project& project) { Amending::setAmend(store, !project.messageBox.amends(), &project); })),
    command("git.stagingArea", Group::git, {"Use the Staging Area", "使用暂存区"}, "tray.2", "",
        [](AppStore& store) { WiderSettings::setUsesStagingArea(store, !store.settings.changes.useStagingArea.peek()); })
        .switches([](const Settings& settings) { return settings.changes.useStagingArea.get(); }),
    command("git.generateMessage", Group::git, {"Generate Commit Message with AI", "用 AI 生成提交说明"}, "sparkles", "",
        MessageGeneration::toggle).directOnly(),
    command("git.reviewHead", Group::git, {"Review Last Commit with AI", "用 AI 审查上次提交"}, "text.magnifyingglass", "",
        forProject([](AppStore& store, Project&) { Review::ofLatestCommit(store); })).directOnly(),
    command("git.undoCommit", Group::git, {"Undo Last Commit", "撤销上次提交"}, "arrow.uturn.backward.circle", "",
        [](AppStore& store) { Committing::undoLast(store); }),
    command("git.push", Group::git, {"Push…", "推送…"}, "arrow.up", "⇧⌘K",
        forStatus([](AppStore& store, Project& project) { Pushing::push(store, project); })).separated(),
    command("git.pull", Group::git, {"Update Project (Pull)", "更新项目 (拉取)"}, "arrow.down", "",
        forStatus([](AppStore& store, Project& project) { Pulling::pull(store, project); })),
    command("git.fetch", Group::git, {"Fetch", "获取远程更新"}, "arrow.triangle.2.circlepath", "",
        forProject([](AppStore& store, Project& project) { Fetching::fetch(store, project); })),
    command("git.remotes", Group::git, {"Manage Remotes…", "管理远程仓库…"}, "network", "",
        RemotesEditor::open),
    command("git.newBranch", Group::git, {"New Branch…", "新建分支…"}, "arrow.triangle.branch", "",
        forProject([](AppStore& store, Project& project) { Checkout::askNewBranch(store, project); })),
    command("git.renameBranch", Group::git, {"Rename Current Branch…", "重命名当前分支…"}, "pencil", "",
        forProject([](AppStore& store, Project& project) { Branches::askRenameCurrent(store, project); })),
    command("git.stash", Group::git, {"Stash Changes…", "贮藏改动…"}, "tray.and.arrow.down", "",
        forStatus([](AppStore& store, Project& project) { Stashes::ask(store, project); })).separated(),
    command("git.stashes", Group::git, {"Stashes…", "贮藏列表…"}, "tray.full", "",
        forProject([](AppStore& store, Project&) { Search::toggleQuickOpen(store, Scope::stashes); })),
    command("git.continue", Group::git, {"Continue Merge / Rebase", "继续合并 / 变基"}, "play.circle", "",
        forStatus([](AppStore& store, Project& project) { Operations::proceed(store, project); })).separated(),
    command("git.abort", Group::git, {"Abort Merge / Rebase…", "中止合并 / 变基…"}, "xmark.octagon", "",
        forStatus([](AppStore& store, Project& project) { Operations::confirmAbort(store, project); })),
    command("git.graph", Group::git, {"Branches and Git Graph…", "分支与 Git 树…"}, "point.3.connected.trianglepath.dotted", "⌥⌘B",
        [](AppStore& store) { GraphPopup::toggle(store); }).separated(),
    command("git.annotate", Group::git, {"Annotate with Git Blame", "逐行追溯 (Blame)"}, "person.text.rectangle", "",
        [](AppStore& store) { store.viewer->blame->toggle(); }).separated().aboutFile(),
    command("git.history", Group::git, {"Show History for Current File", "查看当前文件的历史"}, "clock.arrow.circlepath", "",
        [](AppStore& store) { History::showHistoryOfViewedFile(store); }).aboutFile(),
    command("git.historySelection", Group::git, {"Show History for Selection", "查看所选内容的历史"},
        "text.line.first.and.arrowtriangle.forward", "",
        [](AppStore& store) { History::showHistoryOfSelection(store); }).aboutFile(),
    command("git.compare", Group::git, {"Compare with Branch…", "与分支比较…"}, "arrow.left.arrow.right", "",
        forProject([](AppStore& store, Project&) { Search::toggleQuickOpen(store, Scope::branches); })),
    command("git.endCompare", Group::git, {"Stop Comparing", "退出比较"}, "xmark.circle", "",
        [](AppStore& store) { Comparisons::endComparison(store); }),
    command("git.rollback", Group::git, {"Rollback…", "回滚…"}, "arrow.uturn.backward", "⌥⌘Z",
        [](AppStore& store) { RollingBack::rollBackSelection(store); }).separated(),
    command("git.rollbackHunk", Group::git, {"Rollback Current Change", "回滚当前这处变更"}, "arrow.uturn.backward.square", "",
        [](AppStore& store) { RollingBack::rollBackHighlightedChange(store); }),
    command("git.delete", Group::git, {"Delete New Files…", "删除新增的文件…"}, "trash", "⌫",
        [](AppStore& store) { DeletingFiles::deleteSelectedNewFiles(store); }).heardElsewhere(),
    command("git.undo", Group::git, {"Undo Last Action", "撤销上一步操作"}, "arrow.uturn.forward", "⌘Z",
        [](AppStore& store) { Undo::undo(store); }, canUndo).separated().heardElsewhere(),
    command("term.new", Group::terminal, {"New Terminal Tab", "新建终端标签"}, "plus.rectangle", "⌘T",
        [](AppStore& store) { store.terminals->newTab(); }),
    command("term.newHome", Group::terminal, {"New Terminal Tab in Home Folder", "在主目录新建终端标签"}, "house", "",
        [](AppStore& store) { store.terminals->open({}, Location::folder(homeFolder()), {}, true); }, hasProject),
    command("term.maximize", Group::terminal, {"Maximize Terminal", "最大化终端"}, "arrow.up.left.and.arrow.down.right", "⇧⌘'",
        [](AppStore& store) { store.terminals->toggleMaximize(); }),
    command("term.nextTab", Group::terminal, {"Next Terminal Tab", "下一个终端标签"}, "chevron.down", "⌃⇥",
        [](AppStore& store) { store.terminals->cycleTab(1); }).heardElsewhere(),
    command("term.prevTab", Group::terminal, {"Previous Terminal Tab", "上一个终端标签"}, "chevron.up", "⌃⇧⇥",
        [](AppStore& store) { store.terminals->cycleTab(-1); }).heardElsewhere(),
    command("term.focus", Group::terminal, {"Focus Terminal", "聚焦终端"}, "terminal", "",
        [](AppStore& store) { store.terminals->focus(); }),
    command("term.insertPath", Group::terminal, {"Insert File Path into Terminal", "把当前文件路径插入终端"}, "text.insert", "⌥⌘P",
        [](AppStore& store) { ViewedFile::insertPathIntoTerminal(store); }).alsoBy("⌥⌘T").aboutFile(),
    command("term.clear", Group::terminal, {"Clear Terminal", "清空终端"}, "clear", "⌘K",
        [](AppStore& store) { store.terminals->clearFocused(); }).separated().heardElsewhere(),
    command("term.close", Group::terminal, {"Close Terminal Tab", "关闭终端标签"}, "xmark.rectangle", "",
        closeTerminal),
    command("project.grantAccess", Group::file, {"Grant Folder Access…", "授权访问文件夹…"}, "lock.open", "",
        FolderAccess::askForHomeFolder).separated(),
};

// ---------------------------------------------------------------------------------------------------- Building

bool isOffered(const Row& row) {
    // Comes first because this row is neither direct-only nor in the terminal group, and the
    // general rule below would offer it in each edition. It makes sense only in a sandbox, where
    // access to folders has to be granted. The string_view makes this a comparison of characters
    // and not of addresses.
    if (row.id == std::string_view("project.grantAccess")) return isSandboxed();
    // The direct edition offers everything else. Others lose the rows marked as direct-only and
    // the terminal group as a whole, so the rows of that group need no mark. view.terminal stands
    // in the view group and therefore carries the mark itself.
    return edition() == Edition::direct || !(row.isDirectOnly || row.group == Group::terminal);
}

AppCommand build(const Row& row, AppStore& store) {
    // Commands are kept in menus and lists, which may last longer than the store. A shared pointer
    // in them would keep a closed window's store alive.
    auto weak = store.weak_from_this();
    AppCommand command{.id = row.id,
                       .title = say(row.english, row.chinese),
                       .symbol = row.symbol,
                       .group = row.group,
                       .separatorBefore = row.isSeparated};
    // Such a command gets a label but no key, so commandForKeys can't find it by these keys and
    // the keymap leaves it alone. That is how ⌘K can stand both at git.commit and at term.clear: a
    // search for the chord finds only git.commit, while the keys of term.clear are handled where
    // the terminal hears them.
    if (row.isHeardElsewhere) {
        command.shortcutLabel = QString::fromUtf8(row.keys);
    } else if (auto chord = parseShortcut(QString::fromUtf8(row.keys))) {
        // Keys that can't be read leave the command without any, just like a row that names none;
        // nothing reports it.
        command.key = chord->key;
        command.modifiers = chord->mods;
    }
    // Wraps a test so that it can be called at any later time. The locked pointer lives until the
    // call has returned, so the store can't vanish during the test; if it is gone already, the
    // test gets null and answers no.
    const auto tested = [weak](bool (*test)(const AppStore*)) { return [weak, test] { return test(weak.lock().get()); }; };
    // A test of its own replaces the one for the git group and is not added to it. git.undo is
    // thus enabled by canUndo alone, whereas git.fetch, which has no test, needs a selected
    // project.
    if (row.isEnabled) command.isEnabled = tested(row.isEnabled);
    else if (row.group == Group::git) command.isEnabled = tested(hasProject);
    // Holds a plain pointer to the settings, unlike the test and the action with their weak
    // pointer. Call it only while these settings exist.
    if (row.isOn) command.isOn = [settings = &store.settings, test = row.isOn] { return test(*settings); };
    // Set for labelled rows too, as it does not depend on the branch above. OwnKeys changes the
    // key and modifiers only, so this chord always remains that of the table.
    command.otherKeys = parseShortcut(QString::fromUtf8(row.otherKeys));
    if (row.run) {
        // Copies the two fields that it needs, so the action does not depend on the row that it
        // was built from.
        command.action = [weak, run = row.run, isAboutFile = row.isAboutFile] {
            // Keeps the store alive until the action has returned, even if the action closes the
            // window that it belongs to.
            const auto kept = weak.lock();
            if (!kept) return;
            // For rows about a file, the selected one has to be shown first, because their actions
            // work on the file in the viewer. If that fails, the action is not run at all, as it
            // could otherwise apply to a file that the user does not mean.
            if (isAboutFile && !SelectedRow::showMeantFile(*kept))
                return kept->showToast(say("Select a file first", "请先选中一个文件"));
            run(*kept);
        };
    }
    return command;
}

}  // namespace

QString AppCommand::groupTitle(Group group) {
    // Without a default label, a compiler can point out a group that has been added to the enum
    // but has no title here.
    switch (group) {
        case Group::file: return say("File", "文件");
        case Group::view: return say("View", "视图");
        case Group::navigate: return say("Navigate", "导航");
        case Group::git: return say("Git", "Git");
        case Group::terminal: return say("Terminal", "终端");
    }
    // Reached only with a value that is none of the enumerators.
    return {};
}

// Makes new commands on each call, in the order of the table, and without the user's keys. What
// shows or runs commands by their keys should take them from CommandKeys::commands, which lays the
// keymap over these.
QList<AppCommand> buildCommands(AppStore& store) {
    QList<AppCommand> commands;
    for (const Row& row : table) {
        if (isOffered(row)) commands.append(build(row, store));
    }
    return commands;
}

std::optional<AppCommand> buildCommand(const QString& id, AppStore& store) {
    // An id that exists but is not offered in this edition is treated like an unknown one, so a
    // command can't be reached by its id where the menus leave it out.
    auto row = std::ranges::find_if(table, [&](const Row& row) { return id == QLatin1StringView(row.id) && isOffered(row); });
    // Builds just the one row that was found, instead of making all commands and searching among
    // them.
    return row == std::end(table) ? std::nullopt : std::optional(build(*row, store));
}

}  // namespace qorv
