// Giving a file other contents, so that it can be undone.

#pragma once

#include "git/files/Record.h"
#include "remote/HostFiles.h"

#include <optional>

namespace qorv::WorkingTree {

// None: the file does not hold what was expected, and nothing has changed. The path is one below `root`, which need not be the
// repository itself.
std::optional<Record> rewrite(const QString& path, const Location& root, const QByteArray& bytes,
                              const HostFiles::Expected& expected, const Location& repo);

// The way back from what an editor has changed and saved. None: the file holds something else by now.
std::optional<Record> recordOfEdit(const QString& path, const Location& repo, const QByteArray& before, const QByteArray& after);

}  // namespace qorv::WorkingTree
