// How the program is distributed. An app store confines it to folders that the user has granted.

#pragma once

namespace qorv {

enum class Edition { direct, appStore };

Edition edition();
void setEdition(Edition);                          // once at start, and in tests
bool isSandboxed();

}  // namespace qorv
