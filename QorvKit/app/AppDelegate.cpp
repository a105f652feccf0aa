#include "app/AppDelegate.h"

#include "app/AboutView.h"
#include "app/AppWindow.h"
#include "app/Leaving.h"
#include "app/OpenRequest.h"
#include "model/KeptChoices.h"
#include "model/Project.h"
#include "model/TypedText.h"
#include "model/UnsavedTexts.h"
#include "model/ViewerModel.h"
#include "platform/desktop/desktop.h"
#include "platform/drawing/symbols.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/prefs.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "remote/SSHConnection.h"
#include "settings/Settings.h"
#include "store/AddingProjects.h"
#include "store/AppStore.h"
#include "store/LateDialogs.h"
#include "store/hosts/HostNews.h"
#include "store/sync/Logins.h"
#include "themes/ChromeColors.h"
#include "themes/ThemeLibrary.h"
#include "view/host.h"

#include <QApplication>

namespace qorv {

using namespace std::chrono_literals;

namespace {

// Tells of texts that were typed in an earlier run and are still not in their files.
void tellOfEarlierTexts(AppStore& store) {
    const auto& texts = UnsavedTexts::all();
    if (!texts.afterGit.isEmpty()) {
        return store.showToast(fill(say("What you last typed into %1 is saved as soon as Git has finished there",
                                        "上次在“%1”里最后输入的内容会在 Git 操作结束后保存"),
                                    shownPath(lastName(texts.afterGit.first()->path))));
    }
    // Another program has changed the same lines, and nobody would open the file by chance.
    const auto isListed = [&](const Location& root) {
        return std::ranges::any_of(store.projects.peek(), [&](const auto& project) { return project->url == root; });
    };
    for (const auto& text : texts.left) {
        if (!texts.found(text) || isListed(text->root)) continue;
        const QString message = fill(say("What you last typed into %1 in %2 is not saved yet", "上次在“%2”的“%1”里最后输入的内容还没有保存"),
                                     shownPath(lastName(text->path)), shownPath(text->root.name()));
        const auto showIt = [&store, root = text->root] { AddingProjects::addFolders(store, {root}); };
        return store.showToast(message, ToastAction{say("Show", "显示"), showIt});
    }
}

}  // namespace

AppDelegate::AppDelegate() = default;

AppDelegate::~AppDelegate() {
    if (!main) return;
    RepositoryWork::stopTalkingToServers();        // the end of the program waits a moment for them
    bool writing = RepositoryWork::isAnyChanging();
    for (auto* window : windows()) {
        writing |= window->store->isWriting();
        window->store->windowWillClose();
    }
    preferences().flush();
    UnsavedTexts::all().end();
    KeptChoices::flush();
    // An undo that was not waited for to its end still takes its files from there.
    if (!writing) removeProcessTemporaryFolder();
}

AppStore& AppDelegate::mainStore() const { return *main->store; }

std::vector<AppWindow*> AppDelegate::windows() const {
    std::vector<AppWindow*> all{main.get()};
    for (const auto& window : folderWindows) all.push_back(window.get());
    return all;
}

QList<std::shared_ptr<AppStore>> AppDelegate::stores() const {
    QList<std::shared_ptr<AppStore>> all;
    for (auto* window : windows()) all.append(window->store);
    std::ranges::stable_partition(all, [](const auto& store) { return store->window == keyWindow(); });
    return all;
}

// ---------------------------------------------------------------------------------------------------- Launch

void AppDelegate::launch(const StartRequest& request) {
    files::finishInterruptedWrites();
    Logins::listen([this] { return stores(); });
    HostNews::listen([this] { return stores(); });
    auto store = AppStore::make();
    store->settings.applyAppearance();
    main = makeWindow(store, {.name = "main", .title = "Qorvel"});
    onTaskFault([this](const QString& problem) { stores().first()->showToast(problem); });
    store->start();

    gestures.emplace([this](Window* front) -> AppStore* {
        for (auto* window : windows()) {
            if (&window->window == front) return window->store.get();
        }
        return nullptr;
    });
    activity = appActivityChanged().listen([this] {
        for (auto* window : windows()) window->store->updateActivity();
        if (appActive()) ThemeLibrary::shared().reloadCustomThemesInBackground();
    });
    // A sleep has cut the connections to other hosts.
    waking = woke().listen([] { spawn([]() -> Task<> { co_await background(SSHConnection::closeAll); }); });
    unopened = notOpened().listen([this](const QString& problem) { stores().first()->showToast(problem); });
    preferences().onProblem([store = std::weak_ptr(store)](const QString& problem) {
        const ErrandScope whose(Errand::unasked());
        if (auto kept = store.lock()) kept->showError(say("Preferences", "偏好设置"), Error{problem});
    });
    choiceProblems = KeptChoices::problems().listen([store = std::weak_ptr(store)](const QString& problem) {
        if (auto kept = store.lock()) kept->showError(say("Changes left out of the commit", "提交中排除的改动"), Error{problem});
    });
    spawn([]() -> Task<> {
        co_await background(sweepTemporaryFolders, Lane::Quiet);
        co_await sleepFor(500ms);                  // drawn in seven sizes: the first window comes before that
        QApplication::setWindowIcon(applicationIcon());
    });
    open(request);
    spawn(shared_from_this(), [this]() -> Task<> {
        co_await UnsavedTexts::all().takeUpEarlierOnes();
        const auto all = windows();
        const auto seen = std::ranges::find_if(all, [](auto* window) { return window->window.isVisible(); });
        AppStore& store = *(seen == all.end() ? main.get() : *seen)->store;
        store.viewer->typed->saveLeft();
        tellOfEarlierTexts(store);
    });
}

// ---------------------------------------------------------------------------------------------------- What others ask for

void AppDelegate::open(const StartRequest& request) {
    setActivationToken(request.activationToken);
    const QStringList folders = request.paths(), added = request.filePaths(), addresses = request.addresses();
    bool wantsMain = !added.isEmpty() || (folders.isEmpty() && addresses.isEmpty());
    for (const auto& folder : folders) openFolderWindow(folder);
    for (const auto& address : addresses) {
        const auto asked = parseOpenURL(address, handOffFolder());
        if (asked && asked->folder) openFolderWindow(*asked->folder);
        wantsMain |= asked && !asked->folder;
    }
    if (!added.isEmpty()) {
        QList<Location> places;
        for (const auto& path : added) places.append(Location::folder(path));
        AddingProjects::addFolders(mainStore(), places);
    }
    if (wantsMain) showMainWindow();
    neverBeInvisible();
}

// An address that means nothing may be all that the program was started with.
void AppDelegate::neverBeInvisible() {
    bool seen = std::ranges::any_of(windows(), [](auto* window) { return window->window.isVisible(); });
    if (!seen && opening.isEmpty()) showMainWindow();
}

// ---------------------------------------------------------------------------------------------------- Windows

std::unique_ptr<AppWindow> AppDelegate::makeWindow(std::shared_ptr<AppStore> store, Window::Options options) {
    options.leastSize = {880, 520};
    store->onOpenFolderWindow = [this, asking = std::weak_ptr(store)](const QString& folder) {
        openFolderWindow(folder, asking.lock());
    };
    store->onRestart = [this] { restart(); };
    auto made = std::make_unique<AppWindow>(std::move(store), std::move(options), programActions());
    made->window.mayClose = [this, window = made.get()] { return mayClose(*window); };
    made->window.closed = [this, window = made.get()] { closed(*window); };
    return made;
}

ProgramActions AppDelegate::programActions() {
    return {.showAbout = [this] { showAbout(); }, .quit = [this] { quit(); }, .showMainWindow = [this] { showMainWindow(); }};
}

void AppDelegate::showMainWindow() { main->window.bringForward(); }

void AppDelegate::showAbout() {
    if (!about) {
        about = std::make_unique<Window>(Window::Options{.title = say("About Qorvel", "关于 Qorvel"),
                                                         .size = {len(520), len(560)},
                                                         .leastSize = {360, 320},
                                                         .background = chrome().window});
        about->setContent(new view::Host(AboutView{}));
        about->commands = [this](const Chord& keys) -> std::optional<KeyCommand> {
            if (keys == Chord{"q", Mod::Command}) return KeyCommand{.run = [this] { quit(); }};
            if (keys == Chord{"w", Mod::Command} || keys == Chord{keyCharacter(Key::Escape), {}}) {
                return KeyCommand{.run = [this] { about->close(); }};
            }
            return {};
        };
    }
    about->bringForward();
}

// ---------------------------------------------------------------------------------------------------- Closing

bool AppDelegate::mayClose(AppWindow& closing) {
    auto all = windows();
    bool othersAreOpen = std::ranges::any_of(all, [&](auto* window) { return window != &closing && window->window.isVisible(); });
    if (!othersAreOpen) {                          // the others may have closed since the user was asked about this one
        quit();
        return false;
    }
    if (closing.closeAgreed) return true;
    if (&closing == main.get()) return true;       // it is only hidden, and goes on

    if (closing.leaving.running()) return false;
    closing.leaving = spawn(shared_from_this(), [this, store = closing.store]() -> Task<> {
        co_await askToLeave(Leaving::closing, {store}, [this, store = std::weak_ptr(store)] {
            for (const auto& window : folderWindows) {
                if (window->store != store.lock()) continue;
                window->closeAgreed = true;
                window->window.close();
                return;
            }
        });
    });
    return false;
}

void AppDelegate::closed(AppWindow& gone) {
    if (&gone == main.get()) return gone.store->lateDialogs->windowGone();
    gone.store->windowWillClose();
    std::erase_if(folderWindows, [&](const auto& window) { return window.get() == &gone; });
}

void AppDelegate::leave(bool restarting) {
    if (leaving.running()) return;                 // it still waits for something to be written
    leaving = spawn(shared_from_this(), [this, restarting]() -> Task<> {
        co_await askToLeave(restarting ? Leaving::restarting : Leaving::quitting, stores(), [this, restarting] {
            relaunchAfterQuit = restarting;
            QApplication::exit();
        });
    });
}

void AppDelegate::saveNow() {
    for (auto* window : windows()) window->store->viewer->typed->saveUnasked();
    UnsavedTexts::all().secureAndWait();
    preferences().flush();
    KeptChoices::flush();
}

void AppDelegate::quitWithoutQuestions() {
    saveNow();                                     // a system that shuts down does not wait long
    spawn(shared_from_this(), [this]() -> Task<> {
        co_await finishWriting(stores());
        QApplication::exit();
    });
}

}  // namespace qorv
