// What the viewer shows, where it begins, and how one gets on from there.

#include "model/Find.h"
#include "model/MarkdownOutline.h"
#include "model/saved.h"
#include "model/viewer.h"
#include "platform/files/files.h"
#include "platform/testing/robot.h"
#include "settings/ViewerSettings.h"

#include <thread>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

// Lines "0" to "199"; those given are changed in the working tree.
struct Showing : ViewerTest {
    // Row and number agree in such a file, so a row of 100 means the line "100". With an empty
    // list the working tree equals the commit. The path after "--" keeps each commit to its own
    // file, so that the changes left by an earlier call stay uncommitted.
    void changeLines(const QString& name, const QList<int>& changed) {
        QByteArray before, after;
        for (int line = 0; line < 200; ++line) {
            const QByteArray number = QByteArray::number(line);
            before += number + '\n';
            // With 3 among the changed lines, the commit has "3" and the working tree "changed 3".
            after += (changed.contains(line) ? "changed " : "") + number + '\n';
        }
        repo.write(name, before);
        repo.git({"add", name});
        repo.git({"commit", "--quiet", "--message=add", "--", name});
        repo.write(name, after);
    }
    // Counted from 0; -1 means that the canvas has no caret at all, which no expected line can
    // equal by chance.
    int caretLine() const { return canvas->editorSelection() ? canvas->editorSelection()->head.row : -1; }
    int topRow() const { return canvas->rowAtY(canvas->scrollOrigin.y()); }
};

// The three requests follow one another without a pause, so the first two are overtaken while they
// load, and only "c" may arrive.
TEST_F(Showing, ShowsTheLastOfManyQuickSelections) {
    for (const char* name : {"a", "b", "c"}) changeLines(name, {3});
    for (const char* name : {"a", "b", "c"}) viewer->display(change(name));
    EXPECT_TRUE(viewer->isLoading);
    settle();
    EXPECT_EQ(viewer->request->path, "c");
    EXPECT_EQ(viewer->hunkCount, 1);
    // Holding the document keeps its address from being used again, so comparing pointers really
    // tells whether a new one was made. Asking for the same request with display() keeps it,
    // whereas open() loads anew.
    const auto shown = viewer->document.peek();
    viewer->display(change("c"));
    settle();
    EXPECT_EQ(viewer->document.peek(), shown);
    viewer->open(change("c"));
    settle();
    EXPECT_NE(viewer->document.peek(), shown);
}

TEST_F(Showing, BeginsAtTheFirstChangeOrAtTheLineAskedFor) {
    changeLines("a", {100, 150});
    show(change("a"));
    EXPECT_EQ(viewer->focusedHunk.peek(), 0);
    EXPECT_EQ(caretLine(), 100);
    EXPECT_TRUE(container->isRowVisible(100, 1, 1));

    // Line counts from 1 and found from 0: 150 becomes row 149, while -5 and 999 are brought to
    // the first and the last row, 0 and 199.
    const struct { int line, found; } lines[] = {{150, 149}, {-5, 0}, {999, 199}};
    for (const auto& [line, found] : lines) {
        // There is no settle() here, because the file is already shown and the caret has to move
        // at once.
        viewer->display(change("a"), LinePosition{line - 1});
        EXPECT_EQ(caretLine(), found);
        EXPECT_TRUE(container->isRowVisible(found, 0, 0));
    }
    // A row beyond the text is ignored here and not brought to the last line as display() does, so
    // the caret stays at 42.
    goToHeading(*viewer, {.line = 42});
    goToHeading(*viewer, {.line = 200});           // there is none
    EXPECT_EQ(caretLine(), 42);
    viewer->close();
    // After close() the text has to be loaded first, so the line asked for must be kept until it
    // arrives.
    viewer->display(change("a"), LinePosition{41});
    settle();
    EXPECT_EQ(caretLine(), 41);
}

// Without height there is nowhere to scroll to, so the landing waits for a resize. By then the
// document may be gone.
TEST_F(Showing, LandsNowhereInAFileThatWasClosedBeforeItHadRoom) {
    changeLines("a", {100});
    container->resize(900, 0);
    show(change("a"));
    // A weak pointer, since a shared one would itself keep the document alive and the check below
    // could not succeed.
    const std::weak_ptr shown = viewer->document.peek();
    viewer->close();
    ASSERT_TRUE(shown.expired());
    // This gives a landing that was left waiting its chance to run, now without a document.
    container->resize(900, 400);
    EXPECT_FALSE(*viewer->document);
}

TEST_F(Showing, StepsThroughChangesAndIntoTheNextFile) {
    changeLines("a", {10, 190});
    changeLines("b", {20, 180});
    QString next = "b";
    // The result says whether there was a file to go to; false leads to the message that there are
    // no more.
    viewer->onStepFile = [&](int) {
        if (next.isEmpty()) return false;
        viewer->display(change(next));
        return true;
    };
    show(change("a"));
    viewer->stepDifference(1);
    EXPECT_EQ(viewer->focusedHunk.peek(), 1);
    viewer->stepDifference(1);
    EXPECT_EQ(toasts.takeLast(), "Last change · press F7 again for the next file");
    // The offer to go on lapses with time. After three seconds a further step only repeats the
    // message, and the one after that leaves the file. As takeLast() removed the first message,
    // exactly one is left to count.
    clock.advance(3s);
    viewer->stepDifference(1);                     // too late: told again
    EXPECT_EQ(toasts.size(), 1);
    viewer->stepDifference(1);
    settle();
    EXPECT_EQ(viewer->request->path, "b");
    EXPECT_EQ(viewer->focusedHunk.peek(), 0);

    next = "a";
    viewer->stepDifference(-1);
    viewer->stepDifference(-1);
    settle();
    EXPECT_EQ(viewer->focusedHunk.peek(), 1);
    EXPECT_EQ(caretLine(), 190);

    next.clear();
    viewer->stepDifference(1);
    viewer->stepDifference(1);
    EXPECT_EQ(toasts.takeLast(), "No more changed files");

    // From where the eye is.
    container->scrollToRow(100, false, 0);
    // Scrolling by code does not count as the user's, so the viewer is told by hand. Row 100 lies
    // between the changes at 10 and 190, and a step back reaches the first.
    container->onUserScroll();
    viewer->stepDifference(-1);
    EXPECT_EQ(viewer->focusedHunk.peek(), 0);
}

// However it has come out of sight: by keys, bars, or a line that was asked for.
TEST_F(Showing, GoesOnFromWhatIsInSightOnceTheReachedChangeIsNot) {
    // The changes have the indexes 0 to 3, and the first and last of them touch the ends of the
    // file, where nothing lies beyond them.
    changeLines("a", {0, 30, 100, 199});
    show(change("a"));
    const auto steps = [&](int direction) {
        viewer->stepDifference(direction);
        return viewer->focusedHunk.peek();
    };
    EXPECT_EQ(steps(1), 1);
    EXPECT_EQ(steps(1), 2);
    canvas->placeCaret(0, 0);
    canvas->revealCaret();
    EXPECT_EQ(steps(1), 0);
    canvas->placeCaret(199, 0);
    canvas->revealCaret();
    EXPECT_EQ(steps(-1), 3);
    EXPECT_EQ(steps(-1), 2);
}

TEST_F(Showing, GoesOnWhereSomebodyHasTyped) {
    changeLines("a", {5});
    changeLines("b", {5});
    const auto comesBack = [&] {
        show(change("b"));
        show(change("a"));
        return std::pair(caretLine(), container->isRowVisible(140, 0, 0));
    };
    show(change("a"));
    viewer->goTo({140, 0});
    EXPECT_EQ(comesBack(), std::pair(5, false));           // whoever only reads begins with the first change
    viewer->goTo({140, 0});
    type("mine ", 140);
    EXPECT_EQ(comesBack(), std::pair(140, true));
    // A second return without typing in between shows that the place is not used up by the first.
    EXPECT_EQ(comesBack(), std::pair(140, true));
    show(change("b"));
    repo.write("a", "new\n" + repo.read("a"));
    EXPECT_EQ(comesBack().first, 0);
}

// As somebody does who opens files by their names.
TEST_F(Showing, GoesOnFromTheChangeThatWasReached) {
    changeLines("a", {20, 60, 100, 140});
    changeLines("b", {1});
    // Asks for a return to the old place before showing the file, then steps once. The result is
    // therefore the change after the one that was reached before.
    const auto returns = [&] {
        show(change("b"));
        viewer->returnsToPlace = true;
        show(change("a"));
        viewer->stepDifference(1);
        return viewer->focusedHunk.peek();
    };
    show(change("a"));
    viewer->stepDifference(1);
    // Change 1 was reached before leaving, so the step leads to 2, and after the next return to 3.
    EXPECT_EQ(returns(), 2);
    EXPECT_EQ(returns(), 3);
    show(change("b"));
    // The inserted line becomes change 0 and moves the others down. The old place no longer
    // counts, and the first step stops at change 0 instead of passing over it.
    repo.write("a", "new\n" + repo.read("a"));
    EXPECT_EQ(returns(), 0) << "nobody has seen it";
    EXPECT_EQ(returns(), 1);
}

TEST_F(Showing, TakesLettersWhereSomebodyHasPutACaret) {
    changeLines("a", {3, 5});
    changeLines("b", {5});
    viewer->onStepFile = [&](int) { return viewer->display(change("b")), true; };
    // Each call needs a word of its own, or letters taken earlier would pass for new ones.
    const auto takes = [&](const QString& word) {
        robot::type(window.get(), word);
        return text().contains(word);
    };
    const QPointF old = {100, 50}, now = {700, 50};
    show(change("a"));
    // Focus alone is enough for keys that move, but letters must not change a text in which nobody
    // has placed a caret.
    viewer->focusToRead();
    EXPECT_FALSE(takes("read"));
    // The old side is not a place to type, so a click there does not open the text for letters
    // either.
    robot::click(window.get(), old);
    EXPECT_FALSE(takes("old"));
    repo.write("a", repo.read("a") + "more\n");
    viewer->refresh({});                           // another program has written it
    settle();
    EXPECT_FALSE(takes("later"));
    robot::click(window.get(), now);
    EXPECT_TRUE(takes("here"));
    // The number of steps depends on the changes made so far and on the extra one that confirms
    // leaving. The limit ends the loop if the file is never left.
    for (int i = 0; i < 5 && viewer->request->path == "a"; ++i) viewer->stepDifference(1);
    // These letters have no text to go to yet. They must be kept and put in at the caret once "b"
    // is there, directly before the next ones: "aheadthere".
    robot::type(window.get(), "ahead");            // it is still loading
    settle();
    EXPECT_TRUE(takes("there"));
    EXPECT_TRUE(text().contains("aheadthere"));
    EXPECT_EQ(viewer->request->path, "b");
    // Goes to whichever of the two files is not requested now, whatever the direction. The two
    // calls below thus ask for "a" and, before it has loaded, for "b" again, and the right to type
    // must survive both.
    viewer->onStepFile = [&](int) { return viewer->display(change(viewer->request->path == "b" ? "a" : "b")), true; };
    viewer->stepFile(-1);
    viewer->stepFile(1);                           // before the other one has come
    settle();
    EXPECT_TRUE(takes("again"));

    viewer->display(change("a"));                  // scrolled into, or picked in a list
    settle();
    EXPECT_FALSE(takes("nowhere"));
}

// "Roll Back" would else take back another change than the one that is highlighted.
TEST_F(Showing, StaysAtItsChangeWhenOthersComeAboveIt) {
    changeLines("a", {50, 150});
    show(change("a"));
    viewer->stepDifference(1);
    // Where the caret's line is drawn, to tell whether the text has moved under the reader's eyes.
    const auto heightOfCaret = [&] { return canvas->editorRect(caretLine(), 0, 0).top(); };
    const double before = heightOfCaret();
    // The row on the right where the reached change starts. There must be a reached change, as the
    // index is read without a check.
    const auto shown = [&] { return viewer->document->hunks[**viewer->focusedHunk].rightStart; };

    repo.write("a", QByteArray("new\n").repeated(30) + repo.read("a"));
    viewer->refresh({});                           // another program has written it
    settle();
    EXPECT_EQ(viewer->focusedHunk.peek(), 2);
    EXPECT_EQ(std::pair(shown(), caretLine()), std::pair(180, 180));
    EXPECT_NEAR(heightOfCaret(), before, 1);

    // The row moves to 181 at once, before any comparison. Only the comparison finds the typed
    // line to be a further change above, which raises the index from 2 to 3.
    type("mine\n", 40);
    EXPECT_EQ(shown(), 181);
    pass(200ms);                                   // compared anew
    EXPECT_EQ(viewer->focusedHunk.peek(), 3);
    EXPECT_EQ(shown(), 181);
}

TEST_F(Showing, FindsTextOnBothSides) {
    repo.commit("first", "a", "Foo same\nfoo gone aaaaa\nend\n");
    repo.write("a", "Foo same\nnew foo FOO\nend\n");
    show(change("a"));
    viewer->find->isVisible.set(true);
    const struct { const char* query; int count; } searches[] = {{"foo", 4}, {"Foo", 1}, {"aa", 2}, {"same", 1}, {"nothing", 0}};
    for (const auto& [query, count] : searches) {
        viewer->find->query.set(query);
        viewer->find->update(true);
        EXPECT_EQ(viewer->find->count, count) << query;
        // The index counts from 1, and 0 stands for no match.
        EXPECT_EQ(viewer->find->index, count ? 1 : 0) << query;
    }
    viewer->find->query.set("foo");
    viewer->find->update(true);
    QList<std::pair<Side, int>> order;
    // Matches go from line to line, the old side before the new one, and an unchanged line belongs
    // to the right.
    for (const SearchMatch& match : canvas->matches) order.append({match.side, match.line});
    EXPECT_THAT(order, ElementsAre(std::pair(Side::right, 0), std::pair(Side::left, 1), std::pair(Side::right, 1),
                                   std::pair(Side::right, 1)));
    EXPECT_EQ(canvas->matchesByLine.size(), 5);            // the unchanged line is marked on the left too
    // Stepping goes round: back from the first of four matches to the fourth, and on from there to
    // the first.
    viewer->find->step(-1);
    EXPECT_EQ(viewer->find->index, 4);
    viewer->find->step(1);
    EXPECT_EQ(viewer->find->index, 1);
    canvas->clearFocus();                          // the keyboard was in the field
    viewer->find->close();
    EXPECT_TRUE(canvas->matches.isEmpty());
    EXPECT_EQ(canvas->selectedText(), "Foo");              // typing goes on there
    EXPECT_EQ(viewer->find->query.peek(), "foo");
}

TEST_F(Showing, FindsWhereSomebodyCanTypeOn) {
    changeLines("a", {20, 60});
    show(change("a"));
    const auto search = [&](const char* words) {
        canvas->clearFocus();
        // Emptied first, so that the same words can be searched twice in a row and still count as
        // a new query.
        viewer->find->query.set({});
        viewer->find->show();
        viewer->find->query.set(words);
        viewer->find->update(true);
        const SearchMatch found = canvas->matches.value(canvas->currentMatch);
        viewer->find->close();
        return std::pair(found.side, found.line);
    };
    EXPECT_EQ(search("20"), std::pair(Side::left, 20));
    viewer->focus();
    type("!", 19);
    EXPECT_EQ(search("20"), std::pair(Side::right, 20));
    canvas->placeCaret(20, 9);
    EXPECT_EQ(search("2"), std::pair(Side::right, 21)) << "the next one from the caret";
}

TEST_F(Showing, BringsFindingsIntoViewAndKeepsThemWhileTyping) {
    // The match stands behind 1500 characters, so it can only be seen after scrolling sideways
    // too.
    repo.write("a", "one\n" + QByteArray("word ").repeated(300) + "needle\n");
    show(file(repo, "a"));
    viewer->find->isVisible.set(true);
    viewer->find->query.set("needle");
    viewer->find->update(true);
    EXPECT_GT(canvas->scrollOrigin.x(), 1000);
    viewer->find->step(1);
    // Typing drops the marks at once, as their columns may no longer fit. The search is repeated a
    // little later and then finds the typed word as well.
    type("needle ", 0);
    EXPECT_TRUE(canvas->matches.isEmpty());
    pass(std::chrono::milliseconds(200));
    EXPECT_EQ(canvas->matches.size(), 2);
    EXPECT_EQ(viewer->find->count, 2);
}

TEST_F(Showing, FindsOnFromTheMatchLookedAt) {
    // Text stands in the even rows only, with matches of "find" at columns 0 and 9.
    repo.write("a", QByteArray("find me, find me\n\n").repeated(200));
    show(file(repo, "a"));
    container->scrollToRow(100, false, 0);
    const auto current = [&] { return canvas->matches.value(canvas->currentMatch); };
    const auto search = [&](const char* words) {
        viewer->find->query.set(words);
        viewer->find->update(true);
    };
    viewer->find->isVisible.set(true);
    // "fix" matches nothing, yet shortening it again must lead back to row 100, where the search
    // began, and not to the start of the file.
    for (const char* typed : {"f", "fi", "fix", "fi", "find"}) search(typed);
    EXPECT_EQ(current(), (SearchMatch{Side::right, 100, {0, 4}}));
    viewer->find->step(1);
    // A longer query keeps to the match it was reached from: columns 9 to 13 grow to 9 to 15.
    search("find m");
    EXPECT_EQ(current(), (SearchMatch{Side::right, 100, {9, 15}}));

    // Column 10 is inside the match, which becomes "fnot ind me" and no longer fits. The next
    // match is in row 102, as row 101 is empty.
    type("not ", 100, 10);                         // into the match
    pass(200ms);
    EXPECT_EQ(current(), (SearchMatch{Side::right, 102, {0, 6}}));

    container->scrollToRow(300, false, 0);         // somebody looks elsewhere
    search("find");
    EXPECT_EQ(current().line, 300);
    // Opening the search starts from the selection, although neither the query nor the scroll
    // position has changed.
    canvas->setSelection(TextSelection{Side::right, {310, 9}, {310, 13}});
    viewer->find->show();
    EXPECT_EQ(current(), (SearchMatch{Side::right, 310, {9, 13}}));
}

// A long text is searched on a worker, and its comparison may be made anew meanwhile.
TEST_F(Showing, LeadsToWhatWasTypedWhenTheTextIsSearchedAgainMeanwhile) {
    repo.write("a", QByteArray("line\n").repeated(8000) + "needle\n");
    show(file(repo, "a"));
    viewer->find->isVisible.set(true);
    viewer->find->query.set("needle");
    viewer->find->update(true);
    // The first call asks to be led to the match, the second does not. The second search replaces
    // the first but must still carry out its wish.
    viewer->find->update(false);
    settle();
    EXPECT_TRUE(container->isRowVisible(8000, 0, 0));
    container->scrollToRow(0, false, 0);
    viewer->find->update(false);
    settle();
    EXPECT_EQ(topRow(), 0);                        // whoever reads on is left alone
    // Closed while the search is running, so its result comes too late and must not mark anything.
    viewer->find->update(false);
    viewer->find->close();
    settle();
    EXPECT_TRUE(canvas->matches.isEmpty());
}

TEST_F(Showing, FollowsWhatHappensOutside) {
    changeLines("a", {10, 100, 190});
    viewer->setBaseStamp(repo.head());
    show(change("a"));
    container->scrollToRow(90, false, 0);
    const int top = topRow();

    // The line breaks in the pattern limit it to the line that is exactly "150". It lies below the
    // visible rows, so the added change must not move them.
    repo.write("a", repo.read("a").replace("\n150\n", "\n150 sed\n"));
    viewer->refresh(repo.head());
    settle();
    EXPECT_EQ(viewer->hunkCount, 4);
    EXPECT_EQ(topRow(), top);

    repo.commit("all");
    viewer->refresh(repo.head());
    settle();
    EXPECT_EQ(viewer->hunkCount, 0);
    EXPECT_EQ(topRow(), top);

    const auto shown = viewer->document.peek();
    // Nothing has changed since, so the same document has to stay and not be built again.
    viewer->refresh(repo.head());
    settle();
    EXPECT_EQ(viewer->document.peek(), shown);
}

// What is shown would else be wrong until something else changes.
// Whatever is committed meanwhile.
TEST_F(Showing, LeavesWhoeverTypesWhereHeIsWhileTheOtherSideCannotBeCompared) {
    const QByteArray text = "one\ntwo\nthree\n";
    repo.commit("first", "a", text);
    show(change("a"));
    // Types at the caret that the editor remembers, not at a fixed place. A caret lost by a
    // refresh would therefore show in the final text.
    const auto typeOn = [&](const char* word) {
        const TextPosition place = viewer->editor->selection.value_or(EditorSession::Selection()).head;
        type(word, place.row, place.column);
        canvas->placeCaret(place.row, place.column + int(qstrlen(word)));
        EXPECT_TRUE(save());
    };
    canvas->placeCaret(1, 3);
    typeOn(" a");
    const QByteArray typed = repo.read("a");
    // A null byte makes Git take the committed version for binary, so it cannot be compared as
    // text. The working tree gets its plain text back right after.
    viewer->refresh(repo.commit("no text", "a", typed + '\0'));
    repo.write("a", typed);
    viewer->refresh(repo.head());
    settle();
    typeOn(" b");                                  // there it can be typed on

    const QString missing = repo.commit("missing"), object = repo.git({"rev-parse", "HEAD:a"});
    // Git keeps a loose object in a directory named by the first two digits of its hash, in a file
    // named by the rest. Moving it away makes the old side unreadable, though the commit exists.
    const QString stored = repo.path(".git/objects/" + object.first(2) + '/' + object.sliced(2));
    files::moveItem(stored, repo.path("stored"));
    viewer->refresh(missing);
    settle();
    EXPECT_FALSE(viewer->editor);
    files::moveItem(repo.path("stored"), stored);
    repo.commit("last", "a", repo.read("a"));
    viewer->refresh(repo.head());
    settle();
    typeOn(" c");
    // All three words stand in a row, so the caret has outlived the binary version as well as the
    // missing one.
    EXPECT_EQ(repo.read("a"), "one\ntwo a b c\nthree\n");
}

TEST_F(Showing, SeesAChangeThatComesWhileTheFileLoads) {
    changeLines("a", {10});
    viewer->setBaseStamp(repo.head());
    viewer->display(change("a"));
    // Lets the loading start. The sleep then holds up this thread, so a result that is ready
    // cannot be delivered before the file changes.
    QCoreApplication::processEvents();
    std::this_thread::sleep_for(300ms);            // read by now, but not shown
    repo.write("a", repo.read("a").replace("\n150\n", "\n150 sed\n"));
    viewer->refresh(repo.head());
    settle();
    EXPECT_EQ(viewer->hunkCount, 2);
}

TEST_F(Showing, ComparesWithTheCommitThatTheListKnows) {
    const QString known = repo.commit("first", "a", "one\n");
    viewer->setBaseStamp(known);
    // Against the newest commit there would be no difference; the one change expected comes from
    // comparing "two" with the known commit's "one".
    repo.commit("second", "a", "two\n");
    show(change("a"));
    // A soft reset moves only HEAD and leaves index and file at "two". The known commit is HEAD
    // again, and the title says so.
    repo.git({"reset", "--quiet", "--soft", known});           // before the list is read
    viewer->refresh(known);
    settle();
    EXPECT_EQ(viewer->hunkCount, 1);
    EXPECT_EQ(viewer->document->leftTitle, "HEAD");
}

TEST_F(Showing, WhoReadsOnIsNotSentBackByAnotherView) {
    changeLines("a", {10, 100});
    show(change("a"));
    container->scrollToRow(150, false, 0);
    // The line is compared and not the row, because the same line has another row number in each
    // view.
    const int line = canvas->topVisibleLine().first;
    for (auto toggle : {&ViewerModel::toggleUnified, &ViewerModel::toggleWrapLines, &ViewerModel::toggleUnified}) {
        (viewer.get()->*toggle)();
        EXPECT_EQ(canvas->topVisibleLine().first, line);
    }
}

// A window is dragged narrower and wider.
TEST_F(Showing, KeepsTheCaretInItsPlaceWhileThereIsNoRoomForBothSides) {
    changeLines("a", {10, 100});
    show(change("a"));
    viewer->focus();
    canvas->placeCaret(100, 0);
    container->scrollToRow(90, false, 0);
    const auto place = canvas->lineLookedAt();
    ASSERT_EQ(place.first, caretLine());
    // One pixel more than the least width for two sides. Two pixels less falls below it and turns
    // to the unified view, and the way back must restore both the view and the place.
    const QSize wide(int(viewer->leastComparison()) + 1, container->height());
    for (const auto& [less, isUnified] : {std::pair(0, false), {2, true}, {0, false}}) {
        container->resize(wide - QSize(less, 0));
        EXPECT_EQ(canvas->isUnified(), isUnified);
        EXPECT_EQ(canvas->lineLookedAt().first, place.first);
        EXPECT_NEAR(canvas->lineLookedAt().second, place.second, 1);
    }
    // The lack of room changes only what is drawn, not what the user has chosen.
    EXPECT_FALSE(settings.viewer.unified.peek());
}

// A host takes long to answer, and meanwhile the list is read again.
TEST_F(Showing, BeginsWhereItShouldWhenTheRequestChangesWhileTheFileLoads) {
    changeLines("a", {100});
    show(file(repo, "b"));                         // there is none
    viewer->display(change("a"));
    DiffRequest again = change("a");
    // The requests differ in this part alone, so the second replaces the first while it loads. It
    // names no line, and the start at the first change must not be lost with the first request.
    again.indexVersion = "other";
    viewer->display(again, {}, true);
    settle();
    EXPECT_EQ(caretLine(), 100);
    EXPECT_TRUE(container->isRowVisible(100, 1, 1));
}

TEST_F(Showing, KeepsEditedTextWhenAnotherListAsksForTheFile) {
    changeLines("a", {10});
    show(change("a"));
    type("typed ", 0);
    DiffRequest again = change("a");
    // Renamed instead of modified compares the same texts, so the request is taken over while the
    // document stays.
    again.kind = FileChange::Kind::renamed;
    const auto shown = viewer->document.peek();
    viewer->display(again);
    settle();
    EXPECT_EQ(viewer->document.peek(), shown);
    EXPECT_EQ(viewer->request.peek(), again);
    // Each call changes one more part of the same request and leaves the earlier ones changed. The
    // typed text has to survive each new comparison.
    const auto expectAnew = [&](auto DiffRequest::* part, auto value) {        // compared with another text
        const auto before = viewer->document.peek();
        again.*part = value;
        viewer->display(again);
        settle();
        EXPECT_NE(viewer->document.peek(), before);
        EXPECT_EQ(text().section('\n', 0, 0), "typed 0");
    };
    expectAnew(&DiffRequest::indexVersion, "other");
    expectAnew(&DiffRequest::ignoreWhitespace, true);
    expectAnew(&DiffRequest::kind, FileChange::Kind::added);
}

// Whoever has taken all of his changes back may be about to type something else.
TEST_F(Showing, StaysComparedWhileSomebodyIsInTheText) {
    changeLines("a", {0});
    show(change("a"));
    viewer->focus();
    // Behind the added word, so that deleting its eight letters gives back the committed line "0".
    canvas->placeCaret(0, int(qstrlen("changed ")));
    for (int letter = 0; letter < int(qstrlen("changed ")); letter++) robot::press(window.get(), "⌫");
    ASSERT_EQ(text().section('\n', 0, 0), "0");
    ASSERT_TRUE(save());
    show(file(repo, "a"));                         // as the file tree asks for what no longer differs
    EXPECT_EQ(viewer->request.peek(), change("a"));
    EXPECT_FALSE(viewer->document->isPlainFile);

    // Without the focus nobody is in the text any more, and the same request now turns the
    // comparison into the plain file.
    canvas->clearFocus();
    show(file(repo, "a"));
    EXPECT_EQ(viewer->request.peek(), file(repo, "a"));
}

TEST_F(Showing, TurnsFromATypedTextToOtherVersionsOfIt) {
    changeLines("a", {});
    const DiffRequest alone = file(repo, "a");
    const QList<DiffRequest::Source> others = {DiffRequest::Commit{repo.head(), repo.head()}, DiffRequest::Staged{"HEAD"}};
    for (const DiffRequest::Source& other : others) {
        show(alone);
        type("typed ", 0);
        ASSERT_EQ(test::saved(*viewer->typed), TextState::saved);
        // This is the same working file with a comparison added, so the text just typed in stays
        // as it is. The other sources below are different texts and must replace it.
        viewer->display(change("a"));              // as the list asks by itself
        settle();
        EXPECT_EQ(viewer->request.peek(), alone);
        viewer->display(change("a", other));
        settle();
        EXPECT_EQ(viewer->document.peek()->right->lines.first(), "0");
        // Takes the typed word out of the file again, so the next round starts from the committed
        // text.
        repo.git({"checkout", "--", "a"});
    }
}

TEST_F(Showing, ComparesWhatOthersHaveWrittenIntoATextThatWasTypedInBefore) {
    changeLines("a", {});
    // In the first round the file is left and opened again before the others write, in the second
    // it stays open throughout.
    for (const bool isLeft : {true, false}) {
        show(file(repo, "a"));
        type("typed ", 0);
        ASSERT_TRUE(save());
        // The typed text is now the committed one, so the line added below is the only difference
        // left to count.
        repo.commit("all");
        if (isLeft) show(file(repo, "b"));
        if (isLeft) show(file(repo, "a"));
        viewer->refresh(repo.head());
        settle();
        repo.write("a", repo.read("a") + "agent\n");
        viewer->refresh(repo.head());
        EXPECT_TRUE(test::waitFor([&] { return text().contains("agent"); }, 10s));
        viewer->display(change("a"), {}, true);    // as the list asks a moment later
        settle();
        EXPECT_EQ(viewer->request.peek(), change("a"));
        EXPECT_EQ(viewer->hunkCount, 1);
        repo.git({"checkout", "--", "a"});
        viewer->close();
    }
}

TEST_F(Showing, TurnsFromTheStagedVersionToTheFileItself) {
    changeLines("a", {10});
    repo.git({"add", "a"});
    show(change("a", DiffRequest::Staged{"HEAD"}));
    viewer->display(file(repo, "a"), {}, true);
    // The focus is asked for while the file still loads, and must reach the editor that comes with
    // it rather than end with the staged version.
    viewer->focus();
    settle();
    ASSERT_TRUE(canvas->editor);
    EXPECT_TRUE(canvas->editorSelection());        // and what is typed meanwhile reaches it
    EXPECT_FALSE(canvas->editor->isReading);
}

// Many programs take a file away before they write it anew, and the list asks a moment later.
TEST_F(Showing, BeginsToEditAFileThatIsBackWhileTheListTakesItForDeleted) {
    changeLines("a", {10});
    DiffRequest request = change("a");
    request.kind = FileChange::Kind::deleted;
    show(request);
    viewer->focus();
    // The request says deleted, but the file exists, and that decides whether it can be edited.
    // Once it is really removed, there is no editor.
    EXPECT_TRUE(canvas->editor && canvas->editorSelection());
    repo.remove("a");
    viewer->open(request);
    settle();
    EXPECT_FALSE(canvas->editor);
}

TEST_F(Showing, OffersToRevertOnlyChangesOfTheWorkingTree) {
    changeLines("a", {10});
    using Kind = FileChange::Kind;
    // In Git ":0" is the index entry and ":3" the other side of a merge. Only an ordinary change
    // against HEAD or the index can be taken back.
    const struct { Source source; Kind kind; bool can; } cases[] = {
        {DiffRequest::Worktree{"HEAD"}, Kind::modified, true},   {DiffRequest::Worktree{":0"}, Kind::renamed, true},
        {DiffRequest::Worktree{":3"}, Kind::modified, false},    {DiffRequest::Worktree{"HEAD"}, Kind::conflicted, false},
        {DiffRequest::Staged{"HEAD"}, Kind::modified, false},    {DiffRequest::File(), Kind::modified, false},
    };
    for (const auto& [source, kind, can] : cases) {
        DiffRequest request = change("a", source);
        request.kind = kind;
        viewer->open(request);
        // Asked before the file has loaded, so the answer for the case before must not linger.
        EXPECT_FALSE(viewer->canRevertChanges());
        settle();
        EXPECT_EQ(viewer->canRevertChanges(), can);
        EXPECT_EQ(canvas->showsRevertButtons, can);
    }
}

TEST_F(Showing, KeepsItsOptionsWithinBounds) {
    viewer->adjustFontSize(100);
    EXPECT_EQ(settings.viewer.fontSize, 28);
    EXPECT_EQ(canvas->codeFont.size, 28);
    viewer->adjustFoldContext(-100);
    EXPECT_EQ(canvas->foldContext, 0);
    // One small pinch is less than a whole step and is only added up; the second one completes it
    // and takes the size from 28 to 27.
    viewer->magnify(-0.1);
    EXPECT_EQ(settings.viewer.fontSize, 28);
    viewer->magnify(-0.1);
    EXPECT_EQ(settings.viewer.fontSize, 27);
    // The handler exists only while the option is on, and setting the option has to install it at
    // once.
    EXPECT_FALSE(container->onOverscroll);
    settings.viewer.scrollIntoNextFile.set(true);
    EXPECT_TRUE(container->onOverscroll);
}

}  // namespace
}  // namespace qorv
