// A repository as large as the big ones people work in: 100,000 commits with merges, tags and 300 branches, 50,000 files.

#pragma once

#include "platform/files/location.h"

namespace qorv::test {

// Made once, in about a minute, and kept in the user's cache folder. Its working tree has 500 changed and 500 new files.
// Tests must leave it as it is.
Location largeHistory();

// The same commits without files, as a fresh clone has them: no commit-graph file tells Git where they stand. Others than the
// usual number, and those without merges, are repositories of their own.
Location freshHistory(int commits = 100'000, bool isStraight = false);

}  // namespace qorv::test
