/*
 * Ties one window to its store: the views, menu bar and key commands all work on that store, and
 * the window's full-screen and visibility changes flow back into it, the latter also switching
 * background fetching.
 */
#include "app/AppWindow.h"

#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "themes/ThemeLibrary.h"
#include "ui/frame/RootView.h"
#include "view/host.h"

namespace qorv {

AppWindow::AppWindow(std::shared_ptr<AppStore> shown, Window::Options options, const ProgramActions& program)
    : store(std::move(shown)),
      window(std::move(options)),
      fetching(*store),
      menu(window, [this, program] { return menuBar(*store, program); }),
      scheme(schemeChanged().listen([this] { window.setBackground(chrome().window); })) {
    window.setBackground(chrome().window);
    window.setContent(new view::Host(RootView{}.provide(store.get())));
    window.commands = [this, program](const Chord& keys) { return commandForKeys(keys, *store, program); };
    fullScreen = window.fullScreen.onWrite([this](bool) { store->isFullScreen.set(window.fullScreen.peek()); });
    visible = window.visible.onWrite([this](bool) {
        store->updateActivity();
        fetching.setOn(window.visible.peek());
    });
    store->window = &window;
}

// Members go in reverse order of declaration: the listeners end first, while the window and store
// that their callbacks use still exist.
AppWindow::~AppWindow() = default;

}  // namespace qorv
