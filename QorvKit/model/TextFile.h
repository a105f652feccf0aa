// A file in which somebody types: what is known of it, whichever windows show its text. One for each file. Main thread, but for
// `meet`.

#pragma once

#include "model/FilePlace.h"
#include "model/Meet.h"
#include "platform/files/location.h"
#include "platform/tasks/gate.h"

#include <functional>
#include <memory>
#include <optional>

namespace qorv {

class TextFile final {
   public:
    static std::shared_ptr<TextFile> of(const Location& root, const QString& path);
    // Before the user has an earlier version put back, which is then not taken for that of a program that read it before a save.
    static Task<> forgetSaves(Location file);
    TextFile(const Location& root, const QString& path) : isOnHost(root.isRemote()), place(FilePlace::of(root, path)) {}

    const bool isOnHost;
    Gate gate;                                     // for `meet`: one text at a time
    // Blocks. See `FilePlace::begin`.
    Met meet(Encounter, qint64 ownStashes, const std::function<void(const QByteArray&)>& expect);
    // What a Git may still set the file back to, over what was saved; as far as anybody has looked. None: it won't.
    std::optional<QByteArray> mayComeBack;
    bool hasYoungSaves = false;                    // whoever writes the file next may not have read them
    qint64 lastSave = 0;                           // in nanoseconds since 1970, by the clock of its machine
    void noteSaves(const FileRecord&);
    const FilePlace& lastMeeting() const { return *place; }

    // Somebody types there, in whichever window, and has not left it for long since.
    void noteTyping();
    static void noteLeaving();                     // him, all files
    bool isGoingOn() const;

   private:
    FileRecord record;
    double lastTyped = 0;                          // a minute later nobody needs to know what was saved here
    static inline double lastLeft = 0;
    const std::unique_ptr<FilePlace> place;
};

}  // namespace qorv
