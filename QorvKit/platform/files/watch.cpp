// One inotify instance and one thread for the process, since a system allows few of them. All who ask for a folder
// share one watch.

#include "platform/files/watch.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/eventthread.h"
#include "platform/tasks/timers.h"

#include <QSet>

#include <atomic>
#include <deque>
#include <fstream>
#include <unordered_map>

#include <sys/inotify.h>

namespace qorv {

using namespace std::chrono_literals;

struct FolderWatch::Inside {
    QStringList roots;
    std::function<Depth(const QString&)> plan;
    std::function<void(Changes)> heard;
    std::recursive_mutex calls;                    // held while one of them runs
    bool gone = false;                             // under it
    std::atomic<bool> complete = true;
    std::atomic<bool> lostRoot = false;
    qint64 since = 0;                              // nanoseconds, as files count them

    // The rest belongs to the watcher's thread.
    std::map<QString, int> folders;                // the watch of each
    std::vector<int> above;                        // watches of what the roots lie in
    int toVisit = 0;
    bool stands = false;                           // all folders were visited once
    QSet<QString> changed;
    QStringList newFolders;
    bool everything = false;
    double until = 0;                              // when the last of it was heard of
    bool waiting = false;                          // what has changed is told when the interval is over
};

namespace {

using Owner = std::shared_ptr<FolderWatch::Inside>;

constexpr auto interval = 250ms;
constexpr uint32_t heardOf = IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | IN_MODIFY | IN_CLOSE_WRITE | IN_ATTRIB |
                             IN_MOVE_SELF | IN_EXCL_UNLINK | IN_ONLYDIR;

// Editors and development servers of the same user need some, too.
size_t mostWatches() {
    bool isNumber = false;
    if (const int asked = qEnvironmentVariableIntValue("QORV_MOST_WATCHES", &isNumber); isNumber) return asked;
    size_t most = 8192;
    std::ifstream("/proc/sys/fs/inotify/max_user_watches") >> most;       // in one piece, or the system tells only a part of it
    return most / 2;
}

class Watcher {
   public:
    static Watcher& instance() {
        static Watcher& watcher = *new Watcher;
        return watcher;
    }

    void start(Owner owner) {
        thread.post([this, owner = std::move(owner)] { addRoots(owner); });
    }
    void stop(Owner owner) {
        thread.post([this, owner = std::move(owner)] { removeAll(owner); });
    }
    void tellNow(Owner owner) {
        thread.post([this, owner = std::move(owner)] { hand(owner); });
    }

   private:
    struct Place {                                 // where a watched folder lies, for one owner
        Owner owner;
        QString path;
        Depth depth;
        bool isAbove = false;                      // a root lies in it: its own move counts, and what becomes of `way`
        QString way = {};                          // the root in it, or a link that leads there
    };
    struct Visit {                                 // a folder that is to be watched
        Owner owner;
        QString path;
        bool isNew;                                // then what it holds already has changed, too
    };

    Watcher() : notify(inotify_init1(IN_CLOEXEC | IN_NONBLOCK)) {
        thread.post([this] { thread.listen(notify.get(), EPOLLIN, [this](unsigned) { read(); }); });
    }

    void addRoots(const Owner& owner) {
        for (const QString& root : owner->roots) {
            watchAbove(owner, root);
            visit({owner, root, false});
        }
    }

    // Also watches the folders above, and links on the way. When one of them is moved or points elsewhere, the path leads to
    // another folder, and the watched one is not told. Nor is it told that it was removed while somebody has a file of it open.
    void watchAbove(const Owner& owner, const QString& path) {
        const QString folder = parentPath(path);
        if (folder.isEmpty() || folder == path) return;
        const bool isLink = files::linkTarget(path).has_value(), isWay = isLink || owner->roots.contains(path);
        const uint32_t mask = IN_MOVE_SELF | (isWay ? IN_DELETE : 0) | (isLink ? IN_CREATE | IN_MOVED_TO | IN_MOVED_FROM : 0);
        const int watch = inotify_add_watch(notify.get(), pathToBytes(folder).constData(), mask | IN_MASK_ADD | IN_ONLYDIR);
        const bool isKnown = std::ranges::find(owner->above, watch) != owner->above.end();
        if (watch >= 0 && (isWay || !isKnown)) {
            owner->above.push_back(watch);
            places[watch].push_back({owner, folder, Depth::OnlyItself, true, isWay ? lastName(path) : QString()});
        }
        watchAbove(owner, folder);
    }

    // Folders are visited one at a time, the upper ones first, so that events are read in between and the deepest ones are left
    // out when watches run out.
    void visit(Visit next) {
        next.owner->toVisit++;
        visits.push_back(std::move(next));
        if (visits.size() == 1) thread.post([this] { visitNext(); });
    }

    void visitNext() {
        Visit next = std::move(visits.front());
        enter(next);
        visits.pop_front();
        if (--next.owner->toVisit == 0 && !std::exchange(next.owner->stands, true)) tell(next.owner, next.owner->roots.first());
        if (!visits.empty()) thread.post([this] { visitNext(); });
    }

    void enter(const Visit& next) {
        const auto& [owner, path, isNew] = next;
        if (owner->folders.contains(path)) return;
        Depth depth = ask(owner, path);
        if (depth == Depth::Skip) return;

        // The watch first, then the list: whatever is made in between is told twice rather than never.
        bool isRoot = owner->roots.contains(path);
        int watch = inotify_add_watch(notify.get(), pathToBytes(path).constData(), heardOf | (isRoot ? 0 : IN_DONT_FOLLOW));
        if (watch < 0) {
            const bool areOut = errno == ENOSPC || errno == ENOMEM;
            if (isRoot || areOut) becomeIncomplete(owner);
            if (areOut) giveBack();
            return;
        }
        if (depth == Depth::Now && places.size() >= most && !places.contains(watch)) {
            inotify_rm_watch(notify.get(), watch);
            return becomeIncomplete(owner);
        }
        owner->folders[path] = watch;
        places[watch].push_back({owner, path, depth});
        if (!isNew && files::info(path).value_or(files::FileInfo()).mtime >= owner->since) tell(owner, path);
        const bool entersFolders = depth == Depth::All || depth == Depth::Now;
        if (!entersFolders && !isNew) return;
        for (const files::Entry& entry : files::list(path).value_or(std::vector<files::Entry>())) {
            QString inner = join(path, entry.name);
            if (isNew) tell(owner, inner);
            if (entersFolders && entry.kind == files::Kind::Folder) visit({owner, inner, isNew});
        }
    }

    // Gives a tenth of all watches back when the system has none left: other programs need some.
    void giveBack() {
        most = places.size() - std::min(places.size(), ours / 5);
        std::map<Owner, QStringList> spare;
        for (const auto& [watch, here] : places) {
            for (const Place& place : here) {
                if (place.depth == Depth::Now && !place.owner->roots.contains(place.path)) spare[place.owner].append(place.path);
            }
        }
        for (const auto& [owner, paths] : spare) {
            if (places.size() <= most) return;
            for (const QString& path : paths) release(owner, path);
            becomeIncomplete(owner);
        }
    }

    Depth ask(const Owner& owner, const QString& folder) {
        std::lock_guard lock(owner->calls);
        return owner->gone ? Depth::Skip : owner->plan(folder);
    }

    void becomeIncomplete(const Owner& owner) {
        if (owner->complete.exchange(false)) tellEverything(owner);
    }

    void read() {
        alignas(inotify_event) char buffer[65536];
        ssize_t count = ::read(notify.get(), buffer, sizeof buffer);
        for (ssize_t at = 0; at < count;) {
            auto* event = reinterpret_cast<const inotify_event*>(buffer + at);
            at += sizeof *event + event->len;
            const QString name = event->len ? pathFromBytes(QByteArrayView(event->name, qstrlen(event->name))) : QString();
            if (event->mask & IN_Q_OVERFLOW) startAgain();
            else handle(event->wd, event->mask, name);
        }
    }

    void handle(int watch, uint32_t mask, const QString& name) {
        auto found = places.find(watch);
        if (found == places.end()) return;
        // A copy, since folders come and go below.
        std::vector<Place> concerned;
        std::ranges::copy_if(found->second, std::back_inserter(concerned),
                             [&](const Place& place) {
            return !place.isAbove || mask & IN_MOVE_SELF || (!name.isEmpty() && name == place.way);
        });
        for (const Place& place : concerned) {
            if (place.isAbove) {
                lose(place.owner, place.owner->roots);
                continue;
            }
            if (name.isEmpty()) {
                handleItself(place, watch, mask);
                continue;
            }
            QString path = join(place.path, name);
            tell(place.owner, path);
            if (!(mask & IN_ISDIR)) continue;
            // A renamed folder is forgotten with all below it, and found anew under its new name, where it may replace another.
            if (mask & (IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO)) remove(place.owner, path);
            if (!(mask & (IN_CREATE | IN_MOVED_TO))) continue;
            if (place.depth == Depth::All) visit({place.owner, path, true});
            if (place.depth == Depth::Now) place.owner->newFolders.append(path);
        }
        if (mask & IN_IGNORED) places.erase(watch);
    }

    // Of a folder below the root its parent tells, too.
    void handleItself(const Place& place, int watch, uint32_t mask) {
        if (place.owner->roots.contains(place.path)) {
            tell(place.owner, place.path);
            if (mask & (IN_IGNORED | IN_MOVE_SELF)) lose(place.owner, {place.path});
        } else if (mask & IN_IGNORED) {
            auto known = place.owner->folders.find(place.path);
            if (known != place.owner->folders.end() && known->second == watch) place.owner->folders.erase(known);
        }
    }

    void lose(const Owner& owner, const QStringList& roots) {
        for (const QString& root : roots) remove(owner, root);
        owner->lostRoot = true;
        becomeIncomplete(owner);
    }

    void remove(const Owner& owner, const QString& path) {
        auto& folders = owner->folders;
        if (auto itself = folders.find(path); itself != folders.end()) release(owner, itself);
        QString below = path.endsWith('/') ? path : path + '/';
        for (auto inner = folders.lower_bound(below); inner != folders.end() && inner->first.startsWith(below);) {
            inner = release(owner, inner);
        }
    }

    void release(const Owner& owner, const QString& path) {
        if (const auto folder = owner->folders.find(path); folder != owner->folders.end()) release(owner, folder);
    }

    void removeAll(const Owner& owner) {
        while (!owner->folders.empty()) release(owner, owner->folders.begin());
        for (const int watch : std::exchange(owner->above, {}))
            endWatch(watch, [&](const Place& place) { return place.owner == owner && place.isAbove; });
    }

    std::map<QString, int>::iterator release(const Owner& owner, std::map<QString, int>::iterator folder) {
        endWatch(folder->second,
                 [&](const Place& place) { return place.owner == owner && place.path == folder->first && !place.isAbove; });
        return owner->folders.erase(folder);
    }

    // Ends a watch for these places. It goes on as long as others need it.
    void endWatch(int watch, const std::function<bool(const Place&)>& isOver) {
        const auto found = places.find(watch);
        if (found == places.end()) return;
        std::erase_if(found->second, isOver);
        if (!found->second.empty()) return;
        inotify_rm_watch(notify.get(), watch);
        places.erase(found);
    }

    // Events were lost, so there may be folders that nobody watches.
    void startAgain() {
        std::set<Owner> owners;
        for (const auto& [watch, here] : places) {
            for (const Place& place : here) owners.insert(place.owner);
        }
        for (const Owner& owner : owners) {
            removeAll(owner);
            addRoots(owner);
            tellEverything(owner);
        }
    }

    void tell(const Owner& owner, const QString& path) {
        if (!owner->everything) owner->changed.insert(path);
        tellSoon(owner);
    }
    void tellEverything(const Owner& owner) {
        owner->everything = true;
        owner->changed.clear();
        tellSoon(owner);
    }

    void tellSoon(const Owner& owner) {
        owner->until = seconds();
        if (std::exchange(owner->waiting, true)) return;
        thread.post([this, owner] { deliver(owner); });           // with what has been read together with it
    }

    void deliver(const Owner& owner) {
        if (owner->changed.isEmpty() && !owner->everything) {
            owner->waiting = false;                // a quiet interval: the next change is told at once
            return;
        }
        thread.after(interval, [this, owner] { deliver(owner); });
        hand(owner);
    }

    void hand(const Owner& owner) {
        if (owner->changed.isEmpty() && !owner->everything) return;
        Changes changes{owner->changed.values(), owner->everything, owner->until, std::exchange(owner->newFolders, {})};
        owner->changed.clear();
        owner->everything = false;
        std::lock_guard lock(owner->calls);
        if (!owner->gone) owner->heard(std::move(changes));
    }

    EventThread& thread = *new EventThread;
    Descriptor notify;
    std::unordered_map<int, std::vector<Place>> places;
    std::deque<Visit> visits;
    const size_t ours = mostWatches();             // when nobody else needs them
    size_t most = ours;
};

}  // namespace

FolderWatch::FolderWatch(QStringList roots, std::function<Depth(const QString& folder)> plan, std::function<void(Changes)> heard)
    : inside(std::make_shared<Inside>()) {
    inside->roots = std::move(roots);
    inside->plan = std::move(plan);
    inside->heard = std::move(heard);
    // The clock of a file system ticks up to 10 ms late.
    inside->since = std::chrono::nanoseconds(std::chrono::system_clock::now().time_since_epoch() - 10ms).count();
    Watcher::instance().start(inside);
}

FolderWatch::~FolderWatch() {
    {
        std::lock_guard lock(inside->calls);
        inside->gone = true;
    }
    Watcher::instance().stop(inside);
}

void FolderWatch::tellNow() { Watcher::instance().tellNow(inside); }

bool FolderWatch::complete() const { return inside->complete; }

bool FolderWatch::lostRoot() const { return inside->lostRoot; }

}  // namespace qorv
