// The changes in the viewer as they were when a menu opened. By the time that something is chosen their numbers may mean others:
// another program has written the file, or the viewer shows the next one. So they are found again by their texts.

#pragma once

#include "diff/Hunk.h"
#include "git/committing/ChangeLine.h"
#include "git/comparing/DiffRequest.h"

#include <QSet>
#include <QStringList>

#include <optional>

namespace qorv {

class ViewerModel;

class RememberedChanges {
   public:
    explicit RememberedChanges(const ViewerModel&);            // which shows a comparison of texts

    // As the viewer has them now. None: they are no longer there as they were, and nothing must be done to what is there instead.
    std::optional<int> hunk(int then, const ViewerModel&) const;
    std::optional<QSet<ChangeLine>> lines(const QSet<ChangeLine>& then, const ViewerModel&) const;

    static QString areGone();                      // says so

   private:
    struct Texts {
        QStringList left, right;
        QList<Hunk> hunks;

        QList<int> hunksLike(const Hunk&, const Texts& its) const;
        bool operator==(const Texts&) const = default;
    };
    static Texts textsIn(const ViewerModel&);
    bool isShownBy(const ViewerModel&) const;
    std::optional<int> find(int hunk, const Texts& now) const;

    DiffRequest request;
    Texts texts;
};

}  // namespace qorv
