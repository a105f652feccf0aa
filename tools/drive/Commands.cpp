/*
 * Turns a script line into an Attempt: the first word picks a builder from the `commands` table,
 * which reads the remaining words at once and throws an Error for malformed ones. The closure it
 * returns looks for its window, text or menu anew on each try and throws NotYet while something is
 * missing. Since a closure may run many times, those with several steps keep their progress in
 * captured values. The commands share the chosen window, the answer for the next file panel and
 * the list of opened addresses; the last two come into play once fakeTheDesktop() has been called.
 */
#include "Commands.h"

#include "Screen.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/processes/process.h"
#include "platform/tasks/error.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"
#include "platform/tasks/until.h"
#include "platform/testing/fakes.h"
#include "platform/testing/robot.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "store/AppCommand.h"
#include "store/AppStore.h"
#include "store/LateDialogs.h"
#include "view/access.h"
#include "view/host.h"

#include <QAccessible>
#include <QAction>
#include <QApplication>
#include <QClipboard>
#include <QInputMethodQueryEvent>
#include <QMenu>
#include <QProcess>
#include <QRegularExpression>

#include <iostream>

namespace qorv::drive {

namespace {

void print(const QString& line) { std::cout << line.toStdString() << std::endl; }

// ---------------------------------------------------------------------------------------------------- Words of a line

// The rest of a line after the command: a text, in quotes if numbers follow it that could belong to it.
struct Words {
    QString rest;

    // Takes the number off the end together with the space before it: `Save 3` gives 3 and leaves
    // `Save`. In `"Save 3"` the closing quote stands last, so nothing is taken. Several numbers
    // come out in reverse order.
    std::optional<double> takeNumber() {
        static const QRegularExpression last(R"((?:^|\s+)(-?\d+(?:\.\d+)?)$)");
        auto found = last.match(rest);
        if (!found.hasMatch()) return {};
        rest.truncate(found.capturedStart());
        return found.captured(1).toDouble();
    }
    // Reads three forms: `@10,20` is a point, `OK @2` is the second "OK" with index 1, anything
    // else is a text with index 0. Call it after takeNumber(), which shortens `rest`.
    Target target() const {
        static const QRegularExpression point(R"(^@(-?\d+(?:\.\d+)?),(-?\d+(?:\.\d+)?)$)"), nth(R"(\s+@(\d+)$)");
        if (auto found = point.match(rest); found.hasMatch()) {
            return {.text = rest, .point = QPointF(found.captured(1).toDouble(), found.captured(2).toDouble())};
        }
        auto found = nth.match(rest);
        QString text = found.hasMatch() ? rest.left(found.capturedStart()) : rest;
        // The quotes go after the `@2` has been cut off, so `"Page 2" @2` works too.
        if (text.size() >= 2 && text.startsWith(u'"') && text.endsWith(u'"')) text = text.mid(1, text.size() - 2);
        if (text.isEmpty()) throw Error{"a text is missing"};
        return {.text = text.simplified(), .index = found.hasMatch() ? std::max(0, found.captured(1).toInt() - 1) : 0};
    }
};

// "Ctrl+Shift+K" in the notation of the keymap.
QString notationOf(const QString& keys) {
    // Looked up in lower case; a word that is not here, such as "K", stays as it was written.
    // "Ctrl+Shift+K" becomes "⌘⇧K".
    static const QHash<QString, QString> names{
        {"ctrl", "⌘"}, {"alt", "⌥"}, {"shift", "⇧"}, {"super", "⌃"}, {"return", "↩"}, {"enter", "↩"}, {"tab", "⇥"},
        {"escape", "⎋"}, {"esc", "⎋"}, {"backspace", "⌫"}, {"delete", "⌦"}, {"up", "↑"}, {"down", "↓"}, {"left", "←"},
        {"right", "→"}, {"home", "↖"}, {"end", "↘"}, {"pageup", "⇞"}, {"pagedown", "⇟"}, {"space", "Space"}};
    // With the lookahead "Ctrl++" splits into "Ctrl" and "+", and not into "Ctrl" alone.
    static const QRegularExpression plus(R"(\+(?=.))");          // the last one may be the key itself
    QString notation;
    for (auto& word : keys.split(plus, Qt::SkipEmptyParts)) notation += names.value(word.toLower(), word);
    if (!parseShortcut(notation)) throw Error{"there is no such key"};
    return notation;
}

// ---------------------------------------------------------------------------------------------------- The application

QPointer<Window> chosen;                           // by `window N`

// The chosen window counts as long as it exists and is visible; after that the key window takes
// over by itself. The QPointer turns null when the chosen one is destroyed.
Window& window() {
    Window* now = chosen && chosen->isVisible() ? chosen.data() : keyWindow();
    if (!now || !now->isVisible()) throw NotYet{"there is no window"};
    return *now;
}

Screen screen() { return Screen(window()); }

QWidget& focused() {
    auto* popup = QApplication::activePopupWidget();
    auto* widget = popup ? popup : QApplication::focusWidget();
    if (!widget) throw NotYet{"nothing has the keyboard"};
    return *widget;
}

// What keys are sent to: a menu, a panel or the window.
QWidget& keyTarget() {
    if (auto* popup = QApplication::activePopupWidget()) return *popup;
    if (auto* modal = QApplication::activeModalWidget()) return *modal;
    return window();
}

// Follows only() down from the root of the view tree as far as it leads, and asks there for the
// store. provided() returns an untyped pointer, so the typeid and the cast below have to name the
// same type.
AppStore& store() {
    auto* host = dynamic_cast<view::Host*>(window().content());
    auto* inside = host ? host->tree().root.get() : nullptr;
    while (auto* next = inside ? inside->only() : nullptr) inside = next;
    view::Mounting mounting(inside);               // asks for what the window's views are given
    auto* store = view::detail::provided(typeid(AppStore), false);
    if (!store) throw NotYet{"the window has no commands"};
    return *static_cast<AppStore*>(store);
}

// Nobody reads faster, and the window takes an earlier press for one that was meant for what lay below.
void expectReadable() {
    if (!store().lateDialogs->canBeRead()) throw NotYet{"a dialog has only just opened by itself"};
}

// What has moved away from under the pointer, since something came to stand above it, is looked for again.
Screen::Place pointAt(const Target& target) {
    // Moving the pointer can itself change what is shown, so the place is looked up a second time.
    // A Place compares widget and point, so any shift starts the attempt over.
    auto place = screen().placeOf(target);
    robot::move(place.widget, place.at);
    if (screen().placeOf(target) != place) throw NotYet{"it has moved"};
    expectReadable();
    return place;
}

// pointAt() throws before the button is pressed, so a try that ends there has not clicked yet and
// can be repeated.
void click(const Target& target, int count = 1, Qt::MouseButton button = Qt::LeftButton) {
    auto place = pointAt(target);
    robot::click(place.widget, place.at, count, {}, button);
}

// Quiet means no background call, no unsettled view tree in any of the windows, and no dialog that
// is still too new to be read.
void expectQuiet() {
    if (backgroundCalls() > 0) throw NotYet{QStringLiteral("%1 tasks are running").arg(backgroundCalls())};
    for (auto* open : windows()) {
        auto* host = dynamic_cast<view::Host*>(open->content());
        if (host && !host->tree().isSettled()) throw NotYet{"something waits to be painted"};
    }
    expectReadable();
}

// ---------------------------------------------------------------------------------------------------- The desktop

std::optional<QStringList> answerToPanel;
// Grows with each address the application opens and is not emptied, so `opened` repeats the
// earlier ones too.
QStringList opened;

QStringList takeAnswer(const QString& title) {
    if (!answerToPanel)
        std::cerr << "A file panel was cancelled, since `answer` had not been said: " << title.toStdString() << std::endl;
    // The exchange empties the answer, so one `answer` serves one panel. An empty list stands for
    // a cancelled panel.
    return std::exchange(answerToPanel, {}).value_or(QStringList());
}

// ---------------------------------------------------------------------------------------------------- Commands

Attempt listTexts(Words) {
    return {[] {
        for (auto& seen : screen().texts()) {
            QStringList state = seen.state;
            if (seen.behind) state += "behind";
            QRect frame = seen.frame.toRect();
            // The text is filled in last: a "%1" inside it would otherwise be taken as the place
            // of a later value. Negative widths pad on the right.
            print(QStringLiteral("%1 %2 %3 %4  %5 %6 %7")
                      .arg(frame.x(), 4).arg(frame.y(), 4).arg(frame.width(), 4).arg(frame.height(), 4)
                      .arg(seen.role, -8).arg(state.isEmpty() ? "-" : state.join(','), -8).arg(seen.text));
        }
    }};
}

Attempt clickOn(Words words) {
    // The target is read while the closure is being built, so a missing text is an Error at once
    // and not a wait until the limit.
    return {[target = words.target()] { click(target); }};
}
Attempt doubleClick(Words words) {
    return {[target = words.target()] { click(target, 2); }};
}
Attempt middleClick(Words words) {
    return {[target = words.target()] { click(target, 1, Qt::MiddleButton); }};
}
Attempt hover(Words words) {
    return {[target = words.target()] { pointAt(target); }};
}
Attempt drag(Words words) {
    // Taken from the end, so dy comes before dx: `drag Title 30 -5` gives dy = -5, then dx = 30,
    // and leaves "Title" as the target.
    auto dy = words.takeNumber(), dx = words.takeNumber();
    if (!dx || !dy) throw Error{"the distances are missing"};
    return {[target = words.target(), way = QPointF(*dx, *dy)] {
        auto place = pointAt(target);
        robot::drag(place.widget, place.at, place.at + way);
    }};
}

Attempt openMenuOf(Words words) {
    return {[target = words.target(), clicked = false]() mutable {
        // openMenu() throws until the menu has appeared. The flag outlives the try, so the next
        // one looks for the menu without clicking again; it stays false if click() itself threw.
        if (!clicked) click(target, 1, Qt::RightButton);
        clicked = true;
        for (auto& item : itemsOf(openMenu())) print(item);
    }};
}
Attempt choose(Words words) {
    // `way` shrinks by each title that has been reached, so a new try goes on where the last one
    // stopped. `Sort > By Name` clicks "Sort", then looks for "By Name" in the menu that is on top
    // by then.
    return {[way = words.rest.split(" > ")]() mutable {
        while (!way.isEmpty()) {
            auto& menu = openMenu();
            auto actions = menu.actions();
            auto found =
                std::ranges::find_if(actions, [&](QAction* action) { return titleOf(*action) == way.first().trimmed(); });
            // The reason lists the items, so that a wrong title can be told from the message once
            // the time is up.
            if (found == actions.end()) throw NotYet{QStringLiteral("the menu holds %1").arg(itemsOf(menu).join(" | "))};
            if (!(*found)->isEnabled()) throw NotYet{"it is disabled"};
            way.removeFirst();
            robot::click(&menu, menu.actionGeometry(*found).center());
        }
    }};
}

Attempt pressKeys(Words words) {
    if (words.rest.toLower() == "menu") return {[] { robot::pressMenuKey(&keyTarget()); }};
    // The keys are translated outside of the closure, so an unknown key ends in an Error before
    // anything is pressed.
    return {[keys = notationOf(words.rest)] { robot::press(&keyTarget(), keys); }};
}
Attempt typeText(Words words) {
    // Goes out as written: quotes are typed too, unlike in a target.
    return {[text = words.rest] { robot::type(&keyTarget(), text); }};
}
Attempt focusField(Words words) {
    // target() serves to strip the quotes here; an `@2` after the name is cut off and has no
    // effect.
    return {[name = words.target().text] { giveFocus(screen().field(name).widget); }};
}
Attempt tellValue(Words) {
    return {[] {
        auto& widget = focused();
        // Tried in this order: the whole text of an editor, the text around its cursor, the spoken
        // name of the painted element that has the focus, the accessible name of the widget. The
        // text around the cursor may be just a part, hence the second place.
        QVariant whole = widget.property("plainText");
        QInputMethodQueryEvent line(Qt::ImSurroundingText);
        QCoreApplication::sendEvent(&widget, &line);
        const QVariant text = whole.isValid() ? whole : line.value(Qt::ImSurroundingText);
        auto* host = dynamic_cast<view::Host*>(widget.parentWidget());
        auto* painted = host ? view::focusedElement(*host) : nullptr;
        print(text.isValid() ? text.toString()
              : painted      ? view::spokenAs(*painted)->name
                             : QAccessible::queryAccessibleInterface(&widget)->text(QAccessible::Name));
    }};
}

Attempt waitFor(Words words) {
    // A number at the end is the limit in seconds: `wait Page 2` waits two seconds for "Page",
    // while `wait "Page 2" 30` waits thirty for "Page 2".
    double limit = words.takeNumber().value_or(10);
    return {[target = words.target()] {
        // find() and not placeOf(), so a text that lies behind something else counts as seen.
        screen().find(target);
        expectReadable();
    }, limit};
}
Attempt waitUntilGone(Words words) {
    double limit = words.takeNumber().value_or(10);
    return {[target = words.target()] {
        try {
            screen().find(target);
        } catch (const NotYet&) {
            // Here NotYet is the success. screen() throws it as well when no window is left, so a
            // closed window counts as gone. The throw below stands outside of the try, or it would
            // be caught as success.
            return;
        }
        throw NotYet{"it is still to be seen"};
    }, limit};
}
// Between two steps of one task nothing runs for a moment, so the quiet has to last.
Attempt waitUntilIdle(Words) {
    // Holds the moment of the last try that found work, at first the moment the line was read.
    // Each busy try sets it anew, so the tenth of a second has to pass without one.
    return {[since = seconds()]() mutable {
        try {
            expectQuiet();
        } catch (const NotYet&) {
            since = seconds();
            throw;
        }
        if (seconds() - since < 0.1) throw NotYet{"it was busy a moment ago"};
    }, 60};
}

Attempt prepareAnswer(Words words) {
    // Splits at spaces but keeps quoted paths whole. A new answer replaces one not yet taken, and
    // `answer` without a path cancels the next panel without the warning.
    QStringList paths = QProcess::splitCommand(words.rest);
    for (auto& path : paths) path = realPath(path);
    return {[paths] { answerToPanel = paths; }};
}
Attempt tellClipboard(Words) {
    return {[] { print(QApplication::clipboard()->text()); }};
}
Attempt tellOpened(Words) {
    return {[] {
        for (auto& address : opened) print(address);
    }};
}

// Whoever goes to another program takes longer than a text to the disk.
Task<> untilSaved() {
    try {
        // Holds the store itself, so that it stays alive while the coroutine is suspended, even if
        // the window goes meanwhile.
        const auto window = store().shared_from_this();
        co_await until([window] { return !window->viewer->typed->isOnItsWay(); }, std::chrono::milliseconds(250));
    } catch (const NotYet&) {                      // there is no window
    }
}

// In a worker: the application goes on, which the program may even be waiting for.
Attempt runInShell(Words words) {
    // Shared by the closure and the coroutine: the first try starts the command, later ones find
    // the job running or its output there. Without it each try would start the command again.
    struct Run {
        Job job;
        std::optional<process::Output> output;
    };
    return {[command = words.rest, run = std::make_shared<Run>()] {
        if (!run->job.running() && !run->output) {
            run->job = spawn([command, run]() -> Task<> {
                co_await untilSaved();
                run->output = co_await background([command] {
                    return process::run({.program = "/bin/sh", .args = {"-c", command}, .environment = processEnvironment()});
                });
            });
        }
        if (!run->output) throw NotYet{"it goes on running"};
        // The output is printed before the exit is judged, so a command that fails still shows
        // what it wrote.
        std::cout << run->output->out.toStdString() << std::flush;
        if (run->output->exit != process::Exit()) throw Error{pathFromBytes("it has failed. " + run->output->err)};
    }, 60};
}

Attempt runCommand(Words words) {
    return {[id = words.rest] {
        // Built anew on each try, so isEnabled tells the present state. An unknown id is an Error,
        // a disabled command is worth waiting for.
        auto command = buildCommand(id, store());
        if (!command || !command->action) throw Error{"there is no such command in the table"};
        if (command->isEnabled && !command->isEnabled()) throw NotYet{"it is disabled"};
        command->action();
    }};
}

Attempt takePicture(Words words) {
    return {[file = words.rest] {
        // QImage picks the format by the suffix of the file name, so a name without a known one
        // fails.
        if (!screen().picture().save(file)) throw Error{"it cannot be written"};
    }};
}
Attempt chooseWindow(Words words) {
    // Counts the visible windows from 1, and takes the first if no number is given. A number too
    // high is NotYet, as the window may still open.
    return {[number = words.takeNumber().value_or(1)] {
        std::vector<Window*> open;
        std::ranges::copy_if(windows(), std::back_inserter(open), [](Window* one) { return one->isVisible(); });
        if (number < 1 || number > open.size()) throw NotYet{QStringLiteral("%1 windows are open").arg(open.size())};
        chosen = open[size_t(number) - 1];
        chosen->bringForward();
    }};
}
Attempt quit(Words) {
    // Open popups are closed first, since keyTarget() would send the shortcut to them and not to
    // the window. In a terminal view the shortcut has Shift as well.
    return {[] {
        while (auto* popup = QApplication::activePopupWidget()) popup->close();
        const auto* view = dynamic_cast<KeyView*>(focusedView(&window()));
        robot::press(&keyTarget(), view && view->isTerminal() ? "⇧⌘Q" : "⌘Q");
    }};
}

// The word in a script and the builder it calls; a new command needs its entry here to be found by
// attemptOf().
const std::map<QString, Attempt (*)(Words)> commands{
    {"texts", listTexts}, {"click", clickOn}, {"double-click", doubleClick}, {"middle-click", middleClick},
    {"menu", openMenuOf}, {"choose", choose}, {"hover", hover}, {"drag", drag}, {"key", pressKeys}, {"type", typeText},
    {"field", focusField}, {"value", tellValue}, {"wait", waitFor}, {"gone", waitUntilGone}, {"idle", waitUntilIdle},
    {"answer", prepareAnswer}, {"clipboard", tellClipboard}, {"opened", tellOpened}, {"command", runCommand},
    {"run", runInShell}, {"picture", takePicture}, {"window", chooseWindow}, {"quit", quit},
};

}  // namespace

Attempt attemptOf(const QString& line) {
    QString word = line.section(u' ', 0, 0);
    auto command = commands.find(word);
    if (command == commands.end()) throw Error{"there is no such command"};
    // Skips the one space after the word. For a word alone, such as `quit`, mid() starts past the
    // end and gives an empty rest. Errors of the builder pass through to the caller.
    return command->second({line.mid(word.size() + 1)});
}

void fakeTheDesktop() {
    fakes().open = [](const QString& address) {
        opened += address;
        return true;
    };
    fakes().openPanel = [](const OpenPanel& asked) { return takeAnswer(asked.title); };
    // A save panel takes the first path of the answer and ignores others; no path at all means
    // cancelled.
    fakes().savePanel = [](const SavePanel& asked) {
        auto paths = takeAnswer(asked.title);
        return paths.isEmpty() ? std::nullopt : std::optional(paths.first());
    };
}

}  // namespace qorv::drive
