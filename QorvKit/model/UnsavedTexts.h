// All texts of the program that are not in their files yet, whichever window they were typed in. What was
// left is taken up by the window that first refreshes its repository or opens its file, also when the window
// it was typed in has closed, or the program was killed.
//
// From two seconds after its first key on, each also stands in a private file (SpareCopy.h), whatever
// the reason is. Main thread only.

#pragma once

#include "editing/EditorSession.h"
#include "model/SpareCopy.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"

#include <map>
#include <memory>

namespace qorv {

class UnsavedTexts {
   public:
    using Text = std::shared_ptr<EditorSession>;
    static UnsavedTexts& all();

    // ---- The second place ----

    void keep(const Text&);                        // it's not in its file, or its host hasn't said so
    void settle(const Text&);                      // it is
    void goOn(const Text& from, const Text& to);   // the same file was opened anew
    static SpareText textOf(const EditorSession&);
    void keepHidden(const Text&, SpareText);       // it has given way to another program's version, and one undo brings it back
    std::shared_ptr<SpareCopy> copyOf(const Text&) const;

    bool isSafe(const Text&) const;                // the private file holds all that was typed
    Task<> secure();                               // writes what is missing there now
    void secureAndWait();                          // the same at once: nothing else runs until it is done

    // ---- Texts that were left ----

    QList<Text> left;
    bool leave(const Text&);                       // false: another window has taken it up meanwhile
    Text take(const Location& root, const QString& path);                // its file is opened; none: there is none
    const SpareCopy::Found* found(const Text&) const;                    // it was typed before the program was started

    // Of earlier runs, what has given way to other programs. Now it belongs to the text that is opened.
    QList<SpareText> takeHidden(const Text& opened);

    Task<> takeUpEarlierOnes();                    // once, at the start
    QList<Text> afterGit;                          // of those, what is left once a commit or pull of an earlier run has ended
    void end();                                    // the program quits in the ordinary way

   private:
    struct Copy {
        std::shared_ptr<SpareCopy> file;
        double since = 0, writtenAt = 0;
        int version = -1;                          // of the text that it holds
        bool isBeingWritten = false;
        std::optional<SpareCopy::Found> found = {};
    };
    struct Hidden {
        Text text;
        std::shared_ptr<SpareCopy> file;
        bool isKnown = false;                      // from an earlier run, and the user was told at this one
        std::optional<SpareText> unwritten = {};   // until the file has it
    };
    void leaveAfterGit(const Text&);
    void writeDue();
    Task<> write(Text);

    std::map<Text, Copy> copies;
    QList<Hidden> hidden;
    QList<SpareCopy::Found> earlier;               // that had given way
    Timer ticking;
};

}  // namespace qorv
