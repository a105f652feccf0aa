// What the user can do where Git or `ssh` has said no: about logins, keys, addresses and networks.

#pragma once

#include "platform/tasks/error.h"

#include <QString>

#include <optional>

namespace qorv {

std::optional<QString> advice(const Error&);       // none: its own words have to do

}  // namespace qorv
