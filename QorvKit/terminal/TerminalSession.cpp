#include "terminal/TerminalSession.h"

#include "platform/drawing/shapes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/input/clipboard.h"
#include "platform/tasks/timers.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"
#include "remote/Login.h"
#include "terminal/RemoteLogin.h"
#include "terminal/TerminalView.h"
#include "themes/ThemeLibrary.h"
#include "themes/ThemeSpec.h"

namespace qorv {

using namespace std::chrono_literals;

struct TerminalSession::Program {
    process::Spawn spawn;
    QString firstArgument;
    QStringList shells = Shell::names();
};

TerminalSession::TerminalSession(std::optional<QUuid> project, Location directory, std::optional<TerminalStart> command,
                                 const std::optional<QString>& shell)
    : projectID(project), directory(std::move(directory)), command(std::move(command)), shell(Shell::launch(shell)) {
    startedName = this->command ? "sh" : this->directory.isRemote() ? "ssh" : lastName(this->shell.executable);
    processName.set(startedName);
    emulator.setPalette(Reader::apart(currentTerminalPalette));
    emulator.answer = [this](QByteArray bytes) {
        if (pty) pty->answer(std::move(bytes));
    };
    emulator.bell = [this] { ring(); };
    emulator.copy = [](QString text) { copyText(text); };
    emulator.titleChanged = [this] { title.set(emulator.title()); };
    emulator.shellNumber = [this](qint64 number) {
        if (!shellThere) shellThere = number;      // a later one is no login of ours
    };
    if (this->command) unseen = after(500ms, [this] { if (!started && !over) setSize(size); });
}

QString TerminalSession::subtitle() const { return *title == *processName ? QString() : *title; }

// Resizes the text, and keeps the selection and the scrolled place with it. But not on the alternate screen, whose program draws
// everything anew, and not for a selected block, whose lines may be wrapped elsewhere.
void TerminalSession::resizeText(int rows, int columns) {
    const Screen& screen = emulator.screen();
    if (rows == screen.rows() && columns == screen.columns()) return;
    if (screen.isAlternate() || !selection.isUnchangedSince(selectedAt, screen)) selection = {};
    const QString block = selection.isBlock ? selection.text(screen) : QString();
    const auto places = emulator.resize(rows, columns, {selection.anchor, selection.head, {scrolledTo.value_or(0), 0}});
    if (scrolledTo) scrolledTo = places[2].row;
    if (scrolledTo && screen.rowOf(*scrolledTo) >= 0) scrolledTo.reset();
    if (selection.isEmpty()) return;
    selection.anchor = places[0];
    selection.head = places[1];
    selectedAt = screen.now();
    if (selection.isBlock && selection.text(screen) != block) selection = {};
}

void TerminalSession::setSize(PtySize next) {
    resizeText(next.rows, next.columns);
    if (std::exchange(size, next) == next && started) return;
    if (!std::exchange(started, true)) {
        starting.replace([this] { return start(); });
        return;
    }
    // Programs draw themselves anew each time, so they hear only of the last size of a turn.
    if (std::exchange(resizing, true)) return;
    onMain(alive([this] {
        resizing = false;
        if (pty) pty->resize(size);
    }));
}

TerminalSession::Program TerminalSession::programOf(const Location& directory, const std::optional<TerminalStart>& command,
                                                    const Shell::Launch& shell) {
    const QString folder = !directory.isRemote() && files::isFolder(directory.path()) ? directory.path() : homeFolder();
    process::Spawn spawn{.folder = folder, .environment = Shell::environment(folder, command ? 5 : 0)};
    if (command) {
        spawn.program = "/bin/sh";
        spawn.args = {"-c", command->line};
        return {spawn, "sh"};
    }
    if (directory.isRemote()) {
        spawn.program = "/usr/bin/ssh";
        const SSHTarget host = *directory.sshTarget();
        spawn.args = remoteLoginArguments(directory, {knownGitBash(host), ownRemoteCommand(host)});
        return {spawn, "ssh"};
    }
    spawn.program = shell.executable;
    spawn.args = shell.arguments;
    return {spawn, Shell::firstArgument(shell)};
}

Task<> TerminalSession::start() {
    if (command && !command->banner.isEmpty()) emulator.print(command->banner + "\n\n");
    const auto next = co_await background([directory = directory, command = command, shell = shell] {
        return programOf(directory, command, shell);
    });
    run(next);
}

void TerminalSession::run(const Program& next) {
    try {
        pty = std::make_unique<Pty>(next.spawn, next.firstArgument, size);
    } catch (const process::LaunchError& error) {
        over = true;
        return note(fill(say("Could not start %1.", "无法启动 %1。"), next.spawn.program) + '\n' + error.text);
    }
    startedAt = seconds();
    shells = next.shells;
    pty->onOutput = [this](QByteArray bytes) { outputCame(bytes); };
    pty->onExit = [this](process::Exit how) { programEnded(how); };
    awaitReader();
    if (!unsent.isEmpty()) pty->send(std::exchange(unsent, {}));
}

// A program that reads whole lines never says that it does. But a shell that runs another program at its start reads nothing yet,
// and the first to read on a host may ask for a password.
void TerminalSession::awaitReader() {
    if (directory.isRemote()) return;
    settling = after(1s, [this] { command || pty->companionProgram().isEmpty() ? programReads() : awaitReader(); });
}

void TerminalSession::outputCame(const QByteArray& bytes) {
    emulator.feed(bytes);
    if (view) view->outputCame();
    // On a host the shell begins after that of the connection.
    if (!hasRead && pty->readsKeys()) settling = after(directory.isRemote() ? 300ms : 20ms, [this] { programReads(); });
}

void TerminalSession::programReads() {
    hasRead = true;
    if (!inserted.isEmpty()) type(std::exchange(inserted, {}));
}

// A shell that ends closes its tab. What could not even begin is left to be read: a mistyped option, an error in a start file.
void TerminalSession::programEnded(process::Exit how) {
    over = true;
    bool isOurs = command || directory.isRemote();
    bool lost = directory.isRemote() && !command && how.status == 255;
    const bool endedAtOnce = seconds() - startedAt < 2;
    bool missing = isOurs && how.status == 127 && endedAtOnce;
    const bool failed = how.status != 0 && how.signal == 0 && endedAtOnce && !isUsed;
    if (!lost && !missing && !failed) {
        const auto tell = ended;                   // which may destroy us
        return tell();
    }
    isBusy.set(false);
    emulator.recover();                            // the program may have been full-screen
    note(fill(say("%1 has ended with an error.", "%1 因出错而结束。"), startedName));
}

void TerminalSession::note(const QString& text) {
    emulator.print(text + '\n');
    if (view) view->outputCame();
}

void TerminalSession::ring() {
    if (view && view->hasKeyboard() && appActive()) return;
    needsAttention.set(true);
    if (auto* window = view ? windowOf(view) : keyWindow()) window->flash();
}

void TerminalSession::insert(QByteArray bytes) {
    if (hasRead) return type(std::move(bytes));
    inserted += bytes;
}

void TerminalSession::type(QByteArray bytes) {
    if (!inserted.isEmpty() && !directory.isRemote()) {                  // what follows it stays behind it
        inserted += bytes;
        return;
    }
    isLeft = bytes.endsWith('\r') || bytes.endsWith('\x04');
    isUsed = true;
    if (pty) pty->send(std::move(bytes));
    else if (!over) unsent += bytes;
}

void TerminalSession::clear() {
    // A killed program may have left the mouse or the other screen switched on.
    if (pty && programInFront().isEmpty()) emulator.recover();
    emulator.clear();
    scrolledTo.reset();
    if (view) view->outputCame();
    type("\f");
}

// The program in front, if it is another one than the shell that we have started. `exec vim` puts an editor in the place of the
// shell itself, `exec fish` only another shell.
QString TerminalSession::programInFront() const {
    QString program = command ? pty->companionProgram() : QString();
    if (program.isEmpty()) program = pty->foregroundProgram();
    if (!program.isEmpty()) return program;
    program = pty->startedProgram();
    const QString name = program.section(':', 0, 0);                     // "tmux: client"
    return name == startedName || shells.contains(name) ? QString() : program;
}

void TerminalSession::refreshForegroundProcess() {
    if (!pty || over) return;
    QString program = programInFront();
    isBusy.set(!program.isEmpty());
    if (program.isEmpty()) program = pty->startedProgram();
    processName.set(program.isEmpty() ? startedName : program);
}

TerminalSession::Running TerminalSession::running() {
    if (!pty || over) return Running::no;
    refreshForegroundProcess();
    if (isBusy.peek()) return Running::yes;
    if (command || !directory.isRemote() || !isUsed) return Running::no;
    return shellThere ? Running::hostKnows : Running::yes;
}

void TerminalSession::terminate() {
    over = true;
    starting.cancel();
    pty.reset();
}

TerminalPalette currentTerminalPalette() {
    auto& library = ThemeLibrary::shared();
    const ThemeSpec& spec = library.spec;
    const ThemeColors& colours = library.dark ? spec.dark : spec.light;
    auto of = [&](ThemeSlot slot) { return colorFromRgba(colours[slot] | 0xFF).rgb(); };
    TerminalPalette palette{.background = of(ThemeSlot::terminalBackground),
                            .foreground = of(ThemeSlot::terminalForeground),
                            .cursor = of(ThemeSlot::terminalCursor),
                            .selection = colorFromRgba(colours[ThemeSlot::terminalSelection])};
    for (int i = 0; i < 16; i++) palette.ansi[i] = of(ThemeSlot(int(ThemeSlot::ansiBlack) + i));
    return palette;
}

}  // namespace qorv
