// The second place of what is typed: a private file that holds a text until its own file has it, so that neither the end of the
// program nor a hook without one costs what was typed. One for each editing session, since two windows may type into one file.
// People can read it: it lies in "Unsaved" in the program's data folder.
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
    bool hasGivenWay = false;                      // to another program's version: it waits for its writer to decide
    double time = 0;                               // when it read so, in `seconds()`
};

class SpareCopy {
   public:
    explicit SpareCopy(const QString& path);       // of the file that is typed into

    bool write(SpareText);                         // false: no disk takes it; the older text still stands there, or a newer one
    // The file is about to hold a text with this fingerprint. Whoever is killed between saving it and removing the copy would
    // else find what is older than the file, and take it for a conflict.
    void expect(const QByteArray& fingerprint);
    void remove();                                 // for good: whoever still writes comes too late

    // Texts of programs that have ended.
    struct Found {
        SpareText text;
        std::shared_ptr<SpareCopy> copy;
        QList<QByteArray> older, newer;            // fingerprints of what the file may hold by now, beside `before`
        bool isIn(const QByteArray& file) const;   // the file holds it, or something that was typed later
    };
    static QList<Found> takeAbandoned();           // but for those that have reached their files

   private:
    explicit SpareCopy(HeldFile file) : file(std::move(file)), isWritten(true) {}
    std::mutex writing;
    HeldFile file;
    QList<QByteArray> expected;                    // the latest last
    bool isWritten = false, isOver = false;
    double latest = 0;                             // the time of the text that stands there
};

}  // namespace qorv
