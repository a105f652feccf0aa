#include "platform/style.h"

#include "platform/shapes.h"

#include <QAction>
#include <QMenu>
#include <QProxyStyle>
#include <QStyleOptionMenuItem>

namespace qorv {

namespace {

constexpr const char* destructive = "destructive";

class Style : public QProxyStyle {
   public:
    Style() : QProxyStyle(QStringLiteral("Fusion")) {}

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* result) const override {
        if (hint == SH_ToolTip_WakeUpDelay) return 600;
        return QProxyStyle::styleHint(hint, option, widget, result);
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
