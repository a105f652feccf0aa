// A tab: the program, its screen, and what the tab list tells of them. It outlives every view that shows it. Main thread.

#pragma once

#include "platform/files/location.h"
#include "platform/processes/pty.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"
#include "terminal/Emulator.h"
#include "terminal/Shell.h"
#include "terminal/TerminalSelection.h"
#include "terminal/TerminalStart.h"

#include <QPointer>
#include <QUuid>

namespace qorv {

class TerminalView;

class TerminalSession {
   public:
    TerminalSession(std::optional<QUuid> project, Location directory, std::optional<TerminalStart> command,
                    const std::optional<QString>& shell);
    TerminalSession(const TerminalSession&) = delete;
    TerminalSession& operator=(const TerminalSession&) = delete;

    const QUuid id = QUuid::createUuid();
    const std::optional<QUuid> projectID;          // none: a tab of the home folder
    const Location directory;                      // where it was opened
    const std::optional<TerminalStart> command;    // instead of a shell

    Observed<QString> title;                       // as the program has set it
    Observed<QString> processName;                 // of the program in front
    Observed<bool> isBusy = false;                 // that is another than the one we started
    Observed<bool> needsAttention = false;         // the bell rang while nobody was looking
    QString subtitle() const;                      // the title, when it says more than the name

    Emulator emulator{24, 80};
    std::optional<qint64> scrolledTo;              // number of the first row shown; none: the end is
    TerminalSelection selection;
    quint64 selectedAt = 0;                        // the screen's time

    QPointer<TerminalView> view;                   // the one that shows it now
    bool wantsFocus = false;                       // for the next one
    bool isLeft = false;                           // the user ends it, or may do so by the last key: Return or Ctrl+D

    // For the owner. `ended` closes the tab and may destroy it.
    std::function<void()> ended = [] {};
    std::function<void(int number)> activateTab = [](int) {};
    std::function<void(int step)> cycleTab = [](int) {};
    std::function<void()> refusePath = [] {};      // a file's name would act as keys

    // The first size starts the program, which would otherwise see none.
    void setSize(PtySize);
    void type(QByteArray);                         // kept until the program runs
    void insert(QByteArray);                       // kept until the shell reads: before that it would be echoed twice
    void clear();                                  // and lets the program draw itself anew
    void refreshForegroundProcess();
    // Whether something runs that closing the tab would end. Of a login on a host its shell's number has to be asked about there.
    enum class Running { no, yes, hostKnows };
    Running running();
    QString folderInFront() const { return pty ? pty->folderInFront() : QString(); }         // of this computer
    std::optional<qint64> shellOnHost() const { return shellThere; }
    void terminate();
    bool hasEnded() const { return over; }

   private:
    struct Program;
    static Program programOf(const Location&, const std::optional<TerminalStart>&, const Shell::Launch&);    // blocks
    Task<> start();
    void run(const Program&);
    void awaitReader();
    void outputCame(const QByteArray&);
    void programReads();
    void programEnded(process::Exit);
    void resizeText(int rows, int columns);
    QString programInFront() const;
    void note(const QString&);
    void ring();

    const Shell::Launch shell;
    std::unique_ptr<Pty> pty;
    TaskSlot starting;
    Timer unseen;                                  // a given command runs though nobody looks at its tab
    PtySize size;
    QByteArray unsent, inserted;
    Timer settling;                                // until the new program reads
    bool hasRead = false;
    QString startedName;
    QStringList shells;                            // names of programs that only wait for commands
    double startedAt = 0;
    bool started = false, over = false, resizing = false, isUsed = false;
    std::optional<qint64> shellThere;
    Alive alive;
};

TerminalPalette currentTerminalPalette();          // of the theme and appearance in effect; observed

}  // namespace qorv
