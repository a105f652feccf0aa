/*
 * Hands addresses, files, folders and commands to the desktop's programs. Addresses and folders
 * end at xdg-open, which may fail long after the call has returned true, so such failures are
 * posted to notOpened(). Selecting files goes over the session bus and falls back to opening their
 * folder. A fake that is set in fakes() takes the request before anything is launched. Waking is
 * told separately, by a watcher that the first call of woke() creates.
 */
#include "platform/desktop/desktop.h"

#include "platform/desktop/bus.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/input/drag.h"
#include "platform/processes/environment.h"
#include "platform/processes/process.h"
#include "platform/tasks/briefly.h"
#include "platform/tasks/timers.h"
#include "platform/testing/fakes.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <QAction>
#include <QApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QPointer>
#include <QUrl>
#include <QUrlQuery>

#include <cmath>

namespace qorv {

namespace {

using Ended = std::function<void(process::Exit, QByteArray errTail)>;

// True says only that the process was started; how it ended goes to `ended`. A missing program and
// a launch that throws Error both come back as false.
bool start(const QString& program, const QStringList& arguments, const QString& folder, Ended ended = {}) {
    auto environment = processEnvironment();
    auto found = findExecutable(program, environment);
    if (!found) return false;
    try {
        process::launch({.program = *found, .args = arguments, .folder = folder, .environment = environment}, std::move(ended));
        return true;
    } catch (const Error&) {
        return false;
    }
}

QString problemOf(const process::Exit& exit, const QByteArray& errors) {
    if (exit.status == 3) return say("the desktop has no program for it", "桌面没有能打开它的程序");
    // Untrimmed, output that ends in a newline would have an empty last section, and the reason
    // would give way to the general message.
    const QString lastLine = trimmedText(errors).section(u'\n', -1);
    return lastLine.isEmpty() ? say("xdg-open has failed", "xdg-open 运行失败") : lastLine;
}

bool openByDesktop(const QString& addressOrPath) {
    if (auto& fake = fakes().open) return fake(addressOrPath);
    const auto tell = [addressOrPath](const QString& problem) {
        notOpened().post(fill(say("Could not open %1: %2", "无法打开 %1：%2"), shownPath(addressOrPath), problem));
    };
    // On some desktops xdg-open runs as long as the program that it has opened, whose own end is no news. What doesn't answer
    // on the session bus is given up after 25 seconds.
    const auto ended = [tell, begun = seconds()](const process::Exit& exit, const QByteArray& errors) {
        // A failure after 26 seconds is still told, since the bus may take 25 to give up. One
        // after 31 is taken for the end of the opened program.
        if (exit != process::Exit() && seconds() - begun < 30) tell(problemOf(exit, errors));
    };
    const bool started = start(QStringLiteral("xdg-open"), {addressOrPath}, {}, ended);
    if (!started) tell(say("xdg-open could not be started", "无法启动 xdg-open"));
    return started;
}

// Some mail programs attach local files that an address asks for.
void dropAttachments(QUrl& mail) {
    QUrlQuery query(mail), kept;
    // Of "subject=Hi&Attachment=/x" only "subject=Hi" is kept. The values stay encoded, so that a
    // "%26" within one does not turn into a separator.
    for (auto& [name, value] : query.queryItems(QUrl::FullyEncoded)) {
        if (!name.startsWith(QStringLiteral("attach"), Qt::CaseInsensitive)) kept.addQueryItem(name, value);
    }
    mail.setQuery(kept);
}

std::optional<QString> terminalProgram() {
    auto environment = processEnvironment();
    // The user's own choice comes first, then the system's default, then known names; the first
    // that is found wins. An unset TERMINAL gives an empty name, which the loop skips.
    QStringList names{qEnvironmentVariable("TERMINAL"), QStringLiteral("x-terminal-emulator")};
    for (auto* known : {"gnome-terminal", "konsole", "xfce4-terminal", "kitty", "alacritty", "foot", "wezterm", "xterm"}) {
        names += QString::fromLatin1(known);
    }
    for (auto& name : names) {
        if (name.isEmpty()) continue;
        if (auto found = findExecutable(name, environment)) return found;
    }
    return {};
}

// Without a bus that tells, a minute that took longer than a minute was slept through.
class WakeWatch : public QObject {
   public:
    WakeWatch() : QObject(qApp) {
        if (!hasSystemBus()) {
            ticking = every(std::chrono::minutes(1), std::chrono::seconds(5), [this] {
                // The two clocks drift apart only during sleep. If the difference was 100 and is
                // now 700, 600 seconds were slept through. The new difference is stored at each
                // tick, so a sleep is told once.
                double now = awakeAndAsleep() - seconds();
                if (now - std::exchange(slept, now) > 1) woke().post();
            });
            return;
        }
        // Without slots of our own: an action takes the signal's flag, which is true before and false after the sleep.
        auto* sleeping = new QAction(this);
        sleeping->setCheckable(true);
        // toggled() comes only when the state changes, so a false without a true before it posts
        // nothing.
        connect(sleeping, &QAction::toggled, this, [](bool sleeps) {
            if (!sleeps) woke().post();
        });
        QDBusConnection::systemBus().connect(QStringLiteral("org.freedesktop.login1"), QStringLiteral("/org/freedesktop/login1"),
                                             QStringLiteral("org.freedesktop.login1.Manager"), QStringLiteral("PrepareForSleep"),
                                             sleeping, SLOT(setChecked(bool)));
    }

   private:
    Timer ticking;
    // Set before the constructor's body runs, so sleep from before the watch began is not
    // reported.
    double slept = awakeAndAsleep() - seconds();
};

}  // namespace

bool openAddress(const QString& address) {
    QUrl url(trim(address).toString(), QUrl::StrictMode);
    QString scheme = url.scheme().toLower();
    // A plain path has no scheme and is refused here, as is a file: address.
    if (!url.isValid() || !(scheme == u"http" || scheme == u"https" || scheme == u"mailto")) return false;
    if (scheme == u"mailto") dropAttachments(url);
    return openByDesktop(QString::fromLatin1(url.toEncoded()));
}

bool showInFileManager(const QStringList& paths) {
    const auto there = briefly([paths] {
        QStringList existing = paths;
        existing.removeIf([](const QString& path) { return !files::info(path); });
        return existing;
    });
    // If briefly() brings no answer, all paths count as existing and showing them is still tried.
    const QStringList existing = there.value_or(paths);
    if (existing.isEmpty()) return !paths.isEmpty() && openFolder(parentPath(paths[0]));
    if (auto& fake = fakes().open) return fake(existing.join(u'\n'));
    if (!hasSessionBus()) return openFolder(parentPath(existing[0]));
    auto message = QDBusMessage::createMethodCall(QStringLiteral("org.freedesktop.FileManager1"),
                                                  QStringLiteral("/org/freedesktop/FileManager1"),
                                                  QStringLiteral("org.freedesktop.FileManager1"), QStringLiteral("ShowItems"));
    message.setArguments({fileAddresses(existing), QString()});
    auto* answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(message), qApp);
    // The caller has already been told true, so an error can only be made good here, by opening
    // the first file's folder.
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, qApp, [answer, folder = parentPath(existing[0])] {
        answer->deleteLater();
        if (answer->isError()) openFolder(folder);
    });
    return true;
}

bool openFolder(const QString& path) {
    // No answer in time counts as a folder. A path known to be something else is refused, since
    // xdg-open would start the program for that file.
    return briefly([path] { return files::isFolder(path); }).value_or(true) && openByDesktop(path);
}

bool openTerminal(const QString& folder) {
    if (auto& fake = fakes().open) return fake(folder);
    const auto terminal = terminalProgram();
    if (terminal && launchProgram(*terminal, {}, folder)) return true;
    notOpened().post(say("No terminal program could be started", "无法启动任何终端程序"));
    return false;
}

// Each word stays an argument of its own: {"vi", "a b"} is passed as -e, vi and "a b", without
// quoting.
bool runInTerminal(const QStringList& command) {
    // The only one whose way to take a command is certain.
    return launchProgram(QStringLiteral("x-terminal-emulator"), QStringList(QStringLiteral("-e")) + command);
}

bool launchProgram(const QString& program, const QStringList& arguments, const QString& folder) {
    if (auto& fake = fakes().open) return fake((QStringList(program) + arguments).join(u' '));
    return start(program, arguments, folder);
}

void beep() {
    if (auto& fake = fakes().beep) return fake();
    QApplication::beep();
}

int memoryInMegabytes() {
    qint64 kilobytes = 0;
    QByteArray status = files::read(QStringLiteral("/proc/self/status"), 1 << 16).bytes;
    for (QByteArrayView line : byteLines(status)) {
        // Counts the process's own memory, resident or swapped out, but not pages mapped from
        // files. Both lines are in kB: 2048 and 512 make 2560, which is 2.5 MB and rounds to 3.
        if (!line.startsWith("RssAnon:") && !line.startsWith("VmSwap:")) continue;
        auto words = line.toByteArray().simplified().split(' ');
        kilobytes += words.value(1).toLongLong();
    }
    return int(std::lround(kilobytes / 1024.0));
}

Signal<const QString&>& notOpened() {
    static Signal<const QString&> signal;
    return signal;
}

Signal<>& woke() {
    static Signal<> signal;
    static QPointer<WakeWatch> watch;
    // The watch is a child of qApp and goes with it, which clears the QPointer. A call before qApp
    // exists returns the signal without a watch; a later call has to create it.
    if (!watch && qApp) watch = new WakeWatch;
    return signal;
}

}  // namespace qorv
