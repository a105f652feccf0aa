#include "platform/style.h"

#include "platform/shapes.h"

#include <QAction>
#include <QMenu>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOptionMenuItem>

namespace qorv {

namespace {

constexpr const char* destructive = "destructive";

// "»", for the menus that find no room in a bar.
QIcon moreIcon() {
    QPixmap picture(32, 32);
    picture.setDevicePixelRatio(2);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(pen(tones::grey.light, 1.5));
    for (int x : {4, 8}) painter.drawPolyline(QPolygonF({QPointF(x, 4), QPointF(x + 4, 8), QPointF(x, 12)}));
    return picture;
}

class Style : public QProxyStyle {
   public:
    Style() : QProxyStyle(QStringLiteral("Fusion")) {}

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* result) const override {
        if (hint == SH_ToolTip_WakeUpDelay) return 600;
        return QProxyStyle::styleHint(hint, option, widget, result);
    }

    // Every menu bar asks for this one. Qt would read it from a file, and load all its image formats for that: a fifth of our start.
    QIcon standardIcon(StandardPixmap which, const QStyleOption* option, const QWidget* widget) const override {
        return which == SP_ToolBarHorizontalExtensionButton ? moreIcon() : QProxyStyle::standardIcon(which, option, widget);
    }

    // Fusion's own line is darker than the menu, and so cannot be seen in a dark window.
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override {
        if (element != PE_FrameMenu) return QProxyStyle::drawPrimitive(element, option, painter, widget);
        painter->setPen(option->palette.color(QPalette::Mid));
        painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
    }

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override {
        auto* menu = element == CE_MenuItem ? qobject_cast<const QMenu*>(widget) : nullptr;
        QAction* action = menu ? menu->actionAt(option->rect.center()) : nullptr;
        if (!action || !action->isEnabled() || !action->property(destructive).toBool()) {
            return QProxyStyle::drawControl(element, option, painter, widget);
        }
        QStyleOptionMenuItem red = *qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        bool dark = red.palette.color(QPalette::Window).lightness() < 128;
        for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) red.palette.setColor(role, tones::red.in(dark));
        QProxyStyle::drawControl(element, &red, painter, widget);
    }
};

}  // namespace

QStyle* newStyle() { return new Style; }

void markDestructive(QAction& action, bool is) { action.setProperty(destructive, is); }

}  // namespace qorv
