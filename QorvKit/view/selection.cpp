// Texts that can be selected with the pointer and copied. One at a time: the selection goes with the keyboard.

#include "platform/input/clipboard.h"
#include "platform/text/language.h"
#include "platform/windows/focus.h"
#include "view/access.h"
#include "view/pointer.h"
#include "view/text.h"

#include <QFocusEvent>
#include <QTextBoundaryFinder>

namespace qorv::view {

namespace {

using Place = std::shared_ptr<Element*>;           // see Element::handle

// Tells a component where one of its views stands.
struct HereTrait : TraitOf<HereTrait> {
    // The shared pointer belongs to the component, so what updated() stores here is what `here`
    // reads there.
    explicit HereTrait(std::shared_ptr<Place> here) : here(std::move(here)) {}
    void updated(Element& e, const Trait*) const override { *here = e.handle(); }
    std::shared_ptr<Place> here;
};

// Has the keyboard while something is selected.
class CopyKeys : public QWidget, public KeyView {
   public:
    CopyKeys() {
        setFocusPolicy(Qt::ClickFocus);
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setAttribute(Qt::WA_NoSystemBackground);
    }
    bool canPerform(StandardEdit edit) const override { return edit == StandardEdit::SelectAll || edit == StandardEdit::Copy; }
    void perform(StandardEdit edit) override { edit == StandardEdit::Copy ? copy() : selectAll(); }

    Action copy, selectAll, left;

   protected:
    void focusOutEvent(QFocusEvent* event) override {
        // A popup, such as the context menu, or a change of window takes the keyboard but leaves
        // the selection. Other losses of focus clear it through `left`.
        if (event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason) left();
    }
};

struct Selectable : Component {
    View content;
    // Reaching the element takes three steps: the Own, the handle in it and the pointer that the
    // handle holds, hence ***here.
    Own<Place> here = {}, selected = {};           // the whole, and the text in it that holds the selection
    Own<QPointer<CopyKeys>> keys = {};
    State<bool> dragging = false;

    View body() {
        auto update = [this](CopyKeys& widget) {
            *keys = &widget;
            widget.copy = [this] { copyText(selection()); };
            // The huge end is cut to the length of the text in select().
            widget.selectAll = [this] { select(0, std::numeric_limits<qsizetype>::max()); };
            widget.left = [this] { choose(nullptr); };
        };
        return onlyRead(with<HereTrait>(content, here.share()))
            .onClick([this](Click click) { clicked(click); })
            .onDrag([this](const Drag& drag) { return dragged(drag); }, {.least = 2})
            .contextMenu([this] { return menu(); })
            .cursor(Cursor::Text)
            .background(Hosted<CopyKeys>([] { return new CopyKeys; }, update).frame({1, 1}));
    }

    Element* text() const { return *selected ? **selected : nullptr; }
    QString selection() const { return text() ? selectedText(*text()) : QString(); }

    static Element* textAt(Element& e, QPointF place) {
        // An element without a place ends the search with its subtree. Containers are not tested
        // against their own bounds, and child->at turns the point into the child's coordinates.
        if (!e.placed || isText(e)) return e.placed && e.bounds().contains(place) ? &e : nullptr;
        for (auto& child : e.children) {
            if (auto* found = child ? textAt(*child, place - child->at) : nullptr) return found;
        }
        return nullptr;
    }
    // Needs a chosen text. With the whole at (10, 10) and the text at (30, 50), the place (25, 45)
    // becomes (5, 5) in the text.
    qsizetype indexAt(QPointF place) const { return textIndexAt(*text(), place + (**here)->origin() - text()->origin()); }

    // The old text loses its mark before the handle is replaced, since afterwards nothing here
    // leads to it.
    void choose(Element* next) {
        if (text()) selectText(*text(), {});
        *selected = next ? next->handle() : nullptr;
        if (next && *keys) giveFocus(*keys);
    }
    // Takes the ends in either order, as a drag may go backwards: 7 and 3 give the range at 3 of
    // length 4.
    void select(qsizetype from, qsizetype to) {
        if (!text()) return;
        to = std::min(to, text()->node().text(*text()).size());
        selectText(*text(), {std::min(from, to), std::abs(to - from)});
    }

    void clicked(Click click) {
        choose(textAt(***here, click.place));
        if (!text() || click.count < 2) return;
        if (click.count > 2) return select(0, std::numeric_limits<qsizetype>::max());
        QTextBoundaryFinder words(QTextBoundaryFinder::Word, text()->node().text(*text()));
        words.setPosition(indexAt(click.place));
        // In "one two", index 5 goes back to 4 and on to 7, which selects "two". At the end of the
        // text toNextBoundary() gives -1, and the max makes that an empty selection.
        if (!words.isAtBoundary()) words.toPreviousBoundary();
        qsizetype from = words.position();
        select(from, std::max(from, words.toNextBoundary()));
    }
    bool dragged(const Drag& drag) {
        // The first event of a drag picks the text under its start; later ones stay with it, even
        // when the pointer is over another text.
        if (!dragging) choose(textAt(***here, drag.start));
        dragging = drag.state == Drag::Moved;
        if (text()) select(indexAt(drag.start), indexAt(drag.place));
        return text();
    }
    Menu menu() const {
        // The text is taken when the menu opens, so Copy does not depend on the selection still
        // being there.
        QString now = selection();
        if (now.isEmpty()) return {};
        return {{.title = say("Copy", "复制"), .run = [now] { copyText(now); }}};
    }
};

}  // namespace

View Component::selectable(this View self) {
    return self ? View(Selectable{.content = std::move(self)}) : self;
}

}  // namespace qorv::view
