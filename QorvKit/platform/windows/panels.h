// Panels that ask for files and folders. They never block: `done` gets the answer on a later turn.

#pragma once

#include <QString>
#include <QStringList>

#include <functional>
#include <optional>

namespace qorv {

class Window;

struct OpenPanel {
    QString title;
    QString message = {};                          // shown in the title, there is no other place
    QString button = {};                           // empty: "Open"
    bool folders = false;                          // else files
    bool many = false;
    QStringList types = {};                        // extensions or media types ("md", "text/plain"); empty: all
    QString start = {};                            // a folder; empty: the last one
};
struct SavePanel {
    QString title;
    QString message = {};
    QString button = {};                           // empty: "Save"
    QString name = {};                             // suggested; with a folder in front it begins there
    QStringList types = {};
    QString extension = {};                        // added before the question about overwriting; empty: the name counts as typed
};

// Blocks input of `window` only, with none that of the whole program. Paths exist; nothing means cancelled. `done` runs only
// while the window lives, so it may capture what lives as long.
void openPanel(const OpenPanel&, Window*, std::function<void(QStringList)> done);
void savePanel(const SavePanel&, Window*, std::function<void(std::optional<QString>)> done);

}  // namespace qorv
