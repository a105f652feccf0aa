// What the viewer is to show: one file of a repository, as a comparison of two versions or alone. Two equal requests show the
// same thing, so the viewer compares them before it loads anything.

#pragma once

#include "diff/DiffDocument.h"
#include "git/comparing/EditLimits.h"
#include "git/status/FileChange.h"
#include "platform/files/location.h"

#include <memory>
#include <optional>
#include <variant>

namespace qorv {

struct DiffRequest {
    // The working tree against a revision, or against a stage of the index: ":0", in a conflict ":1" or ":3".
    struct Worktree {
        QString base;
        bool operator==(const Worktree&) const = default;
    };
    struct Staged {                                // the index against a revision
        QString base;
        bool operator==(const Staged&) const = default;
    };
    struct Commit {                                // none: a root commit
        QString hash;
        std::optional<QString> parent;
        bool operator==(const Commit&) const = default;
    };
    struct File {                                  // the file of the working tree alone
        bool operator==(const File&) const = default;
    };
    using Source = std::variant<Worktree, Staged, Commit, File>;

    Location root;
    QString path;
    std::optional<QString> oldPath = {};           // of the left side after a rename
    std::optional<FileChange::Kind> kind = {};     // tells which sides exist
    Source source;
    bool ignoreWhitespace = false;
    std::optional<QString> indexVersion = {};      // changes with the staged version, so that a shown one is loaded anew

    bool comparesLocalChange() const;              // the working tree with what Git holds of it; not a side of a conflict
    bool showsConflict() const;                    // the file of the working tree that Git could not merge

    // Reads everything afresh. Never fails: whatever is wrong becomes a message in the document. Blocks.
    std::pair<QString, QString> titles() const;    // of both sides
    // `head`: the commit to read as HEAD, which may have moved since the list was read, and be back before it is read again.
    std::shared_ptr<DiffDocument> load(const EditLimits& limits = {}, const std::optional<QString>& head = {}) const;

    bool operator==(const DiffRequest&) const = default;
};

}  // namespace qorv
