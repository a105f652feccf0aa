// Shared by the tests of views.

#pragma once

#include "platform/testing/fakes.h"
#include "support/application.h"
#include "view/probe.h"

#include <gtest/gtest.h>

namespace qorv::view {

// A test with a window system and nothing left of the tests before.
class ViewTest : public testing::Test {
   protected:
    ViewTest() { test::application(); }
    FakesScope fakes;
};

}  // namespace qorv::view
