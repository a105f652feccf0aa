// An input method that answers some keys at once, others later, and some never.

#include "platform/input/keysinorder.h"

#include "platform/input/input.h"
#include "platform/testing/fakes.h"
#include "platform/testing/robot.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "support/application.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusServer>
#include <QDBusVirtualObject>
#include <QKeyEvent>

#include <QtGui/qpa/qwindowsysteminterface.h>

#include <gtest/gtest.h>

namespace qorv {
namespace {

using test::waitFor;

// Collects the text of key presses in the order of their arrival, so order and losses show in one
// string. It needs a focus policy to receive keys at all.
struct Letters : QWidget {
    QString typed;
    Letters() { setFocusPolicy(Qt::StrongFocus); }
    void keyPressEvent(QKeyEvent* press) override { typed += press->text(); }
};

struct Deaf : QDBusVirtualObject {                  // takes calls and says nothing
    QString introspect(const QString&) const override { return {}; }
    // True claims the call as handled, so the bus sends no error in reply and the caller goes on
    // waiting.
    bool handleMessage(const QDBusMessage&, const QDBusConnection&) override { return true; }
};

struct Method : QPlatformInputContext {
    Deaf deaf;
    QDBusServer bus;
    QDBusMessage question = QDBusMessage::createMethodCall("a.b", "/", "a.b", "Ask");

    // Letters get a reply that is already complete and says whether the method keeps the key: true
    // for capitals, false for small ones. A question mark goes over a real connection to the deaf
    // object and stays unanswered.
    QDBusPendingCall call(QChar letter) {
        if (letter != '?') return QDBusPendingCall::fromCompletedCall(question.createReply(letter.isUpper()));
        return QDBusConnection::connectToPeer(bus.address(), "deaf").asyncCall(question);
    }
    Method() {
        // Without an object at this path the question would fail at once instead of hanging.
        connect(&bus, &QDBusServer::newConnection, this, [this](QDBusConnection connection) {
            connection.registerVirtualObject("/", &deaf);
        });
    }
    // Has to be set before anything leads to commit or reset, which write through it.
    QStringList* told = nullptr;
    void commit() override { *told << "commit"; }
    void reset() override { *told << "reset"; }
    bool filterEvent(const QEvent* event) override {
        const QChar letter = static_cast<const QKeyEvent*>(event)->text().front();
        if (letter.isDigit()) return false;        // answered at once
        // The key counts as taken for now; the reply decides later whether it is typed after all.
        new QDBusPendingCallWatcher(call(letter), this);
        return true;
    }
};

TEST(KeysInOrder, KeepsThemWhenAnInputMethodAnswersSomeLaterOrNever) {
    test::application();
    const FakesScope fakes;
    FakeClock clock;
    Window window({.size = {200, 100}, .leastSize = {100, 100}});
    auto* letters = new Letters;
    window.setContent(letters);
    window.bringForward();
    ASSERT_TRUE(waitFor([&] { return window.isActiveWindow(); }));
    giveFocus(letters);

    OrderedInputContext context(std::make_unique<Method>());
    // Plays the part of the platform: each key is offered to the context first and goes on to the
    // window only if the context lets it pass.
    const auto type = [&](const QString& text) {
        for (const QChar letter : text) {
            QKeyEvent press(QEvent::KeyPress, letter.toUpper().unicode(), {}, QString(letter));
            if (!context.filterEvent(&press))
                QWindowSystemInterface::handleExtendedKeyEvent(window.windowHandle(), QEvent::KeyPress, press.key(), {}, 0, 0, 0,
                                                               press.text());
        }
    };
    type("a1bX2c3");
    // The digits are answered at once but must not overtake the letters before them. X is missing
    // because the method kept it.
    EXPECT_TRUE(waitFor([&] { return letters->typed == "a1b2c3"; })) << letters->typed.toStdString();
    type("?d4");
    // The unanswered question mark holds back d and 4 as well, though both have their answers.
    EXPECT_FALSE(waitFor([&] { return letters->typed != "a1b2c3"; }, std::chrono::milliseconds(50)));
    // Once this much time has passed, the silent key is given up on and typed as it is, followed
    // by those behind it.
    clock.advance(std::chrono::seconds(1));
    EXPECT_TRUE(waitFor([&] { return letters->typed == "a1b2c3?d4"; })) << letters->typed.toStdString();
    type("e");
    EXPECT_TRUE(waitFor([&] { return letters->typed.endsWith("?d4e"); }));
}

// While it composes in a window of its own, nothing stands in the field either: only the end of both may reset it.
TEST(KeysInOrder, LetAnInputMethodForgetWhatWasCancelledWhenTheKeyboardLeaves) {
    test::application();
    // Composing is a state outside this test, so one left over from elsewhere would spoil the
    // result.
    ASSERT_FALSE(isComposing());
    Window window({.size = {200, 100}, .leastSize = {100, 100}});
    auto* letters = new Letters;
    // A plain widget gets input method events only with this attribute.
    letters->setAttribute(Qt::WA_InputMethodEnabled);
    window.setContent(letters);
    window.bringForward();
    ASSERT_TRUE(waitFor([&] { return window.isActiveWindow(); }));
    giveFocus(letters);

    QStringList told;
    auto method = std::make_unique<Method>();
    // The pointer has to be set before the method moves into the context.
    method->told = &told;
    OrderedInputContext context(std::move(method));
    robot::compose(u"ni"_qs);
    context.commit();
    robot::compose({});
    // While text is being composed, a commit is passed on as it is and must not bring a reset.
    EXPECT_EQ(told, QStringList("commit"));
    context.commit();
    // Nothing is composed any more, so the second commit reaches the method as a reset alone.
    EXPECT_EQ(told, QStringList({"commit", "reset"}));
}

}  // namespace
}  // namespace qorv
