// A window's store without a window, for tests.

#pragma once

#include "platform/testing/fakes.h"
#include "store/AppStore.h"
#include "support/application.h"
#include "support/repository.h"

#include <gtest/gtest.h>

namespace qorv::test {

struct StoreTest : testing::Test {
    FakesScope outside;  // before the store, which may still ask for it at its end
    int beeps = 0;
    std::shared_ptr<AppStore> store;

    StoreTest();
    void useStagingArea(bool) const;

    Project& add(const QString& key) const;        // lists a place that need not exist: nothing is read of it
    void addAll(const QStringList& keys) const {
        for (const auto& key : keys) add(key);
    }

    Project& open(const Repository&) const;        // as the user adds it, with its first status read

    // A text that was typed and left, and that its file doesn't take. Saved as soon as what is returned has gone.
    static std::shared_ptr<void> keepUnsaved(AppStore& window, const Location& root, const QString& path);

    QStringList keys() const;                      // of the projects listed
};

}  // namespace qorv::test
