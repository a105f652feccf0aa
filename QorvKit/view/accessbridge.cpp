// Tells the desktop's assistive tools what `spoken` says. Qt asks for all of it; nothing is made while no such tool runs.

#include "view/access.h"
#include "view/host.h"

#include <QAccessible>
#include <QAccessibleWidget>

namespace qorv::view {

namespace {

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
        switch (now ? now->role : Role::Text) {
            case Role::Button: return QAccessible::Button;
            case Role::CheckBox: return QAccessible::CheckBox;
            case Role::Item: return QAccessible::ListItem;
            case Role::Text: break;
        }
        return QAccessible::StaticText;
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

}  // namespace

void offerToAssistiveTools() {
    static bool once = [] {
        QAccessible::installFactory([](const QString&, QObject* object) -> QAccessibleInterface* {
            auto* host = dynamic_cast<Host*>(object);          // all classes without moc are "QWidget" by name
            return host ? new HostInterface(*host) : nullptr;
        });
        return true;
    }();
    (void)once;
}

void tellAssistiveTools(Host& host) {
    if (!QAccessible::isActive()) return;
    QAccessibleEvent event(&host, QAccessible::ObjectReorder);
    QAccessible::updateAccessibility(&event);
}

}  // namespace qorv::view
