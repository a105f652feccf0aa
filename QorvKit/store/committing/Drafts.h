// Commit messages that are being written outlive the program, each with its repository.

#pragma once

#include <memory>

namespace qorv {

class Project;

void keepDraft(const std::shared_ptr<Project>&);   // from now on; what was kept before comes back

}  // namespace qorv
