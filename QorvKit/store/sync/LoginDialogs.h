// The dialogs for logins. They name the account and the key, since several may wait side by side.

#pragma once

#include "remote/KnownLogins.h"
#include "store/DialogRequest.h"

namespace qorv {

DialogRequest loginDialog(const LoginSubject&, const KnownLogins::Answer& before);       // without its actions
QString loginAnswer(const LoginSubject&, const DialogRequest::Answer&);  // in the form that the asking command expects

}  // namespace qorv
