// A file on this machine in which somebody types: what is known of it, whichever windows show its text. One for each file. Main
// thread, but for what `meet` asks of it.

#pragma once

#include "model/Meet.h"
#include "platform/files/location.h"
#include "platform/files/untouched.h"
#include "platform/tasks/gate.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

namespace qorv {

class TextFile final : private Surroundings {
   public:
    static std::shared_ptr<TextFile> of(const Location& root, const QString& path);
    // Before the user has an earlier version put back, which is then not taken for that of a program that read it before a save.
    static Task<> forgetSaves(Location file);
    TextFile(const Location& root, const QString& path) : root(root), path(path) {}

    Gate gate;                                     // for `meet`: one text at a time
    // Blocks. `expect` hears of the text that is about to be written; stashes up to `ownStashes`, in seconds since 1970, are not
    // meant to come back.
    Met meet(const Encounter&, qint64 ownStashes, const std::function<void(const QByteArray&)>& expect);
    // What a Git may still set the file back to, over what was saved; as far as anybody has looked. None: it won't.
    std::optional<QByteArray> mayComeBack;
    qint64 lastSave = 0;                           // in nanoseconds since 1970
    void noteSaves(const FileRecord&);
    QString stamp() const { return lastStamp; }    // of what the last meeting has found or written, as of `HostFiles`
    bool asksGit() const { return isAskingGit; }   // now: the disk has answered

    // Somebody types there, in whichever window, and has not left it for long since.
    void noteTyping();
    static void noteLeaving();                     // him, all files
    bool isGoingOn() const;

   private:
    Found open(const Encounter&, bool isToBeWritten) override;
    void letGo() override { file.reset(); }
    bool isStillThere() override;
    bool isOther() override { return place && number != files::numberOf(*place); }
    std::optional<Found> lastOfFormer() override;
    void remember() override;
    std::optional<QString> write(const QByteArray& now) override;
    bool isGitAtWork() override;
    QStringList youngStashes() override;
    StashedChange lookInto(const QString& stash) override;
    bool isCheckedOut(const Found&) override;
    qint64 now() override;

    bool isVersion(const Encounter&, const Found&);

    const Location root;
    const QString path;
    FileRecord record;
    double lastTyped = 0;
    QString lastStamp;
    std::atomic<bool> isAskingGit = false;

    // Of a meeting
    std::optional<files::Untouched> file;
    QByteArray opened;                             // what it held
    quint64 number = 0;                            // of the opened file on its disk
    std::shared_ptr<const Descriptor> openedPlace, place;      // of the one last seen
    QByteArray lastSeen;                           // what that one held
    bool isFormerRead = false;
    qint64 heldUpSince = 0;                        // somebody has it open ever since
    qint64 ownStashes = 0;
    std::function<void(const QByteArray&)> expect;
};

}  // namespace qorv
