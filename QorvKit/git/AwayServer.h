// A partial clone fetches contents from its server when they are first asked for. While that is away, Git tries anew for each
// question and takes seconds to fail: so the first failure is remembered for some minutes, and what needs contents is not asked.

#pragma once

#include "platform/files/location.h"

#include <QString>

namespace qorv::Git {

void noteFailure(const QString& problem, const Location& repo);          // of any command; most say nothing of a server
void forgetFailure(const Location& repo);          // it has just answered
bool isServerAway(const Location& repo);
// Whether "revision:path" is known to lie on the server only. Asks no server.
bool isOnServerOnly(const QString& name, const Location& repo);

}  // namespace qorv::Git
