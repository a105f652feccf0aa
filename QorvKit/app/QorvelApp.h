// The start of the program with its windows.

#pragma once

namespace qorv::QorvelApp {

// Hands over to the program of this user that runs already, or becomes it. Returns when it has quit, with the exit status.
int run(int argc, char** argv);

}  // namespace qorv::QorvelApp
