// Random work on a repository while its disk fills up and its connection breaks. Whatever was ever written into a
// file must still be somewhere: in the working tree, in Git, in the Trash or among the copies for undo. Only what the
// user deletes or overwrites with other programs may go.
//
// QORV_CHAOS_SECONDS lets it run for longer, with other random numbers each time; QORV_CHAOS_SEED repeats one run.

#include "git/Git.h"
#include "git/committing/Committing.h"
#include "git/committing/Staging.h"
#include "git/comparing/LineDiff.h"
#include "git/files/Deleting.h"
#include "git/files/HunkRollBack.h"
#include "git/files/Moving.h"
#include "git/files/RollBack.h"
#include "git/files/Undoing.h"
#include "git/files/Untracking.h"
#include "git/stashes/Stash.h"
#include "git/status/RepoStatus.h"
#include "halves.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "remote/SSHConnection.h"
#include "support/disks.h"
#include "support/random_text.h"
#include "support/sshd.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <functional>
#include <iostream>
#include <thread>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using test::upTo;
using WorkingTree::Record;

// Some of them get in each other's way as files and folders; "i" is ignored.
const char* const names[] = {"a", "a/b", "a/b/c", "a/i", "d", "d/e", "D", "i", "i/x", "it's *", "-é"};

// Every edit adds a mark of its own, and no text leaves a file but by deleting it.
const QByteArray markBegin = "<mark ";

// Searches for the beginning of a mark and lets atoi read the digits after it, which ends at the
// `>`: "<mark 12>" gives 12. Marks are found between any other bytes, so the joined output of
// `cat-file --batch` can be searched as well as a single file.
QSet<int> marksIn(const QByteArray& bytes) {
    QSet<int> marks;
    for (qsizetype at = bytes.indexOf(markBegin); at >= 0; at = bytes.indexOf(markBegin, at + 1))
        marks.insert(atoi(bytes.constData() + at + markBegin.size()));
    return marks;
}

// Walks down recursively and gathers the marks of files. A path that does not exist gives an empty
// set, and so does anything that is neither file nor folder, so callers need not check first.
QSet<int> marksBelow(const QString& path) {
    const auto found = files::info(path);
    if (!found) return {};
    if (found->kind == files::Kind::File) return marksIn(files::read(path, 1 << 30).bytes);
    QSet<int> marks;
    if (found->kind != files::Kind::Folder) return marks;
    const auto entries = files::list(path).value();
    for (const files::Entry& entry : entries) marks += marksBelow(join(path, entry.name));
    return marks;
}

// Looks through /proc for a process whose working directory is the folder or lies in it. Entries
// that are no processes have no `cwd` link, count as "" and match nothing.
bool isBusy(const QString& folder) {
    const auto processes = files::list("/proc").value();
    for (const files::Entry& entry : processes) {
        const QString place = files::linkTarget("/proc/" + entry.name + "/cwd").value_or("");
        if (place == folder || isInside(place, folder)) return true;
    }
    return false;
}

// One random run on one repository. The constructor makes the repository, each `step` does one
// piece of work, perhaps with a full disk or a cut connection, and `expectNothingLost` looks for
// every mark in `existing`. The work under test goes by way of `repo`, while preparing and
// checking use `here`, so a cut connection cannot spoil the check itself.
class Chaos {
   public:
    Chaos(unsigned seed, const test::Host* host) : random(seed), host(host) {
        // 16 << 20 is 16,777,216, small enough to be filled again and again. Where nothing can be
        // mounted, the repository lies in an ordinary temporary folder and no step meets a full
        // disk.
        if (test::canMount()) disk = std::make_unique<test::SmallDisk>(16 << 20);
        const QString folder = (disk ? disk->path() : place.path()) + "/repo";
        files::makeFolders(folder);
        here = Location::folder(folder);
        repo = host ? host->location(folder) : here;
        Git::run({"init", "--quiet"}, here);
        // Has to be there before `git add .`: the pattern covers "i" and "a/i" as well as what is
        // in a folder called "i".
        files::writeAtomic(here.child(".git/info/exclude").path(), "i\n");
        // These three do not stand in each other's way as file and folder, so each of them gets
        // its mark and is in the first commit.
        for (const char* name : {"a", "d/e", "it's *"}) write(name);
        Git::run({"add", "."}, here);
        Git::run({"commit", "--quiet", "--message=base"}, here);
    }

    void step() {
        struct Action {
            const char* name;
            std::function<void()> run;
        };
        // A name that is listed twice or three times is drawn that much more often: "undo" has 3
        // of the 22 places. `upTo` includes its upper bound, hence the size less one.
        const Action actions[] = {
            {"write", [this] { write(anyName()); }},
            {"write", [this] { write(anyName()); }},
            {"edit", [this] { write(existingName()); }},
            {"edit", [this] { write(existingName()); }},
            {"delete outside", [this] { deleteOutside(existingName()); }},
            {"stage", [this] { keep(WorkingTree::stage(someChanges(false), repo)); }},
            {"unstage", [this] { keep(WorkingTree::unstage(test::staged(Git::status({}, true, here)), repo)); }},
            {"commit staged", [this] { WorkingTree::commitStaged("staged", false, repo); }},
            {"commit files", [this] { WorkingTree::commitFiles(someChanges(false), "files", upTo(1, random), repo); }},
            {"undo commit", [this] { undoCommit(); }},
            {"roll back", [this] { keep(WorkingTree::rollBackToHead(someChanges(false), repo)); }},
            {"roll back by stage", [this] { keep(WorkingTree::rollBackByStage(someChanges(true), repo)); }},
            {"roll back a hunk", [this] { rollBackHunk(existingName()); }},
            {"delete new", [this] { keep(WorkingTree::deleteNewFiles(someChanges(false), repo)); }},
            {"delete", [this] { deleteItem(existingName()); }},
            {"move", [this] { move(existingName(), anyName()); }},
            {"untrack", [this] { untrack(existingName()); }},
            {"stash", [this] { Git::stash("", upTo(1, random), repo); }},
            {"pop", [this] { pop(); }},
            {"undo", [this] { undo(); }},
            {"undo", [this] { undo(); }},
            {"undo", [this] { undo(); }},
        };
        const Action& action = actions[upTo(std::size(actions) - 1, random)];
        story += QString("\n") + action.name;
        // A refusal is a proper outcome here, above all on a full disk. It is caught within the
        // work, because `disturbed` still has to join its thread and remove the filler afterwards;
        // a std::thread destroyed before it is joined ends the program.
        disturbed([&] {
            try {
                action.run();
            } catch (const Error& error) {
                story += " refused: " + error.text.section('\n', 0, 0);
            }
        });
    }

    // Begins with all marks that must exist and takes away what each place still holds. Whatever
    // remains is lost. A mark may be in several places at once; one is enough.
    void expectNothingLost() const {
        QSet<int> lost = existing - marksBelow(here.path()) - marksBelow(processTemporaryFolder());
        lost -= marksBelow(qEnvironmentVariable("XDG_DATA_HOME"));
        if (disk) lost -= marksBelow(disk->path());
        // Objects are stored compressed, so walking through .git does not find their marks.
        // `--batch-all-objects` also prints objects that no commit refers to, such as something
        // staged once and replaced later.
        lost -= marksIn(Git::runData({"cat-file", "--batch-all-objects", "--batch"}, here));
        // The streamed part is evaluated only when the expectation fails, so `lost.begin()` is not
        // read from an empty set.
        EXPECT_TRUE(lost.isEmpty()) << "mark " << *lost.begin() << " is gone after:" << qPrintable(story);
        // Dangling objects are normal after undone commits and dropped stashes. Anything else that
        // fsck prints counts as damage.
        EXPECT_EQ(Git::run({"fsck", "--no-dangling", "--no-progress"}, here), "") << qPrintable(story);
        EXPECT_FALSE(files::exists(here.child(".git/index.lock").path())) << qPrintable(story);
    }

   private:
    QString anyName() { return names[upTo(std::size(names) - 1, random)]; }
    // Tries up to 20 random names and then settles for any, so callers may still get the name of
    // something that does not exist.
    QString existingName() {
        for (int i = 0; i < 20; i++)
            if (const QString name = anyName(); files::info(pathOf(name))) return name;
        return anyName();
    }
    QString pathOf(const QString& name) const { return here.child(name).path(); }

    // Adds a new mark to the text that is already there, at its beginning or end, so that files
    // come to differ from HEAD in more than one place. A file in the way of a parent folder is
    // deleted first, as a user would do. If the name is a folder, nothing is written and no number
    // is used.
    void write(const QString& name) {
        for (const QString& folder : ancestorPaths(name))
            if (files::info(pathOf(folder)) && !files::isFolder(pathOf(folder))) deleteOutside(folder);
        if (files::isFolder(pathOf(name))) return;
        const QByteArray old = files::read(pathOf(name), 1 << 20).bytes,
                         mark = markBegin + QByteArray::number(++lastMark) + ">\n";
        files::makeFolders(parentPath(pathOf(name)));
        files::writeAtomic(pathOf(name), upTo(1, random) ? old + mark : mark + old);
        // Comes after the write: should a full disk make that throw, a mark that is on no disk is
        // not expected later.
        existing.insert(lastMark);
        story += ' ' + name + " = " + QString::number(lastMark);
    }
    // The one place where marks leave `existing`. They are collected before the file is removed,
    // since they could not be read afterwards.
    void deleteOutside(const QString& name) {
        existing -= marksBelow(pathOf(name));
        files::removeItem(pathOf(name));
        story += ' ' + name;
    }

    // Leaves out about one change in three, so that work is done on parts of what has changed.
    // With `split` the changes come from `halves` of the status.
    QList<FileChange> someChanges(bool split) {
        const RepoStatus status = Git::status({}, split, here);
        QList<FileChange> changes = split ? status.halves : status.changes;
        changes.removeIf([this](const FileChange&) { return upTo(2, random) == 0; });
        for (const FileChange& change : changes) story += ' ' + change.path;
        return changes;
    }

    // Some work returns just the former index, which becomes a record without files. Results with
    // a record and an error go to the template below, which keeps the record even if the work
    // stopped half-way, so the part that was done can be undone.
    void keep(const WorkingTree::IndexSnapshot& index) { records.append({.root = repo, .index = index}); }
    void keep(const auto& done) {
        records.append(done.record);
        if (done.error) story += " stopped: " + done.error->text.section('\n', 0, 0);
    }

    void undo() {
        if (records.isEmpty()) return;
        // Mostly the last one, as people do.
        const Record record = records.takeAt(upTo(2, random) ? records.size() - 1 : upTo(int(records.size()) - 1, random));
        // Four times in five an ordinary undo, otherwise the one that goes ahead anyway.
        const auto outcome = upTo(4, random) ? WorkingTree::undo(record) : undoAnyway(record);
        story += fill(" %1 restored, %2 stale, %3 failed", int(outcome.restored.size()), outcome.stale, outcome.failed);
        auto news = outcome;
        // The remaining records hear of the outcome from the newest to the oldest. The record that
        // `undoAnyway` may have added is among them; a rest is appended only after the loop.
        for (auto older = records.rbegin(); older != records.rend(); older++) WorkingTree::follow(*older, news);
        if (outcome.rest)
            records.append(*outcome.rest);
        else
            record.discard();
    }
    WorkingTree::UndoOutcome undoAnyway(const Record& record) {
        const auto forced = WorkingTree::undoAnyway(record);
        // What was replaced by force becomes a record of its own, so that even this can be undone.
        if (!forced.replaced.entries.isEmpty() || forced.replaced.index) records.append(forced.replaced);
        story += " anyway";
        return forced.outcome;
    }

    void undoCommit() {
        // Goes on in one case of four, when `upTo` gives 0.
        if (upTo(3, random)) return;               // or little would ever be committed
        const QString head = Git::run({"rev-parse", "HEAD"}, here).trimmed();
        WorkingTree::undoCommit({.hash = head}, repo);
    }
    void rollBackHunk(const QString& name) {
        const auto committed = Git::run({"cat-file", "blob", "HEAD:" + name}, here).toUtf8();
        const auto present = files::read(pathOf(name), 1 << 20).bytes;
        const auto hunks = Git::diff(committed, present, false);
        if (!hunks || hunks->isEmpty()) return;
        // Every text here ends with a line break, which is cut off before splitting: "x\ny\n"
        // gives the two lines x and y, without an empty third one.
        const auto lines = [](const QByteArray& bytes) { return decode(bytes.left(bytes.size() - 1)).split('\n'); };
        const DiffRequest request{.root = repo, .path = name, .source = DiffRequest::Worktree{"HEAD"}};
        if (const auto record = WorkingTree::rollBackHunk(request, hunks->first(), lines(committed), lines(present)))
            records.append(*record);
    }
    void move(const QString& from, const QString& to) {
        story += ' ' + from + " to " + to;
        records.append(WorkingTree::move(from, to, repo));
    }
    void deleteItem(const QString& name) {
        story += ' ' + name;
        keep(WorkingTree::deleteItems({name}, repo));
    }
    void untrack(const QString& name) {
        story += ' ' + name;
        if (const auto done = WorkingTree::untrack(name, files::isFolder(pathOf(name)), upTo(1, random), repo))
            records.append(done->record);
    }
    void pop() {
        const auto stashes = Git::stashes(here);
        if (!stashes.isEmpty()) Git::applyStash(stashes[upTo(int(stashes.size()) - 1, random)], true, repo);
    }

    // Sometimes there is room for a few files, so that work ends half-way.
    void fillDisk() {
        disk->fill();
        const QString filler = disk->path("filler");
        // Gives back 0 to 8 blocks of 4096 bytes, so between nothing and 32,768 bytes are free.
        EXPECT_EQ(truncate(qPrintable(filler), files::info(filler)->size - 4096 * upTo(8, random)), 0);
    }
    // Runs the work with a full disk in one case of six and, on a host, with a connection cut in
    // one case of five. The cut comes 0 to 80 ms after the thread starts, so it may hit any stage
    // of the work or come too late.
    void disturbed(const std::function<void()>& work) {
        const bool isFull = disk && upTo(5, random) == 0;
        std::thread cut;
        if (isFull) fillDisk();
        if (isFull) story += " (full)";
        // An earlier step may have left the connection marked as failed, which should not decide
        // this one.
        if (host) SSHConnection::connection(*repo.sshTarget()).clearFailure();
        if (host && upTo(4, random) == 0) {
            story += " (cut)";
            cut = std::thread([this, wait = upTo(80'000, random)] {
                std::this_thread::sleep_for(std::chrono::microseconds(wait));
                host->cutConnections();
            });
        }
        work();
        if (cut.joinable()) cut.join();
        while (host && isBusy(here.path())) std::this_thread::sleep_for(5ms);          // what was begun there goes on without us
        // Comes last, so that commands still running on the host after a cut have the full disk
        // until they end.
        if (isFull) disk->remove("filler");
    }

    test::Random random;
    // Null when the run does without a host; then `repo` equals `here` and nothing is cut.
    const test::Host* host;
    const test::Folder place;
    std::unique_ptr<test::SmallDisk> disk;
    Location here, repo;                           // the same folder; `repo` by way of the host
    QList<Record> records;
    // The marks that must still be found somewhere.
    QSet<int> existing;
    int lastMark = 0;
    // What has been done so far, printed when an expectation fails.
    QString story;
};

// Variables that are not set count as 0: the run begins with seed 0 and takes one round, since the
// time is already up after it. Further rounds count the seed up. The loop ends at the first
// failure, so the last seed printed is the one to repeat.
void runChaos(const test::Host* host, int steps) {
    unsigned seed = qEnvironmentVariableIntValue("QORV_CHAOS_SEED");
    const auto until = Clock::now() + std::chrono::seconds(qEnvironmentVariableIntValue("QORV_CHAOS_SECONDS"));
    do {
        std::cout << "seed " << seed << std::endl;
        Chaos chaos(seed++, host);
        for (int i = 0; i < steps && !testing::Test::HasFailure(); i++) {
            chaos.step();
            // Checks after steps 10, 20 and so on, as reading all objects takes longer than a
            // step. Both callers pass a multiple of ten, so the last step is checked too.
            if (i % 10 == 9) chaos.expectNothingLost();
        }
    } while (Clock::now() < until && !testing::Test::HasFailure());
}

TEST(Chaos, LosesNothingHere) { runChaos(nullptr, 60); }

TEST(Chaos, LosesNothingOnAHost) {
    const test::Host host;
    runChaos(&host, 30);
}

}  // namespace
}  // namespace qorv
