// What happens in the text besides typing: comparing anew, taking changes back, settling conflicts, blame.

#include "git/history/LineAnnotations.h"
#include "model/BlameColumn.h"
#include "model/viewer.h"

namespace qorv {
namespace {

using namespace std::chrono_literals;

// Tries what changes a text besides plain typing: a new comparison, hunks taken back, conflicts
// settled, and blame that keeps to its lines. Most tests prepare a file or a merge in the
// repository, show it, act on the viewer by the number of a hunk or conflict, settle, and compare
// the bytes on the disk. Those bytes are what counts, since the lines of a document do not show
// their endings.
struct Edits : ViewerTest {
    // One number for each line, -1 where the line is not committed. No annotations give an empty
    // list, just as a file without lines would.
    QList<int> blame() const { return canvas->annotations ? canvas->annotations->lines : QList<int>(); }
};

TEST_F(Edits, AreComparedAnew) {
    repo.commit("first", "a", "one\ntwo\nthree\n");
    show(change("a"));
    EXPECT_EQ(viewer->hunkCount, 0);
    // The first step puts x and y below "one", so "three" moves from row 2 to row 4, where the
    // second step types. "two" lies unchanged between them, which makes two hunks.
    const struct { int line, column; const char* text; int hunks; std::optional<QString> note; } steps[] = {
        {1, 0, "x\ny\n", 1, std::nullopt},
        {4, 0, "x", 2, std::nullopt},
    };
    for (const auto& [line, column, text, hunks, note] : steps) {
        type(text, line, column);
        // The comparison waits for a pause in typing, which 150 ms are enough for.
        pass(150ms);
        EXPECT_EQ(viewer->hunkCount, hunks);
        EXPECT_EQ(viewer->document->note, note);
    }
    // One new comparison for each step, and none besides.
    EXPECT_EQ(viewer->diffRevision, 2);
    canvas->undo();
    canvas->undo();
    pass(150ms);
    EXPECT_EQ(viewer->hunkCount, 0);
    EXPECT_EQ(viewer->document->note, "Contents are identical");
}

TEST_F(Edits, TakeChangesBackWithTheirLineEndings) {
    // Mixed endings on purpose: whoever puts lines back with the usual ending of the file, or with
    // that of their neighbours, fails at "2" or "5".
    const QByteArray base = "1\r\n2\n3\r\n4\r\n5\n6\r\n";
    // With this attribute Git turns CRLF into LF when it stores the file, so the committed side
    // cannot say which lines had CRLF.
    repo.write(".git/info/attributes", "converted text\n");
    repo.write("converted", base);
    repo.commit("first", "a", base);
    const std::pair<const char*, QByteArray> cases[] = {
        {"a", "1\r\n3\r\n4\r\n5\n6\r\n"},
        {"a", "1\r\ntwo\r\n3\r\n4\r\n5\n6\r\n"},
        {"a", "1\r\n2\n3\r\n4\r\n"},
        // Git stores LF alone, so the lines around tell.
        {"converted", "1\r\n2\n3\r\nfour\r\n5\n6\r\n"},
        {"converted", "1\r\ntwo\n3\r\n4\r\n5\n6\r\n"},
        {"converted", "1\r\n2\n3\r\n5\n6\r\n"},
    };
    for (const auto& [name, now] : cases) {
        repo.write(name, now);
        viewer->open(change(name));
        settle();
        EXPECT_TRUE(viewer->revertHunkInText(0));
        settle();
        EXPECT_EQ(repo.read(name), base) << now.constData();
        // Undo must bring back the endings as well as the words, and redo must then lead to the
        // same bytes again.
        viewer->undoLastEdit();
        settle();
        EXPECT_EQ(repo.read(name), now);
        canvas->redo();
        EXPECT_TRUE(save());
        EXPECT_EQ(repo.read(name), base);
    }
}

TEST_F(Edits, TakeAnyChangeBack) {
    // There is no line break at the end, so hunks at the last line must also add or remove the one
    // before it.
    const QByteArray base = "1\n2\n3\n4\n5";
    // In the fifth case hunk 1 is the y in place of 3. Taking it back leaves the x of hunk 0
    // alone, so this is the one case in which the text does not become the base.
    const struct { const char* now; int hunk; const char* after; } cases[] = {
        {"1\n2\nx\n3\n4\n5", 0, base.constData()},         // added
        {"1\n4\n5", 0, base.constData()},                   // removed
        {"1\n2\n3\n4\n5\nx\n", 0, base.constData()},       // at the end, with its line break
        {"1\n2\n3\n", 0, base.constData()},
        {"x\n2\ny\n4\n5", 1, "x\n2\n3\n4\n5"},
        {"", 0, base.constData()},
        {"0\n1\n2\n3\n4\n5", 0, base.constData()},
    };
    for (int number = 0; const auto& [now, hunk, after] : cases) {
        const QString name = QString::number(number++);        // as below
        repo.commit("next", name, base);
        repo.write(name, now);
        viewer->open(change(name));
        settle();
        EXPECT_TRUE(viewer->revertHunkInText(hunk)) << now;
        settle();
        EXPECT_EQ(repo.read(name), after) << now;
        EXPECT_EQ(viewer->editsMatchBase(), after == base) << now;
        viewer->undoLastEdit();
        settle();
        EXPECT_EQ(repo.read(name), now);
    }
    // A number beyond the last hunk is refused and changes nothing.
    EXPECT_FALSE(viewer->revertHunkInText(99));
}

// Line endings, blank lines and the last line break included.
TEST_F(Edits, TakeAllChangesBackToTheLastByte) {
    const QByteArray texts[] = {"\n", "\n\n", "a\n", "a", "a\n\n", "\na\n", "a\r\nb\r\n", "a\nb\r\n", "a\nb\n", ""};
    // Hex gives a valid name to texts that consist of line breaks, and a different one to each
    // pair.
    for (const QByteArray& base : texts) {
        // Each in a file of its own: whoever writes over what was just saved may not have read it.
        const auto nameOf = [&](const QByteArray& now) { return QString::fromLatin1(base.toHex() + '-' + now.toHex()); };
        // One commit for each base serves its whole row of files, where committing each pair would
        // take ninety.
        for (const QByteArray& now : texts) repo.write(nameOf(now), base);
        repo.commit("next");
        for (const QByteArray& now : texts) {
            if (now == base) continue;
            const QString name = nameOf(now);
            repo.write(name, now);
            viewer->open(change(name));
            settle();
            // Hunk 0 each time, because those behind it move up when it is gone. The limit ends
            // the loop also when a hunk does not go away.
            for (int i = 0; i < 4 && viewer->canRevertChanges() && viewer->editor; i++) {
                EXPECT_TRUE(viewer->revertHunkInText(0));
                settle();
                // Time for the text to be compared anew, so that canRevertChanges() speaks of what
                // is there now.
                pass(std::chrono::seconds(1));
            }
            // In hex a failure shows line breaks and carriage returns that would otherwise be
            // invisible.
            if (viewer->editor) EXPECT_EQ(repo.read(name).toHex(' '), base.toHex(' ')) << "from " << now.toHex(' ').constData();
        }
    }
}

TEST_F(Edits, KeepUnderlinedHeadingsOfASide) {
    repo.git({"config", "merge.conflictStyle", "zdiff3"});
    repo.commit("base", "a", "1\n");
    repo.git({"checkout", "--quiet", "-b", "side"});
    // The underline looks just like the line that parts the two sides of a conflict. Cut at the
    // first such line, our side would be "License" alone, and the rest would count as theirs.
    repo.commit("theirs", "a", "Install\n=======\nmake\n");
    repo.git({"checkout", "--quiet", "main"});
    repo.commit("ours", "a", "License\n=======\nMIT\n");
    // A merge that stops at a conflict ends with an error code, which is expected here.
    repo.status({"merge", "side"});
    DiffRequest request = change("a", DiffRequest::Worktree{"HEAD"});
    request.kind = FileChange::Kind::conflicted;
    show(request);
    viewer->applyConflictChoice(0, ConflictChoice::ours);
    settle();
    EXPECT_EQ(repo.read("a"), "License\n=======\nMIT\n");
}

TEST_F(Edits, SettleConflicts) {
    repo.git({"config", "merge.conflictStyle", "diff3"});
    repo.commit("base", "a", "1\nbase\n2\nbase\n3\nbase\n");
    repo.git({"checkout", "--quiet", "-b", "side"});
    repo.commit("theirs", "a", "1\ntheirs\n2\ntheirs\n3\n");
    repo.git({"checkout", "--quiet", "main"});
    repo.commit("ours", "a", "1\nours\n2\nours\n3\nours\n");
    repo.status({"merge", "side"});
    // In the index of an unfinished merge, stage 2 is our side, so the text is compared with ours.
    DiffRequest request = change("a", DiffRequest::Worktree{":2"});
    request.kind = FileChange::Kind::conflicted;
    show(request);
    EXPECT_EQ(viewer->conflictCount, 3);
    // The conflicts are numbered anew after each choice, without settling between. The last one
    // goes first and leaves numbers 0 and 1; when 0 is settled with both, the next 0 is the former
    // 1. Number 7 does not exist and is passed over.
    viewer->applyConflictChoice(2, ConflictChoice::theirs);    // has no lines there
    viewer->applyConflictChoice(0, ConflictChoice::both);
    viewer->applyConflictChoice(0, ConflictChoice::ours);
    viewer->applyConflictChoice(7, ConflictChoice::ours);
    settle();
    EXPECT_EQ(repo.read("a"), "1\nours\ntheirs\n2\nours\n3\n");
    EXPECT_EQ(viewer->conflictCount, 0);
    EXPECT_TRUE(canvas->conflicts.isEmpty());
}

TEST_F(Edits, AreNotUndoneIntoAConflictThatIsOver) {
    repo.commit("other", "b", "b\n");
    repo.makeConflict("a");
    DiffRequest request = change("a");
    request.kind = FileChange::Kind::conflicted;
    for (const bool isLeft : {false, true}) {
        SCOPED_TRACE(isLeft);
        // Written anew in each round, because the round before has settled it.
        repo.write("a", "<<<<<<< HEAD\nours\n=======\ntheirs\n>>>>>>> side\n");
        show(request);
        viewer->applyConflictChoice(0, ConflictChoice::theirs);
        settle();
        show(change("a"));
        type("my ", 0);
        EXPECT_TRUE(save());
        if (isLeft) show(change("b"));
        // Called while the file shows in one round and after it was left in the other, as its undo
        // steps are kept in both cases.
        viewer->typed->endConflicts(repo.location());
        show(change("a"));
        // The first undo takes "my " away. The second would bring back the conflict markers, and
        // must do nothing.
        for (int steps = 0; steps < 2; ++steps) {
            canvas->undo();
            EXPECT_EQ(text(), "theirs");
        }
    }
}

struct ConflictInside : Edits {
    DiffRequest request = change("a", DiffRequest::Worktree{"HEAD"});

    ConflictInside() {
        // Five equal lines keep the three changes apart, so they become three hunks and not one.
        const QByteArray middle = QByteArray("same\n").repeated(5);
        repo.commit("base", "a", "1\n" + middle + "2\n" + middle + "3\n");
        repo.git({"checkout", "--quiet", "-b", "side"});
        repo.commit("theirs", "a", "came in\n" + middle + "theirs\n" + middle + "came in\n");
        repo.git({"checkout", "--quiet", "main"});
        // We leave the first and the last line as they were, so the merge takes theirs there
        // without a conflict. Only the middle, which both sides changed, is in conflict.
        repo.commit("ours", "a", "1\n" + middle + "ours\n" + middle + "3\n");
        request.kind = FileChange::Kind::conflicted;
    }
};

TEST_F(ConflictInside, IsWhereTheTextOpens) {
    repo.status({"merge", "side"});
    show(request);
    ASSERT_EQ(viewer->conflictCount, 1);
    // Hunk 0 is the line that came in at the top. The text opens at the conflict, which is the
    // second hunk.
    EXPECT_EQ(viewer->focusedHunk.peek(), 1);
}

TEST_F(ConflictInside, DoesNotTakeTheCaretOfWhoeverIsTyping) {
    show(file(repo, "a"));
    viewer->focus();
    // Row 12 is the last line: "1", five equal lines, "ours", five more, then "3". Typing and
    // undoing leaves the text unchanged and the caret there.
    type("x", 12);
    canvas->undo();
    EXPECT_TRUE(save());
    repo.status({"merge", "side"});
    viewer->refresh({});
    settle();
    viewer->display(request, {}, true);
    settle();
    ASSERT_EQ(viewer->conflictCount, 1);
    ASSERT_TRUE(viewer->editor && viewer->editor->selection);
    // The conflict makes five lines of the one that was "ours": three markers and both sides. So
    // row 12 becomes row 16.
    EXPECT_EQ(viewer->editor->selection->head.row, 16);        // the same line, below the conflict
}

// He has typed and committed, and the file still shows: then a pull brings the conflict into it.
TEST_F(Edits, GetAConflictThatComesToThem) {
    repo.makeConflict("a");
    const QByteArray conflict = repo.read("a");
    repo.git({"merge", "--abort"});
    // Either a refresh has already read the markers as plain text, or the request that calls the
    // file conflicted is the first to bring them.
    for (const bool isSeenBefore : {false, true}) {
        SCOPED_TRACE(isSeenBefore);
        show(change("a"));
        // Leaves a session with a history but without a change, so nothing of his stands against
        // what the merge writes.
        type("x", 0);
        canvas->undo();
        EXPECT_TRUE(save());
        repo.status({"merge", "side"});
        EXPECT_EQ(repo.read("a"), conflict);
        if (isSeenBefore) {
            viewer->refresh({});
            settle();
        }
        DiffRequest request = change("a");
        request.kind = FileChange::Kind::conflicted;
        viewer->display(request, {}, true);
        settle();
        EXPECT_EQ(viewer->conflictCount, 1);
        EXPECT_FALSE(viewer->conflict->texts.theirs.isEmpty());
        viewer->applyConflictChoice(0, ConflictChoice::ours);
        settle();
        EXPECT_EQ(repo.read("a"), "ours\n");
        repo.git({"merge", "--abort"});
        viewer->close();
    }
}

TEST_F(Edits, AreNotBlamedAgainAsAComparison) {
    repo.commit("first", "a", "one\ntwo\n");
    viewer->setBaseStamp(repo.head());
    show(file(repo, "a"));
    viewer->blame->toggle();
    type("new\n", 1);
    pass(1s);
    // The first pass ends the saving; the question to Git waits for a pause of its own after that.
    pass(350ms);
    EXPECT_EQ(blame(), QList<int>({0, -1, 0}));

    viewer->close();
    // Git fails when this file is missing, so blame that shows from now on must be what was known
    // before. That is how the test sees whether Git was asked again.
    repo.git({"config", "blame.ignoreRevsFile", "/missing"});   // from now on Git blames nobody
    show(change("a"));
    EXPECT_EQ(viewer->hunkCount, 1);
    EXPECT_EQ(blame(), QList<int>({0, -1, 0}));
    repo.write("a", "other\ntwo\n");
    viewer->refresh(repo.head());
    settle();
    pass(350ms);
    // The content is new, so the old answer does not hold; Git is asked, fails, and nothing is
    // shown.
    EXPECT_EQ(blame(), QList<int>());
}

TEST_F(Edits, KeepBlameOnItsLines) {
    repo.commit("first", "a", "one\ntwo\n");
    repo.write("a", "one\nnew\ntwo\n");
    show(change("a"));
    viewer->blame->toggle();
    settle();
    EXPECT_EQ(blame(), QList<int>({0, -1, 0}));
    type("x\n", 0);
    // No time has passed, so this is the old answer moved along with its lines: the new line has
    // nobody, and those below go down by one.
    EXPECT_EQ(blame(), QList<int>({-1, 0, -1, 0}));
    type("x", 1);
    // The line has been changed and is no longer the committed one. After the undo below it
    // belongs to its commit again.
    EXPECT_EQ(blame(), QList<int>({-1, -1, -1, 0}));
    canvas->undo();
    pass(1s);
    pass(350ms);
    EXPECT_EQ(blame(), QList<int>({-1, 0, -1, 0}));

    DiffRequest untracked = change("new");
    untracked.kind = FileChange::Kind::untracked;
    repo.write("new", "x\n");
    show(untracked);
    EXPECT_FALSE(canvas->annotations);
    // Blame was still on from the file before, so this switches it off without a word. Switching
    // it on again tells why nothing shows.
    viewer->blame->toggle();
    EXPECT_TRUE(toasts.isEmpty());
    viewer->blame->toggle();
    EXPECT_EQ(toasts, QStringList{"Not committed yet · nothing to annotate"});
}

}  // namespace
}  // namespace qorv
