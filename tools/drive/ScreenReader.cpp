/*
 * Switches accessibility on and then queries the whole tree of each visible top-level widget, by a
 * timer and whenever a widget is about to close or be deleted. Ids of everything met are kept in
 * `known`, so that elements no longer reachable from a window are asked as well until Qt has no
 * interface for them.
 */
#include "ScreenReader.h"

#include <QApplication>
#include <QEvent>
#include <QScopedValueRollback>
#include <QWidget>

#include <QtGui/private/qguiapplication_p.h>
#include <QtGui/qpa/qplatformaccessibility.h>
#include <QtGui/qpa/qplatformintegration.h>

namespace qorv::drive {

using namespace std::chrono_literals;

ScreenReader::ScreenReader() {
    if (auto* tools = QGuiApplicationPrivate::platformIntegration()->accessibility()) tools->setActive(true);
    qApp->installEventFilter(this);
    timer = every(200ms, 0ms, [this] { askAll(); });
}

bool ScreenReader::eventFilter(QObject* object, QEvent* event) {
    // The filter runs before the widget gets the event, so it is still whole when asked. Returning
    // false lets the event go on.
    if ((event->type() == QEvent::Close || event->type() == QEvent::DeferredDelete) && object->isWidgetType()) askAll();
    return false;
}

void ScreenReader::askAll() {
    // Answering may send events that lead back here through the filter; the flag cuts that off.
    if (isAsking) return;
    QScopedValueRollback<bool> now(isAsking, true);
    for (auto* widget : QApplication::topLevelWidgets()) {
        if (widget->isVisible()) ask(QAccessible::queryAccessibleInterface(widget), 0);
    }
    // Walks over a copy, because ask() inserts into `known` and the loop erases from it.
    for (const QAccessible::Id id : std::set(known)) {
        if (auto* still = QAccessible::accessibleInterface(id)) ask(still, 0);
        else known.erase(id);
    }
}

void ScreenReader::ask(QAccessibleInterface* about, int depth) {
    constexpr int deepest = 20;
    if (!about || !about->isValid() || depth > deepest) return;
    known.insert(QAccessible::uniqueId(about));
    about->text(QAccessible::Name);
    about->text(QAccessible::Description);
    about->role();
    about->state();
    about->rect();
    about->parent();
    for (int i = 0; i < std::min(about->childCount(), 100); i++) ask(about->child(i), depth + 1);
}

}  // namespace qorv::drive
