// Where the file of a text lies, as `meet` asks for it: on this machine (FileHere.h) or on a host (FileThere.h). One meeting at a
// time. Blocks.

#pragma once

#include "model/Meet.h"
#include "platform/files/location.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

#include <sys/types.h>

namespace qorv {

class FilePlace : public Surroundings {
   public:
    static std::unique_ptr<FilePlace> of(const Location& root, const QString& path);

    // Before each meeting. `toExpect` hears of the text that is about to be written; stashes up to `ownStashes`, in seconds since
    // 1970, are not meant to come back.
    virtual void begin(const Encounter&, qint64 ownStashes, const std::function<void(const QByteArray&)>& toExpect);
    virtual bool outlastsGit() { return false; }   // one was at work in the files, and has ended in a moment
    virtual bool isToBeAskedAgain(const Met&, int times) = 0;            // in this meeting: it may soon be another one
    virtual void end() {}

    std::atomic<bool> isAskingGit = false;         // now: the disk has answered
    QString stamp;                                 // of what the last meeting has found or written, as of `HostFiles`
    // Of the last meeting with a file on a host:
    bool isUnanswered = false;
    std::optional<pid_t> git;                      // that works in the files there

   protected:
    FilePlace(const Location& root, const QString& path) : root(root), path(path) {}
    StashedChange lookInto(const QString& stash) override;
    qint64 lastCheckout(const Found&, const QByteArray& last) override;
    bool isStagedSince(const QString& stash) override;

    const Location root;
    const QString path;
    qint64 ownStashes = 0;
    std::function<void(const QByteArray&)> expect;
};

}  // namespace qorv
