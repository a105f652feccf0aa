// What it costs to change a thousand files and to take that back, here and on a host.

#include "git/files/Deleting.h"
#include "git/files/Moving.h"
#include "git/files/RollBack.h"
#include "git/files/Undoing.h"
#include "git/rewriting/HeadMove.h"
#include "platform/text/text.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <functional>

namespace {

using namespace qorv;
using Clock = std::chrono::steady_clock;
using WorkingTree::Record;

// Times changes to many files and their undoing, with the repository reached directly or through a
// host. Each iteration carries out the action and takes it back, whichever of the two is timed, so
// the next one finds the edited files again. The hard resets are registered apart and are not
// taken back. Times are set by hand, because an iteration also holds work that must not count.
constexpr int fileCount = 1000;

// Edited files, `inFolder` in each folder.
struct Edited {
    // With 20 files to a folder, file 45 lies in folder2; with 1, each file has a folder of its
    // own.
    explicit Edited(int inFolder, int count = fileCount) {
        for (const char* text : {"before\n", "after, and longer\n"}) {
            for (int i = 0; i < count; i++) {
                paths.append(QString("all/folder%1/file%2.txt").arg(i / inFolder).arg(i));
                // The number at the end gives each file a content of its own, so Git stores an
                // object for each.
                repo.write(paths.last(), text + QByteArray::number(i));
            }
            // True after the first round alone, when `paths` holds each file once: the old texts
            // are committed, and the second round then edits them.
            if (paths.size() == count) repo.commit("base");
        }
        // Both rounds appended the same paths, so the second half is cut off.
        paths.resize(count);
        for (const QString& path : paths) changes.append({.path = path});
    }
    test::Repository repo;
    QStringList paths;
    QList<FileChange> changes;
};

void add(const std::string& name, int inFolder, const std::function<Record(const Edited&, const Location&)>& action) {
    // Four benchmarks for each call, with titles such as `roll back spread/there/undo`.
    for (const bool isRemote : {false, true}) {
        for (const bool isUndo : {false, true}) {
            const std::string title = name + (inFolder == 1 ? " spread" : "") + (isRemote ? "/there" : "/here") +
                                      (isUndo ? "/undo" : "");
            benchmark::RegisterBenchmark(title.c_str(), [=](benchmark::State& state) {
                // Host and repository are new for each benchmark and made before the loop. The
                // location on the host leads to the same folder as the local one.
                const test::Host host;
                const Edited edited(inFolder);
                const Location repo = isRemote ? host.location(edited.repo.path()) : edited.repo.location();
                for (auto _ : state) {
                    const auto start = Clock::now();
                    const Record record = action(edited, repo);
                    const auto done = Clock::now();
                    // Runs even if just the action is timed. A rest means that the next iteration
                    // would start from another state, so the benchmark reports an error.
                    if (WorkingTree::undo(record).rest) state.SkipWithError("something was not put back");
                    const std::chrono::duration<double> time = isUndo ? Clock::now() - done : done - start;
                    state.SetIterationTime(time.count());
                }
            })->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(2);
        }
    }
}

// A hard reset beside the bare commands, with changes in 10,000 files.
void addReset(const std::string& whose, const std::function<void(const test::Repository&)>& reset) {
    benchmark::RegisterBenchmark(("hard reset/" + whose).c_str(), [=](benchmark::State& state) {
        // 10,000 files in 500 folders. It runs once, since after a reset no change is left for a
        // second run.
        const Edited edited(20, 10000);
        for (auto _ : state) {
            const auto start = Clock::now();
            reset(edited.repo);
            state.SetIterationTime(std::chrono::duration<double>(Clock::now() - start).count());
        }
    })->Unit(benchmark::kMillisecond)
        ->UseManualTime()
        ->Iterations(1);
}

}  // namespace

int main(int argc, char** argv) {
    addReset("git", [](const test::Repository& repo) {
        // `stash create` writes the changes into a commit, but leaves files, index and the list of
        // stashes alone.
        repo.git({"stash", "create"});
        repo.git({"reset", "--quiet", "--hard"});
    });
    addReset("ours", [](const test::Repository& repo) { Git::reset("HEAD", ResetMode::hard, repo.location()); });
    for (const int inFolder : {20, 1}) {
        add("roll back", inFolder, [](const Edited& edited, const Location& repo) {
            return WorkingTree::rollBackToHead(edited.changes, repo).record;
        });
        add("delete", inFolder, [](const Edited& edited, const Location& repo) {
            return WorkingTree::deleteItems(edited.paths, repo).record;
        });
    }
    // There is no spread variant: the folder is moved as a whole.
    add("move", 20, [](const Edited&, const Location& repo) { return WorkingTree::move("all", "other/place", repo); });
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
