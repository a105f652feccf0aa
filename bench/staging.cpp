// What staging and committing cost beside bare Git commands that do and tell the same. Each pair starts from the same state,
// which is made outside of the measured time.

#include "git/Command.h"
#include "git/committing/Committing.h"
#include "git/committing/Staging.h"
#include "git/status/RepoStatus.h"
#include "platform/files/paths.h"
#include "support/repository.h"

#include <benchmark/benchmark.h>

#include <sys/resource.h>

#include <functional>

namespace {

using namespace qorv;

// Times staging and committing in two repositories, one with ten changed files and one with ten
// thousand, each built once and then shared by the benchmarks that use it. Before each run `reset`
// puts the branch and the index back, so what one run staged or committed is gone for the next,
// while the files themselves are not written again. `add` registers a piece of work with its
// clocks, `runGit` turns lists of arguments into such work, and main registers each task once for
// Git and once for the library. Some Git tasks run extra commands, such as a diff or a rev-list,
// so that both sides also report alike.
constexpr int lineCount = 50'000;

QByteArray longFile(int changedLine) {
    QByteArray text;
    for (int i = 0; i < lineCount; i++)
        text += "the text of line " + QByteArray::number(i) + (i == changedLine ? " is new\n" : "\n");
    return text;
}

// So many changed files and a long one with two changed lines.
class Changed {
   public:
    // The order matters: the old texts are committed before the new ones are written, and the
    // status is read before `paths` exists, so that this list does not name itself.
    explicit Changed(int fileCount) : fileCount(fileCount) {
        repo.write("long.txt", longFile(-1));
        writeFiles("before\n");
        repo.commit("base");
        base = repo.head();
        // The new text is longer than the old one, so its size gives the change away even when
        // both are written within one tick of the file times.
        writeFiles("after, and longer\n");
        repo.write("long.txt", longFile(7) + "one more\n");
        all = Git::status({}, false, repo.location()).changes;
        // A status may rewrite the index to refresh what it knows of the files, so the copy is
        // taken after it, while nothing is staged yet.
        index = repo.read(".git/index");
        repo.write("paths", paths());
    }
    // `update-ref` moves the branch under HEAD and touches neither index nor files; the saved
    // bytes then undo the staging. Since no file is rewritten, the sizes and times in the saved
    // index still hold.
    void reset() const {
        repo.git({"update-ref", "HEAD", base});
        repo.write(".git/index", index);
    }
    // The result is dereferenced unchecked, so the path has to be among the changes. `long.txt`
    // is, since the constructor changes it.
    FileChange find(const QString& path) const { return *std::ranges::find(all, path, &FileChange::path); }

    test::Repository repo;
    QString base;
    QList<FileChange> all;

   private:
    const int fileCount;
    void writeFiles(const QByteArray& text) const {
        // A hundred files to a folder: file 250 becomes folder2/file250.txt.
        for (int i = 0; i < fileCount; i++) repo.write(QString("folder%1/file%2.txt").arg(i / 100).arg(i), text);
    }
    // Each path ends with a zero byte, as `--pathspec-file-nul` wants it, so no path needs
    // quoting.
    QByteArray paths() const {
        QByteArray list;
        for (const FileChange& change : all) list += pathToBytes(change.path) + '\0';
        return list;
    }
    QByteArray index;
};

// Made at the first call. `add` takes this function and not its result, so a filtered run does not
// build a repository that it never uses.
const Changed& few() {
    static const Changed made(10);
    return made;
}
const Changed& many() {
    static const Changed made(10'000);
    return made;
}

// Processor time of ours and of the ended children, in milliseconds: a busy machine distorts it less than the clock.
double processorTime() {
    double sum = 0;
    for (const int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
        rusage usage;
        getrusage(who, &usage);
        // User and system time are added up: 1 s and 250,000 µs count as 1250 ms.
        for (const timeval& time : {usage.ru_utime, usage.ru_stime})
            sum += double(time.tv_sec) * 1000 + double(time.tv_usec) / 1000;
    }
    return sum;
}

using Work = std::function<void(const Changed&)>;

void add(const std::string& name, const Work& work, const Changed& (*changed)() = many) {
    benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) {
        const Changed& start = changed();
        double busy = 0;
        for (auto _ : state) {
            state.PauseTiming();
            start.reset();
            // Read after the reset, so that the commands of the reset do not count as work.
            const double before = processorTime();
            state.ResumeTiming();
            work(start);
            busy += processorTime() - before;
        }
        // The sum is divided by the number of iterations: 600 ms over five runs are shown as 120.
        state.counters["processor"] = benchmark::Counter(busy, benchmark::Counter::kAvgIterations);
    })->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
}

// Captured by value, because lists written directly in a call are gone when the benchmark runs.
// The input is offered to each of the commands, though just `apply` has a use for it.
Work runGit(const QList<QStringList>& commands, const QByteArray& input = {}) {
    return [=](const Changed& start) {
        for (const QStringList& arguments : commands)
            benchmark::DoNotOptimize(process::run(Git::localCommand(arguments, start.repo.path(), {.input = input})));
    };
}
void addGit(const std::string& name, const QList<QStringList>& commands, const QByteArray& input = {}) {
    add(name + "/git", runGit(commands, input));
}

}  // namespace

int main(int argc, char** argv) {
    addGit("stage 10000 files", {{"add", "--all", "--pathspec-from-file=paths", "--pathspec-file-nul"}});
    addGit("stage everything", {{"add", "--all"}});
    add("stage 10000 files/ours", [](const Changed& start) { WorkingTree::stage(start.all, start.repo.location()); });

    // The patch has no lines of context around the change, which `apply` accepts only with
    // `--unidiff-zero`.
    const QByteArray patch = "--- a/long.txt\n+++ b/long.txt\n@@ -8 +8 @@\n-the text of line 7\n+the text of line 7 is new\n";
    addGit("stage one line of 50000", {{"diff", "--", "long.txt"}, {"apply", "--cached", "--unidiff-zero"}}, patch);
    add("stage one line of 50000/ours", [](const Changed& start) {
        // Old and new text are told apart by the first value and share the number 7, counted from
        // zero.
        const QSet<ChangeLine> lines = {{true, 7, "the text of line 7"}, {false, 7, "the text of line 7 is new"}};
        WorkingTree::stageLines(lines, start.find("long.txt"), start.repo.location());
    });

    // Prints the new commit and its parents on one line.
    const QStringList parents = {"rev-list", "--parents", "--max-count=1", "HEAD"};
    const QList<QStringList> oneLine = {{"diff", "--", "long.txt"},
                                        {"apply", "--cached", "--unidiff-zero"},
                                        {"commit", "--quiet", "--message=x"},
                                        parents};
    add("commit one line of 50000/git", runGit(oneLine, patch), few);
    add("commit one line of 50000/ours", [](const Changed& start) {
        const FileChange change = start.find("long.txt");
        const Location repo = start.repo.location();
        // Of the two changes in the long file this one stays out: the appended line, number 50,000
        // when the first is 0.
        const QSet<ChangeLine> others = {{false, lineCount, "one more"}};
        // Known since they were left out.
        static const SeenChange seen = SeenChange::of(WorkingTree::versionsToCommit(change, repo).sides, others);
        // `seen` is static, so the first of the five runs alone pays for making it.
        WorkingTree::commitPartial({}, {{change, seen}}, "x", false, repo);
    }, few);
    const QStringList one = {"commit", "--quiet", "--message=x", "--only", "--", "long.txt"};
    const Work oneOfOurs = [](const Changed& start) {
        WorkingTree::commitFiles({start.find("long.txt")}, "x", false, start.repo.location());
    };
    // The same commit of one file with few and with many other changes around it; the difference
    // is what those others cost.
    add("commit one of 10 files/git", runGit({one, parents}), few);
    add("commit one of 10 files/ours", oneOfOurs, few);
    add("commit one of 10000 files/git", runGit({one, parents}));
    add("commit one of 10000 files/ours", oneOfOurs);
    addGit("commit 10000 files",
           {{"commit", "--quiet", "--message=x", "--only", "--pathspec-from-file=paths", "--pathspec-file-nul"}});
    add("commit 10000 files/ours",
        [](const Changed& start) { WorkingTree::commitFiles(start.all, "x", false, start.repo.location()); });

    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
