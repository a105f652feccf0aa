// Which two versions of a file a request compares, and what they are called above the panes.

#pragma once

#include "git/comparing/DiffRequest.h"
#include "git/comparing/SideBytes.h"

namespace qorv {

struct ComparedVersion {
    QString revision = {};                         // empty: the working tree
    QString path;
    bool exists = true;                            // false: there is nothing to read
    bool mustExist = false;

    SideBytes read(const Location& root) const;
    BlobPlace place() const { return {revision, path}; }
    bool isMissing(const SideBytes& side) const { return mustExist && side.state == SideBytes::State::absent; }
};

struct ComparedVersions {
    ComparedVersion left, right;
    QString leftTitle, rightTitle;

    bool hasBoth() const { return left.exists && right.exists; }
    static std::optional<ComparedVersions> of(const DiffRequest&);       // none: it shows a file alone
};

QStringList diffArguments(const DiffRequest&);     // the same versions for `git diff`

}  // namespace qorv
