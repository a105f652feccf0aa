#pragma once

#include "git/history/Commit.h"
#include "view/view.h"

namespace qorv {

View CommitSubject(const Commit&);                 // the first line of its message, in a row of the log or graph

}  // namespace qorv
