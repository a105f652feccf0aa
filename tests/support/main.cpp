// The entry of every test program.

#include "support/application.h"

#include <gtest/gtest.h>

#include <cstdlib>

int main(int argc, char** argv) {
    // The same languages and the same order of names on every desktop, for the programs that are started too.
    setenv("LC_ALL", "C.UTF-8", 1);
    unsetenv("LANGUAGE");
    testing::InitGoogleTest(&argc, argv);
    qorv::failOnTaskFaults();
    return RUN_ALL_TESTS();
}
