/*
 * Runs the lines of standard input one after the other. A thread of its own reads them and hands
 * each to the main thread, where read() queues it, next() turns it into an attempt, and attempt()
 * repeats it by timer until it succeeds or its limit has passed. The rest of the state is touched
 * on the main thread alone.
 */
#include "Script.h"

#include "Screen.h"
#include "platform/tasks/error.h"
#include "platform/windows/window.h"

#include <QApplication>

#include <iostream>
#include <thread>

namespace qorv::drive {

namespace {

// Seldom when it takes long: the application is left alone while nothing happens.
std::chrono::milliseconds untilNextAttempt(double waited) {
    // Grows with the time waited: 5 ms at first, 100 ms after one second, 200 ms from two seconds
    // on.
    return std::chrono::milliseconds(std::clamp(int(waited * 100), 5, 200));
}

constexpr std::chrono::seconds quitLimit{10};

void say(const QString& text) { std::cerr << text.toStdString() << std::endl; }

}  // namespace

void Script::start() {
    // getline() blocks, so it must not run on the main thread. The thread is detached and holds
    // `this`, so the Script has to outlive the reading.
    std::thread([this] {
        std::string line;
        while (std::getline(std::cin, line)) onMain([this, text = QString::fromStdString(line)] { read(text); });
        onMain([this] { read({}); });
    }).detach();
}

void Script::read(std::optional<QString> text) {
    if (text) waiting += *text;
    complete |= !text;
    if (!current && !failed) next();
}

void Script::next() {
    current.reset();
    if (!waiting.isEmpty()) {
        number++;
        QString text = waiting.takeFirst().trimmed();
        // Skipped lines count in `number` but do not replace `line`, so a comment after `quit`
        // leaves it the last command.
        if (text.isEmpty() || text.startsWith(u'#')) return next();
        line = text;
        try {
            current = attemptOf(line);
        } catch (const Error& error) {
            return fail(error.text);
        }
        began = seconds();
        timer = after(pause, [this] { attempt(); });
    } else if (complete && line == u"quit") {
        timer = after(quitLimit, [this] {
            tell("the application goes on running");
            giveUp();
        });
    } else if (complete) {
        finished = true;
        QCoreApplication::exit();
    }
}

void Script::attempt() {
    try {
        current->make();
    } catch (const NotYet& missing) {
        double waited = seconds() - began;
        // Checked after a try, so even a limit of 0 allows one.
        if (waited > current->limit) return fail(missing.reason);
        timer = after(untilNextAttempt(waited), [this] { attempt(); });
        return;
    } catch (const Error& error) {
        return fail(error.text);
    }
    next();
}

void Script::fail(const QString& reason) {
    tell(reason);
    goesOn ? next() : giveUp();
}

void Script::tell(const QString& reason) const { say(QStringLiteral("line %1: %2: %3").arg(number).arg(line, reason)); }

void Script::giveUp() {
    if (auto* window = keyWindow()) {
        QString file = QStringLiteral("/tmp/qorvel-drive-%1.png").arg(QCoreApplication::applicationPid());
        if (Screen(*window).picture().save(file)) say("The window as it was: " + file);
    }
    // Keeps read() from starting lines that still come in.
    failed = true;
    QCoreApplication::exit();
}

int Script::status() const {
    if (failed) return 1;
    // After `quit` the application may end before next() could set `finished`, so that counts as
    // success if no line is left.
    if (finished || (line == u"quit" && waiting.isEmpty())) return 0;
    say("The application has ended before the script");
    return 1;
}

}  // namespace qorv::drive
