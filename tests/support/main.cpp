// The entry of every test program.

#include "support/application.h"

#include <gtest/gtest.h>

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    qorv::failOnTaskFaults();
    return RUN_ALL_TESTS();
}
