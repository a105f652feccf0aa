// Shared by the tests of panels, controls and dialogs.

#pragma once

#include "platform/testing/fakes.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "support/settings.h"
#include "support/window.h"
#include "view/probe.h"

#include <gtest/gtest.h>

namespace qorv {

// A test with a window system, the usual look and a store.
class UiTest : public testing::Test, public test::ViewWindow {
   protected:
    UiTest() {
        test::application();
        setUsesChinese(false);
        setInterfaceSize(13);
        test::useFirstSettings();
        store = AppStore::make();
    }
    ~UiTest() override { setInterfaceSize(13); }
    void TearDown() override { window.reset(); }   // before what its views read

    FakesScope fakes;
    std::shared_ptr<AppStore> store;
};

}  // namespace qorv
