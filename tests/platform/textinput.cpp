#include "platform/input/textinput.h"

#include "platform/input/input.h"
#include "platform/testing/fakes.h"
#include "platform/testing/robot.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "support/application.h"

#include <QInputMethodQueryEvent>

#include <gtest/gtest.h>

namespace qorv {
namespace {

using test::application;
using test::waitFor;

// One line of text, with a history of what would be undone.
struct Editor : QWidget, KeyView, TextClient {
    QString text;
    TextRange selection;
    QStringList history;
    std::vector<EditBinding> commands;
    TextInput input{this, *this};

    Editor() { setFocusPolicy(Qt::StrongFocus); }
    bool claims(const Chord& chord) const override { return input.claims(chord); }
    bool editing() const override { return true; }
    void replace(const QString& with, TextRange range, qsizetype caret) {
        text.replace(range.at, range.length, with);
        selection = {range.at + caret, 0};
    }
    void insertText(QString inserted, std::optional<TextRange> replaced) override {
        replace(inserted, replaced.value_or(selection), inserted.size());
        history += text;
    }
    void setComposition(QString composed, int caret, std::optional<TextRange> replaced) override {
        replace(composed, replaced.value_or(selection), caret);
    }
    bool doCommand(Edit edit, bool extend) override { return commands.push_back({edit, extend}), edit != Edit::Cancel; }
    QString line() const override { return text; }
    TextRange selectionInLine() const override { return selection; }
    QRectF caretRect() const override { return {double(selection.at), 0, 1, 10}; }

    QVariant ask(Qt::InputMethodQuery query) {
        QInputMethodQueryEvent event(query);
        QCoreApplication::sendEvent(this, &event);
        return event.value(query);
    }
};

struct TextInputs : testing::Test {
    FakesScope fakes;
    std::unique_ptr<Window> window;
    Editor* editor = nullptr;

    void SetUp() override {
        application();
        window = std::make_unique<Window>(Window::Options{.size = {400, 300}, .leastSize = {100, 100}});
        window->setContent(editor = new Editor);
        window->show();
        window->activateWindow();
        ASSERT_TRUE(waitFor([&] { return window->isActiveWindow(); }));
        giveFocus(editor);
    }
};

TEST_F(TextInputs, AChineseWordIsComposedInTheTextAndArrivesWhole) {
    robot::type(window.get(), u"say ."_qs);
    editor->selection = {4, 0};
    editor->history.clear();
    robot::compose(u"ni"_qs);
    EXPECT_EQ(editor->text, u"say ni.");
    EXPECT_EQ(editor->ask(Qt::ImSurroundingText).toString(), u"say .");
    EXPECT_EQ(editor->ask(Qt::ImCursorPosition).toInt(), 4);
    robot::compose(u"ni hao"_qs);
    EXPECT_EQ(editor->text, u"say ni hao.");
    robot::compose(u"ma"_qs, u"你好"_qs);           // the word, and already the next one
    EXPECT_EQ(editor->text, u"say 你好ma.");
    robot::compose({}, u"吗"_qs);
    EXPECT_EQ(editor->text, u"say 你好吗.");
    EXPECT_EQ(editor->history, (QStringList{u"say 你好."_qs, u"say 你好吗."_qs}));
    EXPECT_FALSE(editor->input.composing());
}

TEST_F(TextInputs, AnOpenCompositionIsKeptOrDropped) {
    robot::compose(u"ni"_qs);
    editor->input.commit();
    EXPECT_EQ(editor->text, u"ni");
    EXPECT_FALSE(isComposing()) << "or no key would ever reach a command again";
    robot::compose({}, u"ni"_qs);                  // an input method that heard of it too late
    EXPECT_EQ(editor->text, u"ni");
    robot::compose({}, u"ni"_qs);                  // typed again
    EXPECT_EQ(editor->text, u"nini");
    robot::compose(u"hao"_qs);
    robot::press(window.get(), u"⎋"_qs);
    EXPECT_EQ(editor->text, u"nini");
    EXPECT_TRUE(editor->commands.empty()) << "Escape meant the composition";
    robot::compose(u"hao"_qs);
    clearFocus(window.get());
    EXPECT_EQ(editor->text, u"ninihao");
    EXPECT_EQ(editor->history.last(), u"ninihao");
}

TEST_F(TextInputs, AnInputMethodReplacesNothingBesideWhatItAsksFor) {
    const auto replace = [&](int start, int length) {
        editor->text = u"ab cd"_qs;
        editor->selection = {2, 0};
        QInputMethodEvent event;
        event.setCommitString(u"X"_qs, start, length);
        QCoreApplication::sendEvent(editor, &event);
        return editor->text;
    };
    EXPECT_EQ(replace(-2, 2), u"X cd");
    EXPECT_EQ(replace(-5, 5), u"X cd") << "the rest lies in the line before";
    EXPECT_EQ(replace(1, 9), u"ab X");
}

TEST_F(TextInputs, KeysBecomeCommandsOrText) {
    struct Case {
        const char16_t* keys;
        EditBinding binding;
    };
    for (auto& [keys, binding] : {Case{u"⇧⇥", {Edit::InsertBacktab}},
                                  {u"⇥", {Edit::InsertTab}},
                                  {u"⇧↩", {Edit::InsertLineBreak}},
                                  {u"⇧⌘→", {Edit::MoveWordRight, true}},
                                  {u"⌘↘", {Edit::MoveToEnd}},
                                  {u"⇧⌘⌫", {Edit::DeleteLine}}}) {
        editor->commands.clear();
        robot::press(window.get(), QString::fromUtf16(keys));
        EXPECT_EQ(editor->commands, std::vector{binding}) << QString::fromUtf16(keys).toStdString();
    }
    robot::press(window.get(), u"⌘B"_qs);
    robot::press(window.get(), u"⌥B"_qs);
    robot::press(window.get(), u"⇧B"_qs);
    robot::type(window.get(), u"é😀"_qs);
    EXPECT_EQ(editor->text, u"Bé😀");
    EXPECT_TRUE(editor->hasFocus()) << "Tab did not move on";
}

}  // namespace
}  // namespace qorv
