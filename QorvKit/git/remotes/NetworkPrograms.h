// The programs that a repository's own settings name for the network, to log in or to carry the data. A repository from an
// unpacked archive may name any program there. So nothing goes to its network by itself until the user has fetched, pulled or
// pushed there. People do keep a second identity in `core.sshCommand`, so such an action counts as consent. Settings for all
// repositories are the user's own, and don't count here.

#pragma once

#include "platform/files/location.h"

#include <QByteArrayView>
#include <QMap>

#include <functional>

namespace qorv::Git {

QStringList checkedOutSubmodules(const Location& repo);      // their paths; throws as Git does

// These settings as one text, with those of submodules, which a fetch goes into as well. Empty: there are none. Throws as Git
// does.
QString networkPrograms(const Location& repo);

bool mayFetchByItself(const Location& repo);       // asks Git anew; throws
// The user has gone to the network there: with the same settings it may happen by itself from now on.
void rememberGoingToNetwork(const Location& repo);

// Whether Git may fetch the objects that a partial clone lacks when something is only read. For a host, `hearOfHost` has to be
// called first.
bool mayFetchMissing(const Location& repo);

// The same question for a host, as a part of a script that runs there anyway, and its answer.
QString questionForHost(const Location& repo);
void hearOfHost(QByteArrayView answer, const Location& repo);

// By project key, a fingerprint of the settings with which the user has gone to the network. `keep` is called with each new one,
// on any thread.
using GoneToNetwork = QMap<QString, QString>;
void setGoneToNetwork(const GoneToNetwork&, std::function<void(const GoneToNetwork&)> keep);

}  // namespace qorv::Git
