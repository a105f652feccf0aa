#include "app/AppDelegate.h"

#include "store/AppStore.h"
#include "themes/ThemeLibrary.h"
#include "ui/RootView.h"
#include "view/host.h"

#include <QApplication>

namespace qorv {

AppDelegate::AppDelegate() : mainStore(AppStore::make()) {}

AppDelegate::~AppDelegate() = default;

void AppDelegate::launch(const StartRequest&) {
    mainStore->settings.applyAppearance();
    scheme = schemeChanged().listen([this] { mainWindow->setBackground(chrome().window); });
    activity = appActivityChanged().listen([this] {
        mainStore->updateActivity();
        if (appActive()) ThemeLibrary::shared().reloadCustomThemesInBackground();
    });
    mainWindow = makeWindow(*mainStore);
    mainWindow->closed = [] { QApplication::exit(); };
    mainWindow->bringForward();
    mainStore->start();
}

std::unique_ptr<Window> AppDelegate::makeWindow(AppStore& store) {
    auto window = std::make_unique<Window>(Window::Options{
        .name = "main", .title = "Qorvel", .size = {1360, 840}, .leastSize = {880, 520}, .background = chrome().window});
    window->setContent(new view::Host(RootView{}.provide(&store)));
    window->commands = [weak = store.weak_from_this()](const Chord& chord) {
        auto kept = weak.lock();
        return kept ? kept->commandForKeys(chord) : std::nullopt;
    };
    store.window = window.get();
    return window;
}

}  // namespace qorv
