/*
 * Searches the files of real repositories and checks the hits, the preview, the error text and the
 * place a hit opens at. The fixture commits two small files and opens the search on them; search()
 * then sets the text and options, and found() waits for the end and writes the hits as one string.
 * Searching and previewing go on in the background, so states are waited for. Some tests reach a
 * repository through an SSH host and cut it off halfway to see what remains and what comes back by
 * itself.
 */
#include "canvas/CodeScrollContainer.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "platform/files/files.h"
#include "remote/SSHConnection.h"
#include "store/search/FindInPathModel.h"
#include "store/Viewing.h"
#include "store/search/Search.h"
#include "store/store_fixture.h"
#include "support/sshd.h"

using namespace qorv;
using namespace qorv::test;

struct FindInFiles : StoreTest {
    Repository repository;
    FindInPathModel& finder = *store->finder;

    FindInFiles() {
        repository.write("a.txt", "    the École\nnothing\n");
        repository.write("b.txt", "x\nécole x12\n");
        repository.commit("all");
        open(repository);
        Search::findInFiles(*store);
    }
    // Gives hits as path:line:match, such as "a.txt:1:École", with lines counted from one. A
    // search that does not end gives "still searching", which fails the comparison with a readable
    // reason.
    QString found() const {
        if (!waitFor([&] { return !finder.isSearching.peek(); })) return "still searching";
        QStringList all;
        for (const auto& hit : finder.hits.peek()) {
            const QString match = hit.match ? hit.text.mid(hit.match->at, hit.match->length) : "?";
            all.append(hit.path + ":" + QString::number(hit.line.shown()) + ":" + match);
        }
        return all.join(' ');
    }
    // The search has to be under way when this returns to found(), which does not wait if
    // isSearching is already false.
    QString search(const QString& text, const GrepOptions& options = {}) {
        finder.query.set(text);
        finder.setOptions(options);
        return found();
    }
};

TEST_F(FindInFiles, WaitsForNoSilentHost) {
    // The host lets one log in but its shell only sleeps, so the connection stands and no answer
    // comes.
    const Host host({.shell = "exec sleep 60"});
    Project& far = add(host.location("/nowhere").projectKey());
    // The silent project goes to the front, where a search taking the projects in turn would be
    // stuck before it reached the local one.
    store->projects.modify([&](auto& all) { all.move(all.size() - 1, 0); });
    finder.setAllProjects(true);
    finder.query.set("nothing");
    finder.search();
    EXPECT_TRUE(waitFor([&] { return finder.hits.peek().size() == 1; }));
    EXPECT_TRUE(finder.isSearching.peek());
    // Logins are refused before the connections are cut, or a new connection could be made in
    // between.
    host.refuseLogins();
    host.cutConnections();
    EXPECT_TRUE(waitFor([&] { return !finder.isSearching.peek(); }));
    EXPECT_EQ(finder.unsearched.peek(), QStringList(far.name.peek()));
}

// The same repository is open twice, directly and through the host, so a single matching line
// gives two hits once both answer.
TEST_F(FindInFiles, SearchesAHostOnceItAnswersAgain) {
    const Host host;
    const auto place = host.location(repository.path());
    Project& far = add(place.projectKey());
    host.refuseLogins();
    host.cutConnections();
    finder.setAllProjects(true);
    EXPECT_EQ(search("nothing"), "a.txt:2:nothing");
    EXPECT_EQ(finder.unsearched.peek(), QStringList(far.name.peek()));
    host.acceptLogins();
    SSHConnection::connection(host.target()).clearFailure();
    far.following.refresh();
    // No new search is started here: the refresh of the project is enough to bring in the missing
    // hit.
    EXPECT_TRUE(waitFor([&] { return finder.hits.peek().size() == 2; }));
}

TEST_F(FindInFiles, ShowsNoTextUnderTheNameOfAnotherFile) {
    const Host host;
    const auto& connection = SSHConnection::connection(host.target());
    Project& far = add(host.location(repository.path()).projectKey());
    Viewing::select(*store, far);
    EXPECT_EQ(search("cole"), "a.txt:1:cole b.txt:2:cole");
    // Path and first line are read together, so a new name over the old text would show up as a
    // wrong pair.
    const auto shown = [&] {
        const auto& document = finder.previewDocument.peek();
        return finder.previewPath.peek() + ": " + (document && document->right ? document->right->lines.value(0) : QString());
    };
    EXPECT_TRUE(waitFor([&] { return shown() == "a.txt:     the École"; }));
    host.refuseLogins();
    host.cutConnections();
    finder.select(1);
    // Without this wait the next check could pass simply because the preview had not been tried
    // yet.
    EXPECT_TRUE(waitFor([&] { return connection.failures() > 1; }));
    EXPECT_EQ(shown(), "a.txt:     the École");
    host.acceptLogins();
    SSHConnection::connection(host.target()).clearFailure();
    far.following.refresh();
    // The second hit is still selected, and its preview comes without selecting it again.
    EXPECT_TRUE(waitFor([&] { return shown() == "b.txt: x"; }));
}

TEST_F(FindInFiles, FindsWhatIsMeant) {
    // Case is ignored beyond ASCII unless asked for, so "école" finds "École". The lookahead
    // x(?=1) takes the x of "x12" but not the one alone on the first line of b.txt.
    const struct {
        const char* text;
        GrepOptions options;
        const char* hits;
    } cases[] = {
        {"école", {}, "a.txt:1:École b.txt:2:école"},
        {"école", {.caseSensitive = true}, "b.txt:2:école"},
        {"cole", {.wholeWord = true}, ""},         // "é" belongs to the word
        {"\\d+", {.regex = true}, "b.txt:2:12"},
        {"x(?=1)", {.regex = true}, "b.txt:2:x"},
        {"école", {.fileMask = "b*"}, "b.txt:2:école"},
        {"x", {}, ""},                             // too short
    };
    for (const auto& each : cases) EXPECT_EQ(search(each.text, each.options), each.hits) << each.text;
    // Finding nothing, or having too short a text, is no error.
    EXPECT_EQ(finder.errorText.peek(), std::nullopt);

    // A preview has to be there first, or its disappearance with the broken expression would prove
    // nothing.
    search("école", {});
    EXPECT_TRUE(waitFor([&] { return finder.previewDocument.peek() != nullptr; }));
    EXPECT_EQ(search("((", {.regex = true}), "");
    EXPECT_EQ(finder.previewDocument.peek(), nullptr);
    EXPECT_EQ(finder.errorText.peek(), "Invalid regular expression");
    EXPECT_FALSE(finder.hits.peek().size());
}

TEST_F(FindInFiles, TellsWhyNothingWasFound) {
    // A run of x can be divided between the two x+ in a vast number of ways, and without a y each
    // of them fails, so the matching has to be given up at some limit.
    repository.write("long.txt", QByteArray(1'000'000, 'x') + "\n");
    EXPECT_EQ(search("(x+x+)+y", {.regex = true}), "");
    EXPECT_EQ(finder.errorText.peek(), "This expression takes too long");
    // Without .git the search itself fails, which must be told apart from a search without hits.
    files::removeItem(repository.path(".git"));
    EXPECT_EQ(search("école"), "");
    EXPECT_TRUE(finder.errorText.peek());
}

TEST_F(FindInFiles, ShowsTheFileOfTheSelectedHit) {
    CodeScrollContainer container;
    container.resize(400, 300);
    finder.attachPreview(container);
    EXPECT_EQ(search("cole"), "a.txt:1:cole b.txt:2:cole");
    const auto shows = [&](const char* path, int line) {
        return waitFor([&] {
            return finder.previewDocument.peek() && finder.previewPath.peek() == path && container.canvas->document &&
                   container.canvas->focusLine == SourceLine{Side::right, line} && container.canvas->matchesByLine.size() == 1;
        });
    };
    EXPECT_TRUE(shows("a.txt", 0));
    // There are only two hits, so a step of ten stops at the last.
    finder.moveSelection(10);
    EXPECT_TRUE(shows("b.txt", 1));

    // The file may have changed since: another search shows it as it is now.
    repository.write("b.txt", "x\ny\nécole\n");
    // The mask "b" has no wildcard and still finds b.txt.
    EXPECT_EQ(search("école", {.fileMask = "b"}), "b.txt:3:école");
    EXPECT_TRUE(shows("b.txt", 2));

    // The match begins at column 5000, far outside a container 400 wide, so the preview has to
    // scroll sideways to show it.
    repository.write("b.txt", QByteArray(5000, ' ') + "far\n");
    EXPECT_EQ(search("far"), "b.txt:1:far");
    EXPECT_TRUE(shows("b.txt", 0));
    EXPECT_GT(container.canvas->scrollOrigin.x(), 1000);

    EXPECT_EQ(search("nowhere", {}), "");
    finder.setQuery("the");
    EXPECT_TRUE(finder.isSearching.peek());        // or the popup would say at once that there is nothing
    // Return at once opens what is found for it
    finder.openSelected();
    // The key was pressed before there was a hit. The request is remembered until the first one
    // arrives, which then opens and closes the popup.
    EXPECT_TRUE(waitFor([&] { return store->viewer->request.peek() && store->viewer->request.peek()->path == "a.txt"; }));
    EXPECT_FALSE(store->popup.peek());
}

TEST_F(FindInFiles, PutsTheCaretAtWhatWasFound) {
    CodeScrollContainer container;
    container.resize(800, 300);
    store->viewer->attach(container);
    repository.write("far.txt", "one\n" + QByteArray("é ").repeated(600) + "there\n");
    repository.write("notes.md", "# Title\n\nSome **bold** word there\n");
    repository.write("marked.cs", "\xEF\xBB\xBFusing System;\r\n");
    repository.write("wide.txt", QByteArray("中文字符测试").repeated(60) + " needle " + QByteArray("后面的文字").repeated(50));
    repository.write("old.txt", *encode(u"标题\n朱镕基的文字 haystack\n", Encoding::Gb18030));
    // Columns count characters of the decoded text, not bytes. In far.txt 600 times "é " is 1200
    // characters but 1800 bytes; in wide.txt 60 times 6 characters and a space give 361. The byte
    // order mark of marked.cs does not count, the asterisks in notes.md do, and old.txt is read as
    // GB 18030.
    const std::tuple<QString, LinePosition> cases[] = {{"cole x", {1, 1}}, {"there", {1, 1200}}, {"bold", {2, 7}},
                                                       {"System", {0, 6}}, {"needle", {0, 361}}, {"haystack", {1, 7}}};
    for (const auto& [text, place] : cases) {
        EXPECT_NE(search(text), "");
        finder.openSelected();
        EXPECT_TRUE(waitFor([&] { return store->viewer->placeLookedAt() == place; })) << text.toStdString();
        // Opening a hit leaves the search, so it is opened again for the next round.
        Search::findInFiles(*store);
    }
}

TEST_F(FindInFiles, LooksAnewWheneverItOpens) {
    EXPECT_EQ(search("école"), "a.txt:1:École b.txt:2:école");
    finder.moveSelection(1);
    store->closePopup(true);
    finder.close();
    repository.write("b.txt", "new line\nx\nécole x12\n");
    Search::findInFiles(*store);
    EXPECT_EQ(found(), "a.txt:1:École b.txt:3:école");
    EXPECT_EQ(finder.selected.peek(), 1);          // the same line as before, wherever it stands now

    const Repository other;
    other.write("c.txt", "école\n");
    open(other);
    Search::findInFiles(*store);
    // After another repository is opened, the kept text is looked for there and the old hits are
    // gone.
    EXPECT_EQ(found(), "c.txt:1:école");
}
