/*
 * Keeps one edition for the whole process, atomic so that any thread may ask.
 */
#include "platform/desktop/edition.h"

#include <atomic>

namespace qorv {

static std::atomic<Edition> current = Edition::direct;

Edition edition() { return current; }
void setEdition(Edition edition) { current = edition; }
bool isSandboxed() { return current == Edition::appStore; }

}  // namespace qorv
