// Readable texts and places in the messages of failed tests. Every test includes this by itself.

#pragma once

#include "platform/files/location.h"

#include <ostream>

inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }

namespace qorv {
inline void PrintTo(const Location& location, std::ostream* out) { *out << location.projectKey().toStdString(); }
}  // namespace qorv
