// Git judges a file by what it would commit of it. Where `.gitattributes` asks for other line endings or a filter since, a file
// that is byte for byte as committed looks changed as soon as Git has written it. No command takes that away: a merge is refused,
// a stash puts nothing aside, and what is rolled back stays in the list.

#pragma once

#include "platform/files/location.h"

#include <QStringList>

#include <optional>

namespace qorv::WorkingTree {

// As `refreshIndex`, and files that are as Git has written them count as unchanged until somebody writes them. Somebody may want
// to commit their new line endings, so name those that are in the way; none: all that have the very bytes of the index. Answers
// whether there were any, and may wait for a second then. On hosts they stay as they are.
bool acceptUneditedFiles(const Location& repo, const std::optional<QStringList>& only = {});

}  // namespace qorv::WorkingTree
