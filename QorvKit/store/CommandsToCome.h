// Commands whose actions are still to be built. They do nothing yet and are shown nowhere. Whoever builds such an action takes
// its line out of here: the call stands in the table already. The last one takes this file along.

#pragma once

#include <algorithm>
#include <string_view>

namespace qorv {

inline constexpr std::string_view commandsToCome[] = {
    // Folders of the user
    "project.grantAccess",
};

consteval bool isToCome(std::string_view id) { return std::ranges::find(commandsToCome, id) != std::end(commandsToCome); }

}  // namespace qorv
