/*
 * Drives an EditorSession over small in-memory files and compares the bytes it would save, its
 * undo and redo stacks and its caret with what is expected. Most tests decode a byte string into a
 * plain document, make edits at row and column positions, and encode the lines again for the
 * comparison. The joining tests add a second writer: bytes that another program put on disk are
 * merged into the open session, and undo must then take back one's own steps while the other's
 * work stays. Table tests spell out single cases, and random tests from fixed seeds check rules
 * that must hold after long mixtures of steps. The last tests cover composed text, offsets, the
 * conditions for opening, colours and the caret's place between two versions of a text.
 */
#include "editing/EditorSession.h"
#include "editing/KeptSelection.h"

#include "support/plain_text.h"
#include "support/print.h"

#include <QRegularExpression>

#include <gmock/gmock.h>

namespace qorv {
namespace {

using Kind = EditorSession::Kind;

// Builds the document of a plain file, with an empty left side and the decoded text on the right,
// and opens a session on it. The decoded result is dereferenced unchecked, so the bytes must be
// decodable. The session can come back null, as the test of what may be opened shows.
std::shared_ptr<EditorSession> edit(const QByteArray& file, const LanguageSpec& language = LanguageSpec::text()) {
    EditableText text = *EditableText::decode(file);
    auto right = std::make_shared<TextBuffer>(text.lines);
    auto colours = Highlighter::highlightLinesWithStates(right->lines, language);
    right->spans = colours.spans;
    right->states = colours.states;
    auto document = std::make_shared<DiffDocument>(TextBuffer::empty(), right, QList<Hunk>(), language);
    document->isPlainFile = true;
    // The digest is taken of the raw bytes and not of the decoded lines, so two files that differ
    // only in their line endings are different files here.
    document->editing = EditInfo{.format = text.format, .crlf = text.crlf, .file = FileDigest::of(file)};
    return EditorSession::open(document, {}, "file", false);
}

// Encodes with the format and the line ends that the session has now, not those it was opened
// with, so a final line feed that was switched on or off shows in the bytes.
QByteArray saved(const EditorSession& session) { return *EditableText::encode(session.lines(), session.format, session.crlf); }

EditorSession::Selection caret(int row, int column) { return {{row, column}, {row, column}}; }

// Only the first "|" counts, and there must be one, since first() may not be given a negative
// length.
EditorSession::Selection markedPlace(const QString& text) {    // of the "|" in it
    const QString front = text.first(text.indexOf('|'));
    // The row is the number of line feeds in front of the bar. For "ab\nc|" the front has 4
    // characters and its last line feed is at 2, which gives column 4 - 2 - 1 = 1. Without a line
    // feed lastIndexOf gives -1, and the column is the whole length.
    return caret(int(front.count('\n')), int(front.size() - front.lastIndexOf('\n')) - 1);
}

// Returns the end of what was inserted, so that a caller can feed it back in as the next place and
// type on without counting columns.
TextPosition type(EditorSession& session, const QString& text, TextPosition at) {
    return session.edit({at, at, text}, Kind::typing, {at, at}).end;
}

TEST(EditorSession, TakesBackTypingInOneStep) {
    auto session = edit("ab");
    TextPosition at{0, 1};
    // Each letter goes in where the last one ended, which is what lets the three of them become
    // one step.
    for (const char* letter : {"x", "y", "z"}) at = type(*session, letter, at);
    at = type(*session, "\n", at);                 // begins a step that the next letter joins
    type(*session, "w", at);
    EXPECT_EQ(saved(*session), "axyz\nwb");
    // The first undo takes "w" and the line break together and puts the caret where the break was
    // typed, behind "axyz". The second takes "xyz" and goes back to column 1.
    EXPECT_EQ(session->undo().second, caret(0, 4));
    EXPECT_EQ(saved(*session), "axyzb");
    EXPECT_EQ(session->undo().second, caret(0, 1));
    EXPECT_EQ(saved(*session), "ab");
    // The session still counts as changed here, although its bytes are again those it was opened
    // with.
    EXPECT_TRUE(session->isDirty());
    EXPECT_TRUE(session->undo().first.isEmpty());
    // The result of the first redo is not looked at: it brings back "xyz", and the second brings
    // back the break with "w", which leaves the caret in row 1 behind the "w".
    session->redo();
    EXPECT_EQ(session->redo().second, caret(1, 1));
    EXPECT_EQ(saved(*session), "axyz\nwb");
}

// Deletions share a step while they touch. From "abcdefgh" the "d" goes, then the "c" in front of
// it, then the "e" that has moved up to column 2, all as one step. The "a" lies elsewhere and
// begins a second.
TEST(EditorSession, JoinsDeletionsAtOnePlaceOnly) {
    auto session = edit("abcdefgh");
    auto remove = [&](int from, int to) { session->edit({{0, from}, {0, to}, ""}, Kind::deleting, caret(0, to)); };
    remove(3, 4);
    remove(2, 3);
    remove(2, 3);                                  // forwards
    EXPECT_EQ(session->undoStack.size(), 1);
    remove(0, 1);
    EXPECT_EQ(session->undoStack.size(), 2);
    // An edit of another kind is the third step, and the "Y" typed right behind the "X" is the
    // fourth, because steps of different kinds do not join even where they touch.
    session->edit({{0, 0}, {0, 0}, "X"}, Kind::other, caret(0, 0));
    type(*session, "Y", {0, 1});
    EXPECT_EQ(session->undoStack.size(), 4);
}

// With 301 separate steps the oldest one is dropped. Its letter can no longer be undone, so one
// "x" is left after 300 undos.
TEST(EditorSession, KeepsTheLast300Steps) {
    auto session = edit("");
    for (int i = 0; i < 301; ++i) session->edit({{0, 0}, {0, 0}, "x"}, Kind::other, caret(0, 0));
    int steps = 0;
    while (!session->undo().first.isEmpty()) ++steps;
    EXPECT_EQ(steps, 300);
    EXPECT_EQ(saved(*session), "x");
}

// Nothing that was not edited may change on disk, whatever the endings and the encoding.
TEST(EditorSession, UndoingEverythingGivesBackEveryByte) {
    // Each round mixes edits, batches, undo and whole new disk texts on a random file, then walks
    // the history from its end to its start and back. The bytes are compared at both ends, so a
    // step that forgets a line ending or the final line feed is noticed.
    test::Random random(2);
    for (int round = 0; round < 3000; ++round) {
        const TextFormat format = test::randomFormat(random);
        const QByteArray file = test::randomFile(test::randomLines(8, random), format, random);
        auto session = edit(file);
        ASSERT_TRUE(session);

        auto place = [&] {
            int row = test::upTo(int(session->lines().size()) - 1, random);
            const QString& line = session->lines()[row];
            int column = test::upTo(int(line.size()), random);
            // A place between the two halves of a surrogate pair is moved back by one, as an edit
            // there would leave half a character that cannot be encoded. In "é😀" column 2 is the
            // second half and becomes column 1. The length is checked first because the column may
            // lie behind the last character.
            bool isInsidePair = column < line.size() && line[column].isLowSurrogate();
            return TextPosition{row, column - isInsidePair};
        };
        // Both places are drawn on their own, so the first may lie behind the second. The inserted
        // text comes with either kind of line break, whatever the file itself uses.
        auto change = [&] {
            return EditorSession::Edit{place(), place(),
                                       test::randomLines(2, random).join(test::upTo(1, random) ? "\n" : "\r\n")};
        };
        for (int i = test::upTo(6, random); i >= 0; --i) {
            switch (test::upTo(6, random)) {
                case 0: session->replaceBatch({change(), {{0, 0}, {0, 0}, "x\n"}}, {}, {}); break;
                case 1: if (!session->undoStack.isEmpty()) session->setFinalNewline(!session->format.finalNewline); break;
                case 2: session->undo(); break;
                case 3: {
                    const QByteArray other = test::randomFile(test::randomLines(8, random), test::randomFormat(random), random);
                    // Taking over a text from disk leaves the session clean, yet the history goes
                    // on across it: the undos at the end of the round must still lead back to the
                    // file that was opened first.
                    session->adoptDiskText(*EditableText::decode(other), other, {});
                    ASSERT_EQ(saved(*session), other);
                    ASSERT_FALSE(session->isDirty());
                    break;
                }
                // The cast turns 0 to 2 into a kind, so edits that may join their neighbours are
                // mixed with others that stand alone.
                default: session->edit(change(), Kind(test::upTo(2, random)), {});
            }
        }
        while (!session->redoStack.isEmpty()) session->redo();
        // Everything was redone before these bytes are taken. If steps were still waiting on the
        // redo stack, redoing all of them further down would run past this state and the
        // comparison would fail.
        const QByteArray edited = saved(*session);
        while (!session->undoStack.isEmpty()) session->undo();
        ASSERT_EQ(saved(*session), file) << "round " << round;
        while (!session->redoStack.isEmpty()) session->redo();
        ASSERT_EQ(saved(*session), edited) << "round " << round;
    }
}

// Holds one session for a test, which open() replaces, so a test can go through several files. The
// helpers play two parts: typeAt() is the user at the keyboard, and join() is another program that
// has written the file.
struct Joining : testing::Test {
    void open(const QByteArray& file) { session = edit(file); }
    // Unlike a bare edit(), this also moves the caret, as real typing would. Tests that look at
    // the selection after a join, or at blanks kept in front of the caret, depend on that.
    void typeAt(int row, int column, const QString& text) {
        const TextPosition place{row, column};
        session->select(caret(row, column));
        session->change(row, [&] {
            const auto outcome = session->edit({place, place, text}, Kind::typing, *session->selection);
            // The caret is set inside the callback to the end of the inserted text, so the change
            // and its caret belong to one call of change().
            session->selection = EditorSession::Selection{outcome.end, outcome.end};
            return QList{outcome};
        });
        // Ends the step, so that the next call begins one of its own even if it types right behind
        // this text.
        session->groupOpen = false;
    }
    // Merges the other program's bytes into the session and tells whether all of one's own text
    // has survived. False means that both had changed the same words and one's own gave way to
    // theirs.
    bool join(const QByteArray& theirs) {
        const auto joined = session->join(*EditableText::decode(theirs), theirs);
        EXPECT_TRUE(joined);
        return !joined->hasGivenWay;
    }
    // This is a step and not a mere query: each call undoes once more, so the order of the
    // expectations that use it matters. The same goes for redone().
    QByteArray undone() {
        session->undo();
        return saved(*session);
    }
    QByteArray redone() {
        session->redo();
        return saved(*session);
    }
    std::shared_ptr<EditorSession> session;
};

TEST_F(Joining, PutsTheLinesOfBothInOneText) {
    // The session is opened on "base" and edited into "ours", then "theirs" arrives from disk. The
    // session is expected to stay dirty just where "joined" differs from "theirs", since otherwise
    // there is nothing left to save.
    struct Case {
        const char *name, *base, *ours, *theirs, *joined;
        bool isContested = false, isDirty = true;
    };
    // In "the same line" the "A" survives because only one side touched that line, while "X"
    // against "Y" is contested and "Y" wins, which gives "A\nb\nc\nY\n". Where both insert at one
    // place, nothing is contested: theirs comes first and one's own behind it.
    const Case cases[] = {
        {"other lines", "a\nb\nc\n", "A\nb\nc\n", "a\nb\nC\n", "A\nb\nC\n"},
        {"neighbours", "a\nb\nc\n", "a\nB\nc\n", "A\nb\nC\n", "A\nB\nC\n"},
        {"lines come and go", "a\nb\nc\nd\n", "a\nb\nc\nd\nnew\n", "top\na\nc\nd\n", "top\na\nc\nd\nnew\n"},
        {"the same line", "a\nb\nc\nd\n", "A\nb\nc\nX\n", "a\nb\nc\nY\n", "A\nb\nc\nY\n", true},
        {"only the same line", "a\nb\n", "X\nb\n", "Y\nb\n", "Y\nb\n", true, false},
        {"theirs goes on where ours ended", "a\nb\n", "a\nb hel\n", "a\nb hello\n", "a\nb hello\n", false, false},
        {"theirs has what was deleted here", "a\nb hello\n", "a\nb\n", "a\nb hello!\n", "a\nb hello!\n", true, false},
        {"insertions at one place", "a\nb\n", "a\nours\nb\n", "a\ntheirs\nb\n", "a\ntheirs\nours\nb\n"},
        {"empty lines that change places around theirs", "a\nb\n\nc\n", "\nb\nnew\nc\n", "a\nB\n\nc\n", "\nB\nnew\nc\n"},
        {"the same change", "a\nb\n", "a\nB\n", "a\nB\n", "a\nB\n", false, false},
        {"blanks in lines typed into", "a = 1\nb = 2\n", "a = 1 + 1\nb = 2\n", "a=1\nb=2\n", "a = 1 + 1\nb=2\n"},
        {"words of one line", "We sell teh best tea.\n", "We sell teh best tea. And milk\n", "We sell the best tea.\n",
         "We sell the best tea. And milk\n"},
        {"a half of what was typed here", "line\n", "line some words\n", "line some\n", "line some words\n"},
        {"and more", "line\n", "line some words\n", "line some more\n", "line some more words\n"},
        {"new lines with a word in common", "a\nb\n", "a\nThe tea is hot\nb\n", "a\nThe shop is shut\nb\n",
         "a\nThe shop is shut\nThe tea is hot\nb\n"},
        {"a half of a new line", "a\nb\nc\n", "a\nsome words\nb\nc\n", "a\nsome wo\nb\nC\n", "a\nsome words\nb\nC\n"},
        {"a word and the next one", "- we sell teh\n", "- we sell teh tea\n", "* we sell the\n", "* we sell the tea\n"},
        {"a word and a part of it", "we sell te\n", "we sell tea\n", "we sell to\n", "we sell to\n", true, false},
        {"a line that becomes two", "one two three\n", "one 2 three\n", "one two\nand three\n", "one 2\nand three\n"},
        {"lines that become one", "one two\nthree\n", "one 2\nthree\n", "one two, and three\n", "one 2, and three\n"},
        {"blanks that go in front of what was typed", "- tea \n", "- tea cup\n", "* tea\n", "* tea cup\n"},
        {"what was typed behind words that go", "One. Two\n", "One. Two is\n", "One.\n", "One. is\n"},
        {"and they come back", "One.\n", "One. is\n", "One. Two\n", "One. Two is\n"},
        {"a word that goes while it is changed", "One. Two\n", "One. Too\n", "One.\n", "One.\n", true, false},
        {"all but one line of each is gone", "a\nb\n", "a\n", "b\n", "\n"},
        {"a last line feed", "a\nb\nc", "A\nb\nc", "a\nb\nc\n", "A\nb\nc\n"},
        {"lines that end otherwise now", "a\r\nb\r\nc\r\n", "A\r\nb\r\nc\r\n", "a\nb\nC\n", "A\nb\nC\n"},
        {"one that ends otherwise", "a\r\nb\r\nc\r\n", "a\r\nB\r\nc\r\n", "top\na\r\nb\r\nc\r\n", "top\na\r\nB\r\nc\r\n"},
        {"a text of both endings", "a\r\nb\nc\r\n", "a\r\nb\nc\r\nnew\r\n", "A\r\nb\nc\r\n", "A\r\nb\nc\r\nnew\r\n"},
        {"the same line, and all end otherwise", "a\r\nb\r\n", "X\r\nb\r\n", "Y\nb\n", "Y\nb\n", true, false},
    };
    for (const Case& one : cases) {
        SCOPED_TRACE(one.name);
        open(one.base);
        const auto lines = EditableText::decode(one.ours)->lines;
        const int last = int(session->lines().size()) - 1;
        // The whole text is replaced in one edit, even if a single letter differs, so it is left
        // to the session to find out which lines and words were really changed. The final line
        // feed is no part of the lines and stays as it was in "base".
        session->edit({{0, 0}, {last, int(session->lines()[last].size())}, lines.join('\n')}, Kind::other, {});
        EXPECT_EQ(join(one.theirs), !one.isContested);
        EXPECT_EQ(saved(*session), one.joined);
        EXPECT_EQ(session->isDirty(), one.isDirty);
        // What gave way is not lost: one undo brings back one's own version byte for byte.
        if (one.isContested) EXPECT_EQ(undone(), one.ours);
    }
}

TEST_F(Joining, KeepsWhatIsTypedWhileThousandsOfLinesChange) {
    const auto text = [](const char* name, const char* typed) {
        QByteArray all;
        for (int i = 0; i < 3000; ++i)
            all += name + QByteArray::number(i) + (i == 1000 ? typed : i == 2000 && *typed ? "\nnew" : "") + '\n';
        return all;
    };
    open(text("old ", ""));
    // Column 8 is the end of "old 2000". This is typed before the words in row 1000 so that the
    // caret ends up there.
    typeAt(2000, 8, "\nnew");
    typeAt(1000, 8, " typed");
    EXPECT_TRUE(join(text("fresh ", "")));
    EXPECT_EQ(saved(*session), text("fresh ", " typed"));
    // "old 1000 typed" has become "fresh 1000 typed". The caret was at column 14 and moves by the
    // two letters that "fresh" has more than "old", to 16.
    EXPECT_EQ(session->selection, caret(1000, 16));
    // The first undo takes " typed" and the second the line "new". What is left is their text
    // without a trace of one's own.
    undone();
    EXPECT_EQ(undone(), text("fresh ", ""));

    // Here 3000 lines give way to 6000, so old and new lines cannot be paired by their number. The
    // words typed into "top", a line that nobody else touched, must come through all the same.
    open("top\n" + text("old ", "") + "end\n");
    typeAt(0, 3, " typed");
    EXPECT_TRUE(join("top\n" + text("fresh ", "").repeated(2) + "end\n"));
    EXPECT_EQ(saved(*session), "top typed\n" + text("fresh ", "").repeated(2) + "end\n");
}

// A formatter would come again after each save, and the next word would stick to the last one.
TEST_F(Joining, KeepsBlanksInFrontOfTheCaretWithoutSavingThem) {
    open("one\ntwo\n");
    // The caret is left at column 9, right behind the second blank. That is the blank the
    // formatter takes away and the session keeps.
    typeAt(0, 3, " more ");
    session->markSaved("one more \ntwo\n");
    EXPECT_TRUE(join("one more\ntwo\n"));
    EXPECT_EQ(saved(*session), "one more \ntwo\n");
    // The text differs from the disk by the kept blank alone, and that must not count as a change
    // to be saved.
    EXPECT_FALSE(session->isDirty());
    EXPECT_TRUE(join("one more\nTWO\n"));
    EXPECT_FALSE(session->isDirty());
    // The text continues at column 9, behind the kept blank, so "more" and "words" stay apart. The
    // line feed leaves the caret on an empty line of its own.
    typeAt(0, 9, "words\n");
    session->markSaved("one more words\n\nTWO\n");
    // Empty lines in front of the caret are treated like blanks: the formatter removes both, the
    // session keeps both and is still not dirty.
    typeAt(2, 3, "\n\n");
    session->markSaved("one more words\n\nTWO\n\n\n");
    EXPECT_TRUE(join("one more words\n\nTWO\n"));
    EXPECT_EQ(saved(*session), "one more words\n\nTWO\n\n\n");
    EXPECT_FALSE(session->isDirty());

    open("one two\n");                             // or the next word would stick to the first
    typeAt(0, 7, " ");
    EXPECT_TRUE(join("one\n"));
    EXPECT_EQ(saved(*session), "one \n");
}

// "|" is the caret. What is typed next must go on where it left off.
TEST_F(Joining, TakesAFormattersWorkWithoutLosingThePlace) {
    // "saved" is what was on disk last, and "ours" is what has been typed since. An empty "ours"
    // means that nothing was typed, and the caret is then marked in "saved".
    struct Case {
        const char *name, *saved, *ours, *theirs, *joined;
    };
    // In "a semicolon" the caret stands at column 11 behind the closing quote and stays there
    // although the quotes change, so the new semicolon lands behind it. Where one has typed on in
    // the very line that was formatted, that line keeps its own spacing. In the next row of the
    // table the typing is in another line, and the formatted one is taken over.
    const Case cases[] = {
        {"blanks around signs", "return a+b|", "", "    return a + b", "    return a + b|"},
        {"a semicolon", "let a = 'x'|", "", "let a = \"x\";", "let a = \"x\"|;"},
        {"within a line", "f(a,b|)", "", "f(a, b)", "f(a, b|)"},
        {"a line that is broken", "f(one,two,three|)\nend", "", "f(\n  one,\n  two,\n  three,\n)\nend",
         "f(\n  one,\n  two,\n  three|,\n)\nend"},
        {"typed on in the same line", "let a=f(1)", "let a=f(1) // sum|", "let a = f(1);", "let a=f(1) // sum|"},
        {"and in the next one", "let a=f(1)", "let a=f(1)\nlet b|", "let a = f(1);", "let a = f(1);\nlet b|"},
        {"a comma that goes", "f(a,|)", "", "f(a)", "f(a,|)"},
        {"an empty line that goes", "f(a)\n|\nend", "", "f(a);\nend", "f(a);\n|\nend"},
        {"a bracket that another program takes away", "if (a) {\n  b\n}|\nc", "", "b\nc", "b|\nc"},
        {"beside a real change", "var a=1\nlet b=2|", "", "const a = 1\nlet b = 2", "const a = 1\nlet b = 2|"},
        {"a blank that goes beside a real change", "- teh tea and |", "", "* the tea and", "* the tea and |"},
        {"in lines typed into beside a real change", "var a=1\nlet b=2", "var a=1\nlet b=2+3|", "const a = 1\nlet b = 2",
         "const a = 1\nlet b=2+3|"},
    };
    const auto placed = [](QString text) {
        // The place has to be read before the bar is removed in the next statement, which changes
        // the same string.
        const EditorSession::Selection place = markedPlace(text);
        return std::pair(text.remove('|').toUtf8(), place);
    };
    for (const Case& one : cases) {
        SCOPED_TRACE(one.name);
        // This looks at the first character, which is the terminating zero for an empty string.
        const bool hasTypedOn = *one.ours;
        const auto [ours, selection] = placed(hasTypedOn ? one.ours : one.saved);
        // With words typed since, the session opens on the saved text and reaches "ours" by an
        // edit, so it has unsaved work when the other text arrives. Otherwise it opens on the text
        // itself and is clean.
        open(hasTypedOn ? QByteArray(one.saved) : ours);
        if (hasTypedOn) {
            const int last = int(session->lines().size()) - 1;
            session->edit({{0, 0}, {last, int(session->lines()[last].size())}, ours}, Kind::other, {});
        }
        session->select(selection);
        EXPECT_TRUE(join(one.theirs));
        const auto [joined, now] = placed(one.joined);
        EXPECT_EQ(saved(*session), joined);
        EXPECT_EQ(session->selection, now);
    }
}

// Wherever it was. "|" is the caret; undo takes back one's own words alone.
TEST_F(Joining, KeepsWhatBothHaveAdded) {
    // "ours" must be "base" with one piece of text inserted, because the test works out what was
    // typed from the two. "undone" is given only where one undo leads to something else than their
    // text.
    struct Case {
        const char *name, *base, *ours, *theirs, *joined;
        std::optional<const char*> undone = {};    // none: their text
    };
    // In "an empty line" one's own word was typed into the empty line that the other side had
    // filled as well. Undoing takes the word out and leaves the empty line behind "theirs", so the
    // result has one line more than their text.
    const Case cases[] = {
        {"an item each", "- a\n- b", "- a\n- b\n- mine|", "- a\n- b\n- theirs", "- a\n- b\n- theirs\n- mine|"},
        {"an item that is only begun", "- a", "- a\n- |", "- a\n- theirs", "- a\n- theirs\n- |"},
        {"one that begins alike", "- a", "- a\n- th|", "- a\n- theirs", "- a\n- theirs\n- th|"},
        {"at the top", "a", "mine|\na", "theirs\na", "theirs\nmine|\na"},
        {"in the middle", "a\nb", "a\nmine|\nb", "a\ntheirs\n\nb", "a\ntheirs\n\nmine|\nb"},
        {"paragraphs", "a", "a\n\nmine|", "a\n\none\n\ntwo", "a\n\none\n\ntwo\n\nmine|"},
        {"at both ends of a line", "line", "line mine|", "oline", "oline mine|"},
        {"at one end of a line", "line", "line mine|", "line theirs", "line theirs mine|"},
        {"in front of a line", "1", "mine-|1", "theirs-1", "theirs-mine-|1"},
        {"in every line", "a b\nc d\ne", "a b\nc mine| d\ne", "> a b\n> c d\n> e", "> a b\n> c mine| d\n> e"},
        {"the end of a line and new ones", "a\nb", "a mine|\nb", "a\nnew\n> b", "a mine|\nnew\n> b"},
        {"a line and new ones, both", "a\nb", "a mine\nmy|\nb", "a theirs\nnew\n> b", "a theirs mine\nnew\nmy|\n> b",
         "a theirs mine\nmy\n> b"},                // those within one's own are a step
        {"an empty line", "a\n\nb", "a\nmine|\nb", "a\ntheirs\nb", "a\ntheirs\nmine|\nb", "a\ntheirs\n\nb"},
        {"Chinese", "你好世界", "你好我的|世界", "大家你好世界。", "大家你好我的|世界。"},
    };
    for (const Case& one : cases) {
        SCOPED_TRACE(one.name);
        open(one.base);
        QString ours = one.ours;
        // Read while the bar is still in the string, as the next line strips it in place.
        const auto caret = markedPlace(ours);
        const QString before = one.base, after = ours.remove('|');
        // The first difference is where the typing began. For "line" and "line mine" that is
        // offset 4, and the 5 characters by which the text has grown are " mine". If "base" is
        // just the beginning of "ours", the search stops at its end, which is the right place too.
        const qsizetype start = std::ranges::mismatch(before, after).in1 - before.begin();
        const TextPosition place = session->positionAtOffset(int(start));
        session->edit({place, place, after.mid(start, after.size() - before.size())}, Kind::typing, {place, place});
        ASSERT_EQ(saved(*session), after);
        session->select(caret);
        EXPECT_TRUE(join(one.theirs));
        EXPECT_TRUE(session->isDirty());
        QString joined = one.joined;
        // This comes before the comparison of the text, which removes the bar from the same
        // string. The last expectation then compares with the stripped text.
        EXPECT_EQ(session->selection, markedPlace(joined));
        EXPECT_EQ(saved(*session), joined.remove('|'));
        EXPECT_EQ(undone(), one.undone.value_or(one.theirs));
        EXPECT_EQ(redone(), joined);
    }
}

// Also beside empty and equal lines, of which nobody can tell which are the old ones.
TEST_F(Joining, LosesAndMovesNoWordWhereBothOnlyAdd) {
    // Both sides only insert numbered words, so there is never a reason for one to give way. Each
    // word must be found exactly once in the joined text, and the old text must be as it was.
    test::Random random(7);
    // The underscore closes the number. Without it, counting "m1" would also find the beginning of
    // "m12".
    const QRegularExpression added("[mt]\\d+_");
    int number = 0;
    const auto withMore = [&](QString text, const char* whose) {
        for (int times = test::upTo(4, random); times >= 0; --times) {
            const QString word = QString("%1%2_").arg(whose).arg(++number);
            // The separators make sure that a new word touches no other. Behind a word it brings a
            // blank or line breaks in front of it, and at the start of a word or line it brings
            // one behind it.
            const QString behind[] = {' ' + word, '\n' + word, "\n\n" + word, '\n' + word + ' '};
            const QString front[] = {word + ' ', word + '\n'};
            qsizetype at = test::upTo(int(text.size()), random);
            while (at < text.size() && !text[at].isSpace()) ++at;
            // The place has moved on to the next blank or the end, so no word is split. In "ab cd"
            // a drawn offset of 1 becomes 2, the character in front is "b", and the result may be
            // "ab m1_ cd".
            const bool isStart = at == 0 || text[at - 1].isSpace();
            text.insert(at, isStart ? front[test::upTo(1, random)] : behind[test::upTo(3, random)]);
        }
        return text;
    };
    for (int round = 0; round < 5000; ++round) {
        const QString base = test::randomLines(8, random).join('\n');
        const QString ours = withMore(base, "m"), theirs = withMore(base, "t");
        open(base.toUtf8());
        session->edit({{0, 0}, session->positionAtOffset(int(base.size())), ours}, Kind::other, {});
        const bool isWhole = join(theirs.toUtf8());
        QString joined = saved(*session);
        const std::string texts = QStringList{base, ours, theirs, joined}.join("\n-- then\n").toStdString();
        ASSERT_TRUE(isWhole) << texts;
        for (const QString& text : {ours, theirs})
            for (const auto& word : added.globalMatch(text)) ASSERT_EQ(joined.count(word.captured()), 1) << texts;
        // Without the added words and all white space the joined text must read like the base.
        // White space is left out because the new words bring their own.
        const auto visible = [&](QString text) { return text.remove(added).remove(QRegularExpression("\\s")); };
        ASSERT_EQ(visible(joined), visible(base)) << texts;
    }
}

// Somebody types while another program changes words all over the text.
TEST_F(Joining, LosesNoTypedWordWhereOthersAreExchanged) {
    test::Random random(9);
    int joins = 0;
    for (int round = 0; round < 2000; ++round) {
        QStringList words;
        for (int i = test::upTo(20, random) + 3; i > 0; --i) words.append(QString("w%1").arg(i));
        QStringList theirs = words, gaps;
        // The gaps are drawn once and used for every version, so the versions differ in their
        // words and not in the way the lines are broken.
        for (int i = 0; i < words.size(); ++i) gaps.append(test::upTo(4, random) ? " " : "\n");
        const auto text = [&](const QStringList& version) {
            QString all;
            for (int i = 0; i < version.size(); ++i) all += version[i] + gaps[i];
            return all;
        };
        const int typed = test::upTo(int(words.size()) - 1, random);
        for (int times = test::upTo(3, random); times >= 0; --times) theirs[test::upTo(int(words.size()) - 1, random)] = "new";
        // The expected text has " mine" behind the same word even if that word was exchanged, in
        // which case it reads "new mine".
        QStringList both = theirs;
        both[typed] += " mine";
        open(text(words).toUtf8());
        // The text up to and including the chosen word ends with that word's gap, so one less is
        // the offset right behind the word. With "w3 " that is 3 - 1 = 2.
        const TextPosition end = session->positionAtOffset(int(text(words.first(typed + 1)).size()) - 1);
        typeAt(end.row, end.column, " mine");
        if (!join(text(theirs).toUtf8())) continue;    // nothing else is left of a line
        ++joins;
        ASSERT_EQ(saved(*session), text(both)) << text(words).toStdString();
        ASSERT_EQ(undone(), text(theirs));
        ASSERT_EQ(redone(), text(both));
    }
    // Rounds in which one's own words gave way are skipped above. This bound keeps the test from
    // passing when joins hardly ever succeed.
    EXPECT_GT(joins, 1500);
}

TEST_F(Joining, TakesBackOnlyWhatWasDoneHere) {
    open("1\n2\n3\n4\n5\n6\n");
    typeAt(2, 1, " mine");
    typeAt(5, 1, "\nnew");
    // Typed last, because it moves every row below it by one.
    typeAt(0, 0, "top\n");
    session->markSaved(saved(*session));
    EXPECT_TRUE(join("first\ntop\n1\n3 mine\n4\nfive\n6\nnew\nlast\n"));
    // Typing "top" and a line feed left the caret at the start of row 1. Their line "first" above
    // it moves it to row 2.
    EXPECT_EQ(session->selection, caret(2, 0));
    EXPECT_EQ(undone(), "first\n1\n3 mine\n4\nfive\n6\nnew\nlast\n");
    // The steps are undone in the reverse order of typing, and each is found where its text is
    // now, not at the row where it was typed.
    EXPECT_EQ(undone(), "first\n1\n3 mine\n4\nfive\n6\nlast\n");
    EXPECT_TRUE(join("first\n1\n3 mine\nfour\nfive\n6\nlast\n"));           // what can be done again follows, too
    EXPECT_EQ(undone(), "first\n1\n3\nfour\nfive\n6\nlast\n");
    // Three steps were typed and three undone. Neither of the two joins has left a step of its own
    // behind.
    EXPECT_TRUE(session->undoStack.isEmpty());
    redone();
    redone();
    EXPECT_EQ(redone(), "first\ntop\n1\n3 mine\nfour\nfive\n6\nnew\nlast\n");

    open("teh tea\n");                            // also in a line of which other words have changed
    typeAt(0, 7, " and milk");
    undone();
    session->select(caret(0, 7));
    EXPECT_TRUE(join("the tea\n"));
    EXPECT_EQ(redone(), "the tea and milk\n");
    EXPECT_EQ(undone(), "the tea\n");
}

// Who has taken an empty line away gets it back, and not what somebody has made of its neighbours since.
TEST_F(Joining, TakesBackWhatWasDoneBetweenLinesThatOthersHaveChanged) {
    open("a\n\nb\n");
    // The range runs from the start of the empty line to the start of the next one, so it takes
    // the line together with its break.
    session->edit({{1, 0}, {2, 0}, {}}, Kind::deleting, caret(1, 0));
    session->markSaved(saved(*session));
    EXPECT_TRUE(join("A\nB\n"));
    // The empty line comes back between "A" and "B". Restoring the old surroundings would have
    // turned them into "a" and "b" again.
    EXPECT_EQ(undone(), "A\n\nB\n");
    EXPECT_EQ(redone(), "A\nB\n");

    open("a\nb\n");                              // nor is what could be done again
    typeAt(0, 1, "\n");
    undone();
    EXPECT_TRUE(join("A\nB\n"));
    EXPECT_EQ(redone(), "A\n\nB\n");

    open("");
    typeAt(0, 0, "a\nb\nc");                     // one step takes back what others have made of it, however many lines it has
    session->markSaved(saved(*session));
    EXPECT_TRUE(join("A\nB\nC"));
    // The first undo takes back only what others made of the typed lines, and the second takes
    // back the typing itself.
    EXPECT_EQ(undone(), "a\nb\nc");
    EXPECT_EQ(undone(), "");
}

// A plain model of the text with its own undo and redo lists goes through the same steps as the
// session, and both are compared after each step. Whatever is done to one must therefore be done
// to the other in the same case.
TEST_F(Joining, TakesBackWhatWasDoneHereAsIfOthersHadWrittenBefore) {
    test::Random random(7);
    for (int round = 0; round < 500; ++round) {
        test::PlainText text{"one\ntheirs 0 0\n\ntheirs 1 0\ntwo\ntheirs 2 0\n"};
        QString disk = text.now;
        open(disk.toUtf8());
        for (int step = 0, words = 0; step < 40; ++step) {
            switch (test::upTo(7, random)) {
                case 0:
                    // With nothing to undo in the model the session is left alone too, so the two
                    // histories stay level.
                    if (text.undo.isEmpty()) break;
                    text.step(text.undo, text.redo);
                    session->undo();
                    break;
                case 1:
                    if (text.redo.isEmpty()) break;
                    text.step(text.redo, text.undo);
                    session->redo();
                    break;
                case 2:
                    session->markSaved(saved(*session));
                    // From now on the others start from a file that has one's own words in it.
                    // Until such a save they write into the older text, and the join has unsaved
                    // words to fit in.
                    disk = text.now;
                    break;
                case 3:
                case 4:
                    // One to three foreign writes are gathered before a single join, so the
                    // session sees only their sum while the model takes them one at a time.
                    for (int times = test::upTo(2, random); times >= 0; --times) {
                        const auto [before, after] = test::writeLine(disk, test::upTo(2, random), ++words);
                        text.write(before, after);
                    }
                    join(disk.toUtf8());
                    break;
                default:
                    // There may be nothing to type. Otherwise the session gets the same edit that
                    // the model has drawn.
                    if (const auto typed = text.type(int(session->lines().size()), words, random))
                        session->edit(*typed, Kind::other, {typed->from, typed->from});
            }
            ASSERT_EQ(QString(saved(*session)), text.now) << "round " << round;
        }
    }
}

// They write the same line after each save. One step takes all of it back, and the next one gets on with one's own.
TEST_F(Joining, PutsAllThatOthersDoToALineIntoOneStep) {
    open("a\nb\n");
    typeAt(1, 1, " mine");
    for (const char* theirs : {"a\nB\n", "a\nBB\n", "a\nBBB\n"}) {
        // Saving first means that no unsaved words are at stake, so the join succeeds although "
        // mine" disappears from the line.
        session->markSaved(saved(*session));
        EXPECT_TRUE(join(theirs));
    }
    // Three foreign versions of the line are taken back at once, down to the last text that was
    // one's own. The next undo then removes " mine".
    EXPECT_EQ(undone(), "a\nb mine\n");
    EXPECT_EQ(undone(), "a\nb\n");

    open("a\nb\n");
    typeAt(1, 1, " mine  too");
    session->markSaved(saved(*session));
    session->select(caret(0, 0));
    // Here only one of two blanks between the typed words goes. Unlike the exchanged line above,
    // this gives no step of its own, and one undo removes the words at once.
    EXPECT_TRUE(join("a\nb mine too\n"));        // a formatter's work goes with the words
    EXPECT_EQ(undone(), "a\nb\n");
}

TEST_F(Joining, LeavesHistoryWhole) {
    test::Random random(3);
    // Makes one to four changes: a new line in front of or behind the chosen one, a line removed,
    // or a blank or an "x" put at the end of a line. The last remaining line is not removed, since
    // the next draw needs a line to choose.
    const auto changedLines = [&](QStringList lines) {
        for (int times = test::upTo(3, random); times >= 0; --times) {
            const int at = test::upTo(int(lines.size()) - 1, random);
            switch (test::upTo(2, random)) {
                case 0: lines.insert(at + test::upTo(1, random), QString("new %1").arg(test::upTo(99, random))); break;
                case 1: if (lines.size() > 1) lines.removeAt(at); break;
                default: lines[at] += test::upTo(1, random) ? QString(" ") : QString("x"); break;
            }
        }
        return lines.join('\n').toUtf8() + '\n';
    };
    for (int round = 0; round < 3000; ++round) {
        QStringList lines;
        for (int i = test::upTo(8, random); i >= 0; --i) lines.append(QString::number(i));
        open(lines.join('\n').toUtf8() + '\n');
        // What the file held last. Foreign changes start from this and not from the session's
        // text, so unsaved edits really meet a version that does not have them.
        QByteArray disk = saved(*session);
        for (int step = 0; step < 8; ++step) {
            const int last = int(session->lines().size()) - 1;
            const int row = test::upTo(last, random), end = std::min(row + test::upTo(2, random), last);
            switch (test::upTo(4, random)) {
                case 0: session->undo(); break;
                case 1: session->redo(); break;
                case 2: session->markSaved(disk = saved(*session)); break;
                case 3: {
                    disk = changedLines(EditableText::decode(disk)->lines);
                    // Taken before the join, which can change the answer.
                    const bool wasDirty = session->isDirty();
                    // While there are unsaved edits, about one text in five gets other line ends.
                    // Replacing every "\n" changes them all, while replacing "x\n" touches only
                    // lines that end in "x" and so can leave a text with both kinds.
                    if (wasDirty && test::upTo(4, random) == 0) disk.replace(test::upTo(1, random) ? "\n" : "x\n", "\r\n");
                    const bool endsOtherwise = session->crlf || session->format.newline != "\n";
                    // A text with other line ends is read anew.
                    if (!wasDirty && endsOtherwise) session->adoptDiskText(*EditableText::decode(disk), disk, {});
                    const bool isWhole = join(disk);
                    // A session without unsaved edits has nothing that could give way.
                    if (!wasDirty) ASSERT_TRUE(isWhole) << "round " << round;
                    break;
                }
                default: {
                    const int column = test::upTo(int(session->lines()[row].size()), random);
                    const QString text = test::upTo(1, random) ? "typed" : "two\nlines";
                    // The range is either empty or reaches to the start of one of the next two
                    // rows, so an edit may also swallow whole line breaks.
                    session->edit({{row, column}, {end, end == row ? column : 0}, text}, Kind::other, caret(row, column));
                }
            }
        }
        const QByteArray joined = saved(*session);
        // The steps are counted because the redo stack may already have held some that had been
        // undone. Redoing just as many leads back to the compared state, while redoing all would
        // go past it.
        int steps = 0;
        while (!session->undoStack.isEmpty()) session->undo(), ++steps;
        for (; steps > 0; --steps) session->redo();
        ASSERT_EQ(saved(*session), joined) << "round " << round;
    }
}

// The break that is typed between "b" and "c" is a plain line feed, and the "\r\n" of the old line
// goes along with "c".
TEST(EditorSession, KeepsTheBreakBehindASplitLine) {
    auto session = edit("a\nbc\r\nd\n");
    type(*session, "\n", {1, 1});
    EXPECT_EQ(saved(*session), "a\nb\nc\r\nd\n");
}

TEST(EditorSession, BringsBackEditsThatCouldNotBeSaved) {
    auto session = edit("one\r\ntwo\n");
    type(*session, "X", {0, 3});
    // Taken while the session is dirty. A history is handed out only once everything is saved, so
    // at this moment there is none.
    const EditorSession::Unsaved kept = *session->unsaved();
    EXPECT_FALSE(session->history());

    auto same = edit("one\r\ntwo\n");
    EXPECT_FALSE(same->restoreUnsaved(kept, {}).changedOnDisk);
    EXPECT_TRUE(same->isDirty());
    EXPECT_EQ(saved(*same), "oneX\r\ntwo\n");
    same->undo();
    EXPECT_EQ(saved(*same), "one\r\ntwo\n");
    EXPECT_TRUE(same->restoreUnsaved(kept, {}).outcomes.isEmpty());          // it has a history of its own by now

    // The file has changed in the meantime. The session shows the disk's text and is clean, and
    // the kept edits lie one undo below it, so neither version is lost.
    auto changed = edit("new\r\n");
    EXPECT_TRUE(changed->restoreUnsaved(kept, {}).changedOnDisk);
    EXPECT_FALSE(changed->isDirty());
    EXPECT_EQ(saved(*changed), "new\r\n");
    changed->undo();
    EXPECT_EQ(saved(*changed), "oneX\r\ntwo\n");

    // The disk already has the edited text, so there is nothing to put in and nothing to save. The
    // step is restored all the same, and undo leads back to the text before the edit.
    auto arrived = edit("oneX\r\ntwo\n");          // the host was only slow
    EXPECT_TRUE(arrived->restoreUnsaved(kept, {}).outcomes.isEmpty());
    EXPECT_FALSE(arrived->isDirty());
    arrived->undo();
    EXPECT_EQ(saved(*arrived), "one\r\ntwo\n");
}

TEST(EditorSession, GoesOnWithItsHistoryWhateverOthersHaveWrittenSince) {
    auto session = edit("a\nb\nc\n");
    type(*session, "1", {0, 1});
    type(*session, "3", {2, 1});
    session->undo();
    // Without this the session would be dirty and give no history. What is kept has one step to
    // undo, the "1", and one to redo, the "3".
    session->markSaved("a1\nb\nc\n");
    const EditorSession::History kept = *session->history();
    // The history is restored onto texts that differ between the two edits. With "more\nlines" the
    // "c" has moved from row 2 to row 3, and the redo must still find it.
    for (const QByteArray middle : {"b", "B", "more\nlines"}) {
        auto again = edit("a1\n" + middle + "\nc\n");
        ASSERT_TRUE(again->restoreHistory(kept));
        again->redo();
        EXPECT_EQ(saved(*again), "a1\n" + middle + "\nc3\n");
        again->undo();
        again->undo();
        EXPECT_EQ(saved(*again), "a\n" + middle + "\nc\n");
    }
}

// What was an empty line at the end is read anew as the last line feed, and a blank in front of the
// caret may never have been saved.
TEST(EditorSession, TakesBackWhatWasDoneToATextThatIsReadAnewWithOtherLines) {
    // "left" is what the session holds when it is closed, "disk" is what was written, and "before"
    // is the text that the last undo must bring back.
    struct Case {
        const char *left, *disk, *before;
    };
    for (const auto& [left, disk, before] : {Case{"one\ntwo\n", "one\ntwo\n", "one\ntwo\nthree"},
                                             {"one\r\ntwo\n", "one\r\ntwo\n", "one\r\ntwo\nthree"},
                                             {"one\ntwo ", "one\ntwo", "one\ntwo three"}}) {
        SCOPED_TRACE(disk);
        auto session = edit(before);
        const TextPosition end{int(session->lines().size()) - 1, int(session->lines().last().size())};
        // Cuts the five letters of "three" off the last line. In the first two cases this leaves
        // an empty last line, and in the third a blank at the end of "two".
        session->edit({{end.row, end.column - 5}, end, ""}, Kind::other, {});
        // Typed and undone at once, so that the kept history has a step to redo as well as one to
        // undo.
        type(*session, "more", {0, 0});
        session->undo();
        ASSERT_EQ(saved(*session), left);
        session->markSaved(disk);
        const EditorSession::History kept = *session->history();

        auto again = edit(disk);
        ASSERT_TRUE(again->restoreHistory(kept));
        EXPECT_EQ(saved(*again), disk);
        again->redo();
        EXPECT_EQ(saved(*again), QByteArray("more") + disk);
        again->undo();
        EXPECT_EQ(saved(*again), disk);
        again->undo();
        EXPECT_EQ(saved(*again), before);
        again->redo();
        // Redoing the cut gives what is on disk and not "left", so in the third case the blank
        // that was never saved does not come back.
        EXPECT_EQ(saved(*again), disk);
    }
}

// Text that is still being composed stays in one line, so the "\r\n" in it turns into a single
// blank.
TEST(EditorSession, ComposesInOneLine) {
    auto session = edit("ab");
    session->setMarkedText("x\r\ny", {0, 1});
    EXPECT_EQ(session->lines(), QStringList("ax yb"));
    // Composing is not an edit yet: there is no step to undo and nothing that counts as unsaved.
    EXPECT_TRUE(session->undo().first.isEmpty());
    EXPECT_FALSE(session->unsaved());
    // Each call replaces what was marked before, so nothing is left of "x y". An empty text ends
    // the marking.
    session->setMarkedText("你", {0, 0});
    EXPECT_EQ(session->lines(), QStringList("a你b"));
    session->setMarkedText("", {0, 0});
    EXPECT_EQ(session->lines(), QStringList("ab"));
    EXPECT_FALSE(session->marked);
}

TEST(EditorSession, CountsOffsetsAfterEdits) {
    auto session = edit("ab\ncd\n\nefg\n");
    // Each line counts its length and one for the break: 3 + 3 + 1, and then 3 for "efg". The
    // final line feed is not counted.
    EXPECT_EQ(session->endOffset(), 10);
    // Turns "cd" into the lines "123" and "d". The offsets of the lines are then 0, 3, 7, 9 and
    // 10, so those behind the edit must be counted anew.
    session->replace({1, 0}, {1, 1}, "123\n");
    for (int line = 0, offset = 0; line < session->lines().size(); offset += int(session->lines()[line++].size()) + 1) {
        EXPECT_EQ(session->lineOffset(line), offset);
        int length = int(session->lines()[line].size());
        EXPECT_EQ(session->positionAtOffset(offset + length), (TextPosition{line, length}));
    }
    // Offsets outside the text are moved to its nearest end instead of being refused.
    EXPECT_EQ(session->positionAtOffset(99), (TextPosition{4, 3}));
    EXPECT_EQ(session->positionAtOffset(-1), (TextPosition{0, 0}));
}

// One text document goes through three states: without any editing information, with a reason
// against editing, and with neither obstacle. An image is refused even though its editing
// information has nothing against it.
TEST(EditorSession, OpensOnlyWhatMayBeEdited) {
    auto open = [](std::shared_ptr<DiffDocument> document) { return EditorSession::open(document, {}, "file", false); };
    auto text = std::make_shared<DiffDocument>(TextBuffer::empty(), std::make_shared<TextBuffer>(QStringList("a")), QList<Hunk>(),
                                               LanguageSpec::text());
    EXPECT_FALSE(open(text));
    text->editing = EditInfo{.readOnlyReason = "no"};
    EXPECT_FALSE(open(text));
    text->editing = EditInfo{};
    EXPECT_TRUE(open(text));
    auto image = std::make_shared<DiffDocument>(DiffDocument::Image{});
    image->editing = EditInfo{};
    EXPECT_FALSE(open(image));
}

TEST(EditorSession, ColoursNoMoreThanItMust) {
    const LanguageSpec& language = LanguageSpec::forPath("a.cpp");
    auto session = edit("int a;\nint b;\n/* c */\nint d;\n", language);
    const auto before = session->document->right->spans;
    auto expectAsFresh = [&] {
        auto fresh = Highlighter::highlightLinesWithStates(session->lines(), language);
        EXPECT_EQ(session->document->right->spans, fresh.spans);
        EXPECT_EQ(*session->document->right->states, fresh.states);
    };
    // A letter in front of "int" leaves the state at the end of the line as it was, so colouring
    // stops after this one line.
    EXPECT_EQ(session->replace({0, 0}, {0, 0}, "x").recoloured, (Range{0, 1}));
    EXPECT_EQ(session->replace({0, 0}, {0, 1}, "/*").recoloured, (Range{0, 3}));
    expectAsFresh();
    session->replace({0, 2}, {0, 2}, "\n\n");
    expectAsFresh();
    session->replace({0, 0}, {2, 0}, "");
    expectAsFresh();
    EXPECT_EQ(session->document->right->spans, before);
}

// Whatever is typed, the colours are those of a file opened afresh.
TEST(EditorSession, ColoursEditedTextLikeFreshText) {
    // Many pieces open or close something that can reach over several lines, so one edit may
    // change the colours far below it. The empty piece makes an edit that only deletes.
    const QStringList pieces = {"/*", "*/", "\"", "'", "\"\"\"", "'''", "`", "```", "<!--", "-->", "<a b=", ">",
                                "<![CDATA[", "]]>", "\\", "\n", "\n\n", "a", " ", "# ", "é😀", "if", ""};
    test::Random random(1);
    for (const char* path : {"a.c", "a.py", "a.js", "a.sh", "a.rs", "a.xml", "a.md", "a.yml", "a.ini"}) {
        const LanguageSpec& language = LanguageSpec::forPath(path);
        // The test keeps its own pointer to the buffer that it hands to the document, and reads
        // the edited lines, spans and states through it.
        auto text = std::make_shared<TextBuffer>(QStringList(30, "a b"));
        auto colours = Highlighter::highlightLinesWithStates(text->lines, language);
        text->spans = colours.spans;
        text->states = colours.states;
        auto document = std::make_shared<DiffDocument>(TextBuffer::empty(), text, QList<Hunk>(), language);
        document->editing = EditInfo();
        auto session = EditorSession::open(document, {}, path, false);
        for (int i = 0; i < 400; ++i) {
            const int row = test::upTo(text->lineCount() - 1, random),
                      end = std::min(row + test::upTo(1, random), text->lineCount() - 1);
            const int column = test::upTo(int(text->lines[row].size()), random);
            session->edit({{row, column}, {end, end == row ? column : 0}, pieces[test::upTo(int(pieces.size()) - 1, random)]},
                          EditorSession::Kind::other, {});
            const auto fresh = Highlighter::highlightLinesWithStates(text->lines, language);
            ASSERT_EQ(text->spans, fresh.spans) << path << " after edit " << i;
            ASSERT_EQ(*text->states, fresh.states) << path << " after edit " << i;
        }
    }
}

// Gives the place in the old lines together with both versions, and expects the place in the new
// ones. No session is involved.
TEST(KeptSelection, StaysBehindTheSameCharacter) {
    struct Case {
        const char *before, *after;                // "|" is the caret
    };
    // A caret within a word that stays keeps its place in it, as in "tw|o" and "(tw|o)". If the
    // word was exchanged, the caret goes behind the new one, as in "ten|". If its line is gone, it
    // goes to the start of the next line that is left, or to the end of the text if there is none.
    const Case cases[] = {
        {"a\nb\nc|\nd", "new\nnew\na\nb\nc|\nd"},
        {"a\nb\nc\nd|", "a\nd|"},
        {"a\nb\nc|\nd", "a\n|d"},                  // its line is gone
        {"a\nb|", "a|"},
        {"a\nb\nc|\nd", "a\nb\nC|\nd\ne"},
        {"a word|\nb", "several other ones|\nb"},
        {"one |two three", "one |zwei three"},
        {"one two| three", "one two| or three"},
        {"one tw|o three", "one (tw|o) four"},
        {"one tw|o three", "one ten| three"},
        {"你好世|界", "你好，世|界。"},
        {"if (a) {\n|b;\n}", "if (a)\n{\n    |b;\n}"},
        {"a\n\n|\n\nb", "A\n\n|\n\nB"},
        {"a,\n\n|\n\nb,", "a\n|b"},
        {"a  |  b", "a |b,"},
        {"|", "|new"},
    };
    for (const auto& [before, after] : cases) {
        // Works on a copy, so the bar is still there for markedPlace(). The split keeps empty
        // lines, which makes its rows agree with the line feeds counted there.
        const auto lines = [](QString text) { return text.remove('|').split('\n'); };
        EXPECT_EQ(keptSelection(markedPlace(before), lines(before), lines(after)), markedPlace(after))
            << before << " to " << after;
    }
}

}  // namespace
}  // namespace qorv
