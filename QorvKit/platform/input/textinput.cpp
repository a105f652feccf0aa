/*
 * Turns the key and input-method events of one widget into calls on its `TextClient`. An event
 * filter hands key presses to `keyDown`, which settles a running composition first, then tries the
 * editor's own keys, the binding table and plain text in that order. Input-method events go to
 * `compose`, which inserts committed text and shows the unfinished one. The range of the
 * unfinished text within the caret's line is the state shared by both paths, and it must be
 * cleared before anything else is inserted.
 */
#include "platform/input/textinput.h"

#include "platform/desktop/desktop.h"
#include "platform/input/keytable.h"
#include "platform/tasks/timers.h"
#include "platform/windows/dispatch.h"

#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QWidget>

#include <algorithm>

namespace qorv {

namespace {

// The keys are spelled as `formatShortcut` spells them, modifiers in its order, since the lookup
// compares whole strings.
struct Binding {
    const char16_t* keys;
    Edit edit;
};
// Shift extends every move and needs no line of its own.
constexpr Binding bindings[]{
    {u"↩", Edit::InsertNewline},        {u"⇧↩", Edit::InsertLineBreak},     {u"⇥", Edit::InsertTab},
    {u"⇧⇥", Edit::InsertBacktab},       {u"⎋", Edit::Cancel},               {u"⌫", Edit::DeleteBackward},
    {u"⇧⌫", Edit::DeleteBackward},      {u"⌦", Edit::DeleteForward},        {u"⌘⌫", Edit::DeleteWordBackward},
    {u"⌘⌦", Edit::DeleteWordForward},   {u"⇧⌘⌫", Edit::DeleteLine},         {u"←", Edit::MoveLeft},
    {u"→", Edit::MoveRight},            {u"↑", Edit::MoveUp},               {u"↓", Edit::MoveDown},
    {u"⌘←", Edit::MoveWordLeft},        {u"⌘→", Edit::MoveWordRight},       {u"⌘↑", Edit::MoveToParagraphStart},
    {u"⌘↓", Edit::MoveToParagraphEnd},  {u"↖", Edit::MoveToLineStart},      {u"↘", Edit::MoveToLineEnd},
    {u"⌘↖", Edit::MoveToStart},         {u"⌘↘", Edit::MoveToEnd},           {u"⇞", Edit::PageUp},
    {u"⇟", Edit::PageDown},
};

// Relies on the order of `Edit`: a new move belongs between `MoveLeft` and `PageDown`, anything
// else outside.
bool isMove(Edit edit) { return edit >= Edit::MoveLeft && edit <= Edit::PageDown; }

std::optional<Edit> boundTo(const Chord& chord) {
    QString keys = formatShortcut(chord.key, chord.mods);
    auto found = std::ranges::find_if(bindings, [&](auto& binding) { return keys == QStringView(binding.keys); });
    return found == std::end(bindings) ? std::nullopt : std::optional(found->edit);
}

// Shift may be held, since it only selects another character.
bool typesText(Mods mods) { return !(mods & (Mod::Command | Mod::Option | Mod::Control)); }

QString withoutBlanks(QString text) {
    text.removeIf([](QChar c) { return c.isSpace(); });
    return text;
}

}  // namespace

// The exact chord wins, so ⇧⌫ still deletes. Otherwise Shift is taken off and the rest looked up
// again: ⇧⌘← finds ⌘← and becomes `MoveWordLeft` with `extend` true. ⇧⌦ finds only
// `DeleteForward`, which is no move, and so has no binding.
std::optional<EditBinding> editFor(const Chord& chord) {
    if (auto edit = boundTo(chord)) return EditBinding{*edit, false};
    if (!(chord.mods & Mod::Shift)) return {};
    auto move = boundTo({chord.key, chord.mods & ~Mods(Mod::Shift)});
    return move && isMove(*move) ? std::optional(EditBinding{*move, true}) : std::nullopt;
}

struct TextInput::Inside : QObject {
    TextInput& input;
    QWidget* widget;
    TextClient& client;
    std::optional<TextRange> composed;             // where it lies in the caret's line
    // Set while Qt's input method is being reset, so that `compose` ignores what the reset itself
    // sends.
    bool resetting = false;
    QString kept;                                  // what `commit` kept last, and when
    double keptAt = 0;

    Inside(TextInput& input, QWidget* widget, TextClient& client) : input(input), widget(widget), client(client) {
        widget->setAttribute(Qt::WA_InputMethodEnabled);
        widget->installEventFilter(this);
    }

    // True keeps the event from the widget. Losing the focus commits the composition and still
    // lets the widget see the event.
    bool eventFilter(QObject*, QEvent* event) override {
        switch (event->type()) {
            case QEvent::KeyPress: return keyPress(*static_cast<QKeyEvent*>(event));
            case QEvent::InputMethod: compose(*static_cast<QInputMethodEvent*>(event)); return true;
            case QEvent::InputMethodQuery: answer(*static_cast<QInputMethodQueryEvent*>(event)); return true;
            case QEvent::FocusOut: input.commit(); return false;
            default: return false;
        }
    }

    bool keyPress(const QKeyEvent& press) {
        // The current event is preferred when it is a key press; otherwise one is made from Qt's.
        auto* current = currentEvent();
        return input.keyDown(current && current->type == InputEvent::KeyDown ? *current : inputOf(press));
    }

    // One event may carry a commit and the next composition.
    void compose(const QInputMethodEvent& event) {
        if (resetting || !client.editing()) return;
        QString committed = event.commitString();
        if (!committed.isEmpty() && isLate(committed)) return;
        if (!committed.isEmpty() || event.replacementLength() > 0) {
            // The old composition leaves the line first, because the columns below count without
            // it.
            show({}, 0);
            std::optional<TextRange> replaced;
            if (event.replacementLength() > 0) {
                // The replacement counts from the caret, and both ends are clamped to the line.
                // With the caret at 5, start -3 and length 3 give columns 2 to 5. Start -7 and
                // length 3 give -2 to 1, which becomes 0 to 1.
                const qsizetype start = client.selectionInLine().end() + event.replacementStart(), length = client.line().size();
                const auto inLine = [&](qsizetype column) { return std::clamp<qsizetype>(column, 0, length); };
                const qsizetype from = inLine(start), to = inLine(start + event.replacementLength());
                replaced = TextRange{from, to - from};
            }
            client.insertText(committed, replaced);
        }
        QString text = event.preeditString();
        // A composition has to stay within one line. Swapping character for character keeps its
        // length, and so the caret offsets of the input method stay right.
        for (QChar& c : text) {
            if (isLineBreak(c.unicode())) c = u' ';
        }
        // The caret stands at the end unless the input method says otherwise.
        int caret = int(text.size());
        for (auto& attribute : event.attributes()) {
            if (attribute.type == QInputMethodEvent::Cursor) caret = std::clamp(attribute.start, 0, int(text.size()));
        }
        show(text, caret);
    }

    void show(const QString& text, int caret) {
        if (text.isEmpty() && !composed) return;
        // When the text is empty, `composed` is cleared before the client is called, so
        // `composing` is already false during that call.
        client.setComposition(text, caret, text.isEmpty() ? std::exchange(composed, {}) : composed);
        composed.reset();
        // The start is worked out backwards from where the client put its caret: a caret at column
        // 7, 2 characters into the text, means the text begins at 5.
        if (!text.isEmpty()) composed = TextRange{client.selectionInLine().at - caret, text.size()};
    }

    // Some input methods still send the text that we have kept already.
    bool isLate(const QString& committed) {
        // Compared without blanks and only within a second of the commit. What was kept is good
        // for one comparison, whether it matches or not, so the same text typed again afterwards
        // goes in.
        bool late = !kept.isEmpty() && seconds() - keptAt < 1 && withoutBlanks(committed) == withoutBlanks(kept);
        kept.clear();
        return late;
    }

    void reset() {
        QScopedValueRollback now(resetting, true);
        QGuiApplication::inputMethod()->reset();
        compositionEnded();
    }

    // About the caret's line as it is without the composition.
    void answer(QInputMethodQueryEvent& event) {
        QString line = client.line();
        TextRange selection = client.selectionInLine();
        // With the line "abXYc" and "XY" being composed, the input method is told of "abc" with
        // the caret at 2.
        if (composed) {
            line.remove(composed->at, composed->length);
            selection = {composed->at, 0};
        }
        // Only what was asked for is answered.
        auto set = [&](Qt::InputMethodQuery query, const QVariant& value) {
            if (event.queries() & query) event.setValue(query, value);
        };
        set(Qt::ImEnabled, client.editing());
        set(Qt::ImReadOnly, !client.editing());
        set(Qt::ImHints, int(Qt::ImhMultiLine | Qt::ImhNoAutoUppercase));
        set(Qt::ImCursorRectangle, client.caretRect());
        set(Qt::ImAnchorRectangle, client.caretRect());
        set(Qt::ImFont, widget->font());
        set(Qt::ImSurroundingText, line);
        set(Qt::ImCursorPosition, int(selection.end()));
        set(Qt::ImAnchorPosition, int(selection.at));
        set(Qt::ImCurrentSelection, line.mid(selection.at, selection.length));
        set(Qt::ImTextBeforeCursor, line.first(selection.at));
        set(Qt::ImTextAfterCursor, line.mid(selection.end()));
        event.accept();
    }
};

TextInput::TextInput(QWidget* widget, TextClient& client) : inside(std::make_unique<Inside>(*this, widget, client)) {}

TextInput::~TextInput() = default;

// Bindings are claimed even when the client is not editing; plain characters only when it is.
bool TextInput::claims(const Chord& chord) const {
    return editFor(chord) || (typesText(chord.mods) && inside->client.editing() && chord.key[0] < QChar(0xF700));
}

bool TextInput::keyDown(const InputEvent& event) {
    if (composing()) {
        // Escape ends the composition and is used up by that, so it does not also cancel something
        // in the editor. Any other key commits and then goes on below as usual.
        if (event.key == Key::Escape) return discard(), true;
        commit();                                  // the input method did not want the key
    }
    if (ownKey && ownKey(event)) return true;
    auto chord = chordOf(event);
    if (auto binding = chord ? editFor(*chord) : std::nullopt) {
        if (inside->client.doCommand(binding->edit, binding->extend)) return true;
        // Escape then closes what is around the editor, and one that only shows its text needs no other key either.
        if (binding->edit == Edit::Cancel || !inside->client.editing()) return false;
        // An editor that refuses a bound key still uses it up, so that the key does not reach the
        // views around it.
        beep();
        return true;
    }
    if (event.text.isEmpty() || !typesText(event.mods) || !inside->client.editing()) return false;
    inside->client.insertText(event.text, {});
    return true;
}

bool TextInput::composing() const { return inside->composed.has_value(); }

void TextInput::commit() {
    if (!composing()) return;
    // The text must be read before `show` takes it out of the line. It then goes in again through
    // `insertText`, as if typed.
    QString text = inside->client.line().mid(inside->composed->at, inside->composed->length);
    inside->show({}, 0);
    inside->client.insertText(text, {});
    // Remembered for `isLate`, in case the input method sends the same text once more.
    inside->kept = text;
    inside->keptAt = seconds();
    inside->reset();
}

void TextInput::discard() {
    if (!composing()) return;
    // The client drops the text before the input method is reset; nothing is inserted or kept.
    inside->show({}, 0);
    inside->reset();
}

void TextInput::caretMoved() {
    // A view may begin or end to be an editor while it has the keyboard. Qt would only ask again when the focus moves.
    if (inside->widget->hasFocus()) QGuiApplication::inputMethod()->update(Qt::ImQueryInput | Qt::ImEnabled);
}

}  // namespace qorv
