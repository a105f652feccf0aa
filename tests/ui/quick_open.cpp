/*
 * Tests what becomes of keys that are typed on after Return or Escape in quick open, before the
 * file can have come. They belong in the file once it is there, stay in the search field if
 * nothing was found, and are dropped after Escape. Each test asks for the field, sends its keys in
 * one go and then waits for the outcome in the viewer or the field.
 */
#include "support.h"

#include "model/Project.h"
#include "model/ViewerModel.h"
#include "store/Viewing.h"
#include "store/search/Search.h"
#include "support/repository.h"
#include "ui/frame/RootView.h"

#include <QKeyEvent>
#include <QLineEdit>

namespace qorv {
namespace {

using namespace view;

struct QuickOpening : UiTest {
    QuickOpening() {
        qorv::fakes().animation = false;
        repo.commit("Begin", "notes.txt", "end\n");
        store->attach(project);
        Viewing::select(*store, *project);
        // The project has to be loaded before the window is shown, so that its files are known
        // when a test searches them.
        test::waitFor([&] { return project->hasLoaded.peek() && !project->isRefreshing.peek(); });
        show(RootView{}.provide(store.get()), {1200, 700});
        store->window = window.get();
    }
    // Null as long as something other than a line edit has the focus, which is what ask waits on.
    QLineEdit* field() const { return qobject_cast<QLineEdit*>(window->focusWidget()); }
    void ask() const {
        Search::toggleQuickOpen(*store, QuickOpenModel::Scope::files);
        ASSERT_TRUE(test::waitFor([&] { return field(); }));
        field()->clear();
    }
    // Faster than any list can come: nothing else runs between the keys.
    void type(const QString& text) const {
        for (const QChar c : text) {
            const int key = c == '\r' ? Qt::Key_Return : c == '\x1b' ? Qt::Key_Escape
                                                                     : c.toUpper().unicode();
            QKeyEvent press(QEvent::KeyPress, key, {}, c);
            // The focus is looked up anew for each key, since Return or Escape may have moved it.
            QCoreApplication::sendEvent(window->focusWidget(), &press);
        }
    }
    QString text() const {
        const auto& document = store->viewer->document.peek();
        return document ? document->right->lines.join('\n') : QString();
    }

    // Has to stand before the project, whose initializer asks for its location.
    const test::Repository repo;
    std::shared_ptr<Project> project = std::make_shared<Project>(repo.location());
};

TEST_F(QuickOpening, BringsWhatIsTypedAfterReturnIntoTheFile) {
    for (const QString expected : {"to the\nend", "to the\nto the\nend"}) {                // the second time it is there already
        ask();
        type("notes:1\rto the\r");
        EXPECT_TRUE(test::waitFor([&] { return text() == expected; })) << qPrintable(text());
        EXPECT_FALSE(store->popup.peek());
    }
}

TEST_F(QuickOpening, BringsItAlsoIntoAViewerThatWasHidden) {
    store->viewerVisible.set(false);
    // Lets the window take the viewer away first, so that the keys really meet a hidden one.
    static_cast<Host&>(*window->content()).settle();
    ask();
    type("notes:1\rto the\r");
    EXPECT_TRUE(test::waitFor([&] { return text() == "to the\nend"; })) << qPrintable(text());
    EXPECT_FALSE(store->viewer->awaitsTyped());
}

TEST_F(QuickOpening, LeavesWhatIsTypedInTheSearchFieldWhenThereIsNoFile) {
    ask();
    // Return itself leaves no trace, so the text before and after it joins up.
    type("nothing\r like it");
    EXPECT_TRUE(test::waitFor([&] { return field() && field()->text() == "nothing like it"; }));
    EXPECT_EQ(store->popup.peek(), Popup::quickOpen);
}

TEST_F(QuickOpening, OpensNothingAfterEscape) {
    ask();
    const int lists = store->quickOpen->generation.peek();
    type("notes\rlost\x1b");
    EXPECT_FALSE(store->popup.peek());
    // Waits for a list newer than the one before the keys. Only then does the lack of a request
    // show that the late list opened nothing.
    EXPECT_TRUE(test::waitFor([&] { return store->quickOpen->generation.peek() > lists; }));
    EXPECT_FALSE(store->viewer->request.peek());
}

}  // namespace
}  // namespace qorv
