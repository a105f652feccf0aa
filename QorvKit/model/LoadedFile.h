// What the viewer shows of a file, read while Git and others may be writing it.

#pragma once

#include "diff/DiffDocument.h"
#include "git/comparing/DiffRequest.h"
#include "git/conflicts/Conflicts.h"

#include <memory>
#include <optional>

namespace qorv {

struct FileToLoad {
    DiffRequest request;
    EditLimits limits;
    std::optional<QString> head = {};              // the commit that the list knows
    bool isExpected = false;                       // it should be there, or somebody waits for it to type
    std::optional<QByteArray> typedInto;           // what it held, while somebody goes on typing in it
};

struct LoadedFile {
    std::shared_ptr<DiffDocument> document;
    QString stamp;                                 // of the file
    Git::Conflict conflict = {};
    bool isCut = false;                            // the host has not answered everything
    bool isStashed = false;                        // by a script: the file comes back
};

bool shouldBeOnDisk(const DiffRequest& request);

// Blocks: workers only.
LoadedFile loadFile(const FileToLoad& file);

}  // namespace qorv
