// A window's store without a window, for tests.

#pragma once

#include "platform/testing/fakes.h"
#include "store/AppStore.h"
#include "store/Viewing.h"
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

    // Lists places that need not exist: nothing is read of them.
    Project& add(const QString& key) const {
        auto project = std::make_shared<Project>(Location::fromProjectKey(key));
        store->projects.modify([&](auto& all) { all.append(project); });
        return *project;
    }
    void addAll(const QStringList& keys) const {
        for (const auto& key : keys) add(key);
    }

    // A repository as the user adds it, with its first status read.
    Project& open(const Repository& repository) const {
        auto project = std::make_shared<Project>(repository.location());
        store->attach(project);
        Viewing::select(*store, *project);
        EXPECT_TRUE(waitFor([&] { return project->hasLoaded.peek() && !project->isRefreshing.peek(); }));
        return *project;
    }

    // A text that was typed and left, and that its file doesn't take. Saved as soon as what is returned has gone.
    static std::shared_ptr<void> keepUnsaved(AppStore& window, const Location& root, const QString& path);

    QStringList keys() const {
        QStringList keys;
        for (const auto& project : store->projects.peek()) keys.append(project->key);
        return keys;
    }
};

}  // namespace qorv::test
