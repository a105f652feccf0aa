// A window's store with real repositories in which actions change something.

#pragma once

#include "model/Following.h"
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "store/Undo.h"
#include "store/store_fixture.h"

namespace qorv::test {

// Opens a repository with given committed and uncommitted files as a project of the store, and
// reads back what the window shows and what Git holds. A test calls open first, since project is
// null until then. The store works in the background, so refresh, undo and pressToastButton each
// end in settle, and a test that starts something by itself settles before it looks at the result.
struct ChangesTest : StoreTest {
    Repository repository;
    Project* project = nullptr;

    ChangesTest() { setUsesChinese(false); }
    ~ChangesTest() override { settle(); }

    void open(const QMap<QString, QByteArray>& committed, const QMap<QString, QByteArray>& changed, bool staging = false) {
        for (const auto& [name, text] : committed.asKeyValueRange()) repository.write(name, text);
        if (!committed.isEmpty()) repository.commit("First");
        for (const auto& [name, text] : changed.asKeyValueRange()) repository.write(name, text);
        useStagingArea(staging);
        project = &StoreTest::open(repository);
        settle();
    }

    // Until all that was started has ended, and the last status is there. One task may set off the next some turns later.
    void settle() const {
        EXPECT_TRUE(waitFor([&] {
            const auto isBusy = [](const auto& shown) {
                return shown->isRefreshing.peek() || shown->work->isCommitting.peek() || shown->work->activity.peek();
            };
            // Five idle turns in a row are needed. A busy one gives up this attempt, and the next
            // attempt counts from 0 again.
            for (int turn = 0; turn < 5; turn++) {
                QCoreApplication::processEvents();
                if (store->isWriting() || backgroundCalls() > 0 || std::ranges::any_of(store->projects.peek(), isBusy))
                    return false;
            }
            return true;
        }));
    }
    void refresh(Project& shown) const {
        shown.following.refresh();
        settle();
    }

    // Without a stage the first change listed for the path is taken. A path without a change fails
    // the test, which still runs on with an empty change.
    FileChange change(const QString& path, std::optional<FileChange::Stage> stage = {}) const {
        for (const auto& change : project->allChanges()) {
            if (change.path == path && (!stage || change.stage == stage)) return change;
        }
        ADD_FAILURE() << "no change of " << path.toStdString();
        return {};
    }
    QString staged() const { return repository.git({"diff", "--cached", "--name-only"}); }
    QString toast() const { return store->toast.peek().value_or(QString()); }
    QString dialog() const { return store->dialog.peek() ? store->dialog.peek()->title : QString(); }
    void pressToastButton() const {
        ASSERT_TRUE(store->toastAction.peek());
        store->takeToastAction();
        settle();
    }
    void undo() const {
        Undo::undo(*store);
        settle();
    }
};

}  // namespace qorv::test
