/*
 * Shows files of a real Git repository in the viewer panel or in its header alone, and checks
 * which words and buttons remain as room gets scarce and what is said of conflicts, loading,
 * pictures and clean trees. A test prepares commits and working files, has the store's viewer
 * display a path, and reads the texts of a Probe built over the same store. The viewer loads in
 * the background, so the fixture's show() waits for it; the probe must still be settled before it
 * is read.
 */
#include "support.h"

#include "canvas/CodeScrollContainer.h"
#include "git/history/LineAnnotations.h"
#include "model/AnnotationHover.h"
#include "model/BlameColumn.h"
#include "model/MarkdownPanes.h"
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "settings/ViewerSettings.h"
#include "support/repository.h"
#include "ui/viewer/ViewerHeader.h"
#include "ui/viewer/ViewerPanel.h"

#include <gmock/gmock.h>

#include <QBuffer>

namespace qorv {
namespace {

using namespace view;
using testing::ElementsAre;

struct ViewerViews : UiTest {
    ViewerViews() {
        qorv::fakes().animation = false;
        store->settings.viewer.unified.set(false);
        store->settings.viewer.wrapLines.set(false);
    }
    // Compares the file in the working tree with HEAD. It waits for background calls as well as
    // for isLoading, so what they bring has arrived before the test goes on. It hides the show()
    // of the base class, which opens a window.
    void show(const QString& path, FileChange::Kind kind = FileChange::Kind::modified) {
        store->viewer->display({.root = repo.location(), .path = path, .kind = kind, .source = DiffRequest::Worktree{"HEAD"}});
        test::waitFor([&] { return !store->viewer->isLoading && backgroundCalls() == 0; });
    }
    // Encodes in memory: the buffer writes straight into bytes, so no picture files have to lie
    // beside the tests.
    static QByteArray png(int width, int height, Qt::GlobalColor color) {
        QImage image(width, height, QImage::Format_RGB32);
        image.fill(color);
        QByteArray bytes;
        QBuffer buffer(&bytes);
        image.save(&buffer, "PNG");
        return bytes;
    }

    // Has to stand before project, whose initializer asks it for its location; members are built
    // in the order they are declared.
    const test::Repository repo;
    std::shared_ptr<Project> project = std::make_shared<Project>(repo.location());
};

TEST_F(ViewerViews, HeadersDropTheLeastImportantFirst) {
    repo.commit("Begin", "folder/file.txt", "one\ntwo\nthree\n");
    repo.write("folder/file.txt", "ONE\ntwo\nTHREE\n");
    show("folder/file.txt");
    Probe header(ViewerHeader{.project = project}.provide(store.get()), {1000, 38});
    const QStringList parts = {"differences", "Unified", "Next Difference", "Find in File", "Close File"};
    QStringList steps;
    // Narrows in small steps, so that no stage between two widths is jumped over. The file name
    // has to be there at every one of them.
    for (int width = 1000; width >= 100; width -= 5) {
        header.resize({double(width), 38});
        header.settle();
        const QString texts = header.texts().join('\n');
        EXPECT_TRUE(texts.contains("file.txt")) << width;
        QStringList shown;
        for (const QString& part : parts) {
            if (texts.contains(part)) shown.append(part);
        }
        // A set of parts is noted only when it differs from the last one. The list thus gives the
        // order in which they go, and a part that came back at a smaller width would add an entry
        // and fail the test.
        if (steps.isEmpty() || steps.last() != shown.join(", ")) steps.append(shown.join(", "));
    }
    EXPECT_THAT(steps, ElementsAre("differences, Unified, Next Difference, Find in File, Close File",
                                   "Unified, Next Difference, Find in File, Close File",
                                   "Unified, Find in File, Close File", "Unified, Close File"));
}

TEST_F(ViewerViews, HeadersLoseTheWordsWhyATextIsOnlyReadBeforeTheirButtons) {
    repo.commit("Begin", "a.txt", "one\n");
    // A single line of 300,000 characters, which makes the viewer give its reason for being
    // read-only.
    repo.write("a.txt", QByteArray(300'000, 'x'));
    show("a.txt", FileChange::Kind::modified);
    Probe header(ViewerHeader{.project = project}.provide(store.get()), {1000, 38});
    // The label is still found after its words have gone, so the width decides: more than 50
    // points means that the words are drawn.
    const auto hasWords = [&] { return header.find("Has lines too long to edit · read-only").frame().width() > 50; };
    header.settle();
    ASSERT_TRUE(hasWords());
    // Stops at the first width without the words. At that very width the button must still be
    // there.
    for (double width = 1000; hasWords(); width -= 10) {
        header.resize({width, 38});
        header.settle();
    }
    EXPECT_TRUE(header.texts().join('\n').contains("Side-by-Side"));
}

TEST_F(ViewerViews, HeadersAlwaysLeadBackToTheSourceOfMarkdown) {
    repo.write("a.md", "# One\n");
    show("a.md", FileChange::Kind::untracked);
    store->viewer->markdown->setMode(MarkdownMode::rendered);
    Probe header(ViewerHeader{.project = project}.provide(store.get()), {1000, 38});
    for (int width = 1000; width >= 280; width -= 20) {
        header.resize({double(width), 38});
        const QString texts = header.texts().join('\n');
        // At some widths the way back is a button of its own, at others a control that switches
        // the view; either will do, down to 280 points.
        EXPECT_TRUE(texts.contains("Markdown Source") || texts.contains("Switch Markdown View")) << width;
    }
}

TEST_F(ViewerViews, ConflictsWithoutMarkersCanBeSettledInNarrowWindows) {
    repo.commit("Begin", "a.txt", "one\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.git({"rm", "--quiet", "a.txt"});
    repo.commit("Delete it");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("Change it", "a.txt", "two\n");
    // One branch deleted the file and the other changed it. Git ends such a merge with an error
    // code and writes no markers into the file, so the choice between the sides can't be made in
    // the text.
    repo.status({"merge", "side"});
    Probe panel(ViewerPanel{.project = project}.provide(store.get()), {350, 500});
    show("a.txt", FileChange::Kind::conflicted);
    panel.settle();
    for (const char* text : {"Deleted in the incoming version", "Keep HEAD’s", "Take Incoming", "Mark as Resolved"}) {
        // Being found is not enough: the whole frame must lie between 0 and the panel's width of
        // 350.
        const QRectF frame = panel.find(text).frame();
        EXPECT_TRUE(frame.left() >= 0 && frame.right() <= 350) << text;
    }
}

// Where the terminal stands at the right, with large texts. What is too wide pushes the text below it out of sight.
TEST_F(ViewerViews, ConflictsOfTextsCanBeSettledInTheNarrowestViewer) {
    repo.commit("Begin", "a.txt", "one\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("Theirs", "a.txt", "two\n");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("Ours", "a.txt", "three\n");
    // Both branches changed the same line, which gives exactly one conflict, this time with
    // markers in the text.
    repo.status({"merge", "side"});
    setInterfaceSize(17);
    Probe panel(ViewerPanel{.project = project}.provide(store.get()), {280, 500});
    show("a.txt", FileChange::Kind::conflicted);
    panel.settle();
    EXPECT_TRUE(panel.has("1 conflict"));
    // The last button must end at least 12 points before the right edge, at x = 268 or less.
    EXPECT_LE(panel.find("Mark as Resolved").frame().right(), 280 - 12);
    setInterfaceSize(13);
}

TEST_F(ViewerViews, HeadersNameTheTextBelowThemWhileTheNextOneLoads) {
    repo.write("a.txt", "one\n");
    repo.write("b.txt", "two\n");
    Probe panel(ViewerPanel{.project = project}.provide(store.get()), {900, 500});
    show("a.txt", FileChange::Kind::untracked);
    const auto first = store->viewer->document.peek();
    // Calls the viewer directly, not through show(), which would wait until the file is loaded and
    // leave nothing to see in between.
    store->viewer->display({.root = repo.location(), .path = "b.txt", .source = DiffRequest::File()});
    panel.settle();
    // Loading may or may not be over by now, so either name can be right. It only has to match the
    // document that is there: the old name as long as it is still the first one.
    EXPECT_EQ(panel.has("a.txt"), store->viewer->document.peek() == first);
    test::waitFor([&] { return !store->viewer->isLoading; });
    panel.settle();
    EXPECT_TRUE(panel.has("b.txt") && !panel.has("a.txt"));
}

TEST_F(ViewerViews, OnlyWhatWasReadIsCalledClean) {
    Probe panel(ViewerPanel{.project = project}.provide(store.get()), {900, 500});
    project->hasLoaded.set(true);
    panel.settle();
    EXPECT_TRUE(panel.has("Working tree clean"));
    // hasLoaded stays true here, so it is the error alone that must take the claim away.
    project->errorMessage.set("not a repository");
    panel.settle();
    EXPECT_FALSE(panel.has("Working tree clean"));
}

TEST_F(ViewerViews, NotesAndBlameCardsLetThePointerThrough) {
    repo.commit("Begin", "file.txt", "one\n");
    Probe panel(ViewerPanel{.project = project}.provide(store.get()), {900, 500});
    show("file.txt");
    // Set by hand, as if the pointer rested on a line, so the card appears without moving a
    // pointer or waiting for blame.
    store->viewer->blame->hover.set(
        std::make_shared<AnnotationHover>(LineAnnotation{.hash = "0123456789", .summary = "Why"}, QPointF(100, 100)));
    panel.settle();
    for (const char* text : {"Contents are identical", "Why", "Click to show this commit"}) {
        // Asks which widget would get the pointer at the middle of each text. It has to be the
        // code or something inside it, or notes and cards would keep clicks from the lines below
        // them.
        const QWidget* below = panel.host().childAt(panel.find(text).frame().center().toPoint());
        const auto& code = *store->viewer->container;
        EXPECT_TRUE(below == &code || code.isAncestorOf(below)) << text;
    }
}

TEST_F(ViewerViews, PicturesStandSideBySide) {
    repo.commit("Begin", "icon.png", png(16, 16, Qt::red));
    repo.write("icon.png", png(32, 16, Qt::green));
    repo.write("new.png", "no picture");
    Probe panel(ViewerPanel{.project = project}.provide(store.get()), {900, 500});
    const auto seen = [&](const QString& text) {
        // Pictures may come after show() has returned, so each round settles and looks again, for
        // up to five seconds.
        return test::waitFor([&] { return panel.settle(), panel.has(text); }, std::chrono::seconds(5));
    };
    show("icon.png");
    EXPECT_TRUE(seen("16 × 16"));
    EXPECT_TRUE(panel.has("32 × 16"));
    EXPECT_TRUE(panel.has("400%"));
    // Enlarged pixels keep hard edges: the picture has but one colour, up to its last pixel.
    const auto colorAt = [&](double x) { return panel.picture().pixelColor(int(x), 270); };
    // The middle of the caption serves as the column to sample, as the green picture stands in
    // line with it.
    const double left = panel.find("32 × 16").frame().center().x();
    EXPECT_TRUE(test::waitFor([&] { return panel.settle(), colorAt(left) == QColor(Qt::green); }));
    panel.resize({200, 500});
    panel.settle();
    EXPECT_TRUE(panel.has("HEAD")) << "a narrow pane still tells its side";
    EXPECT_FALSE(panel.has("16 × 16"));

    // An untracked file has no earlier side, so only the working tree is named. Its bytes are no
    // image, which must be said instead of leaving the pane blank.
    show("new.png", FileChange::Kind::untracked);
    EXPECT_TRUE(seen("Cannot preview this image"));
    EXPECT_TRUE(panel.has("Working Tree"));
    EXPECT_FALSE(panel.has("HEAD"));
}

}  // namespace
}  // namespace qorv
