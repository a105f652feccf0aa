/*
 * Works out whether the program looks light or dark, and colours Qt's own widgets to match. A
 * setting other than System wins; else the answer comes from the desktop portal over D-Bus, or
 * from the palette found at the start. The portal is asked once with a short wait, then again
 * without blocking, and anew after each SettingChanged signal. Changes go out through one shared
 * signal, which carries no value: listeners call `appearance` again.
 */
#include "platform/windows/appearance.h"

#include "platform/desktop/bus.h"
#include "platform/testing/fakes.h"

#include <QApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusVariant>
#include <QPalette>
#include <QPointer>
#include <QTimer>

namespace qorv {

namespace {

constexpr auto portal = "org.freedesktop.portal.Desktop", portalPath = "/org/freedesktop/portal/desktop",
               settings = "org.freedesktop.portal.Settings";

// What the desktop wants, asked through its portal; without one the palette that the program was started with tells.
class DesktopAppearance : public QObject {
   public:
    // `atStart` is declared before `current` and so is ready to be copied into it. As a child of
    // the application, the object goes when that does.
    DesktopAppearance() : QObject(qApp), atStart(ofPalette()), current(atStart) {
        if (!hasSessionBus()) return;
        // The first answer is waited for, or a window would open light and turn dark. A portal that is running takes a
        // millisecond; one that has to be started answers later.
        take(QDBusConnection::sessionBus().call(question(false), QDBus::Block, 50));
        // Asks again without blocking, now allowing the portal to be started. If the first answer
        // came in time and still holds, this one changes nothing and posts nothing.
        ask();
        // Without slots of our own: a timer's `start` takes any signal.
        auto* heard = new QTimer(this);
        // With its interval of zero it fires on the next pass of the event loop; signals that
        // arrive before that share one question.
        heard->setSingleShot(true);
        connect(heard, &QTimer::timeout, this, &DesktopAppearance::ask);
        QDBusConnection::sessionBus().connect(portal, portalPath, settings, QStringLiteral("SettingChanged"),
                                              heard, SLOT(start()));
    }

    const Appearance atStart;
    Appearance current;

   private:
    static Appearance ofPalette() {
        QPalette palette = QGuiApplication::palette();
        // Text lighter than its ground means dark: a window of lightness 40 with text of 230 gives
        // Dark. Equal values give Light.
        return palette.color(QPalette::Window).lightness() < palette.color(QPalette::WindowText).lightness() ? Appearance::Dark
                                                                                                            : Appearance::Light;
    }
    static QDBusMessage question(bool mayStart) {
        auto message = QDBusMessage::createMethodCall(portal, portalPath, settings, QStringLiteral("Read"));
        message.setArguments({QStringLiteral("org.freedesktop.appearance"), QStringLiteral("color-scheme")});
        // The blocking question must not start the service, or the wait would include its launch.
        message.setAutoStartService(mayStart);
        return message;
    }
    void ask() {
        auto* answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(question(true)), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
            answer->deleteLater();
            if (take(answer->reply())) appearanceChanged().post();
        });
    }
    bool take(const QDBusMessage& answer) {        // whether it changes anything
        // An error, a timeout or an empty reply keeps the last known value.
        if (answer.type() != QDBusMessage::ReplyMessage || answer.arguments().isEmpty()) return false;
        // The value can come as a variant within a variant, so it is unwrapped until something
        // plain is left.
        QVariant value = answer.arguments()[0];
        while (value.canConvert<QDBusVariant>()) value = value.value<QDBusVariant>().variant();
        uint scheme = value.toUInt();
        // 1 is dark and 2 is light. Other numbers, and a value that is no number (read as 0), fall
        // back to the palette of the start.
        auto wished = scheme == 1 ? Appearance::Dark : scheme == 2 ? Appearance::Light : atStart;
        return std::exchange(current, wished) != wished;
    }
};

DesktopAppearance& desktop() {
    static QPointer<DesktopAppearance> only;
    // The pointer clears itself when the application deletes the object, so a later application in
    // the same process gets a new one.
    if (!only) only = new DesktopAppearance;
    return *only;
}

Appearance chosen = Appearance::System;

}  // namespace

void setAppearance(Appearance now) {
    // What counts is the result, not the setting: going from System to Dark on a dark desktop
    // posts nothing.
    auto before = appearance();
    chosen = now;
    if (appearance() != before) appearanceChanged().post();
}

Appearance appearance() {
    if (chosen != Appearance::System) return chosen;
    // The argument of `value_or` is evaluated even when a fake is set, so `desktop()` is created
    // either way.
    return fakes().desktopAppearance.value_or(desktop().current);
}

Signal<>& appearanceChanged() {
    static Signal<> changed;
    return changed;
}

void setWidgetColors(const WidgetColors& colors) {
    desktop();                                     // reads the palette of the start before it goes
    QPalette palette(colors.window);
    palette.setColor(QPalette::Window, colors.window);
    palette.setColor(QPalette::Base, colors.field);
    palette.setColor(QPalette::AlternateBase, colors.window);
    palette.setColor(QPalette::Button, colors.window);
    for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) {
        palette.setColor(role, colors.text);
        // Must follow the line above, which sets the role for all groups, the disabled one
        // included.
        palette.setColor(QPalette::Disabled, role, colors.secondary);
    }
    palette.setColor(QPalette::PlaceholderText, colors.secondary);
    palette.setColor(QPalette::Highlight, colors.accent);
    palette.setColor(QPalette::HighlightedText, colors.onAccent);
    palette.setColor(QPalette::Link, colors.accent);
    palette.setColor(QPalette::ToolTipBase, colors.field);
    palette.setColor(QPalette::ToolTipText, colors.text);
    palette.setColor(QPalette::Mid, colors.border);
    QApplication::setPalette(palette);
    // Changed after the general palette has been set, so only menus get this ground; text fields
    // keep `field`.
    palette.setColor(QPalette::Base, colors.window);           // the ground of a menu
    QApplication::setPalette(palette, "QMenu");
}

}  // namespace qorv
