// Adding repositories that lie on another computer.

#pragma once

#include "remote/SSHLocation.h"

namespace qorv {

class AppStore;

namespace AddingOverSSH {

void ask(AppStore&);                               // for the computer and the folder
void add(AppStore&, const SSHLocation&);           // the repository around the folder, else all below it

}  // namespace AddingOverSSH
}  // namespace qorv
