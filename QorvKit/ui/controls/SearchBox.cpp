/*
 * Sets a symbol, a text field and the caller's views in a row, and turns keys into callbacks. The
 * plain inBox() adds a ground and a clear button. The other one fills in callbacks first, then
 * passes the box to the plain one.
 */
#include "ui/controls/SearchBox.h"

#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/TextField.h"

namespace qorv {

using namespace view;

View SearchBox::body() {
    // Reports the key as used only if somebody listens, so that otherwise it can go on.
    auto move = [this](int step) {
        if (onMove) onMove(step);
        return bool(onMove);
    };
    TextField field{
        .text = text,
        .placeholder = placeholder,
        .font = qorv::font(pt(size)),
        .focusToken = focusToken,
        .onSubmit = onSubmit,
        .onCancel = onCancel,
        .onKey = [this, move](const InputEvent& event) {
            switch (event.key) {
                case Key::Up: return move(-1);
                case Key::Down: return move(1);
                case Key::PageUp: return move(-10);
                case Key::PageDown: return move(10);
                case Key::Tab:
                    if (onTab) onTab(event.mods.testFlag(Mod::Shift));
                    return bool(onTab);
                default: return false;
            }
        },
        .onFocusChange = onFocusChange,
    };
    Views row{Symbol(symbol, pt(size - 1), Medium).color(chrome().textTertiary), View(field).frame({.height = len(size + 8)})};
    row.insert(row.end(), beside.begin(), beside.end());
    return HStack({.spacing = std::round(size * 0.6)}, std::move(row));
}

View inBox(SearchBox box) {
    auto& c = chrome();
    const QString clear = say("Clear", "清除");
    // The action keeps its own copy of the binding, since `box` is moved away below.
    PlainButton clearing{
        .label = Symbol("xmark.circle.fill", pt(11)).color(c.textTertiary),
        .name = clear,
        .shape = Shape::Capsule,
        .action = [text = box.text] { text.set({}); },
    };
    // No stop for Tab: whoever has cleared the text by keys would be left on a button that has gone.
    static KeyOwner field;
    // PlainButton leaves out its key catcher under a KeyOwner. The owner is static because its
    // address is still used after this function has returned.
    box.beside.push_back(box.text.get().isEmpty() ? nothing : View(clearing).toolTip(clear).provide(&field));
    return View(std::move(box)).padding(9, 0).frame({.height = len(26)}).background(c.chip, 7);
}

// Replaces any `onMove`, `onSubmit` and `onCancel` that the caller has set.
View inBox(SearchBox box, const Action& focusRows) {
    // The step is dropped: Up and the page keys lead into the rows just as Down does.
    box.onMove = [focusRows](int) { focusRows(); };
    box.onSubmit = focusRows;
    box.onCancel = [text = box.text, focusRows] { text.get().isEmpty() ? focusRows() : text.set({}); };
    return inBox(std::move(box));
}

}  // namespace qorv
