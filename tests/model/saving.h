// Somebody types in a file, and it is looked at what becomes of that.

#pragma once

#include "model/viewer.h"
#include "support/sshd.h"

#include <QKeyEvent>

namespace qorv {

struct Saving : ViewerTest {
    void press(int key, const QString& text) const {
        QKeyEvent event(QEvent::KeyPress, key, {}, text);
        QCoreApplication::sendEvent(window->focusWidget(), &event);
    }
    void showOn(const test::Host& host) {          // the file as one of that machine
        DiffRequest request = change("a.txt");
        request.root = host.location(repo.path());
        show(request);
    }
    bool comesToBeSaved() {
        return test::waitFor([&] {
            clock.advance(std::chrono::milliseconds(50));
            return !*viewer->typed->isDirty;
        });
    }
    std::string lastToast() const { return toasts.isEmpty() ? std::string() : toasts.last().toStdString(); }
};

}  // namespace qorv
