/*
 * Gives Qt's own widgets their look by wrapping the Fusion style and overriding a few of its
 * answers and paintings; whatever an override does not handle goes on to the base. Qt calls in
 * through the virtual methods, which send menu items, ticks and open menu bar titles to private
 * helpers. Those change a copy of the option and mostly let the base paint the rest. Scroll bar
 * geometry is worked out in one place, and painting asks for it there. A property set on an action
 * decides whether its item is painted red.
 */
#include "platform/windows/style.h"

#include "platform/drawing/shapes.h"

#include <QAction>
#include <QApplication>
#include <QMenu>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOptionMenuItem>

#include <algorithm>

namespace qorv {

namespace {

// Name of the dynamic property that links `markDestructive` with `drawItem`; an action that never
// got it reads as false.
constexpr const char* destructive = "destructive";

// "»", for the menus that find no room in a bar.
QIcon moreIcon() {
    // 32 pixels at ratio 2 make a picture of 16 by 16 points, and the coordinates below count in
    // those points.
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
        if (hint == SH_Menu_Scrollable) return true;         // else a tall one goes on beyond the side of the screen
        return QProxyStyle::styleHint(hint, option, widget, result);
    }

    // Every menu bar asks for this one. Qt would read it from a file, and load all its image formats for
    // that: a fifth of our start.
    QIcon standardIcon(StandardPixmap which, const QStyleOption* option, const QWidget* widget) const override {
        return which == SP_ToolBarHorizontalExtensionButton ? moreIcon() : QProxyStyle::standardIcon(which, option, widget);
    }

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        switch (metric) {
            case PM_MenuHMargin:
            case PM_MenuVMargin: return 4;
            case PM_ToolTipLabelFrameWidth: return 5;
            case PM_ScrollBarExtent: return 12;
            default: return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    // Scroll bars look like those of painted lists: a thumb without a track or buttons.
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override {
        auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (control != CC_ScrollBar || !bar) return QProxyStyle::subControlRect(control, option, part, widget);
        const bool isUpright = bar->orientation == Qt::Vertical;
        const int length = isUpright ? bar->rect.height() : bar->rect.width();
        // With a page of 100 and values from 0 to 300, 100 / 400 shows a quarter, so a bar of 200
        // gets a thumb of 50. `max` keeps an empty range with no page from dividing by zero.
        const double shown = double(bar->pageStep) / std::max(1, bar->maximum - bar->minimum + bar->pageStep);
        // At least 24 so that it can be grabbed, but never longer than the bar itself: one of 10
        // gets a thumb of 10.
        const int thumb = std::min(length, std::max(24, int(length * shown)));
        // The thumb's start moves only over what the thumb leaves free, so its end cannot pass the
        // end of the bar.
        const int at = sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - thumb, bar->upsideDown);
        const auto between = [&](int from, int to) {
            return isUpright ? QRect(0, from, bar->rect.width(), to - from) : QRect(from, 0, to - from, bar->rect.height());
        };
        switch (part) {
            case SC_ScrollBarGroove: return between(0, length);
            case SC_ScrollBarSlider: return between(at, at + thumb);
            case SC_ScrollBarSubPage: return between(0, at);
            case SC_ScrollBarAddPage: return between(at + thumb, length);
            // The arrow buttons get no room; the pages before and behind the thumb fill the rest
            // of the length.
            default: return {};
        }
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override {
        if (control != CC_ScrollBar) return QProxyStyle::drawComplexControl(control, option, painter, widget);
        const QRect thumb = subControlRect(control, option, SC_ScrollBarSlider, widget);
        // Painted 3 narrower on each side than the part that takes the mouse: of a bar 12 wide, 6
        // are seen.
        fillShape(*painter, thumb.adjusted(3, 3, -3, -3), Shape::Capsule, QColor(128, 128, 128, 160));
    }

    // Fusion's own lines are darker than what they surround, and so cannot be seen in a dark window.
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override {
        const auto& colors = option->palette;
        if (element == PE_IndicatorCheckBox || element == PE_IndicatorRadioButton) return drawTick(*option, *painter);
        bool isTip = element == PE_PanelTipLabel, isFrame = element == PE_FrameMenu;
        // The tip and the menu frame are painted here entirely; a menu's panel gets the border on
        // top of what the base paints, and other elements leave below without one.
        if (isTip) painter->fillRect(option->rect, colors.color(QPalette::ToolTipBase));
        else if (!isFrame) QProxyStyle::drawPrimitive(element, option, painter, widget);
        if (!isTip && !isFrame && element != PE_PanelMenu) return;
        drawBorder(*painter, option->rect, {}, blended(faded(colors.color(QPalette::Text), 0.25), colors.color(QPalette::Base)));
    }

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override {
        auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        if (element == CE_MenuItem && item) return drawItem(*item, *painter, widget);
        if (element == CE_MenuBarItem && item && item->state & State_Selected) return drawOpenMenu(*item, *painter);
        QProxyStyle::drawControl(element, option, painter, widget);
    }

   private:
    void drawItem(QStyleOptionMenuItem item, QPainter& painter, const QWidget* widget) const {
        if (item.menuItemType == QStyleOptionMenuItem::Separator) {
            QRectF line(item.rect.left() + 8, item.rect.center().y(), item.rect.width() - 16, 1);
            return painter.fillRect(line, faded(item.palette.color(QPalette::Text), 0.12));
        }
        auto* menu = qobject_cast<const QMenu*>(widget);
        // The option does not say which action it belongs to, so the menu is asked what lies at
        // the item's middle.
        auto* action = menu ? menu->actionAt(item.rect.center()) : nullptr;
        bool isEnabled = item.state & State_Enabled, isDark = item.palette.color(QPalette::Window).lightness() < 128;
        // Stays invalid for an ordinary item, which then keeps its palette. Selection comes before
        // red, and a disabled item gets neither.
        QColor text;
        if (isEnabled && item.state & State_Selected) {
            fillShape(painter, item.rect, 5, item.palette.color(QPalette::Highlight));
            text = item.palette.color(QPalette::HighlightedText);
        } else if (isEnabled && action && action->property(destructive).toBool()) {
            text = tones::red.in(isDark);
        }
        // Otherwise the base would paint its own highlight over the rounded one. It therefore no
        // longer knows to change the text colour, which the palette has to bring instead.
        item.state &= ~State_Selected;
        if (text.isValid()) {
            for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) item.palette.setColor(role, text);
        }
        QProxyStyle::drawControl(CE_MenuItem, &item, &painter, widget);
    }

    // Only menus have any: the boxes of our own lists are painted elsewhere.
    static void drawTick(const QStyleOption& option, QPainter& painter) {
        if (!(option.state & State_On)) return;
        const QPointF middle = QRectF(option.rect).center();
        // The painter goes on to be used by the caller, so pen and antialiasing must be put back.
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(pen(option.palette.color(QPalette::Text), 1.5));
        painter.drawPolyline(QPolygonF({middle + QPointF(-4, 0), middle + QPointF(-1, 3), middle + QPointF(4, -3.5)}));
        painter.restore();
    }

    void drawOpenMenu(QStyleOptionMenuItem item, QPainter& painter) const {
        // Without these the base would paint its own look of an open menu.
        item.state &= ~(State_Selected | State_Sunken);
        QProxyStyle::drawControl(CE_MenuBarItem, &item, &painter);       // the bar's own colour behind it
        fillShape(painter, item.rect.adjusted(0, 1, 0, -2), 5, faded(item.palette.color(QPalette::ButtonText), 0.14));
        int alignment = Qt::AlignCenter | Qt::TextShowMnemonic | Qt::TextSingleLine;
        // The shape has just been laid over the title the base painted, so the title is painted
        // once more on top.
        drawItemText(&painter, item.rect.adjusted(0, 1, 0, -3), alignment, item.palette, true, item.text, QPalette::ButtonText);
    }
};

}  // namespace

// The caller owns it; `QApplication::setStyle` takes it over.
QStyle* newStyle() { return new Style; }

void markDestructive(QAction& action, bool is) { action.setProperty(destructive, is); }

}  // namespace qorv
