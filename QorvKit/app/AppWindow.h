// A window of the program with all that belongs to it: its store, the views that show it, its menu bar and its keys.

#pragma once

#include "app/MenuBar.h"
#include "platform/tasks/job.h"
#include "platform/tasks/observe.h"
#include "platform/windows/menu.h"
#include "platform/windows/window.h"
#include "store/sync/BackgroundFetch.h"

#include <memory>

namespace qorv {

class AppStore;

class AppWindow {
   public:
    AppWindow(std::shared_ptr<AppStore>, Window::Options, const ProgramActions&);
    ~AppWindow();
    AppWindow(const AppWindow&) = delete;
    AppWindow& operator=(const AppWindow&) = delete;

    // In this order: menus and file panels run what was chosen only while the window lives, so the store must outlive it.
    const std::shared_ptr<AppStore> store;
    Window window;
    Job leaving;                                   // waits for what is being written, and asks
    bool closeAgreed = false;                      // that is over

   private:
    BackgroundFetch fetching;
    MainMenu menu;
    Listening scheme, fullScreen, visible;
};

}  // namespace qorv
