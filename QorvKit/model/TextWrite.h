// One save of an edited text, as the text stood when it began. A worker carries it out while somebody goes on typing. Whoever
// cannot go on before it has ended asks for its outcome: he waits for the worker, or does the work himself if none has begun.

#pragma once

#include "editing/EditorSession.h"
#include "platform/files/files.h"

#include <memory>
#include <mutex>

namespace qorv {

class SpareCopy;

class TextWrite {
   public:
    struct Outcome {
        bool canBeEncoded = true;                  // in the file's own encoding
        FileDigest digest;                         // of its bytes
        std::optional<files::InPlaceResult> file;  // none: nobody tried. The file holds these bytes already, or lies on a host
    };

    // Main thread. The copy hears what its file is about to hold.
    TextWrite(const EditorSession&, std::shared_ptr<SpareCopy> copy);

    const Outcome& outcome();                      // from any thread; nothing stops it
    // Carries it out too. Another program is still writing the file, slowly; or a hook has put its changes aside.
    bool hasMetHalfAText();

    const int version;                             // of the text
    const qint64 limit;                            // a larger file is not looked into

   private:
    void carryOut();
    void writeFile(const QByteArray& bytes);
    std::optional<QByteArray> encode();

    const std::shared_ptr<SpareCopy> copy;         // may be missing
    const bool isOnHost;
    const Location root;
    const QString path;                            // of a file on this computer
    const QByteArray known, fingerprint;           // what it holds
    const TextFormat format;
    const std::optional<QList<bool>> crlf;
    QStringList lines;
    std::once_flag once;
    Outcome result;
    bool isHalfAText = false;
};

}  // namespace qorv
