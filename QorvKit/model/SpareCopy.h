// Keeps typed text safe until its file has it: in a private file, so that neither a crash nor a hook that hangs costs what was
// typed. Each editing session has one, since two windows may type into the same file. People can read it: it lies in "Unsaved" in
// the program's data folder.
//
// Blocks; any thread.

#pragma once

#include "diff/EditableText.h"
#include "platform/files/heldfile.h"
#include "platform/files/location.h"

#include <memory>
#include <mutex>

namespace qorv {

struct SpareText {
    Location root;
    QString path;                                  // of the file, below it
    EditableText typed;
    QByteArray before;                             // the bytes that it was typed into
    bool hasGivenWay = false;                      // another program has changed the same lines, and the user has to decide
    double time = 0;                               // when the text was like this, in `seconds()`
};

class SpareCopy {
   public:
    explicit SpareCopy(const QString& path);       // of the file that is typed into

    bool write(SpareText);                         // false: it could not be written, or a newer text already was
    // Call it before the text is saved, with its fingerprint. Otherwise, if the program is killed before it removes the copy, the
    // next start would take the older text here for a conflict.
    void expect(const QByteArray& fingerprint);
    void remove();                                 // for good, also if another thread is still about to write

    // A copy that an ended program has left.
    struct Found {
        SpareText text;
        std::shared_ptr<SpareCopy> copy;
        QList<QByteArray> older, newer;            // fingerprints of what the file may hold by now, beside `before`
        bool isIn(const QByteArray& file) const;   // the file holds it, or something that was typed later
    };
    static QList<Found> takeAbandoned();           // without those whose text has reached its file

   private:
    explicit SpareCopy(HeldFile file) : file(std::move(file)), isWritten(true) {}
    std::mutex writing;
    HeldFile file;
    QList<QByteArray> expected;                    // the latest last
    bool isWritten = false, isOver = false;
    double latest = 0;                             // `time` of the text that the file holds
};

}  // namespace qorv
