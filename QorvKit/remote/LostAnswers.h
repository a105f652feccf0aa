// Texts that were sent to files of hosts by a connection that broke before the host could answer. A file that holds such a text
// was changed by nobody but us.

#pragma once

#include "platform/files/location.h"

#include <QByteArray>

namespace qorv::LostAnswers {

void add(const Location& file, const QByteArray& sent);
void settle(const Location& file);                 // the host has answered to a later write
bool areLeft(const Location& file);                // nobody knows which of the texts it holds
bool explains(const Location& file, const QByteArray& bytes);

}  // namespace qorv::LostAnswers
