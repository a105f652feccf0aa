// One save of an edited text, as the text stood when it began. A worker carries it out while somebody goes on typing. Whoever
// would rather not go on before it has ended waits for a while, but not for ever: its disk may have fallen silent.

#pragma once

#include "editing/EditorSession.h"
#include "platform/files/files.h"

#include <atomic>
#include <chrono>
#include <future>
#include <memory>
#include <mutex>

namespace qorv {

class SpareCopy;

class TextWrite : public std::enable_shared_from_this<TextWrite> {
   public:
    struct Outcome {
        bool canBeEncoded = true;                  // in the file's own encoding
        FileDigest digest;                         // of its bytes
        std::optional<files::InPlaceResult> file;  // none: nobody tried. The file holds these bytes already, or lies on a host
        std::optional<QByteArray> beforeStash;     // its changes were stashed: what it was before them
    };

    enum class Writers { Awaited, Ignored };       // other programs that have the file open to write it

    // Main thread. The copy hears what its file is about to hold.
    TextWrite(const EditorSession&, std::shared_ptr<SpareCopy> copy, Writers writers = Writers::Awaited);

    const Outcome& outcome();                      // waits, so that the main thread asks only once it has ended. Nothing stops it
    bool endsWithin(std::chrono::milliseconds most);           // main thread; begins the work if nobody has
    // Carries it out too. Another program is still writing the file, slowly; or a hook has put its changes aside.
    bool hasMetHalfAText();
    bool isBesideGit();                            // written while a Git worked in the files
    bool asksGit() const { return isAskingGit; }   // now, what has become of the file: the disk has answered

    const int version;                             // of the text
    const qint64 limit;                            // a larger file is not looked into
    bool isLate = false;                           // its disk hasn't answered: nobody waits for it again. Main thread

   private:
    void carryOut();
    void writeFile(const QByteArray& bytes);
    std::optional<QByteArray> encode();

    const std::shared_ptr<SpareCopy> copy;         // may be missing
    const bool isOnHost;
    const Location root;
    const QString path;
    const Writers writers;
    const QByteArray known, fingerprint;           // what it holds
    const qint64 knownSince;                       // that it does
    const QByteArrayList versions;                 // that it may hold: `known` and older ones
    const TextFormat format;
    const std::optional<QList<bool>> crlf;
    QStringList lines;
    std::once_flag once;
    std::promise<void> ending;
    const std::future<void> end = ending.get_future();
    bool isBegun = false;                          // by the main thread
    Outcome result;
    bool isHalfAText = false, isGitAtWork = false;
    std::atomic<bool> isAskingGit = false;
};

}  // namespace qorv
