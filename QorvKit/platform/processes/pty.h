// A program on a terminal of its own, for the terminal panel. Moves bytes only; escape sequences are its owner's business.
// Everything here belongs to the main thread.

#pragma once

#include "platform/processes/process.h"

namespace qorv {

struct PtySize {
    int rows = 24, columns = 80;
    int width = 0, height = 0;                     // in pixels
    bool operator==(const PtySize&) const = default;
};

class Pty {
   public:
    // Start it once its view knows its size. `argv0` may begin with "-": a login shell. A folder that cannot be entered is
    // skipped. Throws LaunchError.
    Pty(const process::Spawn&, const QString& argv0, PtySize);
    ~Pty();                                        // hangs up; nothing is heard any more
    Pty(const Pty&) = delete;
    Pty& operator=(const Pty&) = delete;

    std::function<void(QByteArray)> onOutput;
    std::function<void(process::Exit)> onExit;     // once, after the last output

    void send(QByteArray);                         // in order, never blocks
    void answer(QByteArray);                       // to a question of the program; dropped when it reads none of them
    void resize(PtySize);
    bool readsKeys() const;                        // one by one and echoes them itself, as a shell does at its prompt
    QString startedProgram() const;                // its name now: a script may have become another
    QString foregroundProgram() const;             // empty while the started program itself is in front
    QString companionProgram() const;              // one that a script runs, beside itself in front; empty: none
    QString folderInFront() const;                 // where the program in front works; empty when nobody knows
    void hangUp();                                 // as if the terminal were unplugged; a program that ignores it lives on

   private:
    struct Inside;
    std::shared_ptr<Inside> inside;
};

}  // namespace qorv
