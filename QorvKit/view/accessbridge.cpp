// Tells the desktop's assistive tools what `spoken` says. Qt asks for all of it; nothing is made while no such tool runs.

#include "platform/text/language.h"
#include "platform/windows/window.h"
#include "view/access.h"
#include "view/host.h"

#include <QAccessible>
#include <QAccessibleWidget>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>

namespace qorv::view {

namespace {

QAccessible::Role roleOf(Role role) {
    switch (role) {
        case Role::Button: return QAccessible::Button;
        case Role::CheckBox: return QAccessible::CheckBox;
        case Role::Item: return QAccessible::ListItem;
        case Role::List: return QAccessible::List;
        case Role::Dialog: return QAccessible::Dialog;
        case Role::Text: break;
    }
    return QAccessible::StaticText;
}

// Readers say nothing of a tick that is folded too, so the fold of such a row stands in its name.
QString nameOf(const Spoken& now) {
    if (now.role != Role::CheckBox || !now.expanded) return now.name;
    return now.name + (*now.expanded ? say(", expanded", "，已展开") : say(", collapsed", "，已折叠"));
}

// Controls mostly get their tip from the view that uses them: then it lies around them.
QString tipAround(const Element& control) {
    for (auto* at = &control; at && at->size == control.size; at = at->parent) {
        if (const QString tip = toolTipOf(*at); !tip.isEmpty()) return tip;
    }
    return {};
}

// A symbol is called by its tip, "Next Difference (F7)", but keys are no part of a name, and nothing is said twice.
void takeKeysOutOfName(Spoken& now) {
    const bool isControl = now.role == Role::Button || now.role == Role::CheckBox;
    if (isControl && now.name == now.description) now.name = now.name.section(" (", 0, 0);
    if (now.description == now.name) now.description.clear();
    if (now.description.startsWith(now.name + " (")) now.description.remove(0, now.name.size() + 1);
    if (now.description.startsWith('(') && now.description.endsWith(')')) now.description = now.description.sliced(1).chopped(1);
}

// As a reader hears it who comes to it alone.
std::optional<Spoken> heardAs(Element& element) {
    auto now = spokenAs(element);
    if (now) {
        now->description = tipAround(element);
        takeKeysOutOfName(*now);
    }
    const QString whole = now ? nameOfWhole(element) : QString();
    if (!whole.isEmpty()) now->name = whole + say(": ", "：") + now->name;
    return now;
}

// The interfaces of spoken views, found again by the element that they are of. They go with it.
class Interfaces {
   public:
    ~Interfaces() {
        for (auto& [element, id] : ids) QAccessible::deleteAccessibleInterface(id);
    }
    QAccessibleInterface* of(Element& element, Host& host);

   private:
    std::map<std::shared_ptr<Element*>, QAccessible::Id> ids;
};

// What a reader follows: a painted view that has the keyboard, or the row below a field that has it.
Element* followedElement(const Host& host) {
    auto* keys = host.window()->focusWidget();
    if (Element* focused = focusedElement(host)) return focused;
    const bool isField = keys && keys != &host && host.isAncestorOf(keys) && !dynamic_cast<KeysOfPainted*>(keys);
    return isField ? rowServingField(*host.tree().root) : nullptr;
}

// A tab, a card, an answer: one of several that stand by themselves. Readers tell which one is chosen.
bool isChoice(const Spoken& now) {
    if (now.role != Role::Item) return false;
    for (auto* around = now.element->parent; around; around = around->parent) {
        const auto holder = spokenAs(*around);
        if (holder && holder->role == Role::List) return false;
    }
    return true;
}

class HostInterface;
HostInterface* interfaceOf(Host& host);

// One spoken view. Its handle tells when the view has gone; Qt deletes it with the host's other interfaces.
class SpokenInterface : public QAccessibleInterface, public QAccessibleActionInterface {
   public:
    SpokenInterface(Host& host, Element& element) : host(&host), element(element.handle()) {}

    bool isValid() const override { return host && *element; }
    QObject* object() const override { return nullptr; }
    QAccessibleInterface* parent() const override;
    QAccessibleInterface* child(int index) const override;
    QAccessibleInterface* childAt(int x, int y) const override;
    int childCount() const override { return int(rows().size()); }
    int indexOfChild(const QAccessibleInterface* child) const override;

    QString text(QAccessible::Text kind) const override {
        auto now = said();
        if (!now) return {};
        return kind == QAccessible::Name ? nameOf(*now) : kind == QAccessible::Description ? now->description : QString();
    }
    void setText(QAccessible::Text, const QString&) override {}
    QRect rect() const override {
        if (!isValid()) return {};
        QRect frame = (*element)->frameInWindow().toAlignedRect();
        return {host->mapToGlobal(frame.topLeft()), frame.size()};
    }
    QAccessible::Role role() const override {
        auto now = said();
        return now && isChoice(*now) ? QAccessible::RadioButton : roleOf(now ? now->role : Role::Text);
    }
    QAccessible::State state() const override {
        QAccessible::State state;
        auto now = said();
        state.invisible = !now;
        if (!now) return state;
        const bool isRow = now->role == Role::Item || now->selected;
        state.disabled = now->disabled;
        state.selectable = isRow;
        state.selected = now->selected;
        state.focusable = now->role != Role::Text;
        state.focused = followedElement(*host) == *element;
        state.checkable = now->role == Role::CheckBox || isChoice(*now);
        state.checked = now->checked.value_or(isChoice(*now) && now->selected);
        state.checkStateMixed = now->role == Role::CheckBox && !now->checked;
        if (now->expanded && now->role == Role::Item) {
            state.expanded = *now->expanded;
            state.collapsed = !*now->expanded;
        }
        return state;
    }

    void* interface_cast(QAccessible::InterfaceType type) override {
        return type == QAccessible::ActionInterface ? static_cast<QAccessibleActionInterface*>(this) : nullptr;
    }
    QStringList actionNames() const override {
        auto now = said();
        const bool acts = now && !now->disabled && now->role != Role::Text && !holdsOthers(now->role);
        return acts ? QStringList(pressAction()) : QStringList();
    }
    void doAction(const QString& action) override {
        if (host) host->tree().turnIfDue();
        if (action != pressAction() || !isValid()) return;
        QPointF centre = (*element)->frameInWindow().center();
        host->pointer().press(centre, (*element)->surface(), 1);
        host->pointer().release(centre, isValid() ? (*element)->surface() : nullptr);
    }
    QStringList keyBindingsForAction(const QString&) const override { return {}; }

   private:
    std::optional<Spoken> said() const { return isValid() && (*element)->isShown() ? heardAs(**element) : std::nullopt; }
    std::vector<Spoken> rows() const {
        auto now = said();
        return now && holdsOthers(now->role) ? spokenIn(**element) : std::vector<Spoken>();
    }

    QPointer<Host> host;
    std::shared_ptr<Element*> element;
};

// The spoken views in tree order, then the real widgets. What only has the keys of a painted view is none of them.
class HostInterface : public QAccessibleWidget {
   public:
    explicit HostInterface(Host& host) : QAccessibleWidget(&host, QAccessible::Client), host(host) {}

    int childCount() const override { return int(views().size() + widgets().size()); }
    QAccessibleInterface* child(int index) const override {
        auto& list = views();
        if (index < 0) return nullptr;
        if (index < int(list.size())) return *list[size_t(index)] ? of(**list[size_t(index)]) : nullptr;
        const auto real = widgets();
        const size_t at = size_t(index) - list.size();
        return at < real.size() ? QAccessible::queryAccessibleInterface(real[at]) : nullptr;
    }
    int indexOfChild(const QAccessibleInterface* child) const override {
        for (int i = 0; i < childCount(); i++) {
            if (this->child(i) == child) return i;
        }
        return -1;
    }
    QAccessibleInterface* childAt(int x, int y) const override {
        for (int i = childCount() - 1; i >= 0; i--) {
            if (auto* one = child(i); one && one->rect().contains(x, y)) return one;
        }
        return nullptr;
    }
    QAccessibleInterface* of(Element& element) const { return interfaces.of(element, host); }

   private:
    // By their handles: some may go before the next turn, and all of them do when the window closes, a turn before the host.
    const std::vector<std::shared_ptr<Element*>>& views() const {
        const Tree& tree = host.tree();
        if (std::exchange(turn, tree.turns()) == tree.turns() && tree.root) return list;
        list.clear();
        if (!tree.root) return list;
        for (const Spoken& one : spoken(*tree.root)) list.push_back(one.element->handle());
        return list;
    }
    std::vector<QWidget*> widgets() const {
        std::vector<QWidget*> real;
        for (auto* child : host.children()) {
            auto* widget = child->isWidgetType() ? static_cast<QWidget*>(child) : nullptr;
            const bool isLayer = widget && widget->focusPolicy() == Qt::NoFocus && widget->children().isEmpty();
            if (widget && widget->isVisible() && !isLayer && !dynamic_cast<KeysOfPainted*>(widget)) real.push_back(widget);
        }
        return real;
    }

    Host& host;
    mutable Interfaces interfaces;
    mutable std::vector<std::shared_ptr<Element*>> list;
    mutable int turn = -1;
};

HostInterface* interfaceOf(Host& host) { return static_cast<HostInterface*>(QAccessible::queryAccessibleInterface(&host)); }

QAccessibleInterface* Interfaces::of(Element& element, Host& host) {
    std::erase_if(ids, [](auto& known) {
        if (*known.first) return false;
        QAccessible::deleteAccessibleInterface(known.second);
        return true;
    });
    auto& id = ids[element.handle()];
    if (!id) id = QAccessible::registerAccessibleInterface(new SpokenInterface(host, element));
    return QAccessible::accessibleInterface(id);
}

QAccessibleInterface* SpokenInterface::parent() const {
    if (!isValid()) return nullptr;
    for (Element* around = (*element)->parent; around; around = around->parent) {
        const auto list = spokenAs(*around);
        if (list && holdsOthers(list->role)) return interfaceOf(*host)->of(*around);
    }
    return interfaceOf(*host);
}

QAccessibleInterface* SpokenInterface::child(int index) const {
    const auto list = rows();
    return index >= 0 && index < int(list.size()) ? interfaceOf(*host)->of(*list[size_t(index)].element) : nullptr;
}

QAccessibleInterface* SpokenInterface::childAt(int x, int y) const {
    for (const Spoken& row : rows()) {
        if (auto* one = interfaceOf(*host)->of(*row.element); one->rect().contains(x, y)) return one;
    }
    return nullptr;
}

int SpokenInterface::indexOfChild(const QAccessibleInterface* child) const {
    const auto list = rows();
    const auto found =
        std::ranges::find_if(list, [&](const Spoken& row) { return interfaceOf(*host)->of(*row.element) == child; });
    return found == list.end() ? -1 : int(found - list.begin());
}

// ---------------------------------------------------------------------------------------------------- What is told

// Qt knows no event for what is folded, and its event of a new name comes without the text, which readers need.
void signalOf(QAccessibleInterface& about, const QString& signal, const QString& what, int detail, const QVariant& value) {
    QDBusConnection bus("a11y");                   // opened by Qt as soon as a reader runs
    if (!bus.isConnected()) return;
    auto message = QDBusMessage::createSignal("/org/a11y/atspi/accessible/" + QString::number(QAccessible::uniqueId(&about)),
                                              "org.a11y.atspi.Event.Object", signal);
    message << what << detail << 0 << QVariant::fromValue(QDBusVariant(value)) << QVariantMap();
    bus.send(message);
}

void tellFocus(QAccessibleInterface& now) {
    QAccessibleEvent event(&now, QAccessible::Focus);
    QAccessible::updateAccessibility(&event);
}

// What was told last of whatever has the keyboard.
struct Told {
    QPointer<QWidget> keys;                        // a real field, or the keys of the painted element
    std::shared_ptr<Element*> element = {};
    Spoken spoken = {};
};
Told told;

void tellDifference(Host& host, const Spoken& before, const Spoken& now) {
    QAccessibleInterface& about = *interfaceOf(host)->of(*now.element);
    if (before.checked != now.checked || (before.selected != now.selected && isChoice(now))) {
        QAccessible::State changed;
        changed.checked = changed.checkStateMixed = true;
        QAccessibleStateChangeEvent event(&about, changed);
        QAccessible::updateAccessibility(&event);
    }
    if (before.expanded != now.expanded && now.expanded) {
        now.role == Role::CheckBox ? signalOf(about, "PropertyChange", "accessible-name", 0, nameOf(now))
                                   : signalOf(about, "StateChanged", "expanded", *now.expanded, 0);
    } else if (before.name != now.name) {
        signalOf(about, "PropertyChange", "accessible-name", 0, nameOf(now));
    }
}

// After a menu the same view has the keyboard as before, while readers are still at the menu's last item.
void tellOfReturn(const QObject* keys) {
    if (keys != told.keys || !told.element || !*told.element) return;
    if (auto* host = dynamic_cast<Host*>(keys->parent())) tellFocus(*interfaceOf(*host)->of(**told.element));
}

// Between Qt and the readers: of widgets that only have the keys of a painted view nothing is told, `tellAssistiveTools` does.
void pass(QAccessibleEvent* event) {
    if (dynamic_cast<KeysOfPainted*>(event->object())) {
        if (event->type() == QAccessible::Focus) tellOfReturn(event->object());
        return;
    }
    // A caret that moves before its field is told to have the keyboard would pass for that news: readers
    // then never name the field.
    static QPointer<QObject> focused;
    if (event->type() == QAccessible::Focus) focused = event->object();
    const bool isOfCaret = event->type() == QAccessible::TextCaretMoved || event->type() == QAccessible::TextSelectionChanged;
    if (isOfCaret && event->object() != focused) return;
    QAccessible::installUpdateHandler(nullptr);    // else it would call itself
    QAccessible::updateAccessibility(event);
    QAccessible::installUpdateHandler(pass);
}

class Notice : public QAccessibleInterface {       // asked for its text after it has been told of
   public:
    Notice(QWidget* in, QString words) : in(in), words(std::move(words)) {}
    bool isValid() const override { return in; }
    QObject* object() const override { return nullptr; }
    QAccessibleInterface* parent() const override { return in ? QAccessible::queryAccessibleInterface(in) : nullptr; }
    QAccessibleInterface* child(int) const override { return nullptr; }
    QAccessibleInterface* childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }
    QString text(QAccessible::Text kind) const override { return kind == QAccessible::Name ? words : QString(); }
    void setText(QAccessible::Text, const QString&) override {}
    QRect rect() const override { return in ? QRect(in->mapToGlobal(QPoint()), QSize(1, 1)) : QRect(); }
    QAccessible::Role role() const override { return QAccessible::Notification; }
    QAccessible::State state() const override { return {}; }

   private:
    QPointer<QWidget> in;
    QString words;
};

// A row speaks for all that stands in it: readers know nothing of its parts, and say nothing of what they do not know.
Element* spokenFor(Element* part) {
    for (auto* around = part; around; around = around->parent) {
        const auto own = spokenAs(*around);
        if (own && !holdsOthers(own->role)) part = around;
    }
    return part;
}

Element* chosenIn(Element& holder, bool orButton) {
    const auto inside = spokenIn(holder);
    auto found = std::ranges::find_if(inside, &Spoken::selected);
    const auto isButton = [](const Spoken& one) { return one.role == Role::Button || one.role == Role::CheckBox; };
    if (found == inside.end() && orButton) found = std::ranges::find_if(inside, isButton);
    return found != inside.end() ? found->element : nullptr;
}

}  // namespace

Element* focusedElement(const Host& host) {
    auto* keys = host.window()->focusWidget();
    if (!dynamic_cast<KeysOfPainted*>(keys) || keys->parentWidget() != &host) return nullptr;
    Element* at = host.elementOf(keys);
    while (at && at->children.size() < 2) at = at->parent;
    if (!at) return nullptr;
    const bool isNamed = !keys->objectName().isEmpty();
    // Keys without a name serve the button that they stand behind, not what it stands in: that may be clickable, too.
    if (const auto own = spokenAs(*at); !isNamed && (!own || holdsOthers(own->role))) {
        if (Element* button = chosenIn(*at, true)) return spokenFor(button);
    }
    std::optional<Spoken> around;                  // the next control or holder
    for (auto* e = at; e && !around; e = e->parent) around = spokenAs(*e);
    if (around && !holdsOthers(around->role)) return spokenFor(around->element);
    Element* chosen = isNamed ? chosenIn(around ? *around->element : *at, false) : nullptr;
    return chosen || !around ? chosen : around->element;
}

void offerToAssistiveTools() {
    static bool once = [] {
        QAccessible::installFactory([](const QString&, QObject* object) -> QAccessibleInterface* {
            // All classes without moc are "QWidget" by name.
            if (auto* host = dynamic_cast<Host*>(object)) return new HostInterface(*host);
            if (auto* window = dynamic_cast<Window*>(object)) return new QAccessibleWidget(window, QAccessible::Window);
            return nullptr;
        });
        QAccessible::installUpdateHandler(pass);
        return true;
    }();
    (void)once;
}

void tellAssistiveTools(Host& host) {
    if (!QAccessible::isActive()) return;
    auto* keys = host.window()->focusWidget();
    // What happens in a window at the back would be taken for a move there. When it comes back, it is told where the keyboard is.
    Element* followed = host.isActiveWindow() ? followedElement(host) : nullptr;
    if (!followed) {
        const bool wasHere = told.element && *told.element && (*told.element)->tree.surroundings == &host;
        if (wasHere || (keys && keys->hasFocus())) told = {.keys = keys};
        return;
    }
    auto now = heardAs(*followed);
    if (!now) return;
    const Told before = std::exchange(told, {keys, followed->handle(), *now});
    if (before.keys != keys && !dynamic_cast<KeysOfPainted*>(keys)) return;    // the field itself has just been told of
    if (before.element != told.element) return tellFocus(*interfaceOf(host)->of(*followed));
    tellDifference(host, before.spoken, *now);
}

void announce(QWidget* in, const QString& text) {
    if (!QAccessible::isActive() || !in) return;
    static QAccessible::Id last = 0;
    if (last) QAccessible::deleteAccessibleInterface(last);
    auto* notice = new Notice(in, text);
    last = QAccessible::registerAccessibleInterface(notice);
    QAccessibleEvent event(notice, QAccessible::ObjectShow);
    QAccessible::updateAccessibility(&event);
}

}  // namespace qorv::view
