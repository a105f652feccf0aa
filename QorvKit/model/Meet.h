// Brings a text and its file together. Whether the file may be written, what stands there and whose words they are is decided
// here and nowhere else: for the text that is being typed, for one that was left, in a second window, and after a slow write.
//
// What state they are in follows from the disk, nothing stores it: to meet once more does no harm. `docs/text.md` has the table.
// Blocks: workers only, and one at a time for each file.

#pragma once

#include <QByteArray>
#include <QList>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

// One of ours. Whoever writes the file next may have read it before.
struct Save {
    QByteArray before, after;
    qint64 time = 0;                               // nanoseconds since 1970
    bool isInDoubt = false;                        // a Git was at work in the files, and may write over it
};

// Git asks for the length of a file before it reads it: what was saved in between has pushed the end out of its version.
bool isCutOff(const QByteArray& version, const QList<Save>&);

// Changes of one file that a script has put aside, mostly for a moment.
struct StashedChange {
    QString stash;                                 // its hash
    std::optional<QByteArray> before, stashed;     // none: there was no such file
    bool isDoneWithout = false;                    // somebody has typed on in a text that lacks them
    bool isOne() const { return stashed && before != stashed; }
};

// From one version of a file to the next, as the first text has understood it that met that one. All others go the same way.
struct Step {
    QByteArray from, read, to;                     // `read`: by whoever has written `to`
};

// What is known of a file, whoever shows it.
struct FileRecord {
    QList<Step> steps;                             // the latest last
    QList<Save> saves;                             // of the last seconds, and all that are in doubt
    QList<StashedChange> stashes;                  // of the last half minute, as far as anybody has looked into them
    QString overruled;                             // the stash over which somebody has saved by hand, or that has come back
    bool isInDoubt() const;
};

// A text when it meets its file.
struct Encounter {
    QByteArray known;                              // the version of the file that it goes on from
    std::optional<QByteArray> text;                // to be written; none: nothing was typed since
    bool isAsked = false;                          // somebody wants in the file what he sees
    bool isGoingOn = false;                        // he is in the midst of a sentence
    bool isAsRead = false;                         // `isGoingOn`: but he has looked elsewhere, or rests, and all of it was saved
    QByteArrayList unanswered = {};                // what was sent of it to a host that has not answered, by fingerprints
};

struct Met {
    enum class State {
        Together,  // the file holds `known`, and the text unless there are `theirs` to take in first
        Aside,     // a script has stashed changes of the file. They come back over nothing but what they were made of
        Unclear,   // what stands there is no version yet: ask again in a moment
        Gone,
        Refused,   // by the disk, or it is no text file of this size any more
    };
    State state = State::Unclear;
    struct Theirs {                                // what others have made of `before`, and the text goes on from then
        QByteArray before, now;
    };
    QList<Theirs> theirs;                          // to be taken in, one after another; then the two meet again
    bool isWritten = false;                        // else it held the text already
    bool hasStashed = false;                       // `Aside`: the text has the changes all the same
    QString problem;                               // a sentence for the user, where the disk has refused the text
    FileRecord file;
};

// All that `meet` asks of the world. One for each file; it remembers at which place on the disk the file was last seen.
class Surroundings {
   public:
    struct Found {
        enum class State { Version, Unclear, Gone, Refused } state = State::Unclear;
        QByteArray bytes;
        qint64 time = 0;                           // of its last change
        QString problem = {};                      // a sentence for the user, where the disk has refused
        bool isOurs = false;                       // written for this text, and nobody has heard that it arrived
    };
    virtual ~Surroundings() = default;

    // From now on nobody else can open it. Only one that was opened to be written can be written, which all who watch the file
    // take for a write.
    virtual Found open(const Encounter&, bool isToBeWritten) = 0;
    virtual void letGo() = 0;                      // others may; it isn't closed
    virtual bool isStillThere() = 0;               // the path leads to the file that was opened
    virtual bool isOther() = 0;                    // than the one last seen
    virtual std::optional<Found> lastOfFormer() = 0;           // what that one held in the end. Tells it once
    virtual void remember() = 0;                   // the opened one is the one last seen
    // Into the open file, which others may open from then on. None: it holds that; else what has hindered it.
    virtual std::optional<Found> write(const QByteArray& now) = 0;

    virtual bool isGitAtWork() = 0;                // one that keeps what files hold, or writes over them
    virtual QStringList youngStashes() = 0;        // those of the last half minute, the latest first. Asks no Git
    virtual StashedChange lookInto(const QString& stash) = 0;  // asks Git, so nothing may be held meanwhile
    // When Git has written the file, if not as it was `last`; others may have done so since. The same.
    virtual qint64 lastCheckout(const Found&, const QByteArray& last) = 0;
    virtual bool isStagedSince(const QString& stash) = 0;      // its changes are to be committed, as they were then. The same
    virtual qint64 now() = 0;
};

Met meet(const Encounter&, const FileRecord&, Surroundings&);

}  // namespace qorv
