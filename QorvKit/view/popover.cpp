// A floating view beside another one, which closes by itself.

#include "platform/input/keys.h"
#include "platform/windows/window.h"
#include "view/tree.h"

namespace qorv::view {

namespace {

class PopoverNode : public Container {
   public:
    PopoverNode(View anchor, View card, Binding<bool> open, Align edge)
        : Container({std::move(anchor), std::move(card)}), open(std::move(open)), edge(edge) {}
    bool wraps() const override { return true; }

    // Watches for what closes it. Other views and real widgets see the events too, so a click elsewhere also does its work.
    struct Kept : Memory {
        std::optional<EventMonitor> monitor;
    };
    std::unique_ptr<Memory> remember(Element&) const override { return std::make_unique<Kept>(); }

    void update(Element& e, const Node* older) const override {
        Container::update(e, older);
        auto& monitor = e.remembered<Kept>().monitor;
        if (!e.children[1]) return monitor.reset();
        auto watch = [&e](const InputEvent& event) { return closes(e, event); };
        if (!monitor) monitor.emplace(InputEvent::MouseDown | InputEvent::KeyDown, watch);
    }

    void place(Element& e, Proposal offer, QSizeF size) const override {
        Container::place(e, offer, size);
        auto& card = e.children[1];
        if (!card) return;
        QRectF window = e.tree.root->bounds();
        Proposal most{window.width() - 2 * margin, window.height() - 2 * margin};
        QSizeF own = card->measure({});
        if (own.width() > most.w || own.height() > most.h) own = card->measure(most);

        // Centred at its edge, moved along it to stay inside the window; on the other side when there is only room on that one,
        // and over the view itself when there is none on either.
        QPointF anchor = e.origin();
        double right = horizontally(edge), down = vertically(edge);
        auto beside = [&](double factor, double at, double length, double cardLength, double room) {
            double last = std::max(margin, room - cardLength - margin);
            if (factor == 0.5) return std::clamp(at + (length - cardLength) / 2, margin, last);
            double before = at - cardLength - margin, after = at + length + margin;
            auto fits = [&](double place) { return place >= 0 && place + cardLength <= room; };
            double wanted = factor == 0 ? before : after, other = factor == 0 ? after : before;
            return fits(wanted) ? wanted : fits(other) ? other : std::clamp(wanted, margin, last);
        };
        QPointF at(beside(right, anchor.x(), size.width(), own.width(), window.width()),
                   beside(down, anchor.y(), size.height(), own.height(), window.height()));
        card->place(at - anchor, {own.width(), own.height()});
    }

   private:
    static constexpr double margin = 6;

    static bool closes(Element& e, const InputEvent& event) {
        auto& host = e.tree.surroundings->widget();
        auto& card = *e.children[1];
        auto& open = static_cast<const PopoverNode&>(e.node()).open;
        const bool isHere = event.window == windowOf(&host);
        if (event.type == InputEvent::KeyDown) {
            const bool isClosing = event.key == Key::Escape || chordOf(event) == Chord{"w", Mod::Command};       // not the window
            if (!isHere || !isClosing || isComposing()) return false;
            call([open] { open.set(false); });
            return true;
        }
        const QPointF point = isHere && event.window ? host.mapFrom(event.window, event.pos) : event.pos;
        if (isHere && card.frameInWindow().contains(point)) return false;
        const bool onAnchor = isHere && e.frameInWindow().contains(point);
        call([open] { open.set(false); });
        return onAnchor;                           // the button that opened it would open it again
    }

    Binding<bool> open;
    Align edge;
};

}  // namespace

View Component::popover(this View self, Binding<bool> open, std::function<View()> content, Align edge) {
    View card = open.get() ? Floating(content()) : nothing;
    if (card) {
        auto& node = Node::changeable(card);
        node.isTopmost = node.keepsTab = true;
    }
    return wrap<PopoverNode>(std::move(self), std::move(card), std::move(open), edge);
}

}  // namespace qorv::view
