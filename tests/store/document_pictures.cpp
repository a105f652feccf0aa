/*
 * Tests that a picture placed in a document is ticked for the commit while the document refers to
 * it, and unticked when the reference goes. One editor stays open; its first line is rewritten and
 * saved several times, and the ticks are read after the refreshes.
 */
#include "canvas/CodeScrollContainer.h"
#include "changes_fixture.h"
#include "markdown/PastedPictures.h"
#include "model/Project.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/saved.h"
#include "store/Viewing.h"

using namespace qorv;
using namespace qorv::test;

using DocumentPictures = ChangesTest;

TEST_F(DocumentPictures, GoIntoTheCommitOfTheirDocument) {
    open({{"a.md", "one\n"}}, {});
    CodeScrollContainer container;
    container.resize(800, 600);
    store->viewer->attach(container);
    Viewing::openFile(*store, "a.md", *project);
    ASSERT_TRUE(waitFor([&] { return !store->viewer->isLoading && store->viewer->editor; }));
    const auto write = [&](const QString& text) {
        const auto& editor = store->viewer->editor;
        // The end of the first line, so that the line break after it stays.
        const TextPosition end{0, int(editor->lines()[0].size())};
        editor->change(0, [&] { return QList{editor->edit({{0, 0}, end, text}, EditorSession::Kind::other, {})}; });
        EXPECT_EQ(test::saved(*store->viewer->typed), TextState::saved);
        refresh(*project);
        refresh(*project);                         // Git has heard of it
    };
    const auto isTicked = [&](const QString& path) { return project->ticks.isIncluded(change(path)); };
    repository.write("assets/x.png", "picture");
    repository.write("assets/other.png", "picture");
    // Entered by hand, as if it had been placed from the editor; other.png has no entry.
    placedPictures() = {{project->url, "a.md", "assets/x.png"}};

    write("![x](assets/x.png)");
    EXPECT_TRUE(isTicked("assets/x.png"));
    EXPECT_FALSE(isTicked("assets/other.png"));
    write("taken out again");
    EXPECT_FALSE(isTicked("assets/x.png"));
    write("![x](assets/x.png) and back");
    EXPECT_TRUE(isTicked("assets/x.png"));
    // From here on the user's choice holds, although the document still refers to the picture.
    project->ticks.setIncluded(false, {change("assets/x.png")});             // by the user
    settle();
    write("![x](assets/x.png) and more");
    EXPECT_FALSE(isTicked("assets/x.png"));
    // The list is not the test's own, so its entry would outlast it.
    placedPictures().clear();
}
