// Random days of somebody who leaves things out of his commits, beside a simple model: what was left out stays out, and all else
// goes in. After each step the program must show, and commit, what the model has.
//
// QORV_CHOICES_SEED begins at another random number, QORV_CHOICES makes more days.

#include "canvas/CodeCanvasView.h"
#include "committing_fixture.h"
#include "git/rewriting/HeadMove.h"
#include "git/branches/History.h"
#include "git/committing/FileVersions.h"
#include "git/status/RepoOperation.h"
#include "model/ChangeList.h"
#include "model/KeptChoices.h"
#include "model/Ticks.h"
#include "model/leaving_out.h"
#include "model/PickableChange.h"
#include "platform/text/hash.h"
#include "platform/text/text.h"
#include "store/RollingBack.h"
#include "store/Viewing.h"
#include "store/committing/Amending.h"
#include "store/rewriting/Merging.h"
#include "store/rewriting/Operations.h"
#include "store/rewriting/Picking.h"
#include "store/rewriting/Resetting.h"
#include "support/random_text.h"

#include <filesystem>

namespace qorv {
namespace {

using test::upTo;
using Texts = QStringList;                         // of the places in a file that change, each between lines that stay

// `disk` has this many texts once a file is set up, and `head` has as many or none.
constexpr int placeCount = 5;

// What the model knows of one file. A place goes into the next commit if it is changed and neither
// the file nor the place is left out. The other fields remember earlier commits, for the case that
// one is amended or taken back.
struct File {
    Texts disk, head;                              // no places in `head`: it is new
    QList<bool> isOut = QList<bool>(placeCount);   // of changes: of the next commit
    QList<bool> isOutOfLast = QList<bool>(placeCount);
    bool isAllOut = false;                         // by its own tick: whatever comes
    // What was left out, and then committed in a terminal. Whoever takes such a commit back, mostly because it had too much,
    // still wants that left out.
    Texts outBefore = Texts(placeCount), outOfLastBefore = Texts(placeCount);
    bool wasAllOut = false;
    // What commits held that were taken back, where that was changed once more and left out. The next commit has it again.
    Texts takenBack = Texts(placeCount);

    // A new file is changed at every place. Asking for an empty `head` first also keeps the index
    // from running past its end.
    bool isChanged(int place) const { return head.isEmpty() || disk[place] != head[place]; }
    // A place with only `isOutOfLast` set goes into an ordinary commit, but stays out when the
    // last one is amended, since that is the commit it was left out of.
    bool isIn(int place, bool amends) const {
        return isChanged(place) && !isAllOut && !isOut[place] && !(amends && isOutOfLast[place]);
    }
    // The text on the disk is out here, but the next commit gets neither it nor the text of
    // `head`: it gets the one from the commit that was taken back.
    bool isTakenBack(int place) const { return isChanged(place) && !isAllOut && isOut[place] && !takenBack[place].isEmpty(); }
    bool isAnyIn(bool amends) const {
        for (int place = 0; place < placeCount; place++)
            if (isIn(place, amends) || isTakenBack(place)) return true;
        return false;
    }
    // Picks one of three texts for each place: the one taken back, the one on the disk, or that of
    // `head`. With head "x", disk "y" and nothing taken back, the result is "y" if the place is in
    // and "x" if it is out.
    Texts next(bool amends) const {                // what the next commit has of it
        if (!isAnyIn(amends)) return head;
        // A new file has no earlier text to fall back on. As soon as one place is in, the others
        // come along as they are on the disk, apart from those taken back.
        Texts texts = head.isEmpty() ? disk : head;
        for (int place = 0; place < placeCount; place++)
            if (isTakenBack(place)) texts[place] = takenBack[place];
            else if (isIn(place, amends)) texts[place] = disk[place];
        return texts;
    }
};
using Model = QMap<QString, File>;

// Each step acts on the repository, through the program or through Git, and brings `files` to the
// state that should follow. The two must agree when a step returns, because `compare` runs right
// after it. Steps that undo themselves leave the model as it was.
class RandomChoices : public test::Commits {
   protected:
    // ------------------------------------------------------------------------------------------------ Texts

    QString fresh() { return fill("changed %1", ++last); }
    // The fixed lines around the places keep two changes from touching, so each is a hunk that can
    // be ticked alone. They name file and place, so no two of them are alike. `placesIn` relies on
    // "right before" to find the texts again.
    static QByteArray written(const QString& name, const Texts& texts) {
        QString text;
        for (int place = 0; place < texts.size(); place++) {
            for (const char* line : {"above", "close to", "right before"}) text += fill("%1 place %2 of %3\n", line, place, name);
            text += texts[place] + '\n';
        }
        return (text + "the end of " + name + '\n').toUtf8();
    }
    // Bytes without such lines, as of a missing file, give an empty list, which is also how the
    // model writes a file that is not in a commit.
    static Texts placesIn(const QByteArray& bytes) {
        Texts texts;
        const QStringList lines = QString::fromUtf8(bytes).split('\n');
        for (qsizetype i = 0; i < lines.size(); i++)
            if (lines[i].startsWith("right before")) texts.append(lines.value(i + 1));
        return texts;
    }
    // Keeps one side of each conflict.
    static QByteArray settled(const QByteArray& marked, bool isOurs) {
        QByteArrayList kept;
        int side = 0;                              // of a conflict: ours, theirs
        // The marker lines themselves are dropped, and lines outside a conflict stay. With
        // `isOurs` true, lines are kept while `side` is 1, otherwise while it is 2.
        for (const QByteArray& line : marked.split('\n')) {
            if (line.startsWith("<<<<<<< ")) side = 1;
            else if (line == "=======") side = 2;
            else if (line.startsWith(">>>>>>> ")) side = 0;
            else if (side == 0 || (side == 1) == isOurs) kept.append(line);
        }
        return kept.join('\n');
    }
    void write(const QString& name) const { repository.write(name, written(name, files[name].disk)); }
    // The map is sorted by name, so the same seed picks the same files. It must not be empty, and
    // `upTo` includes its bound, hence the minus one.
    QString randomName() { return files.keys()[upTo(int(files.size()) - 1, random)]; }

    // ------------------------------------------------------------------------------------------------ Looking

    // What the next commit would have of a file, as the list and the viewer show it.
    Texts shown(const QString& name, const File& file) const {
        const auto& changes = project->allChanges();
        const auto change = std::ranges::find(changes, name, &FileChange::path);
        // A file without a change is in the next commit just as it is in the last.
        if (change == changes.end()) return file.head;
        const TickRules::Answer answer = project->changes.shown.peek().of.rules().of(*change);
        if (answer.inclusion == Inclusion::on) return placesIn(repository.read(name));
        if (answer.inclusion == Inclusion::off) return file.head;
        // Only a part goes in, so the program's own commit code is asked for the bytes it would
        // write, not just for the state of the tick.
        const auto sides = WorkingTree::versionsToCommit(*change, project->url).sides;
        // If no bytes come back, "?" holds no place and gives an empty list, which does not match
        // a file with texts.
        return placesIn(WorkingTree::toCommit(answer.without, sides, project->url).value_or("?"));
    }
    // Holds disk, last commit and next commit against the model for each file. A stash or an
    // operation that a step has left behind is an error too. `amends` must say whether the program
    // is amending at the moment, as that changes what goes in.
    void compare(bool amends = false) const {
        for (const auto& [name, file] : files.asKeyValueRange()) {
            EXPECT_EQ(placesIn(repository.read(name)), file.disk) << qPrintable(name) << " on the disk";
            EXPECT_EQ(placesIn(committedText(name)), file.head) << qPrintable(name) << " in the last commit";
            EXPECT_EQ(shown(name, file), file.next(amends)) << qPrintable(name) << " in the next commit";
        }
        EXPECT_EQ(repository.git({"stash", "list"}), "");
        EXPECT_FALSE(project->status.peek().operation);
    }
    QByteArray committedText(const QString& name) const {
        // The file may be missing from the commit, and `git show` would fail then. An empty text
        // stands for that.
        const bool isThere = repository.status({"cat-file", "-e", "HEAD:" + name}) == 0;
        return isThere ? repository.git({"show", "HEAD:" + name}).toUtf8() : "";
    }

    // ------------------------------------------------------------------------------------------------ Steps

    void edit() {
        const QString name = randomName();
        File& file = files[name];
        const int place = upTo(placeCount - 1, random);
        // A place that was as committed starts without a choice, whatever an earlier change there
        // had. A place that was already changed keeps its choice when typed in again.
        if (!file.isChanged(place)) file.isOut[place] = file.isOutOfLast[place] = false;
        trace += fill(" %1 at %2", name, place);
        file.disk[place] = fresh();
        write(name);
        refresh(*project);
    }
    // One that formats what was changed.
    void format() {
        const QString name = randomName();
        File& file = files[name];
        for (int place = 0; place < placeCount; place++) {
            QString& text = file.disk[place];
            // Goes back and forth: "changed 7" becomes "    changed 7", and the next time "changed
            // 7" again. The choices in the model stay as they are, so the program has to know a
            // left out line again by more than its exact text.
            if (file.isChanged(place)) text = (text.startsWith(' ') ? "" : "    ") + text.trimmed();
        }
        write(name);
        refresh(*project);
    }
    void addFile() {
        const QString name = fill("new %1", ++last);
        File& file = files[name];
        for (int place = 0; place < placeCount; place++) file.disk.append(fresh());
        file.isAllOut = true;                      // until Git knows it
        write(name);
        refresh(*project);
    }
    // Hands out a copy, so the caller can still use it after a refresh has replaced the list.
    std::optional<FileChange> listed(const QString& name) const {
        const auto& changes = project->allChanges();
        const auto change = std::ranges::find(changes, name, &FileChange::path);
        return change == changes.end() ? std::nullopt : std::optional(*change);
    }
    void tickFile() {
        const QString name = randomName();
        const auto change = listed(name);
        if (!change) return;
        const bool include = upTo(1, random) == 0;
        trace += fill(" %1 %2", name, include ? "in" : "out");
        project->ticks.setIncluded(include, {*change});
        settle();
        File& file = files[name];
        // The tick of the file speaks for all its places, so single choices and texts taken back
        // no longer count.
        file.isAllOut = !include;
        file.isOut.fill(false);
        file.takenBack.fill({});
        forgetOutBefore(file);
    }
    // The user has decided anew about what is in the file, though not about what is committed by now.
    static void forgetOutBefore(File& file) {
        for (int place = 0; place < placeCount; place++) {
            // A remembered text is forgotten only while it stands on the disk as a change. If it
            // is committed by now, disk and `head` agree there, and the memory stays for a later
            // reset.
            if (!file.isChanged(place) || file.disk[place] != file.outBefore[place]) continue;
            file.outBefore[place].clear();
            file.wasAllOut = false;
        }
    }
    void toggle(const FileChange& change, const QString& line) {
        const PickableChange picked = test::pickable(change, project->url);
        const auto sides = picked.sides();
        // The hunk is found by its first new line. `fresh` gives each text a number of its own, so
        // one hunk at most can match.
        const auto isThere = [&](const Hunk& hunk) { return sides.newText[hunk.rightStart] == line; };
        project->ticks.toggleHunk(int(std::ranges::find_if(sides.hunks, isThere) - sides.hunks.begin()), picked);
        settle();
    }
    void tickPlace() {
        const QString name = randomName();
        tickPlace(name, upTo(placeCount - 1, random));
    }
    void tickPlace(const QString& name, int place) {
        const auto change = listed(name);
        File& file = files[name];
        // Single places are ticked only in files that Git lists as modified. A new one goes in or
        // out through `tickFile`.
        if (!change || change->kind != FileChange::Kind::modified || !file.isChanged(place)) return;
        trace += fill(" %1 at %2", name, place);
        toggle(*change, file.disk[place]);
        // A file that is out as a whole first becomes one with each place out, and then the one
        // place is turned. After a tick at 3, place 3 is in and the other four are out.
        if (std::exchange(file.isAllOut, false)) file.isOut.fill(true);
        file.isOut[place] = !file.isOut[place];
        file.takenBack.fill({});
        forgetOutBefore(file);
    }

    // Brings the model past a commit. A choice about a place holds for one commit: afterwards
    // `isOut` is false, and `isOutOfLast` remembers it in case that commit is amended.
    void noteCommit(bool amends) {
        for (File& file : files) {
            const bool isCommitted = file.isAnyIn(amends);
            // Worked out before anything is changed, because it depends on the old `head` and on
            // the choices that are cleared below.
            const Texts next = file.next(amends);
            if (isCommitted) forgetOutBefore(file);
            if (!amends) file.outOfLastBefore.fill({});        // that was another commit
            for (int place = 0; place < placeCount; place++) {
                // True where the commit did not take the text of the disk. With head "x", disk "y"
                // and the place out, the commit has "x", so the place counts as left out of it.
                const bool stays = isCommitted && file.isChanged(place) && next[place] != file.disk[place];
                // An amended commit that takes nothing of this file leaves its earlier choices
                // alone. An ordinary one clears them, as there is a new last commit.
                if (isCommitted || !amends) file.isOutOfLast[place] = stays;
                if (isCommitted) file.isOut[place] = false;
            }
            if (isCommitted) file.takenBack.fill({});
            file.head = next;
        }
        noteHead();
    }
    // Notes the texts under the hash of the present commit. Steps that go to an earlier commit
    // look there first and do not go to one that was not noted.
    void noteHead() {
        for (const auto& [name, file] : files.asKeyValueRange()) heads[repository.head()][name] = file.head;
    }
    void commitSome() {
        if (std::ranges::none_of(files, [](const File& file) { return file.isAnyIn(false); })) return;
        const Model before = files;
        commit(fill("Commit %1", ++last));
        noteCommit(false);
        // One commit in three is taken back again.
        if (upTo(2, random) > 0) return;
        compare();
        trace += ", undone";
        Committing::undoLast(*store);
        settle();
        // The copy brings back the choices along with the texts, so undoing must restore the ticks
        // as they were before the commit, not just move the branch.
        files = before;
    }
    void commitElsewhere() {
        // Takes each tracked file as it is on the disk and knows nothing of the ticks. An empty
        // commit is allowed, since there may be no change.
        repository.git({"commit", "--quiet", "--all", "--allow-empty", "--message=Elsewhere"});
        refresh(*project);
        for (File& file : files) {
            // Git does not track a new file that is still left out, so `--all` passes it by.
            if (file.head.isEmpty() && file.isAllOut) continue;
            for (int place = 0; place < placeCount; place++) {
                if (!file.isChanged(place)) continue;
                // Must come before `head` is set to `disk`, as nothing would count as changed
                // after that. `reset` uses the remembered texts to leave the same things out
                // again.
                if (file.isAllOut || file.isOut[place]) file.outBefore[place] = file.disk[place];
                if (file.isOutOfLast[place]) file.outOfLastBefore[place] = file.disk[place];
            }
            if (file.head != file.disk) file.wasAllOut = std::exchange(file.isAllOut, false);
            file.head = file.disk;
            file.isOut.fill(false);
            file.isOutOfLast.fill(false);
            file.takenBack.fill({});
        }
        noteHead();
    }
    void rollBack() {
        const auto change = listed(randomName());
        if (!change || rollable({*change}).isEmpty()) return;            // undo would take back what was done before
        // Rolled back and then undone, so the model is not touched at all: both the text and its
        // ticks have to return.
        RollingBack::rollBack(*store, {{project, {*change}}});
        settle();
        undo();
    }
    void amend() {
        Amending::setAmend(*store, true);
        settle();
        // While amending, places left out of the last commit stay out, though an ordinary commit
        // would take them.
        compare(true);
        // One time in three amending is called off, and the ordinary choices must hold again.
        // Otherwise the last commit is replaced.
        if (upTo(2, random) == 0) Amending::setAmend(*store, false);
        else commit(fill("Amended %1", ++last)), noteCommit(true);
        settle();
    }

    void leaveOutForAMoment(const QString& name) {
        // Runs while the real changes lie in a stash. A passing change is made and left out here,
        // and this must not rub off on the changes that return with the stash. The model is not
        // told, and the file ends as it is in `head`.
        Texts texts = files[name].head;
        if (texts.isEmpty()) return;
        trace += fill(" %1", name);
        const QString ofAMoment = fresh();
        texts[upTo(placeCount - 1, random)] = ofAMoment;
        repository.write(name, written(name, texts));
        refresh(*project);
        // The text is new, so it must be in at first, even if the file was left out before the
        // stash.
        EXPECT_EQ(project->ticks.inclusion(change(name)), Inclusion::on) << qPrintable(ofAMoment);
        const bool isWhole = upTo(1, random), isTakenBack = upTo(1, random);
        trace += fill(" (%1%2)", isWhole ? "the file" : "a line", isTakenBack ? ", and not" : "");
        // First out, then in again if `isTakenBack`. Both ways are tried, by the tick of the file
        // and by that of the line.
        for (const bool include : {false, true}) {
            if (include && !isTakenBack) break;
            if (isWhole) project->ticks.setIncluded(include, {listed(name).value()});
            else toggle(listed(name).value(), ofAMoment);
            settle();
        }
        if (upTo(3, random) == 0) restart();
        repository.git({"checkout", "--quiet", "--", name});
        refresh(*project);
    }
    void stash() {
        // Without changes `git stash` would store nothing, and the `pop` below would have nothing
        // to take. New files that Git does not know are not in this diff either.
        if (repository.git({"diff", "HEAD", "--name-only"}).isEmpty()) return;
        repository.git({"stash"});
        refresh(*project);
        if (upTo(1, random)) leaveOutForAMoment(randomName());
        repository.git({"stash", "pop", "--index"});
        refresh(*project);
    }

    void moveThereAndBack() {
        const QString name = randomName(), moved = "moved/" + name;
        // `git mv` refuses a file that is not tracked.
        if (files[name].head.isEmpty()) return;
        trace += fill(" %1", name);
        // Git does not make the target's folder by itself.
        std::filesystem::create_directories(pathToBytes(parentPath(repository.path(moved))).toStdString());
        repository.git({"mv", name, moved});
        refresh(*project);
        const File& file = files[name];
        // The choices must follow the file to its new name, where the model still has it under the
        // old one.
        EXPECT_EQ(shown(moved, file), file.next(false)) << qPrintable(moved);
        // If everything goes in, the program must show a full tick under the new name, not one
        // pieced together from parts.
        if (!file.isAllOut && file.next(false) == file.disk)
            EXPECT_EQ(project->ticks.inclusion(change(moved)), Inclusion::on) << qPrintable(moved);
        std::filesystem::create_directories(pathToBytes(parentPath(repository.path(name))).toStdString());
        repository.git({"mv", moved, name});
        refresh(*project);
    }

    // With the local changes, as Git takes them along where both commits have the same of their files.
    void lookAtAnotherCommit() {
        const auto commits = Git::log({"HEAD"}, 5, repository.location());
        const QString before = repository.head(), there = commits[upTo(int(commits.size()) - 1, random)].hash;
        if (!heads.contains(there) || there == before) return;
        // Git would refuse to switch over a file that is changed here and differs between the
        // commits. Files that exist in just one of the two are passed over as well, so a file has
        // its places at both ends.
        const auto isInTheWay = [&](const auto& each) {
            const auto& [name, file] = each;
            const Texts head = heads[there].value(name);
            return head.isEmpty() != file.head.isEmpty() || (file.disk != file.head && head != file.head);
        };
        if (std::ranges::any_of(files.asKeyValueRange(), isInTheWay)) return;
        if (repository.status({"switch", "--quiet", "--detach", there}) != 0) return;
        // Moves the model to the given commit. Whether a file is changed has to be asked before
        // its `head` is replaced: unchanged files follow the commit, changed ones keep their text.
        const auto noteAt = [&](const QString& commit) {
            for (auto&& [name, file] : files.asKeyValueRange()) {
                const bool isChanged = file.disk != file.head;
                file.head = heads[commit].value(name);
                if (!isChanged) file.disk = file.head;
            }
            refresh(*project);
        };
        noteAt(there);
        trace += " " + there.left(7);
        compare();
        // `noteAt` does not touch the choices, so a tick made on the other commit has to hold
        // after the way back.
        if (upTo(1, random)) tickPlace();
        if (upTo(3, random) == 0) restart();
        repository.git({"switch", "--quiet", branch});
        noteAt(before);
    }

    void restart() {
        // Choices that are still waiting to be written have to be in the file before it is copied
        // below.
        KeptChoices::flush();
        const auto fileOf = [](const QString& key) {
            return dataFolder() + "/LeftOut/" + sha256(pathToBytes(key)).first(32);
        };
        // By another way to the same folder, of which the running program knows nothing.
        const QString way = repository.path() + fill("-%1", int(ways.size()));
        std::filesystem::create_symlink(repository.path().toStdString(), way.toStdString());
        ways.append(way);
        const auto again = std::make_shared<Project>(Location::folder(way));
        // The file with the choices is named after the project's key, and the new path gives
        // another key. The copy lets the new project find them.
        if (std::filesystem::exists(fileOf(project->key).toStdString()))
            std::filesystem::copy_file(fileOf(project->key).toStdString(), fileOf(again->key).toStdString());
        // Emptied after the copy, so the new project can have the choices only from the file.
        project->ticks.choose({});
        store->projects.set({});
        store->attach(again);
        Viewing::select(*store, *again);
        // A plain pointer: the store has to hold the project once this method returns.
        project = again.get();
        EXPECT_TRUE(test::waitFor([&] { return again->hasLoaded.peek(); }));
        settle();
    }

    // Typed while a merge or the like waits, in a file that has nothing to do with it.
    void editBeside(const QString& name) {
        trace += ", with edits beside it";
        File& file = files[name];
        const int place = upTo(placeCount - 1, random);
        file.disk[place] = fresh();
        file.isOut[place] = file.isOutOfLast[place] = false;
        write(name);
        refresh(*project);
        const auto change = listed(name);
        if (!change || upTo(1, random) == 0) return;
        // In and then out again, which leaves the whole file out whatever was ticked before.
        project->ticks.setIncluded(true, {*change});
        project->ticks.setIncluded(false, {*change});
        settle();
        file.isAllOut = true;
        trace += " and is left out";
    }

    // One that this branch has had since its last merge. From there another branch may change the same lines.
    QString earlierCommit() {
        QString commit = repository.head();
        for (int back = upTo(2, random); back > 0; back--) {
            const QStringList parents = repository.git({"show", "--no-patch", "--format=%P", commit}).split(' ');
            // Stops at a merge, which has two parents, and at the first commit, where the split
            // gives one empty text that no commit is noted under.
            if (parents.size() != 1 || !heads.contains(parents[0])) break;
            commit = parents[0];
        }
        return commit;
    }

    // Commits on another branch and on this one, which may be in conflict.
    void meet() {
        const bool clashes = upTo(1, random) == 0;
        // 0 merges, 1 rebases and 2 picks. Picking is left out of the draw when something is
        // staged.
        const int way = upTo(staged().isEmpty() ? 2 : 1, random);
        trace += fill(" (%1%2)", way, clashes ? " clashes" : "");
        const QString base = earlierCommit();
        // The other branch is written as a stream for `git fast-import`, which touches neither the
        // files on the disk nor the index. The 4 is the length of "Side".
        QByteArray commit = "commit refs/heads/side\ncommitter A <a@b.c> 1800000000 +0000\ndata 4\nSide\nfrom ";
        commit += base.toUtf8() + '\n';
        const auto add = [&commit](const QString& name, const QByteArray& bytes) {
            commit += "M 100644 inline " + name.toUtf8() + "\ndata " + QByteArray::number(bytes.size()) + '\n' + bytes + '\n';
        };
        QStringList others;
        for (auto&& [name, file] : files.asKeyValueRange()) {
            const int place = upTo(placeCount - 1, random);
            Texts theirs = heads[base].value(name);
            // A pick needs the whole file to be free of local changes. For a merge or a rebase it
            // is enough that the place itself is unchanged.
            const bool isInTheWay = way == 2 ? file.disk != file.head : file.isChanged(place);    // a pick puts nothing aside
            // Collects files that the operation leaves alone and that have no local change, so
            // `editBeside` can type in them. One that the other branch does change is taken out
            // again below.
            if (theirs == file.head && file.disk == file.head) others.append(name);
            if (theirs.isEmpty() || isInTheWay || upTo(1, random) == 0) continue;
            others.removeAll(name);
            // If the text at the base is no longer that of `head`, this branch has changed the
            // place too, and the other branch's change makes a conflict. It is settled for this
            // branch, so the model keeps its text.
            const bool isSettled = theirs[place] != file.head[place];      // in favour of this branch
            if (isSettled) trace += " at " + name;
            theirs[place] = fresh();
            if (!isSettled) {
                // Without a conflict the other branch's text arrives in the commit and on the disk
                // alike, so the place stays unchanged.
                file.disk[place] = file.head[place] = theirs[place];
                file.takenBack.fill({});
            }
            add(name, written(name, theirs));
        }
        // Both branches write "clash" if they are to be in conflict. Otherwise the other one adds
        // a file under a new name, so its commit is not empty either way.
        add(clashes ? "clash" : fill("theirs %1", ++last), fresh().toUtf8() + '\n');
        repository.git({"fast-import", "--quiet", "--force"}, commit);
        repository.write("clash", fresh().toUtf8() + '\n');
        // The path limits the commit to this one file, so local changes in the others stay
        // uncommitted.
        repository.git({"commit", "--quiet", "--message=Main", "--", "clash"});
        refresh(*project);

        const Merging::Target side{"refs/heads/side", "side"};
        if (way == 0) Merging::merge(*store, *project, side);
        if (way == 1) Merging::rebase(*store, *project, side);
        if (way == 2) Picking::cherryPick(*store, *project, Git::log({"side"}, 1, repository.location()));
        settle();
        answerAll();
        // A rebase may stop at several commits. After six rounds the loop gives up, and `compare`
        // reports the operation that is still there.
        for (int stop = 0; stop < 6 && project->status.peek().operation; stop++) {
            for (const QString& path : Git::unmergedFiles(repository.location())) {
                // In a rebase Git calls the branch being rebased "theirs", as its commits are put
                // on top of the other. To keep this branch's side the flag has to be turned round
                // for way 1.
                repository.write(path, path == "clash" ? fresh().toUtf8() + '\n' : settled(repository.read(path), way != 1));
                repository.git({"add", path});
            }
            refresh(*project);
            if (!others.isEmpty() && upTo(1, random) == 0) editBeside(others.takeFirst());
            Operations::proceed(*store, *project);
            settle();
            answerAll();
        }
        noteHead();
    }
    void answerAll() {
        // Accepts up to three dialogs in a row, as one answer may bring up the next question.
        for (int i = 0; i < 3 && store->dialog.peek(); i++) {
            trace += fill(" · %1", dialog());
            store->answerDialog(true);
            settle();
        }
    }

    // Changed once more, beside what the commits since have made of it.
    void leaveOutWhatHasChangedSince(const QMap<QString, Texts>& head) {
        for (auto&& [name, file] : files.asKeyValueRange()) {
            const int place = upTo(placeCount - 1, random);
            const Texts before = head.value(name);
            // Looks for a place that commits since `head` have changed and that has no local
            // change. With "changed 3" there, "changed 8" in the last commit and a new "changed
            // 12" left out, the next commit after the reset must have "changed 8".
            if (before.isEmpty() || file.head.isEmpty() || before[place] == file.head[place] || file.isChanged(place)) continue;
            trace += fill(" %1 at %2 once more", name, place);
            file.disk[place] = fresh();
            file.isOut[place] = file.isOutOfLast[place] = false;
            write(name);
            refresh(*project);
            tickPlace(name, place);
        }
    }

    // To make one commit of several.
    void reset() {
        const auto commits = Git::log({"HEAD"}, 5, repository.location());
        const Commit& to = commits[upTo(int(commits.size()) - 1, random)];
        if (!heads.contains(to.hash) || to.hash == repository.head()) return;
        const QMap<QString, Texts>& head = heads[to.hash];
        if (upTo(1, random)) leaveOutWhatHasChangedSince(head);
        Resetting::confirm(*store, *project, to);
        settle();
        // Neither mode touches the files on the disk, so below only `head` and the choices move.
        store->pickDialogChoice(int(upTo(1, random) == 0 ? ResetMode::soft : ResetMode::mixed));
        answerAll();
        for (auto&& [name, file] : files.asKeyValueRange()) {
            const Texts before = std::exchange(file.head, head.value(name));
            if (before == file.head) continue;
            // The tick of the whole file is split up by place. What differed from the old commit
            // stays out, while what became a change only through the reset goes in.
            if (std::exchange(file.isAllOut, false))
                for (int place = 0; place < placeCount; place++) file.isOut[place] = file.disk[place] != before[place];
            for (int place = 0; place < placeCount; place++) {
                if (file.disk[place] != before[place]) {
                    // The commit taken back had something new at this place, and nothing is
                    // remembered there yet. An older text from an earlier reset is not replaced.
                    const bool isNews = file.takenBack[place].isEmpty() && file.head.value(place) != before[place];
                    const bool wasOut = before[place] == file.outBefore[place];
                    if (wasOut && file.isChanged(place)) file.isOut[place] = true;         // whatever has come in its place
                    // The text on the disk is out, but the commit that was taken back had its own,
                    // which goes in again. If that text had itself been left out before, it is not
                    // brought back.
                    if (file.isOut[place] && isNews && !wasOut) file.takenBack[place] = before[place];
                    continue;
                }
                // Here the disk still has what the old commit had. It was committed although the
                // user had left it out, so it is out again now that it is a change once more.
                file.isOut[place] = file.isChanged(place) && file.disk[place] == file.outBefore[place];
                file.isOutOfLast[place] = file.isChanged(place) && file.disk[place] == file.outOfLastBefore[place];
            }
            // The tick of the whole file comes back only if it was out as a whole, still has a
            // change and has no place that goes in.
            file.isAllOut = file.wasAllOut && file.disk != file.head && !file.isAnyIn(false);
        }
    }

    void step() {
        // A step listed several times is drawn more often: "edit" comes in 3 of 20 draws. The
        // order counts too, since changing it gives the same seed another day.
        const std::pair<const char*, void (RandomChoices::*)()> steps[] = {
            {"edit", &RandomChoices::edit},
            {"edit", &RandomChoices::edit},
            {"edit", &RandomChoices::edit},
            {"format", &RandomChoices::format},
            {"add file", &RandomChoices::addFile},
            {"tick file", &RandomChoices::tickFile},
            {"tick place", &RandomChoices::tickPlace},
            {"tick place", &RandomChoices::tickPlace},
            {"tick place", &RandomChoices::tickPlace},
            {"commit", &RandomChoices::commitSome},
            {"amend", &RandomChoices::amend},
            {"stash", &RandomChoices::stash},
            {"move there and back", &RandomChoices::moveThereAndBack},
            {"look at another commit", &RandomChoices::lookAtAnotherCommit},
            {"restart", &RandomChoices::restart},
            {"meet", &RandomChoices::meet},
            {"meet", &RandomChoices::meet},
            {"reset", &RandomChoices::reset},
            {"commit elsewhere", &RandomChoices::commitElsewhere},
            {"roll back", &RandomChoices::rollBack},
        };
        const auto& [name, run] = steps[upTo(int(std::size(steps)) - 1, random)];
        // Noted before the step runs, so that a failure within it is listed under its name.
        trace += fill("\n%1", name);
        (this->*run)();
    }

    void begin(int seed) {
        // Together with the counter set back below, this makes the texts and the choices of a seed
        // the same in each run.
        random.seed(unsigned(seed));
        last = 0;
        project->ticks.choose({});
        files.clear();
        heads.clear();
        repository.git({"reset", "--quiet", "--hard"});
        repository.git({"clean", "--quiet", "--force", "-d"});
        // Each seed has its own branch, since `--orphan` wants a name that is not taken. The
        // branch starts without history, so steps that go back do not reach the commits of the
        // seed before.
        branch = fill("main%1", seed);
        repository.git({"switch", "--quiet", "--orphan", branch});
        // The file has to be in the first commit, so that both branches change it in `meet` and it
        // can be in conflict.
        repository.write("clash", "1\n");
        for (const char* name : {"a", "b", "c/d"}) {
            File& file = files[name];
            for (int place = 0; place < placeCount; place++) file.disk.append(fresh());
            file.head = file.disk;
            write(name);
        }
        repository.commit("Begin");
        noteHead();
        refresh(*project);
    }
    void TearDown() override {
        if (HasFailure()) ADD_FAILURE() << qPrintable(trace) << '\n'
                                        << qPrintable(dialog() + " / " + toast());
        // The links lie beside the repository's folder, not inside it, so they are removed one by
        // one.
        for (const QString& way : ways) std::filesystem::remove(way.toStdString());
    }

    test::Random random;
    Model files;
    QMap<QString, QMap<QString, Texts>> heads;     // by commit
    QStringList ways;
    QString branch, trace;
    int last = 0;                                  // number that was used
};

TEST_F(RandomChoices, StayOutAndAllElseGoesIn) {
    // A variable that is not set gives 0, so by default the seeds are 0, 1 and 2.
    const int first = qEnvironmentVariableIntValue("QORV_CHOICES_SEED"), more = qEnvironmentVariableIntValue("QORV_CHOICES");
    open({{"clash", "1\n"}}, {});
    for (int seed = first; seed < first + (more ? more : 3) && !HasFailure(); seed++) {
        trace = fill("seed %1", seed);
        begin(seed);
        // Ends at the first failure, so the last step in the trace is the one that led to it.
        // Going on would only compare against a model that no longer fits.
        for (int i = 0; i < 20 && !HasFailure(); i++) {
            step();
            compare();
        }
    }
}

}  // namespace
}  // namespace qorv
