/*
 * Checks the log of a project against a real repository, from the list of commits through their
 * files to the filters and menus. The fixture writes three commits and fixes the settings that
 * change what is drawn. Its panel function then makes the project and selects it, so it has to run
 * before a test touches the project, and after any change to the history that should be there from
 * the start. Commits and details are read in the background, so tests wait for them before they
 * compare. Menus and the sharing of heights are checked as plain calls.
 */
#include "model/CommitLog.h"
#include "model/Project.h"
#include "settings/ChangesSettings.h"
#include "settings/HistorySettings.h"
#include "settings/RegionSettings.h"
#include "settings/WindowLayout.h"
#include "support.h"

#include "support/repository.h"
#include "ui/log/CommitDetail.h"
#include "ui/log/LogMenus.h"
#include "ui/log/LogPanel.h"
#include "view/focus.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using namespace view;
using test::waitFor;
using LogDetails = Settings::LogDetails;

// Each commit has its use: "Begin" carries the branch "old", "Add two files" touches a single file
// in a folder, and the last one is empty and by another author. Filters by branch or author thus
// leave exactly one commit, and the newest has no files to show.
struct Log : UiTest {
    Log() {
        qorv::fakes().animation = false;
        auto& settings = store->settings;
        settings.history.logDetails.set(LogDetails::all);
        settings.regions.layout.set(WindowLayout::Preset::standard);
        settings.changes.flatList.set(false);
        settings.history.authorAvatars.set(Settings::AuthorAvatars::letters);
        repo.commit("Begin", "src/one.txt", "1\n");
        repo.git({"branch", "old"});
        repo.commit("Add two files", "src/two.txt", "2\n");
        repo.git({"commit", "--allow-empty", "-m", "Mend :bug: the log", "--author=Somebody <some@body>"});
    }
    View panel() {
        project = std::make_shared<Project>(repo.location());
        store->projects.modify([&](auto& all) { all.append(project); });
        store->selectedProjectID.set(project->id);
        project->tab.set(ProjectTab::log);
        return View(LogPanel{.project = project}).provide(store.get());
    }
    // Compares the subjects in order and waits for the end of loading too, because the expected
    // rows may stand there while a read is still on its way. The subjects are the raw ones, with
    // ":bug:" and not the picture that the panel draws.
    bool shows(const QStringList& expected) {
        return waitFor([&] {
            QStringList subjects;
            for (const Commit& commit : project->log.commits.peek()) subjects << commit.subject;
            return subjects == expected && !project->log.isLoading.peek();
        });
    }
    // Ids start with "f:" for a file and "d:" for a folder, as in "f:src/two.txt", and "-" stands
    // for none.
    QString shownFile() const { return project->selectedCommitFileID.peek().value_or("-"); }

    test::Repository repo;
    std::shared_ptr<Project> project;
};

TEST_F(Log, LeadsFromACommitToItsFilesAndBack) {
    show(panel(), {420, 700});
    ASSERT_TRUE(waitFor([&] { return has("Mend 🐛 the log") && has("main"); }));
    store->focusList();
    ASSERT_TRUE(waitFor([&] { return focusedList(window.get()).has_value(); }));
    press("↓");
    ASSERT_TRUE(waitFor([&] { return has("two.txt"); }));
    EXPECT_EQ(shownFile(), "f:src/two.txt");

    press("→");                                    // into the files
    // The focus may move only after the key was handled, so the arrow is pressed again on each
    // try. This does no harm, since the folder is the top row and up stays there.
    ASSERT_TRUE(waitFor([&] { return press("↑"), shownFile() == "d:c:src"; }));
    press("←");                                    // closes the folder
    ASSERT_TRUE(waitFor([&] { return !has("two.txt"); }));
    press("←");                                    // back to the commits
    // Pressed repeatedly for the same reason: "Begin" is the last commit, so further presses
    // cannot go past it.
    ASSERT_TRUE(waitFor([&] { return press("↓"), project->log.selectedCommit()->subject == "Begin"; }));

    press("⇧↑");
    ASSERT_TRUE(waitFor([&] { return has("2 commits picked: what they changed together"); }));
    // Each of the two commits adds one file, so the details of both together must list two.
    ASSERT_TRUE(waitFor([&] { return project->log.details.peek()->files.size() == 2; }));

    // Escape takes one filter away at a time: first the text, while the history of the file stays,
    // and then the history, which brings back the three commits.
    LogQuery query = project->log.query.peek();
    query.history = HistoryFilter{.path = "src/two.txt", .rev = "HEAD"};
    query.text = "two";
    project->log.show(query);
    ASSERT_TRUE(shows({"Add two files"}));
    press("⎋");
    ASSERT_TRUE(waitFor([&] { return project->log.query.peek().text.isEmpty() && !project->log.isLoading.peek(); }));
    EXPECT_TRUE(project->log.query.peek().history);
    press("⎋");
    EXPECT_TRUE(shows({"Mend :bug: the log", "Add two files", "Begin"}));
}

// Whoever goes there while Git reads leaves the text that he was in, and goes on in the list when it has its commits.
TEST_F(Log, HasTheKeyboardBeforeItsCommits) {
    show(panel(), {420, 700});
    store->window = window.get();
    ASSERT_TRUE(waitFor([&] { return has("Begin"); }));
    // A search without a match empties the list, so the focus has to land on a list that has no
    // row yet. It must still be there when the next search brings one, so that down selects it.
    project->log.search("nothing like that");
    ASSERT_TRUE(shows({}));
    store->focusList();
    ASSERT_TRUE(waitFor([&] { return store->focusedListID() == "list"; }));
    project->log.search("two");
    ASSERT_TRUE(waitFor([&] { return has("Add two files"); }));
    EXPECT_EQ(store->focusedListID(), "list");
    press("↓");
    EXPECT_EQ(project->log.selectedCommit()->subject, "Add two files");
}

// Somebody looks for a commit to see what stands around it.
TEST_F(Log, KeepsTheCommitInSightOnceItsSearchIsCleared) {
    // A stream for fast-import makes a thousand commits in one call of Git. The number after
    // "data" is the exact length of the subject in bytes, 6 for "Step 1", and the times rise by a
    // second so that the newest comes first. The first commit names no parent, so main starts
    // afresh, and --force lets it drop the commits it had.
    QByteArray history;
    for (int i = 1; i <= 1000; i++) {
        const QByteArray subject = "Step " + QByteArray::number(i);
        history += "commit refs/heads/main\ncommitter A <a@b> " + QByteArray::number(1'800'000'000 + i) + " +0000\ndata " +
                   QByteArray::number(subject.size()) + "\n" + subject + "\n";
    }
    repo.git({"fast-import", "--quiet", "--force"}, history);
    show(panel(), {420, 700});
    ASSERT_TRUE(waitFor([&] { return has("Step 1000"); }));
    project->log.search("Step 950");
    ASSERT_TRUE(waitFor([&] { return has("Step 950") && !has("Step 1000"); }));
    project->log.search({});
    // "Step 951" is the neighbour just above, which the search had hidden. Seeing it without "Step
    // 1000" shows that the list did not jump to its top.
    ASSERT_TRUE(waitFor([&] { return has("Step 951"); }));
    EXPECT_TRUE(has("Step 950") && !has("Step 1000"));
    waitFor([&] { return !project->log.isLoading.peek(); });
    // "Step 950" is the 51st from the top, so the newest 200, down to "Step 801", already contain
    // it.
    EXPECT_EQ(project->log.commits.peek().size(), 200) << "no more than needed";
}

TEST_F(Log, NarrowsDownByTextAuthorAndBranch) {
    Probe probe(panel(), {420, 700});
    const QStringList all{"Mend :bug: the log", "Add two files", "Begin"};
    ASSERT_TRUE(shows(all));
    // Three searches follow each other without a wait, as in typing, and the result must be that
    // of the last.
    for (auto text : {"t", "tw", "two"}) project->log.search(text);
    EXPECT_TRUE(shows({"Add two files"}));
    project->log.search("");
    EXPECT_TRUE(shows(all));

    // Expects the chip of a filter, clicks the button that lifts it, and expects the button gone
    // and the full list back. The probe has to settle first, since the rows are read from the
    // project and the drawing may lag behind.
    const auto clear = [&](const QString& chip, const QString& button) {
        probe.settle();
        EXPECT_TRUE(probe.has(chip));
        probe.find(button).click();
        EXPECT_FALSE(probe.has(button));
        EXPECT_TRUE(shows(all));
    };
    LogQuery query = project->log.query.peek();
    // The name is empty, so the chip has to fall back on the address.
    query.author = LogAuthor{"", "some@body"};
    project->log.show(query);
    EXPECT_TRUE(shows({all.first()}));
    clear("Author: some@body", "All authors");
    project->toggleLogRef("refs/heads/old");
    EXPECT_TRUE(shows({"Begin"}));
    clear("old", "Back to the current branch");

    project->log.search("nothing like that");
    EXPECT_TRUE(shows({}));
    probe.settle();
    EXPECT_TRUE(probe.has("Nothing matches the search."));
    // This query was copied before the search for nothing and has no text, so showing it replaces
    // that search. The list is empty again, but now the message must name the author.
    query.author = LogAuthor{"Bob", "bob@x"};      // also where the history of a file or a range would have its own words
    query.range = LogRange{.include = "HEAD", .exclude = "old"};
    project->log.show(query);
    EXPECT_TRUE(shows({}));
    probe.settle();
    EXPECT_TRUE(probe.has("No matching commits"));
    EXPECT_TRUE(probe.has("None is by Bob."));
}

// Flattens a menu for comparison: "-" is a separator and a leading "✓" a checked entry.
QStringList titles(const Menu& menu) {
    QStringList all;
    for (const auto& item : menu) all << (item.isSeparator() ? "-" : item.checked ? "✓" + item.title : item.title);
    return all;
}

TEST_F(Log, OffersTheBusiestAuthorsAndTheLatestBranches) {
    const LogAuthor me{"Me", "me@x", 3};
    QList<LogAuthor> authors;
    // The counts fall from 40 to 10, so A0 leads. With 31 authors the menu lists 30 and ends with
    // an entry that cannot be chosen for the one left over.
    for (int i = 0; i < 31; i++) authors << LogAuthor{QString("A%1").arg(i), QString("a%1@x").arg(i), 40 - i};
    std::optional<LogAuthor> picked;
    // The current author differs from A1 in name, count and the case of the address, and A1 is
    // checked all the same: the address decides, whatever its case.
    const auto menu = authorMenu(authors, me, LogAuthor{"a", "A1@X", 7}, [&](auto author) { picked = author; });
    EXPECT_THAT(titles(menu).first(7),
                testing::ElementsAre("All Authors", "-", "Me (Me)", "-", "A0  ·  40", "✓A1  ·  39", "A2  ·  38"));
    EXPECT_EQ(menu.back().title, "1 more: type a name in the search field");
    EXPECT_FALSE(menu.back().enabled());
    menu[2].run();
    EXPECT_EQ(picked, me);
    // Two authors of one name can only be told apart by address, so theirs is added to the title.
    const QList<LogAuthor> namesakes{{"Li", "li@x", 2}, {"Li", "li@y", 1}};
    EXPECT_THAT(titles(authorMenu(namesakes, {}, {}, {})), testing::IsSupersetOf({"Li <li@x>  ·  2", "Li <li@y>  ·  1"}));
    EXPECT_EQ(titles(authorMenu({}, {}, {}, {})), (QStringList{"✓All Authors", "Reading the authors…"}));

    project = std::make_shared<Project>(Location::folder("/x"));
    project->log.query.set({.refs = {"refs/heads/a&b"}});
    const QList<GitRef> refs{{.name = "refs/heads/a&b", .shortName = "a&b"},
                             {.name = "refs/tags/v1", .shortName = "v1", .kind = GitRef::Kind::tag}};
    // The tag is not offered, and the "&" in the name of the branch stays as it is.
    EXPECT_EQ(titles(branchFilterMenu(project, refs)),
              (QStringList{"Current Branch", "All Branches", "-", "Local Branches", "✓a&b"}));
}

TEST_F(Log, SharesTheDetailsBetweenMessageAndFiles) {
    // In a height of 400 the message gets 235 beside 5 files, but only half, 200, beside 40. A
    // chosen 500 is cut to 307 by 5 files and to 331 by one, and a chosen 10 is raised to 60. With
    // the message alone the chosen height does not count: 50 still gives 342.
    const struct {
        double height;
        int rows;
        LogDetails details;
        std::optional<double> chosen;
        double expected;
    } cases[] = {
        {400, 5, LogDetails::all, {}, 235},    {400, 5, LogDetails::all, 500, 307}, {400, 1, LogDetails::all, 500, 331},
        {400, 40, LogDetails::all, {}, 200},   {400, 5, LogDetails::all, 10, 60},   {72, 5, LogDetails::message, {}, 60},
        {400, 5, LogDetails::message, 50, 342},
    };
    for (const auto& [height, rows, details, chosen, expected] : cases) {
        EXPECT_EQ((MessageRoom{.height = height, .rows = rows}.shown(details, chosen)), expected) << height << ' ' << rows;
    }
}

TEST_F(Log, KeepsTheDetailsBelowTheCommitsInALowPanel) {
    Probe probe(panel(), {240, 400});
    ASSERT_TRUE(waitFor([&] { return probe.settle(), probe.has("Mend 🐛 the log") && probe.has("Files"); }));
    for (double height = 400; height >= 100; height -= 10) {
        probe.resize({240, height});
        probe.settle();
        // Below some height the files are left out, and then there is nothing to compare. The
        // check after the loop makes sure that this point was reached by 100.
        if (!probe.has("Files")) continue;
        EXPECT_GT(probe.find("Files").frame().top(), probe.find("Mend 🐛 the log").frame().bottom()) << height;
    }
    EXPECT_FALSE(probe.has("Files"));
}

// A host may take its time with the next ones.
TEST_F(Log, HidesTheFilesOfTheCommitBefore) {
    Probe probe(panel(), {420, 700});
    // The details must have arrived, since the next step writes into them through the pointer.
    ASSERT_TRUE(waitFor([&] { return probe.settle(), project->log.details.peek() && !probe.has("Loading"); }));
    // Details whose hash is not that of the selected commit stand for a late answer, and the panel
    // must show that it is loading instead of their files.
    project->log.details.modify([](auto& shown) { shown->hash = "of another"; });
    EXPECT_TRUE(waitFor([&] { return probe.settle(), probe.has("Loading"); }));
}

TEST_F(Log, KeepsItsRowsInsideANarrowPanel) {
    Probe probe(panel(), {170, 400});
    ASSERT_TRUE(waitFor([&] { return probe.settle(), probe.has("Mend 🐛 the log"); }));
    // The short hash of the middle commit must end at 156 or before, which keeps 14 of the 170
    // free at the right.
    EXPECT_LE(probe.find(repo.git({"rev-parse", "HEAD~1"}).trimmed().left(7)).frame().right(), 170 - 14) << "its margin stays";
}

TEST_F(Log, MakesNoMessageHigherThanItsTextNorOthersLower) {
    Probe probe(panel(), {420, 700});
    ASSERT_TRUE(waitFor([&] { return probe.settle(), probe.has("two.txt") || project->log.details.peek(); }));
    probe.settle();
    auto& chosen = store->settings.history.logMessageHeight;
    const double y = probe.find("Divider", 1).frame().y();
    // The text is short, so dragging down cannot move the divider: it ends at the same y each
    // time. A chosen 80 is dropped by the drag, while 400, more than this text can use, stays for
    // longer messages.
    for (const auto& [before, after] : {std::pair(std::optional<double>(), std::optional<double>()), {80, {}}, {400, 400}}) {
        chosen.set(before);
        probe.settle();
        probe.find("Divider", 1).drag({0, 100});
        EXPECT_EQ(chosen.peek(), after);
        EXPECT_EQ(probe.find("Divider", 1).frame().y(), y);
    }
}

// "Changes on Top", with something to push: six pixels of the message were left.
TEST_F(Log, LeavesThreeLinesOfAMessageBesideItsFiles) {
    for (int rows : {1, 2, 30}) {
        for (double height = 115; height < 300; height += 5) {
            const MessageRoom room{.height = height, .rows = rows};
            // However high a message is wanted, the files must leave it 60 after a fixed 52. At
            // 115 they can have 3 at most, at 150 already 38.
            EXPECT_GE(height - room.filesBeside(500) - 52, 60) << height << ' ' << rows;
            // Under 150 the files may vanish, so the bound is only 0 there. From 150 on, their
            // heights beside a long and a short message must together reach 32.
            EXPECT_GE(room.filesBeside(500) + room.filesBeside(20), height < 150 ? 0 : 32) << height;
        }
    }
}

}  // namespace
}  // namespace qorv
