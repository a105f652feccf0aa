// Texts that were sent to files of hosts by a connection that broke before the host could answer. It may have stopped in the
// middle of writing them. A file that holds such a text, or a part of one in place of the old text, was changed by nobody but us.

#pragma once

#include "platform/files/location.h"

#include <QByteArray>

#include <optional>

namespace qorv::LostAnswers {

// Without `before`, nobody knows what the file held.
void add(const Location& file, const std::optional<QByteArray>& before, const QByteArray& sent);
void settle(const Location& file);                 // the host has answered to a later write
// The text that was sent, if the file holds that or a part of it.
std::optional<QByteArray> whatExplains(const Location& file, const QByteArray& bytes);

}  // namespace qorv::LostAnswers
