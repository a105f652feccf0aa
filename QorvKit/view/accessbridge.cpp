// Tells the desktop's assistive tools what `spoken` says. Qt asks for all of it; nothing is made while no such tool runs.

#include "view/access.h"
#include "view/host.h"

#include <QAccessible>
#include <QAccessibleWidget>

namespace qorv::view {

namespace {

QAccessible::Role roleOf(Role role) {
    switch (role) {
        case Role::Button: return QAccessible::Button;
        case Role::CheckBox: return QAccessible::CheckBox;
        case Role::Item: return QAccessible::ListItem;
        case Role::Text: break;
    }
    return QAccessible::StaticText;
}

// One spoken view. Its handle tells when the view has gone; Qt deletes it with the host's other interfaces.
class SpokenInterface : public QAccessibleInterface, public QAccessibleActionInterface {
   public:
    SpokenInterface(Host& host, Element& element) : host(&host), element(element.handle()) {}

    bool isValid() const override { return host && *element; }
    QObject* object() const override { return nullptr; }
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(host); }
    QAccessibleInterface* child(int) const override { return nullptr; }
    QAccessibleInterface* childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }

    QString text(QAccessible::Text kind) const override {
        auto now = said();
        if (!now) return {};
        return kind == QAccessible::Name ? now->name : kind == QAccessible::Description ? now->description : QString();
    }
    void setText(QAccessible::Text, const QString&) override {}
    QRect rect() const override {
        if (!isValid()) return {};
        QRect frame = (*element)->frameInWindow().toAlignedRect();
        return {host->mapToGlobal(frame.topLeft()), frame.size()};
    }
    QAccessible::Role role() const override {
        auto now = said();
        return roleOf(now ? now->role : Role::Text);
    }
    QAccessible::State state() const override {
        QAccessible::State state;
        auto now = said();
        state.invisible = !now;
        if (!now) return state;
        state.disabled = now->disabled;
        state.selectable = now->role == Role::Item;
        state.selected = now->selected;
        state.checkable = now->role == Role::CheckBox;
        state.checked = now->checked.value_or(false);
        state.checkStateMixed = now->role == Role::CheckBox && !now->checked;
        return state;
    }

    void* interface_cast(QAccessible::InterfaceType type) override {
        return type == QAccessible::ActionInterface ? static_cast<QAccessibleActionInterface*>(this) : nullptr;
    }
    QStringList actionNames() const override {
        auto now = said();
        return now && !now->disabled && now->role != Role::Text ? QStringList(pressAction()) : QStringList();
    }
    void doAction(const QString& action) override {
        if (action != pressAction() || !isValid()) return;
        QPointF centre = (*element)->frameInWindow().center();
        host->pointer().press(centre, (*element)->surface(), 1);
        host->pointer().release(centre, isValid() ? (*element)->surface() : nullptr);
    }
    QStringList keyBindingsForAction(const QString&) const override { return {}; }

   private:
    std::optional<Spoken> said() const { return isValid() && (*element)->isShown() ? spokenAs(**element) : std::nullopt; }

    QPointer<Host> host;
    std::shared_ptr<Element*> element;
};

// The spoken views in tree order, then the real widgets.
class HostInterface : public QAccessibleWidget {
   public:
    explicit HostInterface(Host& host) : QAccessibleWidget(&host, QAccessible::Client), host(host) {}
    ~HostInterface() override {
        for (auto& [element, id] : ids) QAccessible::deleteAccessibleInterface(id);
    }

    int childCount() const override { return int(views().size()) + QAccessibleWidget::childCount(); }
    QAccessibleInterface* child(int index) const override {
        auto& list = views();
        if (index >= int(list.size())) return QAccessibleWidget::child(index - int(list.size()));
        return index < 0 ? nullptr : interfaceOf(*list[index].element);
    }
    int indexOfChild(const QAccessibleInterface* child) const override {
        auto& list = views();
        for (int i = 0; i < int(list.size()); i++) {
            if (interfaceOf(*list[i].element) == child) return i;
        }
        int widget = QAccessibleWidget::indexOfChild(child);
        return widget < 0 ? widget : widget + int(list.size());
    }
    QAccessibleInterface* childAt(int x, int y) const override {
        if (auto* widget = QAccessibleWidget::childAt(x, y)) return widget;
        auto& list = views();
        for (auto one = list.rbegin(); one != list.rend(); ++one) {
            if (auto* view = interfaceOf(*one->element); view->rect().contains(x, y)) return view;
        }
        return nullptr;
    }

   private:
    const std::vector<Spoken>& views() const {
        if (std::exchange(turn, host.tree().turns()) != host.tree().turns()) list = spoken(*host.tree().root);
        return list;
    }
    QAccessibleInterface* interfaceOf(Element& element) const {
        std::erase_if(ids, [](auto& known) {
            if (*known.first) return false;
            QAccessible::deleteAccessibleInterface(known.second);
            return true;
        });
        auto& id = ids[element.handle()];
        if (!id) id = QAccessible::registerAccessibleInterface(new SpokenInterface(host, element));
        return QAccessible::accessibleInterface(id);
    }

    Host& host;
    mutable std::map<std::shared_ptr<Element*>, QAccessible::Id> ids;
    mutable std::vector<Spoken> list;
    mutable int turn = -1;
};

class KeysInterface : public QAccessibleWidget {
   public:
    explicit KeysInterface(QWidget& keys) : QAccessibleWidget(&keys, QAccessible::Client) {}

    QString text(QAccessible::Text kind) const override {
        const QString own = QAccessibleWidget::text(kind);
        const auto control = served();
        if (kind != QAccessible::Name || !control || own == control->name) return own;
        return own.isEmpty() ? control->name : control->selected ? own + ", " + control->name : own;
    }
    QAccessible::Role role() const override {
        const auto control = served();
        return control && control->role != Role::Text ? roleOf(control->role) : QAccessible::Client;
    }

   private:
    // Around the widget, or before it: it is the background of what it serves.
    std::optional<Spoken> served() const {
        auto* host = dynamic_cast<Host*>(widget()->parentWidget());
        Element* at = host ? host->elementOf(widget()) : nullptr;
        while (at && at->children.size() < 2) at = at->parent;
        if (!at) return {};
        for (auto* around = at; around; around = around->parent) {
            if (auto control = spokenAs(*around)) return control;
        }
        const std::vector<Spoken> inside = spoken(*at);
        auto found = std::ranges::find_if(inside, &Spoken::selected);
        if (found == inside.end()) found = std::ranges::find(inside, Role::Button, &Spoken::role);
        return found == inside.end() ? std::nullopt : std::optional(*found);
    }
};

// The keyboard has stayed, but what it is at has another name: the arrow keys have led to another row.
void tellOfKeyboard(const Host& host) {
    static QString last;
    auto* focused = host.window()->focusWidget();
    if (!dynamic_cast<KeysOfPainted*>(focused) || focused->parentWidget() != &host) return;
    const QString name = QAccessible::queryAccessibleInterface(focused)->text(QAccessible::Name);
    if (std::exchange(last, name) == name) return;
    QAccessibleEvent event(focused, QAccessible::NameChanged);
    QAccessible::updateAccessibility(&event);
}

}  // namespace

void offerToAssistiveTools() {
    static bool once = [] {
        QAccessible::installFactory([](const QString&, QObject* object) -> QAccessibleInterface* {
            // All classes without moc are "QWidget" by name.
            if (auto* host = dynamic_cast<Host*>(object)) return new HostInterface(*host);
            if (dynamic_cast<KeysOfPainted*>(object)) return new KeysInterface(*static_cast<QWidget*>(object));
            return nullptr;
        });
        return true;
    }();
    (void)once;
}

void tellAssistiveTools(Host& host) {
    if (!QAccessible::isActive()) return;
    QAccessibleEvent event(&host, QAccessible::ObjectReorder);
    QAccessible::updateAccessibility(&event);
    tellOfKeyboard(host);
}

}  // namespace qorv::view
