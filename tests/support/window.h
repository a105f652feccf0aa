// Views in a real window, acted on through the window system.

#pragma once

#include "platform/testing/robot.h"
#include "platform/windows/window.h"
#include "support/application.h"
#include "view/host.h"

namespace qorv::test {

class ViewWindow {
   public:
    // Makes a new window on each call, so what `at`, `click` and `press` act on is the view shown
    // last. Waiting for the window to become active comes before settling, as keys go to the
    // active window.
    view::Host& show(const View& view, QSizeF size = {400, 300}) {
        auto* shown = new view::Host(view);
        window = std::make_unique<Window>(Window::Options{.size = size, .leastSize = {100, 100}});
        window->setContent(shown);
        window->bringForward();
        waitFor([&] { return window->isActiveWindow(); });
        shown->settle();
        return *shown;
    }
    // Where a text stands in the window; outside when there is none.
    QPointF at(const QString& text) const {
        auto& host = static_cast<view::Host&>(*window->content());
        host.settle();
        // This point means "not found": `has` takes a negative x for absence, and `click` passes
        // it on unexamined.
        QPointF found(-1, -1);
        // The lambda gets itself as a parameter to be able to recurse. The walk does not stop at a
        // match, so of equal texts the last in tree order wins.
        auto search = [&](auto& search, view::Element& e) -> void {
            if (e.placed && e.node().text(e) == text) found = host.mapTo(window.get(), e.frameInWindow().center());
            for (auto& child : e.children) {
                if (child) search(search, *child);
            }
        };
        search(search, *host.tree().root);
        return found;
    }
    bool has(const QString& text) const { return at(text).x() >= 0; }

    void click(const QString& text, Mods mods = {}, int count = 1) const { robot::click(window.get(), at(text), count, mods); }
    void press(const QString& keys) const { robot::press(window.get(), keys); }

    std::unique_ptr<Window> window;
};

}  // namespace qorv::test
