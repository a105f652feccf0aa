#include "ui/changes/CommitMessageEditor.h"

#include "platform/input/keytable.h"
#include "platform/text/text.h"
#include "ui/controls/TextWidget.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QTextOption>

#include <algorithm>
#include <utility>

namespace qorv {

using namespace view;

namespace {

class Editor : public TextWidget<QPlainTextEdit> {
   public:
    Editor() {
        setObjectName("commitMessage");
        setFrameShape(NoFrame);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setTabChangesFocus(true);
        document()->setDocumentMargin(2);
    }

    void update(const CommitMessageEditor& now) {
        isSameOwner = std::exchange(field, now).owner == now.owner;
        dress({
            .text = field.text,
            .font = widgetFont(qorv::font(pt(12.5)), field.text.get()),
            .placeholder = field.placeholder,
            .name = field.placeholder,
            .focusToken = field.focusToken,
            .onFocusChange = field.onFocusChange,
        });
    }

   protected:
    // The text as typed. `toPlainText` would replace the special blanks that French has before a colon.
    QString written() const override {
        return document()->toRawText().replace(QChar::ParagraphSeparator, u'\n').replace(QChar::LineSeparator, u'\n');
    }
    void write(const QString& text) override {
        wrapFor(text);
        isSameOwner ? replaceText(text) : setPlainText(text);
    }
    void keyboardGiven() override { moveCursor(QTextCursor::End); }

    void keyPressEvent(QKeyEvent* event) override {
        const InputEvent key = inputOf(*event);
        const bool submits = key.key == Key::Return && (key.mods & Mod::Command);
        const bool cancels = key.key == Key::Escape && !composing;
        if (!submits && !cancels) return QPlainTextEdit::keyPressEvent(event);
        if (!key.repeat) submits ? field.onSubmit() : field.onCancel();
    }
    void insertFromMimeData(const QMimeData* pasted) override {
        if (pasted->formats().isEmpty()) return;   // the clipboard is empty; Qt would read its first format all the same
        wrapFor(pasted->text());
        QPlainTextEdit::insertFromMimeData(pasted);
    }

   private:
    // Breaks texts with endless words anywhere. To break between words, Qt looks for the end of a word from each place in it,
    // which takes minutes.
    void wrapFor(const QString& text) {
        constexpr qsizetype longest = 5000;
        const auto isEndless = [](QStringView line) { return line.size() > longest; };
        if (std::ranges::any_of(lines(text, Breaks::All), isEndless)) setWordWrapMode(QTextOption::WrapAnywhere);
    }

    // Replaces the text in one step of undo. What only comes below it leaves the caret to whoever is writing.
    void replaceText(const QString& text) {
        const QString before = written();
        QTextCursor caret = textCursor(), all(document());
        const int place = caret.position();
        all.select(QTextCursor::Document);
        all.insertText(text);
        if (before.isEmpty() || !text.startsWith(before)) return moveCursor(QTextCursor::End);
        caret.setPosition(place);
        setTextCursor(caret);
    }

    CommitMessageEditor field{.text = {}, .owner = {}, .placeholder = {}, .focusToken = {}, .onSubmit = {}, .onCancel = {}};
    bool isSameOwner = false;                      // the text before belonged to the same owner
};

}  // namespace

View CommitMessageEditor::body() {
    return Hosted<Editor>([] { return new Editor; }, [this](Editor& editor) { editor.update(*this); });
}

}  // namespace qorv
