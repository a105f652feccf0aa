// Markdown files in the viewer: as source, as they read, and both side by side.

#include "markdown/editor/MarkdownView.h"
#include "model/Find.h"
#include "model/MarkdownOutline.h"
#include "model/MarkdownPanes.h"
#include "model/viewer.h"
#include "settings/ViewerSettings.h"

namespace qorv {
namespace {

using testing::ElementsAre;

// The committed guide has headings in rows 0, 4 and 6 and is far longer than the 400 pixel window
// that openLiveView makes, so that places in it can be scrolled to. Tests open it through
// ViewerTest, and those that compare both views attach a live one after that.
struct MarkdownFiles : ViewerTest {
    MarkdownFiles() {
        QByteArray text = "# Intro\n\nSome text\n\n## Intro\n\n### Q&A: Part 2\n\n";
        // Paragraph n stands in row 8 + 2n, each with a blank row below: row 110 is Paragraph 51
        // and row 120 is Paragraph 56. The tests below name rows by this, so a line put in above
        // the paragraphs shifts them.
        for (int line = 0; line < 200; ++line) text += "Paragraph " + QByteArray::number(line) + "\n\n";
        repo.write("docs/guide.md", text);
        repo.git({"add", "."});
        repo.git({"commit", "--quiet", "--message=add"});
    }
    // The view is attached only after layout has given its text the whole height of 400, so that
    // places in it can be compared from the start. The reference that comes back is good only as
    // long as the pane is.
    MarkdownTextView& openLiveView() {
        live = std::make_unique<Window>(Window::Options{.size = {600, 400}, .leastSize = {100, 100}});
        live->setContent(pane = new MarkdownView);
        live->bringForward();
        test::waitFor([&] { return pane->text->height() == 400; });
        viewer->markdown->attach(*pane);
        return *pane->text;
    }
    DiffRequest guide() const { return {.root = repo.location(), .path = "docs/guide.md", .source = DiffRequest::File()}; }

    std::unique_ptr<Window> live;
    MarkdownView* pane = nullptr;
};

// Files and changes have a setting each for their mode, and a file that is not Markdown has no
// mode at all. What is chosen while a file shows goes into the setting for files only.
TEST_F(MarkdownFiles, OpenInTheModeChosenLastForTheirKind) {
    repo.write("a.txt", "text");
    show({.root = repo.location(), .path = "a.txt", .source = DiffRequest::File()});
    EXPECT_EQ(*viewer->markdown->mode, std::nullopt);
    show(guide());
    EXPECT_EQ(*viewer->markdown->mode, MarkdownMode::rendered);
    viewer->markdown->setMode(MarkdownMode::split);
    EXPECT_EQ(settings.viewer.markdownFileView.peek(), "split");

    repo.write("docs/guide.md", "# Other\n");
    show(change("docs/guide.md"));
    EXPECT_EQ(*viewer->markdown->mode, MarkdownMode::source);
    // A word that names no mode stands in the setting for changes. The guide is opened as a file
    // next, so it must still come up split.
    settings.viewer.markdownDiffView.set("nonsense");
    viewer->close();
    EXPECT_EQ(*viewer->markdown->mode, std::nullopt);
    show(guide());
    EXPECT_EQ(*viewer->markdown->mode, MarkdownMode::split);
}

// A change opens as source by default, as the test above shows. The focus in the live view
// overrides that, and a conflict overrides the focus in turn.
TEST_F(MarkdownFiles, StayAsTheyReadWhileSomebodyWorksInThemButOfferTheSidesOfAConflict) {
    show(guide());
    openLiveView().setFocus();
    ASSERT_TRUE(test::waitFor([&] { return viewer->keepsKeyboard(); }));
    repo.write("docs/guide.md", "# Other\n");
    show(change("docs/guide.md"));
    EXPECT_EQ(*viewer->markdown->mode, MarkdownMode::rendered);

    repo.makeConflict("docs/guide.md");
    DiffRequest conflict = change("docs/guide.md");
    conflict.kind = FileChange::Kind::conflicted;
    show(conflict);
    EXPECT_EQ(*viewer->markdown->mode, MarkdownMode::source);
}

TEST_F(MarkdownFiles, AreOneTextWithOneHistoryInBothViews) {
    settings.viewer.markdownFileView.set("split");
    show(guide());
    MarkdownTextView& view = openLiveView();
    view.placeCaret(2, 4);
    // The edit goes in through the editor and not through the live view. Column 4 of "Some text"
    // is right behind "Some", so the live view has to show "Some more text" without having been
    // touched itself.
    viewer->editor->change(2, [&] {
        return QList{viewer->editor->edit({{2, 4}, {2, 4}, " more"}, EditorSession::Kind::typing, *viewer->editor->selection)};
    });
    EXPECT_EQ(view.layout().document().lines.size(), size_t(viewer->document->right->lineCount()));
    EXPECT_EQ(view.lines()[2], "Some more text");
    EXPECT_TRUE(viewer->typed->isDirty);
    // Undone on the canvas, the words have to vanish from the live view too, and both must then
    // agree on the selection.
    canvas->undo();
    EXPECT_TRUE(view.layout().text().startsWith("# Intro\n\nSome text\n"));
    EXPECT_EQ(canvas->editorSelection(), view.editorSelection());
}

// They turn to another file and back before that is there, and another program has written into theirs.
TEST_F(MarkdownFiles, ShowWhatHasComeSinceTheyWereLeft) {
    repo.write("a.txt", "text");
    settings.viewer.markdownFileView.set("split");
    show(guide());
    const MarkdownTextView& view = openLiveView();
    type("typed ", 2);
    // Keeps hold of the guide's editor, for the viewer turns to a.txt in the next step without
    // waiting for it to load.
    const auto left = viewer->editor;
    viewer->open({.root = repo.location(), .path = "a.txt", .source = DiffRequest::File()}, {}, false);
    // Stands for the other program: from {0, 0} to {1, 0} is the first row with its line break, so
    // the heading goes while the live view is not being looked at.
    left->change(0, [&] { return QList{left->replace({0, 0}, {1, 0}, "")}; });
    show(guide());
    EXPECT_EQ(view.layout().text().toStdString(), text().toStdString());
}

TEST_F(MarkdownFiles, GoOnWhereTheirReaderWas) {
    repo.write("a.txt", "text");
    const DiffRequest other{.root = repo.location(), .path = "a.txt", .source = DiffRequest::File()};
    show(guide());
    MarkdownTextView& view = openLiveView();
    view.placeCaret(120, 3);
    view.scrollToLine(110, 0.5);
    const auto returns = [&](const DiffRequest& request) {
        show(other);
        // Set anew for each return. The last opening in this test comes without it and must land
        // on the first change, so a flag from an earlier return may not carry over.
        viewer->returnsToPlace = true;
        show(request);
        EXPECT_EQ(viewer->editor->selection, (EditorSession::Selection{{120, 3}, {120, 3}}));
        EXPECT_EQ(view.topVisibleLine().first, 110);
    };
    returns(guide());
    // Only the heading differs and the number of rows stays the same, so caret row 120 and top row
    // 110 mean the same places in the change as in the file.
    repo.write("docs/guide.md", view.layout().text().toUtf8().replace("# Intro\n", "# Other\n"));
    settings.viewer.markdownDiffView.set("rendered");
    returns(change("docs/guide.md"));
    show(other);
    show(change("docs/guide.md"));
    EXPECT_EQ(viewer->editor->selection->head.row, 0) << "from the list of changes one comes to the first of them";
}

TEST_F(MarkdownFiles, KeepTheSameLineAtTheTopOfBothViews) {
    settings.viewer.markdownFileView.set("split");
    show(guide());
    MarkdownTextView& view = openLiveView();
    // 60 and 300 hold Paragraph 26 and Paragraph 146, while 121 is the blank row below Paragraph
    // 56: rows without words have to line up as well.
    for (const int line : {60, 121, 300}) {
        goToHeading(*viewer, {.line = line});
        container->scrollToLine(line, 0.5);
        EXPECT_EQ(view.topVisibleLine().first, line);
        EXPECT_NEAR(view.topVisibleLine().second, 0.5, 0.1);
    }
    container->scrollToY(1e9, false);
    EXPECT_EQ(view.scrollOrigin.y(), pane->farthestY()) << "both end together";
}

// The canvas is asked where the words stand.
TEST_F(MarkdownFiles, AreSearchedOnlyOnceTheyShow) {
    settings.viewer.unified.set(true);
    repo.write("few.txt", QByteArray("line\n").repeated(60));
    repo.write("many.md", QByteArray("line\n").repeated(60));
    repo.git({"add", "."});
    repo.git({"commit", "--quiet", "--message=more"});
    repo.write("few.txt", repo.read("few.txt") + "line\n");
    repo.write("many.md", QByteArray("line\nnew\n").repeated(60));
    show(change("few.txt"));
    viewer->find->isVisible.set(true);
    viewer->find->query.set("line");
    viewer->find->update(true);
    container->scrollToRow(31, false, 0);          // where many.md has a change
    show(change("many.md"));
    // few.txt would give 61 with the line added to it, so 60 shows that the matches were counted
    // in many.md.
    EXPECT_EQ(viewer->find->count, 60);
}

TEST_F(MarkdownFiles, LinksLeadToHeadingsAndFilesOfTheRepository) {
    show(guide());
    const auto outline = outlineOf(*viewer);
    ASSERT_EQ(outline.headings.size(), 3);
    // The second heading called Intro gets a number behind its anchor, so that a link can tell the
    // two apart. In the third one "&" and ":" drop out and the spaces become hyphens.
    EXPECT_EQ(outline.headings[1], (OutlineEntry{4, 2, "Intro", "intro-1"}));
    EXPECT_EQ(outline.headings[2].anchor, "qa-part-2");

    QStringList files;
    viewer->markdown->onOpenRepositoryFile = [&](const QString& path) { files.append(path); };
    // Paths start from docs/, or from the root of the repository with a leading slash, and lose
    // query and fragment. Four of the nine open a file: "//etc/passwd" stays inside the
    // repository, whereas paths that climb out of it, even by "%2e%2e", a foreign scheme, a null
    // character and an empty link open nothing.
    for (const char* link : {"images/a.png?raw=1#x", "/README.md", "../x%20y.md", "../../outside.md", "//etc/passwd",
                             "%2e%2e/%2e%2e/x", "ftp://a.org/x", "a%00b", ""})
        openMarkdownLink(*viewer, link);
    EXPECT_THAT(files, ElementsAre("docs/images/a.png", "README.md", "x y.md", "etc/passwd"));
    openMarkdownLink(*viewer, "#user-content-Intro-1");
    EXPECT_EQ(canvas->editorSelection()->head.row, 4);

    repo.write("docs/guide.md", "[a](#%EF%B8%8F-a)\n\n## ⚙️ A\n\n<a name=\"Old\"></a>\nold\n\n<h2>New one</h2>\n");
    viewer->close();
    show(guide());
    // The order counts: "#none" leads nowhere, so the caret has to stay in row 4, where "#old" has
    // put it. The first link keeps the invisible character that belongs to the emoji, and the last
    // finds a heading written as HTML.
    for (const auto& [link, line] : {std::pair("#%EF%B8%8F-a", 2), {"#old", 4}, {"#none", 4}, {"#new-one", 7}}) {
        openMarkdownLink(*viewer, link);
        EXPECT_EQ(canvas->editorSelection()->head.row, line) << link;
    }
}

}  // namespace
}  // namespace qorv
