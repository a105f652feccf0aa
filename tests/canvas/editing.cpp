// The canvas as an editor, by the keys that people press.

#include "git/history/LineAnnotations.h"
#include "support.h"

#include "platform/input/clipboard.h"
#include "platform/windows/focus.h"
#include "support/marked_text.h"
#include "support/text_alone.h"

#include <QInputMethodQueryEvent>

#include <random>

namespace qorv {
namespace {

using robot::compose;
using robot::press;
using test::headMark;

// Each test opens a text with edit(), sends keys to the window, and reads back the session's lines
// and the canvas's selection. The keys thus take the whole way through focus and key handling, and
// no test calls the editing methods directly.
class CanvasEditing : public CanvasTest {
   protected:
    CanvasEditing() {
        // A fresh clipboard for each test, so that a paste finds nothing left by an earlier one.
        qorv::fakes().clipboard = std::make_shared<QMimeData>();
        qorv::fakes().animation = false;
        qorv::fakes().beep = [this] { beeps++; };
        // Keys are sent to the window, not to the canvas, so they arrive here only while the
        // canvas has the focus.
        giveFocus(canvas);
    }

    // The order matters: the container shows the document first, then the session is opened on
    // that same document, and only then does the canvas get it. A new session replaces the last
    // one, so its undo stack starts empty.
    void edit(std::shared_ptr<DiffDocument> document, CanvasMode mode) {
        container->show(document, mode, false);
        document->editing = EditInfo{};
        session = EditorSession::open(document, Location::folder("/"), "a.txt", false);
        canvas->setEditor(session);
    }
    // One text alone, its caret marked.
    void edit(const QString& marked) {
        // In a marked text ‸ is the head of the selection and ‹ its anchor. Without ‹ both lie at
        // ‸, and "‸tw‹o" is a selection that was made backwards.
        const test::MarkedText text(marked);
        edit(test::textAlone(text.lines), CanvasMode::single);
        canvas->select(text.anchor, text.head);
    }
    QString text() const { return session->lines().join(u'\n'); }
    // Turns the state back into the notation that edit() reads, so one comparison covers both the
    // text and the selection. It needs an editor on the canvas, as the selection is dereferenced
    // unchecked.
    QString marked() const {
        const auto [anchor, head] = *canvas->editorSelection();
        return test::marked(session->lines(), anchor, head);
    }
    // Blanks separate the strokes: "⌘X ⌘V" is two of them. The space bar therefore has to be
    // written as the word Space.
    void press(const char16_t* keys) {
        for (const QString& each : QString::fromUtf16(keys).split(u' ')) robot::press(window.get(), each);
    }
    void type(const QString& typed) { robot::type(window.get(), typed); }

    std::shared_ptr<EditorSession> session;
    // Counted by the callback that the constructor installs. A test that expects a certain number
    // sets it back to 0 after edit().
    int beeps = 0;
};

TEST_F(CanvasEditing, KeysDoWhatTheyDoInAnyEditor) {
    struct Case {
        const char16_t *before, *keys, *after;
    };
    // Two rows to read the others by: ↩ in "{‸}" makes two breaks, so the caret gets a line of its
    // own, one tab deeper, and the brace keeps the old indentation. ↩ after nothing but blanks
    // puts the break before them, so that the line above is left empty and not full of blanks.
    const Case cases[] = {
        // Line breaks keep the indentation and open brackets.
        {u"\tif (a) {‸}", u"↩", u"\tif (a) {\n\t\t‸\n\t}"},
        {u"\tf(‸  )\n", u"↩", u"\tf(\n\t\t‸\n\t)\n"},
        {u"f {‸ // why\n\t", u"↩", u"f {\n\t‸ // why\n\t"},
        {u"\t\t‸", u"↩", u"\n\t\t‸"},
        {u"    word ‸", u"⇧↩", u"    word \n    ‸"},
        {u"  ‸  word", u"↩", u"\n  ‸  word"},
        {u"a‹ b\nc ‸d", u"↩", u"a\n‸d"},
        // Tab, and lines moved by it.
        {u"  a\n  b\nx‸y", u"⇥", u"  a\n  b\nx ‸y"},
        {u"\ta‸b", u"⇥", u"\ta\t‸b"},
        {u"\t‹a\n\nb\n‸c", u"⇥", u"\t\t‹a\n\n\tb\n‸c"},
        {u"‹\ta\n\tb\n‸c", u"⇥", u"‹\t\ta\n\t\tb\n‸c"},
        {u"  a\n  b‸", u"⇧⇥", u"  a\nb‸"},
        {u"\ta\n ‹ b\n      c‸", u"⇧⇥", u"\ta\n‹b\n    c‸"},
        // Deleting.
        {u"  a\n     ‸b", u"⌫", u"  a\n    ‸b"},
        {u"  a\n    ‸b", u"⌫", u"  a\n  ‸b"},
        {u"a e\u0301‸", u"⌫", u"a ‸"},
        {u"a‸😀b", u"⌦", u"a‸b"},
        {u"a\n‸b", u"⌫", u"a‸b"},
        {u"one two  ‸x", u"⌘⌫", u"one ‸x"},
        {u"one‸ two, x", u"⌘⌦", u"one‸, x"},
        {u"one‸\ntwo", u"⌘⌦", u"one‸two"},
        {u"a‹b\nc‸d", u"⌫", u"a‸d"},
        {u"one\ntw‸o\nthree", u"⇧⌘⌫", u"one\nth‸ree"},
        {u"one\ntwo‸", u"⇧⌘⌫", u"one‸"},
        {u"o‹ne\ntwo\n‸three", u"⇧⌘⌫", u"‸three"},
        // Moving.
        {u"    wo‸rd", u"↖", u"    ‸word"},
        {u"    wo‸rd", u"↖ ↖", u"‸    word"},
        {u"    wo‸rd", u"↖ ↖ ↖", u"    ‸word"},
        {u"a‹bc‸d", u"←", u"a‸bcd"},
        {u"a‸bc‹d", u"→", u"abc‸d"},
        {u"a‹bc‸d", u"⎋", u"abc‸d"},
        {u"long line‸\nx\nlong line", u"↓ ↓", u"long line\nx\nlong line‸"},
        {u"ab‸c", u"↓", u"abc‸"},
        {u"ab‸c", u"↑", u"‸abc"},
        {u"one tw‸o", u"⇧⌘←", u"one ‸tw‹o"},
        {u"one\ntw‸o", u"⌘↑ ⌘↑", u"‸one\ntwo"},
        {u"on‸e\ntwo", u"⇧↘ ⇧→", u"on‹e\n‸two"},
        {u"one\ntw‸o", u"⌘↖ ⇧⌘↘", u"‹one\ntwo‸"},
        // The clipboard holds whole lines too.
        {u"one\ntw‸o\nthree", u"⌘X ⌘V", u"one\ntwo\nth‸ree"},
        {u"on‸e\ntwo", u"⌘C ↓ ⌘V", u"one\none\ntw‸o"},
        {u"‹on‸e\ntwo", u"⌘X ↓ ↘ ⌘V", u"e\ntwoon‸"},
        {u"a‸b", u"⌘A ⌘C ⌘V ⌘V", u"abab‸"},
    };
    // Each row runs twice over: forwards, where text and selection must match, and then back by ⌘Z
    // until the undo stack is empty, where only the text is compared.
    for (const auto& [before, keys, after] : cases) {
        SCOPED_TRACE(QString::fromUtf16(keys).toStdString() + " in " + QString::fromUtf16(before).toStdString());
        edit(QString::fromUtf16(before));
        const QString untouched = text();
        press(keys);
        EXPECT_EQ(marked(), QString::fromUtf16(after));
        while (!session->undoStack.isEmpty()) press(u"⌘Z");
        EXPECT_EQ(text(), untouched);
    }
    // No row may beep, neither by its own keys nor by the undoing, which stops as soon as the
    // stack is empty.
    EXPECT_EQ(beeps, 0);
}

TEST_F(CanvasEditing, TellsWhenThereIsNothingToDo) {
    // The four ways to find nothing: no character before the caret, none after it, no indentation
    // to take away, and no line to delete in an empty text. Exactly one beep is due, and the key
    // must not leave an edit behind.
    for (const auto& [before, keys] : {std::pair(u"‸a", u"⌫"), {u"a‸", u"⌦"}, {u"a‸", u"⇧⇥"}, {u"‸", u"⇧⌘⌫"}}) {
        edit(QString::fromUtf16(before));
        beeps = 0;
        press(keys);
        EXPECT_EQ(beeps, 1) << QString::fromUtf16(keys).toStdString();
        EXPECT_EQ(marked(), QString::fromUtf16(before));
        EXPECT_FALSE(session->hasEdits);
    }
}

// The brace takes a level of indentation away only if nothing but blanks stands before it. After
// "\tx" it is a character like the others and the tab stays.
TEST_F(CanvasEditing, ABraceThatClosesStepsBack) {
    edit("f {\n\t‸");
    type("}");
    EXPECT_EQ(marked(), "f {\n}‸");
    edit("f {\n\tx‸");
    type("}");
    EXPECT_EQ(marked(), "f {\n\tx}‸");
}

TEST_F(CanvasEditing, TypingIsUndoneInRuns) {
    edit("‸");
    type("ab\ncd");                                // the line break begins a run of its own
    // Moving away and back leaves the caret where it was but ends the run, so the "e" becomes a
    // step of its own.
    press(u"← →");
    type("e");
    QStringList steps;
    // The three steps are taken back in turn: first "e", then the line break together with "cd",
    // then "ab".
    for (int i = 0; i < 3; i++) press(u"⌘Z"), steps << marked();
    EXPECT_EQ(steps, QStringList({"ab\ncd‸", "ab‸", "‸"}));
    // One redo more than there are steps. The fourth finds nothing and must leave the text as it
    // is.
    press(u"⇧⌘Z ⇧⌘Z ⇧⌘Z ⇧⌘Z");
    EXPECT_EQ(marked(), "ab\ncde‸");
    edit("(‸)");
    press(u"↩ ⌘Z ⇧⌘Z");
    EXPECT_EQ(marked(), "(\n    ‸\n)") << "redo brings the caret back between the brackets";
}

// The composition replaces the selected "it" at once, and each further stage replaces the one
// before. All of this, with the final word, must make up one undo step.
TEST_F(CanvasEditing, AChineseWordIsOneStep) {
    FakeClock clock;
    edit("say ‹it‸.");
    for (const auto& typed : {u"n"_qs, u"ni"_qs, u"ni hao"_qs}) {
        compose(typed);
        EXPECT_EQ(text(), u"say "_qs + typed + u'.');
        // "say " takes four columns, so the caret stands at 4 plus the length of what is composed,
        // at column 6 for "ni".
        EXPECT_EQ(*canvas->editorSelection(), (EditorSession::Selection{{0, int(4 + typed.size())}, {0, int(4 + typed.size())}}));
    }
    // Input methods ask for this rectangle to place their list of candidates. The caret is at
    // column 10 by now, four for "say " and six for "ni hao".
    QInputMethodQueryEvent place(Qt::ImCursorRectangle);
    QCoreApplication::sendEvent(canvas, &place);
    EXPECT_EQ(place.value(Qt::ImCursorRectangle).toRectF().center().toPoint(),
              (pointOf(Side::right, 0, 10) + QPointF(0.5, 0)).toPoint());
    // Ten seconds pass between composing and committing, and the pause must not split the step in
    // two.
    clock.advance(std::chrono::seconds(10));
    compose({}, u"你好"_qs);
    EXPECT_EQ(marked(), u"say 你好‸."_qs);
    // One ⌘Z brings back the replaced word, selected as it was, and nothing else is left to undo.
    press(u"⌘Z");
    EXPECT_EQ(marked(), "say ‹it‸.");
    EXPECT_TRUE(session->undoStack.isEmpty());
}

TEST_F(CanvasEditing, ACompositionIsKeptByAClickAndDroppedByEscape) {
    edit("a\nb‸");
    // Tells the session what the disk holds, which isDirty() is measured against further down.
    session->markSaved("a\nb");
    compose("ni");
    EXPECT_TRUE(session->marked);
    // Escape takes the composed letters out again, and the session must count neither as edited
    // nor as differing from the disk.
    press(u"⎋");
    EXPECT_EQ(marked(), "a\nb‸");
    EXPECT_FALSE(session->hasEdits);
    EXPECT_FALSE(session->isDirty()) << "the text is what the disk holds again";
    compose("ni");
    // The click ends the composition first, which keeps "ni" as plain text, and then moves the
    // caret to the start.
    robot::click(window.get(), pointOf(Side::right, 0, 0));
    EXPECT_EQ(marked(), "‸a\nbni");
    compose("hao");
    // Taking the editor away in the middle of a composition ends it like the click does: the
    // letters stay in the text and the session has no marked range any more.
    canvas->setEditor(nullptr);
    EXPECT_FALSE(session->marked);
    EXPECT_EQ(text(), "haoa\nbni");
}

// Whoever opens a file while the canvas has the keyboard can type Chinese at once.
TEST_F(CanvasEditing, InputMethodsHearWhenEditingBegins) {
    // Notes, for each query that asks whether input is enabled, if the canvas had an editor at
    // that moment. Returning false lets the event go on to the canvas, which still answers it.
    struct Asked : QObject {
        QList<bool> answers;
        bool eventFilter(QObject* canvas, QEvent* event) override {
            if (event->type() != QEvent::InputMethodQuery) return false;
            auto& query = static_cast<QInputMethodQueryEvent&>(*event);
            if (query.queries() & Qt::ImEnabled) answers << static_cast<CodeCanvasView*>(canvas)->editor.operator bool();
            return false;
        }
    } asked;
    edit("a‸");
    // Installed after edit(), so the queries of the first opening are not counted.
    canvas->installEventFilter(&asked);
    canvas->setEditor(nullptr);
    canvas->setEditor(session);
    // One query for each change, and each of them after the editor has been set or cleared. If the
    // canvas asked for it before the change, the answers would come out the other way round.
    EXPECT_EQ(asked.answers, QList<bool>({false, true}));
    canvas->removeEventFilter(&asked);
}

// Removed lines and the other side can be read and copied, and nothing else happens to the text in their stead.
TEST_F(CanvasEditing, OnlyTheNewTextIsEdited) {
    for (const auto mode : {CanvasMode::sideBySide, CanvasMode::unified}) {
        edit(documentOf({" one", "-old", "-gone", "+new", " two"}), mode);
        // Unified mode has one pane, addressed as the right one, and the removed lines are rows in
        // it. Side by side they stand in the left pane. Rows 1 and 2 are "old" and "gone" in both
        // cases.
        const auto pane = mode == CanvasMode::unified ? Side::right : Side::left;
        canvas->setSelection(TextSelection{pane, {1, 0}, {2, 2}});
        EXPECT_FALSE(canvas->canPerform(StandardEdit::Cut));
        // Keys that would cut, delete, paste, indent or break a line, all with removed text
        // selected. The new text has to come through them unchanged.
        press(u"⌘X ⌫ ⌘⌫ ⇧⌘⌫ ⌘V ⇥ ↩");
        type("x");
        EXPECT_EQ(text(), "one\nnew\ntwo");
        // Copying still works on removed text: from the start of "old" to column 2 of "gone" gives
        // "old\ngo".
        press(u"⌘C");
        EXPECT_EQ(pastedText(), "old\ngo");
    }
    // Selections that reach over both kinds of rows give the new text alone. From row 0, column 1
    // to row 4, column 2 the two removed rows drop out. From inside "gone" to column 2 of "new"
    // only "ne" is left.
    for (const auto& [from, to, taken] : {std::tuple(TextPosition{0, 1}, TextPosition{4, 2}, "ne\nnew\ntw"),
                                          std::tuple(TextPosition{2, 1}, TextPosition{3, 2}, "ne")}) {
        // Dragged downwards and upwards, as the result must not depend on which end is the head.
        for (const auto& [anchor, head] : {std::pair(from, to), std::pair(to, from)}) {
            edit(documentOf({" one", "-old", "-gone", "+new", " two"}), CanvasMode::unified);
            canvas->setSelection(TextSelection{Side::right, anchor, head});
            for (const auto& keys : {u"⌘C", u"⌘X"}) {
                // Emptied before each key, or the cut could pass on what the copy had left there.
                copyText({});
                press(keys);
                EXPECT_EQ(pastedText(), taken);
            }
        }
    }
    edit(documentOf({" one", "-old", "+new"}), CanvasMode::sideBySide);
    // A bare caret in the old text, without a selection, must refuse typing and composing just as
    // well.
    canvas->setSelection(TextSelection{Side::left, {1, 0}, {1, 0}});
    type("x");
    compose("ni");
    QInputMethodQueryEvent asked(Qt::ImEnabled | Qt::ImSurroundingText);
    QCoreApplication::sendEvent(canvas, &asked);
    // While the caret is in the old text the canvas reports input methods as disabled, so that
    // none begins a composition there.
    EXPECT_FALSE(asked.value(Qt::ImEnabled).toBool());
    EXPECT_FALSE(session->marked);
    press(u"⌘V ⇥ ↩");
    EXPECT_FALSE(session->hasEdits);
    edit(documentOf({" one", "-old", "+new", " two"}), CanvasMode::unified);
    canvas->placeCaret(0, 3);
    // The row below "one" is the removed "old". The caret has to pass over it to "new", where it
    // arrives at column 3, behind the word.
    press(u"↓");
    type("er");
    EXPECT_EQ(marked(), "one\nnewer‸\ntwo");
}

// A page is the number of whole lines in the 400 pixels of height, less two that stay in sight for
// the reader. Caret and view move by the same amount, so the caret keeps its height in the window.
TEST_F(CanvasEditing, PagesKeepTwoLinesAndTheCaretsHeight) {
    edit(numbered({}, 200).join(u'\n') + headMark);
    canvas->placeCaret(50, 3);
    // Row 45 at the top puts the caret's row 50 well inside the view, where it need not be
    // scrolled into sight first.
    container->scrollToRow(45, false, 0);
    const double height = canvas->editorRect(50, 3, 3).top();
    const int page = int(400 / lineHeight()) - 2;
    press(u"⇟");
    EXPECT_EQ(canvas->editorSelection()->head, (TextPosition{50 + page, 3}));
    EXPECT_EQ(canvas->editorRect(50 + page, 3, 3).top(), height);
    press(u"⇧⇞");
    EXPECT_EQ(*canvas->editorSelection(), (EditorSession::Selection{{50 + page, 3}, {50, 3}}));
    session->isReading = true;
    press(u"Space Space ⇧Space");
    EXPECT_EQ(canvas->editorSelection()->head, (TextPosition{50 + page, 3}));
    press(u"↘");
    // The scrolling is waited for and not read at once. The last of the 200 lines, number 199 from
    // 0, must end up within the height.
    EXPECT_TRUE(test::waitFor([&] { return canvas->editorRect(199, 0, 0).bottom() <= 400; }));
    press(u"↖");
    EXPECT_TRUE(test::waitFor([&] { return canvas->editorRect(0, 0, 0).top() >= 0; }));
    EXPECT_FALSE(session->hasEdits);
}

// A terminal opens below the text. Whoever has scrolled away from the caret reads something else, which stays.
TEST_F(CanvasEditing, TheCaretStaysInSightWhereTheTextLosesRoom) {
    edit(numbered({}, 200).join(u'\n') + headMark);
    for (const bool isInSight : {true, false}) {
        canvas->placeCaret(isInSight ? 15 : 100, 0);
        window->resize(780, 400);
        ASSERT_TRUE(test::waitFor([&] { return canvas->height() == 400; }));
        // Back to the top after the caret is placed, since placing it may have scrolled the view.
        container->scrollToY(0, false);
        window->resize(780, 150);
        ASSERT_TRUE(test::waitFor([&] { return canvas->height() == 150; }));
        EXPECT_EQ(canvas->editorRect(15, 0, 0).bottom() <= 150, isInSight);
        EXPECT_EQ(canvas->scrollOrigin.y() == 0, !isInSight);
    }
}

TEST_F(CanvasEditing, TheCaretMovesByWhatIsSeen) {
    // One line of 300 characters that wraps into several rows on the screen, and a short one after
    // it.
    edit("‸" + u"word "_qs.repeated(60) + "\nnext");
    canvas->setWrapsLines(true);
    press(u"↓");
    const auto head = canvas->editorSelection()->head;
    EXPECT_EQ(head.row, 0);
    // ↓ goes to the next wrapped row, so the caret is in the same line but further along in it.
    EXPECT_GT(head.column, 20);
    press(u"↓ ↓ ↓ ↓ ↓ ↓");
    EXPECT_EQ(canvas->editorSelection()->head.row, 1);
    canvas->setWrapsLines(false);

    edit(documentOf(numbered(" ", 100) + QStringList{"-old", "+new"} + numbered(" ", 100)), CanvasMode::sideBySide);
    canvas->setFoldsUnchanged(true);
    canvas->placeCaret(103, 0);
    press(u"↓");
    EXPECT_EQ(canvas->editorSelection()->head.row, 103) << "nothing but a fold lies there";
    canvas->placeCaret(100, 0);
    press(u"⌘↖");
    EXPECT_EQ(canvas->editorSelection()->head.row, 0);
    EXPECT_FALSE(canvas->currentWrapLayout()->foldContainingLine(0)) << "a caret is never hidden";
    canvas->setFoldsUnchanged(false);
}

TEST_F(CanvasEditing, TheCaretStaysInSight) {
    // 300 removed lines against 4 new ones make the panes very unequal in length, so the two sides
    // scroll by different amounts and the caret's place has to be worked out for its own side.
    edit(documentOf(numbered("-", 300) + numbered("+", 4) + numbered(" ", 100)), CanvasMode::sideBySide);
    canvas->placeCaret(0, 0);
    // The rounds build on one another, each from where the last one left the caret. Half a pixel
    // is allowed for rounding at the edges of the 400 pixels.
    for (const char16_t* keys : {u"⌘↘", u"⌘↖", u"⇟ ⇟ ⇟", u"↩ ↩ ↩", u"⌘↖ ⇟"}) {
        press(keys);
        const auto [row, column] = canvas->editorSelection()->head;
        const QRectF caret = canvas->editorRect(row, column, column);
        EXPECT_GE(caret.top(), -0.5) << QString::fromUtf16(keys).toStdString();
        EXPECT_LE(caret.bottom(), 400.5) << QString::fromUtf16(keys).toStdString();
    }
    // Far more characters than the pane is wide, which forces the view to scroll sideways. ↖ then
    // has to bring the start of the line back into sight.
    type(QString(300, u'x'));
    const auto [row, column] = canvas->editorSelection()->head;
    EXPECT_LT(canvas->editorRect(row, column, column).left(), canvas->textFrame(Side::right).right());
    press(u"↖");
    EXPECT_GE(canvas->editorRect(row, 0, 0).left(), canvas->textFrame(Side::right).left());
}

TEST_F(CanvasEditing, WhatStandsBesideTheTextMovesAlong) {
    edit(numbered({}, 6).join(u'\n') + headMark);
    LineAnnotations blame;
    blame.entries = {{.label = "Ada"}, {.label = "Bo"}};
    // One number for each line of the text, an index into entries: the first three lines are
    // Ada's, the others Bo's.
    blame.lines = {0, 0, 0, 1, 1, 1};
    canvas->setAnnotations(std::make_shared<LineAnnotations>(blame));
    canvas->setSearchMatches({{Side::right, 0, {0, 4}}}, {{Side::right, 0, {0, 4}}}, 0);
    canvas->placeCaret(2, 6);
    press(u"↩ ↩");
    // The two lines made by ↩ get -1, which stands for no entry, and the lines after them keep
    // their own.
    EXPECT_EQ(canvas->annotations->lines, QList<int>({0, 0, 0, -1, -1, 1, 1, 1}));
    press(u"⇧⌘⌫ ⇧⌘⌫ ⇧⌘⌫");
    EXPECT_EQ(canvas->annotations->lines.last(), 1);
    EXPECT_EQ(canvas->annotations->lines.size(), session->lines().size());
    EXPECT_TRUE(canvas->matches.isEmpty());
}

TEST_F(CanvasEditing, TellsWhichLinesAreSelected) {
    struct Case {
        CanvasMode mode;
        TextSelection selection;
        std::optional<std::pair<int, int>> range;  // in the text as it is now, from 1
        // The side and its first and last line, counted from 0. Unlike range it can name lines of
        // the old text.
        std::tuple<Side, int, int> span;
        // How many source lines the selection takes in, removed ones included.
        int rows;
    };
    const auto left = Side::left, right = Side::right;
    using Mode = CanvasMode;
    for (const auto& [mode, selection, range, span, rows] : {
             Case{Mode::sideBySide, {left, {3, 0}, {1, 2}}, std::pair(2, 3), {left, 1, 2}, 2},
             Case{Mode::sideBySide, {right, {0, 1}, {2, 0}}, std::pair(1, 3), {right, 0, 1}, 2},
             Case{Mode::sideBySide, {right, {1, 1}, {1, 1}}, std::nullopt, {right, 1, 1}, 1},
             Case{Mode::unified, {right, {1, 0}, {2, 1}}, std::pair(2, 2), {left, 1, 2}, 2},
             Case{Mode::unified, {right, {1, 0}, {3, 1}}, std::pair(2, 2), {right, 1, 1}, 3},
         }) {
        show({" one", "-old", "-gone", "+new", " two"}, mode);
        canvas->setSelection(selection);
        const auto lines = canvas->selectedLineRange();
        EXPECT_EQ(lines ? std::optional(std::pair(lines->first.shown(), lines->second.shown())) : std::nullopt, range);
        const auto found = *canvas->selectedLineSpan();
        EXPECT_EQ(std::tuple(found.side, found.first, found.last), span);
        EXPECT_EQ(canvas->selectedSourceLines().size(), rows);
    }
    canvas->setSelection({});
    EXPECT_FALSE(canvas->selectedLineSpan() || canvas->selectedLineRange());
}

TEST_F(CanvasEditing, TellsWhatStandsAtTheTop) {
    show(numbered("-", 40) + QStringList{"+new"} + numbered(" ", 100), CanvasMode::unified);
    EXPECT_EQ(canvas->topVisibleLine(), std::pair(0, 0.0)) << "removed lines stand above it";
    container->scrollToY(60.25 * lineHeight(), false);
    const auto [line, part] = canvas->topVisibleLine();
    EXPECT_EQ(line, 20);
    EXPECT_NEAR(part, 0.25, 0.05);
}

// ---------------------------------------------------------------------------------------------------- Against a model

// The same text as one string, which is edited in the simplest way.
struct PlainText {
    QString text;
    // Offsets in UTF-16 units with each line break counted as one, the same count that
    // lineOffset() plus a column gives for the session.
    qsizetype anchor = 0, head = 0;

    qsizetype from() const { return std::min(anchor, head); }
    qsizetype to() const { return std::max(anchor, head); }
    // Replaces the selection, or inserts where it is empty, and leaves the caret behind the new
    // text. An empty string deletes.
    void replace(const QString& with) {
        text.replace(from(), to() - from(), with);
        anchor = head = from() + with.size();
    }
    // One character to either side, two units for a surrogate pair, and no further than the ends.
    // A combining mark would be a step of its own here, while the canvas deletes e and U+0301
    // together, so the random texts have to do without them.
    qsizetype step(qsizetype at, int way) const {
        const bool isPair = way > 0 ? at < text.size() && text[at].isHighSurrogate() : at > 0 && text[at - 1].isLowSurrogate();
        return std::clamp<qsizetype>(at + way * (isPair ? 2 : 1), 0, text.size());
    }
    // The search starts one before the offset, so that a break right at the caret ends this line
    // and does not begin it: in "ab\ncd" offset 2 gives 0 and offset 4 gives 3. Offset 0 is taken
    // apart because -1 would make lastIndexOf search from the end.
    qsizetype lineStart(qsizetype at) const { return at == 0 ? 0 : text.lastIndexOf(u'\n', at - 1) + 1; }
    qsizetype lineEnd(qsizetype at) const {
        const auto end = text.indexOf(u'\n', at);
        return end < 0 ? text.size() : end;
    }
};

TEST_F(CanvasEditing, RandomWorkIsWhatAPlainTextWouldBecome) {
    // Both kinds of line ends, wide characters, a surrogate pair and empty lines, so that the
    // bytes show whether each line keeps its own ending.
    const QByteArray original = "\tone 漢字\r\n\ttwo 😀 four\nfive\r\n\n\tsix {}\n\nseven\n";
    // The seed is fixed, so a failure comes back at the same step. The remainder is used because
    // standard distributions may give other numbers with another library.
    std::mt19937 random(7);
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    for (const auto mode : {CanvasMode::sideBySide, CanvasMode::unified, CanvasMode::single}) {
        const EditableText file = *EditableText::decode(original);
        const auto document = std::make_shared<DiffDocument>(std::make_shared<TextBuffer>(QStringList{"\tone", "two", "five"}),
                                                             std::make_shared<TextBuffer>(file.lines),
                                                             QList<Hunk>{{0, 2, 0, 2}, {3, 0, 3, 4}},
                                                             LanguageSpec::forPath("a.cpp"));
        container->show(document, mode, false);
        document->editing = EditInfo{.format = file.format, .crlf = file.crlf};
        session = EditorSession::open(document, Location::folder("/"), "a.cpp", false);
        canvas->setEditor(session);
        // Wrapping and folding are each tried in one mode and single has neither, so the same kind
        // of work runs over three different layouts.
        canvas->setWrapsLines(mode == CanvasMode::unified);
        canvas->setFoldsUnchanged(mode == CanvasMode::sideBySide);
        canvas->placeCaret(0, 0);
        PlainText model{.text = file.lines.join(u'\n')};
        const auto bytes = [&] { return *EditableText::encode(session->lines(), session->format, session->crlf); };

        // The bytes after each change of the content, beginning with the untouched file. Steps
        // that only move the caret add nothing.
        QList<QByteArray> states{bytes()};
        for (int i = 0; i < 700; i++) {
            switch (below(12)) {
                case 0:
                case 1:
                case 2: {
                    const QString typed = QStringList{"x", u"é"_qs, u"漢"_qs, u"😀"_qs, " ", "y"}[below(6)];
                    type(typed);
                    model.replace(typed);
                    break;
                }
                case 3: {
                    // Blanks at the start of the line are carried over, and none stay behind alone.
                    const auto start = model.lineStart(model.from());
                    const QString before = model.text.mid(start, model.from() - start), indent = leadingIndentation(before);
                    // Behind an open brace the editor indents deeper than this model does, so the
                    // key is not pressed at all.
                    if (before.trimmed().endsWith(u'{')) break;
                    // With only blanks before the caret the model widens its selection to the
                    // start of the line: "\t\t‸" is replaced from offset 0 and becomes "\n\t\t‸".
                    if (indent == before) std::tie(model.anchor, model.head) = std::pair(start, model.to());
                    press(u"↩");
                    model.replace(u'\n' + indent);
                    break;
                }
                case 4:
                case 5: {
                    const bool isBack = below(2);
                    press(isBack ? u"⌫" : u"⌦");
                    // Without a selection the model selects one step and deletes that. At either
                    // end of the text the step is empty and so nothing is removed.
                    if (model.anchor == model.head) model.anchor = model.step(model.head, isBack ? -1 : 1);
                    model.replace({});
                    break;
                }
                case 6:
                case 7: {
                    const int way = below(2) ? 1 : -1;
                    press(way > 0 ? u"⇧→" : u"⇧←");
                    model.head = model.step(model.head, way);
                    break;
                }
                case 8: {
                    const auto [row, column] = session->positionAtOffset(below(session->endOffset() + 1));
                    canvas->placeCaret(row, column);
                    // A random offset may fall between the two halves of 😀, so the model takes
                    // over the place that the canvas reports, not the one asked for.
                    const auto at = canvas->editorSelection()->head;
                    model.anchor = model.head = session->lineOffset(at.row) + at.column;
                    break;
                }
                case 9: {
                    const QString pasted = QStringList{"a\r\nb", "\n", u"語\n"_qs}[below(3)];
                    copyText(pasted);
                    press(u"⌘V");
                    // Pasted line ends arrive in the text as plain \n, so "a\r\nb" adds three
                    // characters.
                    model.replace(QString(pasted).remove(u'\r'));
                    break;
                }
                case 10:
                    // The model hears only of the committed character. If anything of "zi" stayed
                    // behind, the texts would differ.
                    compose("zi");
                    compose({}, u"字"_qs);
                    model.replace(u"字"_qs);
                    break;
                case 11:
                    press(u"↘");
                    model.anchor = model.head = model.lineEnd(model.head);
                    break;
            }
            const QString now = text();
            // Compared after each step, and the first difference ends the test with the number of
            // the step that caused it.
            ASSERT_EQ(now, model.text) << i;
            const auto [anchor, head] = *canvas->editorSelection();
            ASSERT_EQ(session->lineOffset(head.row) + head.column, model.head) << i;
            ASSERT_EQ(session->lineOffset(anchor.row) + anchor.column, model.anchor) << i;
            if (states.last() != bytes()) states << bytes();
        }
        const QByteArray edited = bytes();
        while (!session->undoStack.isEmpty()) press(u"⌘Z");
        // With fewer than 300 states recorded, undoing must lead back to the file's own bytes.
        // Beyond that it ends at some state that was passed on the way.
        if (states.size() < 300) {
            EXPECT_EQ(bytes(), original);
        } else {
            EXPECT_TRUE(states.contains(bytes()));             // the oldest steps are forgotten
        }
        while (!session->redoStack.isEmpty()) press(u"⇧⌘Z");
        // Redoing it all must restore the line ends as well, which is why bytes are compared and
        // not lines.
        EXPECT_EQ(bytes(), edited);
        EXPECT_EQ(EditableText::decode(edited)->lines, session->lines()) << "what is saved is read as the same text";
    }
}

}  // namespace
}  // namespace qorv
