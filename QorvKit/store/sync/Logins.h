// Asks for the names and passwords that Git and `ssh` want to know, in the window that has begun their work. What was right is
// kept in memory until the program ends, for the background fetch too, and nowhere else.

#pragma once

#include "platform/files/location.h"

namespace qorv {

class AppStore;

namespace Logins {

void listen();                                     // once, at start

// While it lives, whatever runs in the repository may ask in this window. Else it is answered from memory or not at all.
class Window {
   public:
    Window(AppStore&, const Location& repository);
    ~Window();
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

   private:
    QString folder;
};

}  // namespace Logins
}  // namespace qorv
