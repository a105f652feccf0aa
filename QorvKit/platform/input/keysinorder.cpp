/*
 * Puts a queue between the keyboard and Qt's own ibus input context. Before the application object
 * exists, a static plugin is registered under a name of its own and the environment variable is
 * pointed at it, so Qt creates the wrapper, which creates the real context. Each key is offered to
 * that context; one that is answered later waits in the list, and those typed after it wait behind
 * it. Answers and a timeout only mark the keys, and a single place sends them on from the front.
 */
#include "platform/input/keysinorder.h"

#include "platform/input/input.h"

#include <QCborArray>
#include <QCborMap>
#include <QCursor>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QWindow>
#include <QtPlugin>

#include <QtCore/private/qplugin_p.h>
#include <QtGui/qpa/qplatforminputcontextfactory_p.h>
#include <QtGui/qpa/qplatforminputcontextplugin_p.h>
#include <QtGui/qpa/qwindowsysteminterface.h>

#include <utility>

namespace qorv {

namespace {

constexpr const char *variable = "QT_IM_MODULE", *ibus = "ibus", *orderedIBus = "ibus-in-order";
constexpr std::chrono::seconds longestSilence(1);

struct Plugin : QPlatformInputContextPlugin {
    QPlatformInputContext* create(const QString&, const QStringList&) override {
        // Asks by the real name, so this does not lead back to this plugin. Null is passed on when
        // there is no such context.
        std::unique_ptr<QPlatformInputContext> method(QPlatformInputContextFactory::create(ibus));
        return method ? new OrderedInputContext(std::move(method)) : nullptr;
    }
};

// What Qt's own tool writes for a plugin.
const QByteArray& description() {
    // The metadata object is handed only an address and a size, so the bytes have to outlive the
    // call.
    static const QByteArray bytes = [] {
        const QPluginMetaData::Header header;
        const QCborMap about{{int(QtPluginMetaDataKeys::IID), QPlatformInputContextFactoryInterface_iid},
                             {int(QtPluginMetaDataKeys::ClassName), "OrderedInputContext"},
                             {int(QtPluginMetaDataKeys::MetaData), QCborMap{{"Keys", QCborArray{orderedIBus}}}}};
        return QByteArray(reinterpret_cast<const char*>(&header), sizeof header) + about.toCborValue().toCbor();
    }();
    return bytes;
}

QObject* plugin() {
    static auto& only = *new Plugin;
    return &only;
}

}  // namespace

KeysInOrder::KeysInOrder() : isAsked(qgetenv(variable) == ibus) {
    if (!isAsked) return;
    qRegisterStaticPluginFunction(QStaticPlugin(plugin, [] {
        return QPluginMetaData{description().constData(), size_t(description().size())};
    }));
    qputenv(variable, orderedIBus);
}

KeysInOrder::~KeysInOrder() {
    if (isAsked) qputenv(variable, ibus);          // for the programs in our terminals
}

OrderedInputContext::OrderedInputContext(std::unique_ptr<QPlatformInputContext> method) : method(std::move(method)) {}

bool OrderedInputContext::filterEvent(const QEvent* event) {
    // The plugin waits for each answer in a child of its own, and would hand on the key itself.
    const auto owed = [this] { return method->findChildren<QDBusPendingCallWatcher*>(QString(), Qt::FindDirectChildrenOnly); };
    const auto before = owed().size();
    // After a timeout keys go straight through while old questions are still open. Once none is
    // left, ibus is asked again.
    if (isSilent && before > 0) return false;
    isSilent = false;
    const bool isTaken = method->filterEvent(event);
    const auto now = owed();
    QDBusPendingCallWatcher* later = now.size() > before ? now.last() : nullptr;
    // A key that is settled at once may skip the list if it types nothing or nobody is ahead of
    // it.
    if (!later && (isTaken || waiting.empty())) return isTaken;

    const std::shared_ptr<QKeyEvent> key(static_cast<const QKeyEvent*>(event)->clone());
    // With "a" still unanswered and "b" settled at once, "b" enters as Typed and goes out after
    // "a". The window is noted now, because the focus may have moved by then.
    waiting.push_back({key, QGuiApplication::focusWindow(), later ? Answer::None : Answer::Typed});
    if (!later) return true;
    later->disconnect(method.get());
    connect(later, &QDBusPendingCallWatcher::finished, this, [this, key](QDBusPendingCallWatcher* call) {
        call->deleteLater();
        // An error or an empty reply counts as not taken, so the letter is typed and not lost.
        const bool isTaken = !call->isError() && call->reply().arguments().value(0).toBool();
        answered(key, isTaken ? Answer::Taken : Answer::Typed);
    });
    // A running timer is left alone, or steady typing would put off the timeout for ever.
    if (!patience.running()) expectAnswer();
    return true;
}

// The plugin remembers a text that its user has cancelled, and would type it in now.
void OrderedInputContext::commit() { isComposing() ? method->commit() : method->reset(); }

void OrderedInputContext::expectAnswer() {
    patience = after(longestSilence, [this] {
        isSilent = true;
        for (Key& key : waiting)
            if (key.answer == Answer::None) key.answer = Answer::Typed;
        handOn();
    });
}

void OrderedInputContext::answered(const std::shared_ptr<QKeyEvent>& press, Answer answer) {
    // A key that the timeout has already sent on is no longer in the list, so its late answer
    // changes nothing.
    for (Key& key : waiting)
        if (key.press == press) key.answer = answer;
    // Any answer starts the second anew. This comes before `handOn`, which stops the timer when
    // the list is empty; the other way round it would run on and declare ibus silent with nothing
    // asked.
    expectAnswer();
    handOn();
}

void OrderedInputContext::handOn() {
    while (!waiting.empty() && waiting.front().answer != Answer::None) {
        const Key key = waiting.front();
        // Removed before it is sent, since delivery can run code that leads back here.
        waiting.pop_front();
        if (key.answer == Answer::Taken || !key.window) continue;
        const QKeyEvent& press = *key.press;
        QWindowSystemInterface::handleExtendedKeyEvent(key.window, ulong(press.timestamp()), press.type(), press.key(),
                                                       press.modifiers(), press.nativeScanCode(), press.nativeVirtualKey(),
                                                       press.nativeModifiers(), press.text(), press.isAutoRepeat());
        // The key was reported as filtered when it arrived, so its context menu has to be
        // requested here as well.
        if (press.type() == QEvent::KeyPress && press.key() == Qt::Key_Menu) {
            const QPoint place = QCursor::pos();
            QWindowSystemInterface::handleContextMenuEvent(key.window, false, key.window->mapFromGlobal(place), place,
                                                           press.modifiers());
        }
        QWindowSystemInterface::flushWindowSystemEvents();     // or the next word of the input method would overtake it
    }
    if (waiting.empty()) patience = {};
}

}  // namespace qorv
