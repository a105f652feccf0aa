// What a host costs beyond the way there and back, how many such ways each action of the user takes one after the other, and what
// the proxy relay carries beside `socat`.

#include "model/ViewerModel.h"
#include "platform/desktop/socket.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/testing/fakes.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"
#include "remote/SSHSession.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"
#include "store/Staging.h"
#include "store/UndoItem.h"
#include "store/Viewing.h"
#include "store/committing/Committing.h"

#include "support/application.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <benchmark/benchmark.h>

#include <netinet/in.h>
#include <sys/socket.h>

#include <condition_variable>
#include <deque>
#include <fstream>
#include <mutex>
#include <thread>

using namespace qorv;

namespace {

// One host serves all benchmarks of the program. It is made at the first call, so a run that
// filters out those that need it does not start it.
test::Host& host() {
    static test::Host one;
    return one;
}

void askHost(benchmark::State& state) {
    // Run once before the loop, so that whatever just the first command to a host has to set up is
    // not counted.
    SSHSession::run("true", host().target());
    for (auto _ : state) benchmark::DoNotOptimize(SSHSession::run("true", host().target()));
}

// Asks about all thousand names in a single call, so the time shows what many files add to one
// question. An answer of another size ends the benchmark with an error instead of a time for less
// work.
void survey1000Files(benchmark::State& state) {
    const test::Folder folder;
    QStringList names;
    for (int i = 0; i < 1000; i++) {
        names.append(QString::number(i));
        folder.write(names.last(), "line\n");
    }
    for (auto _ : state) {
        if (HostFiles::survey(names, host().location(folder.path())).size() != 1000) state.SkipWithError("files are missing");
    }
}

void write1Megabyte(benchmark::State& state) {
    const test::Folder folder;
    const QByteArray bytes(1'000'000, 'x');
    // The file is missing in the first round and there in the later ones, so no one expected state
    // would fit them all.
    for (auto _ : state) HostFiles::writeInPlace(bytes, host().location(folder.path("file")), HostFiles::Expected::any());
}

// Carries every connection to a port of this computer, half a round trip late each way. Runs until the program ends.
class LongWay {
   public:
    static constexpr std::chrono::milliseconds roundTrip{200};

    // The socket is not bound, so listen lets the system choose a free port, which getsockname
    // then tells. The detached thread keeps just the number of the descriptor and accepts for
    // ever, so the object has to live as long as the program; FarWindow holds it as a static.
    explicit LongWay(int to) : listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        listen(listener.get(), 100);
        sockaddr_in address;
        socklen_t length = sizeof address;
        getsockname(listener.get(), reinterpret_cast<sockaddr*>(&address), &length);
        port = ntohs(address.sin_port);
        std::thread([from = listener.get(), to] {
            for (;;) {
                const auto near = std::make_shared<Socket>(Descriptor(accept(from, nullptr, nullptr)));
                const auto far = std::make_shared<Socket>(Socket::connect("127.0.0.1", to));
                // Each connection gets two independent directions, so a slow answer does not hold
                // up what is sent meanwhile.
                carryLate(near, far);
                carryLate(far, near);
            }
        }).detach();
    }
    int port = 0;

   private:
    using End = std::shared_ptr<Socket>;

    // One thread reads and stamps each piece with the time it is due, another waits for that time
    // and writes. With both in one thread, the delays would add up: pieces read at 0 and 10 ms are
    // to leave at 100 and 110 ms, not at 100 and 200. The queue is shared by pointer because this
    // function returns long before the threads end.
    static void carryLate(const End& from, const End& to) {
        struct Way {
            std::mutex lock;
            std::condition_variable changed;
            std::deque<std::pair<std::chrono::steady_clock::time_point, QByteArray>> pieces;
        };
        const auto way = std::make_shared<Way>();
        std::thread([from, way] {
            for (bool isOpen = true; isOpen;) {
                const QByteArray piece = quietly([&] { return from->read(100'000); });
                // The empty piece that marks the end is queued too, so the end arrives as late as
                // the data and after all of it.
                isOpen = !piece.isEmpty();
                const std::lock_guard guard(way->lock);
                way->pieces.emplace_back(std::chrono::steady_clock::now() + roundTrip / 2, piece);
                way->changed.notify_one();
            }
        }).detach();
        std::thread([to, way] {
            for (;;) {
                std::unique_lock guard(way->lock);
                way->changed.wait(guard, [&] { return !way->pieces.empty(); });
                const auto [due, piece] = std::move(way->pieces.front());
                way->pieces.pop_front();
                // Unlocked before the sleep, so that the reader can go on stamping pieces as they
                // arrive. Were it held, they would be stamped after the wait and come too late.
                guard.unlock();
                std::this_thread::sleep_until(due);
                // Ends just this direction; the other may still carry data through its own
                // threads.
                if (piece.isEmpty()) return to->endWriting();
                quietly([&] { to->write(piece); });            // the program may have gone
            }
        }).detach();
    }

    Descriptor listener;
};

// A window with one repository on a host that is far away, where somebody has logged in before.
class FarWindow {
   public:
    FarWindow() {
        test::application();
        static const LongWay way(*host().target().port);
        // The way has a port of its own, under which ssh would not know the host's key. The alias
        // makes it look the key up under the real port. Each window appends the line again, which
        // does no harm, as ssh keeps the first value it finds.
        std::ofstream(host().settings().toStdString(), std::ios::app)
            << "HostKeyAlias [127.0.0.1]:" << *host().target().port << '\n';
        target = {.host = "127.0.0.1", .port = way.port};
        // Leaves one changed file, which open waits for and which view, stage and commit work on.
        repo.commit("First", "file", "1\n");
        repo.write("file", "2\n");
        store->settings.changes.useStagingArea.set(false);
        SSHSession::run("true", target);
    }
    void useStagingArea() const { store->settings.changes.useStagingArea.set(true); }
    // Ends when the first changes are known. It also makes the project that rest, view, stage and
    // commit use, so it has to be called before them.
    void open() {
        project = std::make_shared<Project>(target.location(repo.path()));
        store->attach(project);
        Viewing::select(*store, *project);
        test::waitFor([&] { return !project->status.peek().changes.isEmpty(); }, limit);
    }
    // Waits until nothing is refreshed, written or called in the background, so that work set off
    // by one step does not fall into the time of the next.
    void rest() const {
        test::waitFor([&] { return !project->isRefreshing.peek() && !store->isWriting() && backgroundCalls() == 0; }, limit);
    }
    void view() const {
        store->viewer->open({.root = project->url, .path = "file", .source = DiffRequest::File()});
        test::waitFor([&] { return !store->viewer->isLoading.peek(); }, limit);
    }
    void stage() const {
        Staging::stageFiles(*store, {{project.get(), project->allChanges()}}, true);
        test::waitFor([&] { return !store->undoStack.isEmpty(); }, limit);       // the list shows it at once; now it is so
    }
    // The emptied message is the sign that the commit is done, so it has to be set to something
    // first; otherwise the wait would end at once.
    void commit() const {
        project->commitMessage.set("Second");
        Committing::commit(*store);
        test::waitFor([&] { return project->commitMessage.peek().isEmpty(); }, limit);
    }

   private:
    static constexpr std::chrono::seconds limit{20};
    // Members are destroyed in reverse order, so the project and the store are gone before the
    // repository and the fakes.
    const FakesScope fakes;
    const test::Repository repo;
    SSHTarget target;
    const std::shared_ptr<AppStore> store = AppStore::make();
    std::shared_ptr<Project> project;
};

// The fraction of a round trip is Git's own time and ours.
void roundTrips(benchmark::State& state, const std::function<void(FarWindow&)>& before,
                const std::function<void(FarWindow&)>& action) {
    double spent = 0;
    for (auto _ : state) {
        // A new window for each round, because an action such as staging or committing uses up the
        // change it works on. Making and preparing it falls outside the time taken by hand.
        FarWindow window;
        before(window);
        const auto begin = std::chrono::steady_clock::now();
        action(window);
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - begin;
        state.SetIterationTime(time.count());
        // A duration divided by a duration is a plain number: 0.65 s over 200 ms is 3.25, that is
        // three round trips one after the other and 50 ms of other work. Trips made at the same
        // time count once.
        spent += time / LongWay::roundTrip;
        window.rest();
    }
    // Divides the sum by the number of rounds, so the counter shows the mean for one action.
    state.counters["round trips"] = benchmark::Counter(spent, benchmark::Counter::kAvgIterations);
}

// Also waits for what goes on after the list is shown, so that an action timed next does not
// compete with it.
void opened(FarWindow& window) {
    window.open();
    window.rest();
}
// The setting comes before the opening, so that the project is first read with the staging area in
// use.
void readyToStage(FarWindow& window) {
    window.useStagingArea();
    opened(window);
}

// Opens every tunnel at once and sends so many bytes through it.
class GenerousProxy {
   public:
    // Serves one connection on a port that the system chooses, in a thread of its own, so that the
    // client can be run meanwhile. It sends whole pieces of 1,000,000 bytes, so the amount has to
    // be a multiple of that for the count in carry to match: 500,000,000 bytes are 500 pieces.
    explicit GenerousProxy(qint64 bytes) : listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        listen(listener.get(), 1);
        sockaddr_in address;
        socklen_t length = sizeof address;
        getsockname(listener.get(), reinterpret_cast<sockaddr*>(&address), &length);
        port = ntohs(address.sin_port);
        thread = std::thread([this, bytes] {
            Socket client(Descriptor(accept(listener.get(), nullptr, nullptr)));
            // A request may come in several reads, so the blank line that ends it is looked for in
            // all that has come so far.
            for (QByteArray request; !request.endsWith("\r\n\r\n");) request += client.read(1000);
            client.write("HTTP/1.0 200 OK\r\n\r\n");
            const QByteArray piece(1'000'000, 'x');
            for (qint64 sent = 0; sent < bytes; sent += piece.size()) client.write(piece);
        });
    }
    // The thread uses the listener, so it has to end before the members go. It does so after one
    // client has been served, so a client has to connect or this waits for ever.
    ~GenerousProxy() { thread.join(); }
    int port = 0;

   private:
    Descriptor listener;
    std::thread thread;
};

void carry(benchmark::State& state, const std::function<process::Spawn(int port)>& client) {
    constexpr qint64 bytes = 500'000'000;
    for (auto _ : state) {
        // Each proxy takes a single connection, so every round needs its own. The time thus
        // includes the start of the client and the end of both.
        const GenerousProxy proxy(bytes);
        qint64 received = 0;
        process::stream(client(proxy.port), [&](QByteArrayView piece) {
            received += piece.size();
            return true;
        });
        if (received != bytes) state.SkipWithError("bytes are missing");
    }
    state.SetBytesProcessed(state.iterations() * bytes);
}

void carryByRelay(benchmark::State& state) {
    carry(state, [](int port) {
        // Two steps up from this program and down again: /build/bench/remote would lead to
        // /build/Qorv/qorvel, which has to be built beforehand. The host and port in the arguments
        // need not exist, as the proxy reads the request without connecting anywhere.
        return process::Spawn{.program = join(parentPath(parentPath(programPath())), "Qorv/qorvel"),
                              .args = {"--proxy-relay", "host", "22"},
                              .environment = {{"QORVEL_PROXY_RELAY", fill("http://127.0.0.1:%1", port)}}};
    });
}

void carryBySocat(benchmark::State& state) {
    carry(state, [](int port) {
        return process::Spawn{.program = "/usr/bin/socat", .args = {"-", fill("PROXY:127.0.0.1:host:22,proxyport=%1", port)}};
    });
}

}  // namespace

// Measured by the clock on the wall, because the work is done in other processes while this one
// mostly waits.
BENCHMARK(askHost)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(survey1000Files)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(write1Megabyte)->Unit(benchmark::kMillisecond)->UseRealTime();
// Here opening is the action itself, so nothing is prepared. The number of rounds is fixed at
// three, since each builds a whole window and waits for real delays.
BENCHMARK_CAPTURE(roundTrips, openWindow, [](FarWindow&) {}, &FarWindow::open)
    ->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);
BENCHMARK_CAPTURE(roundTrips, openFile, opened, &FarWindow::view)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);
BENCHMARK_CAPTURE(roundTrips, stage, readyToStage, &FarWindow::stage)
    ->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);
BENCHMARK_CAPTURE(roundTrips, commit, opened, &FarWindow::commit)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);
BENCHMARK(carryByRelay)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(carryBySocat)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_MAIN();
