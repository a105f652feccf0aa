// What the viewer tells of a submodule, which is no file: the commits at which it stands.

#pragma once

#include "git/comparing/DiffRequest.h"

namespace qorv {

// None: there is no submodule, or it has not changed.
std::optional<QString> submoduleAlone(const DiffRequest&);
std::optional<QString> submoduleChange(const DiffRequest&);

}  // namespace qorv
