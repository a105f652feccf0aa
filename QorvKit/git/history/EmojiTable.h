// What stands between the colons of an emoji shortcode, and what it means.

#pragma once

#include <array>

namespace qorv {

struct EmojiName {
    const char* name;
    const char* emoji;                             // UTF-8; often several characters joined to one
};

extern const std::array<EmojiName, 1913> emojiNames;         // sorted by name

}  // namespace qorv
