// Owns the program's windows and their stores, from the start to the end. One per process, main thread only.

#pragma once

#include "platform/instance.h"
#include "platform/observe.h"
#include "platform/window.h"

#include <memory>

namespace qorv {

class AppStore;

class AppDelegate : public std::enable_shared_from_this<AppDelegate> {
   public:
    AppDelegate();
    ~AppDelegate();

    void launch(const StartRequest&);              // once: makes and shows the windows that are asked for

    Window* window() const { return mainWindow.get(); }
    AppStore& store() const { return *mainStore; }

   private:
    std::unique_ptr<Window> makeWindow(AppStore&);

    std::shared_ptr<AppStore> mainStore;
    std::unique_ptr<Window> mainWindow;
    Listening scheme, activity;
};

}  // namespace qorv
