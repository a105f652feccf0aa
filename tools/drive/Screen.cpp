/*
 * Gathers what is visible in the window and in the top-level widgets around it, in coordinates of
 * the window. texts() joins what the layers hold, find() and field() pick from that, and placeOf()
 * turns a text or a point into a widget and a position in it that the robot can use. picture()
 * puts the painted layers on top of each other, and the functions at the end read the menu that is
 * open. Nothing is kept between calls, so a result holds just for the moment it was asked for.
 */
#include "Screen.h"

#include "SeenViews.h"
#include "platform/windows/window.h"

#include <QAction>
#include <QApplication>
#include <QBackingStore>
#include <QMenu>
#include <QPainter>

namespace qorv::drive {

// ---------------------------------------------------------------------------------------------------- Texts

std::vector<QWidget*> Screen::layers() const {
    std::vector<QWidget*> list{&window};
    for (auto* widget : QApplication::topLevelWidgets()) {
        // A top-level widget that windowOf() assigns to no window counts too; one that belongs to
        // another window is left out.
        bool ours = windowOf(widget) == &window || !windowOf(widget);
        if (widget != &window && ours && widget->isVisible() && widget->windowType() != Qt::Desktop) list.push_back(widget);
    }
    return list;
}

// Added to go from the layer to the window, subtracted for the way back: a menu at 130,90 on the
// screen, over a window at 100,50, has the offset 30,40.
QPointF Screen::offset(const QWidget& layer) const { return layer.mapToGlobal(QPointF()) - window.mapToGlobal(QPointF()); }

std::vector<Seen> Screen::texts() const {
    std::vector<Seen> all;
    auto* modal = QApplication::activeModalWidget();
    for (auto* layer : layers()) {
        // A modal widget blocks all layers but itself, those it is an ancestor of, and popups.
        bool blocked = modal && layer != modal && !modal->isAncestorOf(layer) && layer->windowType() != Qt::Popup;
        for (auto& seen : seenIn(*layer)) {
            seen.frame.translate(offset(*layer));
            seen.behind |= blocked;
            all.push_back(std::move(seen));
        }
    }
    return all;
}

Seen Screen::find(const Target& target) const {
    auto all = texts();
    for (bool behind : {false, true}) {
        // The count starts anew for each pass. With one reachable "OK" and two behind, index 1
        // finds none in the first pass and the second hidden one in the next.
        int index = target.index;
        for (auto& seen : all) {
            if (seen.behind == behind && seen.text == target.text && index-- == 0) return seen;
        }
    }
    throw NotYet{QStringLiteral("“%1” is not to be seen").arg(target.text)};
}

Seen Screen::field(const QString& name) const {
    for (auto& seen : texts()) {
        if (seen.widget && !seen.behind && seen.text == name) return seen;
    }
    throw NotYet{QStringLiteral("there is no field “%1”").arg(name)};
}

Screen::Place Screen::placeOf(const Target& target) const {
    if (!target.point) {
        auto seen = find(target);
        if (seen.behind) throw NotYet{QStringLiteral("“%1” lies behind something else").arg(target.text)};
        // The centre of the visible part goes through the search for points below, which finds the
        // layer on top there.
        return placeOf({.text = {}, .point = seen.frame.center()});
    }
    auto all = layers();
    // Backwards, so that of several layers under the point the last in the list wins.
    for (auto layer = all.rbegin(); layer != all.rend(); ++layer) {
        QPointF at = *target.point - offset(**layer);
        if ((*layer)->rect().contains(at.toPoint())) return {*layer, at};
    }
    throw NotYet{QStringLiteral("the place is outside of the window")};
}

// ---------------------------------------------------------------------------------------------------- Picture

// What has really been painted: a picture painted anew would hide what was forgotten to be repainted.
QImage Screen::picture() const {
    double ratio = window.devicePixelRatioF();
    // In device pixels: 800×600 at a ratio of 2 gives 1600×1200. The ratio set on the image lets
    // the painter go on in window coordinates.
    QImage image((QSizeF(window.size()) * ratio).toSize(), QImage::Format_RGB32);
    image.setDevicePixelRatio(ratio);
    image.fill(Qt::white);
    QPainter painter(&image);
    for (auto* layer : layers()) {
        QEvent now(QEvent::UpdateRequest);         // paints what waits to be painted, and no more
        QCoreApplication::sendEvent(layer, &now);
        // A layer whose backing store is not a QImage is left out of the picture.
        auto* painted = layer->backingStore() ? dynamic_cast<QImage*>(layer->backingStore()->paintDevice()) : nullptr;
        if (painted) painter.drawImage(offset(*layer), *painted);
    }
    return image;
}

// ---------------------------------------------------------------------------------------------------- Menus

QMenu& openMenu() {
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    if (!menu) throw NotYet{"no menu is open"};
    return *menu;
}

QString titleOf(const QAction& action) {
    QString title = action.text().section(u'\t', 0, 0), plain;
    for (qsizetype i = 0; i < title.size(); i++) {
        // Drops the "&" of a mnemonic and keeps the character after it: "&Save" becomes "Save", "A
        // && B" becomes "A & B". A lone "&" at the end stays.
        if (title[i] == u'&' && i + 1 < title.size()) i++;
        plain += title[i];
    }
    return plain;
}

QStringList itemsOf(const QMenu& menu) {
    QStringList items;
    for (auto* action : menu.actions()) {
        if (action->isSeparator() || !action->isVisible()) continue;
        QString title = titleOf(*action);
        if (action->menu()) {
            // A submenu is replaced by its own items, each with the path before it, so an empty
            // one adds nothing.
            for (auto& inner : itemsOf(*action->menu())) items += title + " > " + inner;
            continue;
        }
        QStringList state;
        if (!action->isEnabled()) state += "disabled";
        if (action->isChecked()) state += "checked";
        if (QString keys = action->text().section(u'\t', 1); !keys.isEmpty()) state += keys;
        items += state.isEmpty() ? title : title + "   [" + state.join(", ") + ']';
    }
    return items;
}

}  // namespace qorv::drive
