// What a repository's own settings name for the network: programs that log in, or that carry what is sent. An unpacked folder may
// name any. So nothing that starts by itself, or only looks, goes to the network there, until the user has done so himself:
// people do keep a second identity in `core.sshCommand`. What they have set for all repositories counts nowhere here.

#pragma once

#include "platform/files/location.h"

#include <QByteArrayView>
#include <QMap>

#include <functional>

namespace qorv::Git {

QStringList checkedOutSubmodules(const Location& repo);      // their paths; throws as Git does

// Those settings as one text, with those of submodules, since a fetch goes into them too. Empty: there
// are none. Throws as Git does.
QString networkPrograms(const Location& repo);

bool mayFetchByItself(const Location& repo);       // asks Git anew; throws
void rememberGoingToNetwork(const Location& repo); // the user has: with the same settings it may be done without him from now on

// Whether reading may fetch what a partial clone lacks. Of a host only `hearOfHost` tells.
bool mayFetchMissing(const Location& repo);

// The same question as a part of a script that runs on a host anyway, and its answer.
QString questionForHost(const Location& repo);
void hearOfHost(QByteArrayView answer, const Location& repo);

// By project key, a fingerprint of the settings with which the user has gone to the network. `keep`
// hears, on any thread, of new ones.
using GoneToNetwork = QMap<QString, QString>;
void setGoneToNetwork(const GoneToNetwork&, std::function<void(const GoneToNetwork&)> keep);

}  // namespace qorv::Git
