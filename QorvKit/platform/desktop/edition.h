// How the program is distributed.

#pragma once

namespace qorv {

// `appStore` is confined to folders that the user has granted, and has no terminals. No build here is one: only tests set it.
enum class Edition { direct, appStore };

Edition edition();
void setEdition(Edition);                          // once at start, and in tests
bool isSandboxed();

}  // namespace qorv
