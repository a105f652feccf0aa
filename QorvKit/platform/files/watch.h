// Hears of changes in folders and everything below them, with the full path of each changed item.

#pragma once

#include <QString>
#include <QStringList>

#include <functional>
#include <memory>

namespace qorv {

struct Changes {
    QStringList paths;
    bool everything = false;                       // events were lost, or the watch became incomplete: look at all
    double until = 0;                              // in `seconds()`: all of it had happened by then
    QStringList newFolders = {};                   // that are not watched; see `Depth::Now`
};

// What to watch of a folder: with the folders in it, with those that are in it now, without them, nothing. Only what is watched
// by `Now` is given up when there are too few watches.
enum class Depth { All, Now, OnlyItself, Skip };

class FolderWatch {
   public:
    // `plan` is asked about every folder, `heard` told what has changed: the first change at once, what follows bundled
    // every 0.25 s, and the first root once all of it is watched. Both run on the watcher's thread, and never again once the
    // watch is gone. It may be dropped at any moment, also inside of them.
    FolderWatch(QStringList roots, std::function<Depth(const QString& folder)> plan, std::function<void(Changes)> heard);
    ~FolderWatch();
    FolderWatch(const FolderWatch&) = delete;
    FolderWatch& operator=(const FolderWatch&) = delete;

    void tellNow();                                // what is still being bundled

    bool complete() const;                         // false: a root is missing or the system gives no more watches. Poll then.
    bool lostRoot() const;                         // one went away or was replaced: only a new watch finds it again

    struct Inside;

   private:
    std::shared_ptr<Inside> inside;
};

}  // namespace qorv
