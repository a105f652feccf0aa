// The list of remotes, for one repository and for a group.

#include "store/branches/RemotesEditor.h"

#include "store/syncing_fixture.h"

namespace qorv {
namespace {

struct RemotesEditors : test::SyncingTest {
    void show() const {
        RemotesEditor::open(*store);
        settle();
    }
    QStringList rows() const {
        QStringList all;
        if (!store->dialog.peek()) return all;
        for (const auto& item : store->dialog.peek()->items) all.append(item.title + ' ' + item.detail);
        return all;
    }
    void act(int row, int action) const {
        store->dialogItemAction(row, action);
        settle();
    }
    void fillIn(const QString& name, const QString& url) const {
        store->answerDialog(true, name, url);
        settle();
    }
    QString upstream() const { return repository.git({"rev-parse", "--abbrev-ref", "main@{upstream}"}); }
};

TEST_F(RemotesEditors, ChangeRemotesAndTakeThatBack) {
    openPushed();
    show();
    EXPECT_EQ(rows(), QStringList("origin " + shared.path()));
    takeAlternate();
    EXPECT_EQ(store->dialog.peek()->input->problemWith("origin"), "There is a remote named “origin” already");
    fillIn("backup", "https://me:secret@example.org/a");
    EXPECT_EQ(rows(), (QStringList{"origin " + shared.path(), "backup https://me:•••@example.org/a"}));

    act(0, 0);
    fillIn("hub", "/elsewhere");
    EXPECT_EQ(toast(), "Renamed origin to hub and changed its URL");
    EXPECT_EQ(upstream(), "hub/main");
    pressToastButton();
    EXPECT_EQ(rows().first(), "origin " + shared.path());

    act(0, 1);
    confirm();
    EXPECT_EQ(rows().size(), 1);
    pressToastButton();
    EXPECT_EQ(upstream(), "origin/main");

    act(0, 0);                                     // nothing changed: the list comes back
    store->answerDialog(false);
    settle();
    EXPECT_EQ(rows().size(), 2);
}

TEST_F(RemotesEditors, CoverNothingThatWasOpenedMeanwhile) {
    openPushed();
    show();
    takeAlternate();
    store->showPopup(Popup::quickOpen);            // cancels the dialog, whose list would come back
    settle();
    EXPECT_EQ(store->popup.peek(), Popup::quickOpen);
}

}  // namespace
}  // namespace qorv
