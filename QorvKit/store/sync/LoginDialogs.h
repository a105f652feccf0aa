// The dialogs for logins. They name the account and the key, since several may wait side by side.

#pragma once

#include "remote/LoginSubject.h"
#include "store/DialogRequest.h"

namespace qorv {

DialogRequest loginDialog(const LoginSubject&, bool wasRefused);         // without its actions
QString loginAnswer(const LoginSubject&, const DialogRequest::Answer&);  // as whoever asks wants to have it

}  // namespace qorv
