// The change of a file as it was last seen, and which of its lines stay out of the next commit. They are found again in whatever
// has become of the file since: edited, formatted, pulled into, put aside and brought back.
// `of` takes down what was picked in one version, `in` finds it in a later one.
//
// It holds no texts, since a line that was left out may be a secret: this is stored, while the file may not have it any more.

#pragma once

#include "git/committing/ChangeLine.h"

#include <QByteArrayView>
#include <QList>
#include <QSet>

#include <algorithm>

namespace qorv {

namespace WorkingTree {
struct Sides;
}

struct SeenLine {
    quint64 text = 0, words = 0;                   // hashes of the line, and of its letters and digits; 0: it has none
    int line = 0;                                  // in its side, from 0
    int from = 0, to = 0;                          // the lines of the old text in whose place its hunk stands
    bool isRemoved = false, isOut = false;
    bool isTelling = false;                        // long enough to tell one place from another: "return;" stands everywhere

    static SeenLine of(QStringView text, quint64 key);
    bool operator==(const SeenLine&) const = default;
};

struct SeenChange {
    static constexpr int wholeFile = -1;

    QList<SeenLine> lines = {};                    // in the order of a unified difference
    QList<quint64> gone = {};                      // words of lines that were left out and have left the file: they may come back
    int oldSize = 0;                               // lines of the old text; `wholeFile`: all stays out, whatever comes
    quint64 key = 0;                               // of the hashes
    QString committedPath = {}, head = {};         // the commit that it changes, and the file's name there
    quint64 version = 0;                           // of the file on disk; 0: it has to be looked at
    qint64 awaySince = 0;                          // in seconds since 1970: the file has lost these lines, but may get them back
    // Commits that were taken back may have changed the very lines that are left out. Then the next commit gets these as the last
    // of those commits had them. For that, these are the parts of what is left out, each as it was seen against its own commit:
    // first against those that were taken back, then against HEAD. Else none.
    QList<SeenChange> besideTakenBack = {};
    // Earlier changes of this file that were left out and are away, say in a stash, while others were chosen. They may come back.
    QList<SeenChange> waiting = {};

    static SeenChange of(const WorkingTree::Sides&, const QSet<ChangeLine>& leftOut);
    // Of a file that is left out whole. Its lines begin with "+" or "-".
    static SeenChange ofWhole(const QList<QByteArrayView>& changedLines, quint64 key);

    SeenChange in(const WorkingTree::Sides& later) const;      // away, when they have none of the lines that are left out
    // The same file beside an earlier commit, once those after it were taken back: what they held goes along again.
    SeenChange besideEarlier(const WorkingTree::Sides& last, const WorkingTree::Sides& earlier) const;
    QSet<ChangeLine> leftOut(const WorkingTree::Sides&) const; // of the version that this was made of
    SeenChange with(const SeenChange& other) const;            // the lines left out of either, seen in the same version
    // True only when that is certain. Both must have the same key.
    bool hasNothingOf(const SeenChange& whole) const;
    bool hasMoreThan(const SeenChange& whole) const;

    SeenChange away() const;                       // since now, if it was not before
    bool isLongAway() const;                       // so that nobody expects it back
    QList<SeenChange> allAway() const;             // all of `waiting`, and itself if it is away
    QList<SeenChange> parts() const;               // `besideTakenBack`, or just itself
    SeenChange against(const QString& commit, const QString& path) const;          // the same, known as a change of this commit

    bool isAllOut() const { return std::ranges::all_of(lines, &SeenLine::isOut) && besideTakenBack.isEmpty(); }
    bool isPart() const { return awaySince == 0 && std::ranges::any_of(lines, &SeenLine::isOut); }
    bool operator==(const SeenChange&) const = default;
};

}  // namespace qorv
