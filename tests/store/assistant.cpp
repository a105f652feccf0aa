/*
 * Checks how an outside command is given changes and how its output becomes a commit message, a
 * group's message or a review. The first tests take the command runner and the cutting of long
 * texts by themselves. The others go through the store: what is ticked goes into a prompt, the
 * prompt to the command's standard input, and the cleaned answer into the message. A second toggle
 * stops a run, and messageGeneration is set for as long as one is going on. Some of the commands
 * wait for a file, which lets a test act in the middle of a run.
 */
#include "git/Git.h"
#include "model/Following.h"
#include "model/Ticks.h"
#include "model/leaving_out.h"
#include "platform/files/files.h"
#include "platform/text/language.h"
#include "settings/TerminalSettings.h"
#include "settings/ToolSettings.h"
#include "store/assistant/AICommand.h"
#include "store/assistant/Prompts.h"
#include "store/assistant/Review.h"
#include "store/committing/Committing.h"
#include "store/groups/ShownGroup.h"
#include "store/terminals_fixture.h"

#include <gmock/gmock.h>

#include <QDir>

using namespace qorv;
using namespace qorv::test;
using testing::HasSubstr;
using testing::Not;

// ---------------------------------------------------------------------------------------------------- The command alone

TEST(AICommand, AnswersAreCleaned) {
    // Line ends, outer blanks, colour codes and a label such as "Commit message:" go. A code fence
    // is dropped where it wraps the answer, even if it is never closed, but stays where it is part
    // of the message. Backticks with more text after them don't close it, as the seventh case
    // shows.
    const std::pair<const char*, const char*> cases[] = {
        {" Add a test\r\n\r\nIt fails.\r\n", "Add a test\n\nIt fails."},
        {"```text\nFix it\n```", "Fix it"},
        {"```\nFix it", "Fix it"},
        {"Sure! Here it is:\n\n```\nFix it\n```\nShall I go on?", "Fix it"},
        {"Fix it\n\n```\nmake test\n```", "Fix it\n\n```\nmake test\n```"},
        {"Show how to run the tests:\n\n```\n./test --fast\n```", "Show how to run the tests:\n\n```\n./test --fast\n```"},
        {"```\nUse ```x\n``` here", "Use ```x\n``` here"},
        {"\x1b[1mCommit message:\x1b[0m Fix it", "Fix it"},
        {"提交说明：修复", "修复"},
    };
    for (auto [answer, message] : cases) EXPECT_EQ(AICommand::cleanOutput(answer), message);
    for (auto* nothing : {"", " \n", "\x1b[2K\n", "```\n```"}) EXPECT_EQ(AICommand::cleanOutput(nothing), std::nullopt);
}

TEST(AICommand, RunsAsWritten) {
    application();
    setUsesChinese(false);
    const Folder folder;
    // Far more than a pipe holds at once. The command true ends without reading it, and that must
    // neither hang the run nor count as a failure, while wc must get it all.
    const QByteArray prompt(5'000'000, 'x');
    const auto run = [&](const QString& command) { return AICommand::run(command, prompt, folder.location()); };
    EXPECT_EQ(run("true"), "");
    EXPECT_EQ(run(" wc -c ").trimmed(), "5000000");
    EXPECT_EQ(run("printf \"$TERM $NO_COLOR \"; pwd"), "dumb 1 " + folder.path() + "\n");
    EXPECT_EQ(run("NAME=value printenv NAME"), "value\n");
    EXPECT_EQ(run("yes | head -c 50000000").size(), 1'000'000);

    // The name in the text is the command's first word, after a leading assignment and without its
    // folders. The output is what went to standard error, or else to standard output; a null
    // pointer leaves it unchecked.
    const std::tuple<const char*, const char*, const char*> failures[] = {
        {"/no/such/tool -p", "“tool” was not found.", nullptr},
        {"NAME=1 tool-that-is-not-there", "“tool-that-is-not-there” was not found.", nullptr},
        {"echo answer; echo why >&2; exit 3", "“echo” exited with status 3.", "why"},
        {"echo answer; exit 3", "“echo” exited with status 3.", "answer\n"},
        {"sh -c 'kill -9 $PPID'", "“sh” was ended by signal 9.", ""},
    };
    for (auto [command, text, output] : failures) {
        try {
            run(command);
            ADD_FAILURE() << command;
        } catch (const AICommand::Failure& failure) {
            EXPECT_EQ(failure.text, text);
            if (output) EXPECT_EQ(failure.output, output);
        }
    }
}

TEST(Prompts, AreCutAtTheEndOfALine) {
    // The budget counts bytes. Nine bytes of the second text end within "three", so the cut goes
    // back to the line end at eight; with seven, "two" lacks its line end and goes as well. The
    // number given is the line ends left out plus one. Without a line end in reach whole
    // characters are kept: four bytes hold one of the three-byte characters.
    const std::tuple<QByteArray, qsizetype, const char*> cases[] = {
        {"one\ntwo\n", 8, "one\ntwo\n"},
        {"one\ntwo\nthree", 9, "one\ntwo\n\n[… 1 more lines left out]\n"},
        {"one\ntwo\n", 7, "one\n\n[… 2 more lines left out]\n"},
        {"中文", 4, "中\n[… 1 more lines left out]\n"},
        {"abc", 0, "\n[… 1 more lines left out]\n"},
    };
    for (auto& [text, budget, beginning] : cases) EXPECT_EQ(LimitedText(text).beginning(budget), beginning);

    // Whole and in parts, also beyond what is kept.
    const QByteArray line = QByteArray(99, 'x') + '\n';
    // Each part has 500 lines of 100 bytes. By default 1200 lines or 120,000 bytes stay, and the
    // 800 line ends left out give 801. The third part crosses that border, and the count must
    // still come out as for the whole text. With 30,000 bytes 300 lines stay, which gives 1700 +
    // 1.
    LimitedText parts;
    for (int i = 0; i < 4; i++) parts.append(LimitedText(line.repeated(500)));
    const LimitedText whole(line.repeated(2000));
    EXPECT_EQ(parts.size(), 200'000);
    EXPECT_EQ(parts.beginning(), whole.beginning());
    EXPECT_TRUE(whole.beginning().endsWith("\n\n[… 801 more lines left out]\n"));
    EXPECT_TRUE(parts.beginning(30'000).endsWith("\n\n[… 1701 more lines left out]\n"));
}

// ---------------------------------------------------------------------------------------------------- Messages

namespace {

// The tool keeps what it was asked beside itself and prints an answer.
struct Assistant : StoreTest {
    Folder place;
    Repository repository;

    Assistant() { setUsesChinese(false); }
    // TellsWhatWentWrong counts on there being no command at its start, so none may stay behind in
    // the settings.
    ~Assistant() override { store->settings.tools.aiCommand.set({}); }

    // Here cat reads the whole prompt before the answer begins. As the first word it is also the
    // name that messages give the tool, whatever the answer runs.
    void useTool(const QString& answer) const {
        store->settings.tools.aiCommand.set(fill("cat > %1/prompt; %2", place.path(), answer));
    }
    QString prompt() const { return QString::fromUtf8(place.read("prompt")); }
    bool isOver() const {
        return waitFor([&] { return !store->messageGeneration.peek(); });
    }
};

}  // namespace

TEST_F(Assistant, DescribesWhatTheNextCommitHolds) {
    // Changes in the first and last of nine lines are too far apart for Git's three lines of
    // context, so they make two hunks.
    repository.write("kept.txt", "1\n2\n3\n4\n5\n6\n7\n8\n9\n");
    repository.write("other.txt", "old\n");
    repository.commit("Begin in the style of this house");
    repository.write("kept.txt", "one\n2\n3\n4\n5\n6\n7\n8\nnine\n");
    repository.write("other.txt", "secret\n");
    Project& project = open(repository);
    for (const FileChange& change : project.allChanges()) {
        if (change.path == "other.txt") project.ticks.setIncluded(false, {change});
    }
    // Leaves out both halves of the first change, the removed 1 and the added one; of the added
    // lines in this file the prompt must then hold nine alone.
    test::leaveOut({{true, 0, "1"}, {false, 0, "one"}}, "kept.txt", project);
    project.commitMessage.set("typed before");

    useTool("echo '```'; echo Count better; echo '```'");
    MessageGeneration::toggle(*store);
    ASSERT_TRUE(isOver());
    EXPECT_EQ(project.commitMessage.peek(), "Count better");
    EXPECT_THAT(prompt().toStdString(), testing::AllOf(HasSubstr("- Begin in the style of this house"), HasSubstr("+nine"),
                                                       Not(HasSubstr("+one")), Not(HasSubstr("secret"))));
    ASSERT_TRUE(store->toastAction.peek());
    store->takeToastAction();
    EXPECT_EQ(project.commitMessage.peek(), "typed before");
}

// One message for all of a group: each repository under its own heading, and those without a tick not at all.
TEST_F(Assistant, DescribesAGroupByRepository) {
    const Folder group;
    store->projectGroups.set({group.path()});
    for (const QString name : {"one", "two", "three"}) {
        const QString folder = group.path(name);
        group.write(name + "/a.txt", "first\n");
        const auto git = [&](const QStringList& arguments) { Git::run(arguments, Location::folder(folder)); };
        git({"init", "-q"});
        git({"add", "."});
        git({"-c", "user.name=A", "-c", "user.email=a@example.com", "commit", "-qm", "First"});
        if (name != "three") group.write(name + "/a.txt", ("text of " + name + "\n").toUtf8());
        const auto project = std::make_shared<Project>(Location::folder(folder));
        store->attach(project);
        project->following.refresh();
        // The changes of each project must be loaded before the message is asked for, or the
        // prompt could lack them.
        ASSERT_TRUE(waitFor([&] { return project->hasLoaded.peek() && !project->isRefreshing.peek(); }));
    }
    store->selectedProjectID.set(store->projects.peek().first()->id);
    store->group.folder.set(group.path());
    useTool("echo Change both");
    MessageGeneration::toggle(*store);
    ASSERT_TRUE(isOver());
    EXPECT_EQ(store->group.messages.peek().value(group.path()), "Change both");
    EXPECT_THAT(prompt().toStdString(), testing::AllOf(HasSubstr("Repository one:\n\n"), HasSubstr("Repository two:\n\n"),
                                                       HasSubstr("+text of two"), Not(HasSubstr("Repository three"))));
}

TEST_F(Assistant, StopsAtTheSecondPress) {
    repository.write("a.txt", "a");
    repository.commit("First");
    repository.write("a.txt", "b");
    Project& project = open(repository);
    // The file ended appears only if the shell goes on after its pipeline. Killing sleep alone
    // would let that happen.
    useTool(fill("touch %1/begun; sleep 60 | cat; touch %1/ended", place.path()));
    MessageGeneration::toggle(*store);
    ASSERT_TRUE(waitFor([&] { return place.has("begun"); }));
    const auto running = store->messageGeneration.peek()->task;
    MessageGeneration::toggle(*store);
    EXPECT_FALSE(store->messageGeneration.peek());

    // What is asked next has nothing to do with it.
    useTool("echo Second");
    MessageGeneration::toggle(*store);
    ASSERT_TRUE(isOver());
    EXPECT_EQ(project.commitMessage.peek(), "Second");
    EXPECT_TRUE(waitFor([&] { return !running.running(); }));
    EXPECT_FALSE(place.has("ended") || store->dialog.peek());
}

TEST_F(Assistant, TellsWhoseMessageIsWritten) {
    const Repository other;
    repository.write("a.txt", "a");
    repository.commit("First");
    repository.write("a.txt", "b");
    const Project& elsewhere = open(other);
    Project& project = open(repository);
    // The tool waits for the file go, so that the selection is sure to change between the question
    // and the answer.
    useTool(fill("touch %1/begun; until [ -e %1/go ]; do sleep 0.01; done; echo Late", place.path()));
    MessageGeneration::toggle(*store);
    ASSERT_TRUE(waitFor([&] { return place.has("begun"); }));
    store->selectedProjectID.set(elsewhere.id);
    place.write("go", "");
    ASSERT_TRUE(isOver());
    EXPECT_EQ(project.commitMessage.peek(), "Late");
    EXPECT_EQ(elsewhere.commitMessage.peek(), "");
    EXPECT_EQ(store->toast.peek(), *project.name + ": Commit message written by cat");
}

TEST_F(Assistant, DoesNotDescribeWhatIsCommittedByThen) {
    repository.write("a.txt", "a");
    repository.commit("First");
    repository.write("a.txt", "b");
    Project& project = open(repository);
    useTool(fill("touch %1/begun; until [ -e %1/go ]; do sleep 0.01; done; echo Late", place.path()));
    MessageGeneration::toggle(*store);
    ASSERT_TRUE(waitFor([&] { return place.has("begun"); }));
    project.commitMessage.set("Own");
    Committing::commit(*store);
    place.write("go", "");
    ASSERT_TRUE(waitFor([&] {
        return !store->messageGeneration.peek() && project.lastCommit.peek() && !project.work->isCommitting.peek();
    }));
    EXPECT_EQ(repository.git({"log", "-1", "--format=%s"}), "Own");
    // Late was written for changes that are committed already, so it is dropped and the field
    // stays as the commit left it.
    EXPECT_EQ(project.commitMessage.peek(), "");
}

TEST_F(Assistant, AsksBeforeItSendsMuch) {
    repository.write("a.txt", "a");
    repository.commit("First");
    // Each of the 5000 lines has 11 bytes and gets a plus sign in the diff, which makes 60,000
    // bytes before the rest of the prompt.
    repository.write("a.txt", QByteArray("many words\n").repeated(5000));
    open(repository);
    useTool("echo Done");
    const auto ask = [&] {
        MessageGeneration::toggle(*store);
        EXPECT_TRUE(waitFor([&] { return store->dialog.peek().has_value(); }));
    };
    ask();
    EXPECT_EQ(store->dialog.peek()->title, "Send 61 KB of changes to cat?");
    store->answerDialog(false);
    ASSERT_TRUE(isOver());
    EXPECT_FALSE(place.has("prompt"));

    ask();
    MessageGeneration::toggle(*store);             // stopped: the question goes as well
    EXPECT_TRUE(waitFor([&] { return !store->dialog.peek(); }));
    ask();
    store->takeDialogAlternate();
    ASSERT_TRUE(isOver());
    EXPECT_LT(prompt().size(), 31'000);
    EXPECT_THAT(prompt().toStdString(), HasSubstr("more lines left out"));
}

TEST_F(Assistant, TellsWhatWentWrong) {
    repository.write("a.txt", "a");
    Project& project = open(repository);
    MessageGeneration::toggle(*store);             // there is no command yet
    ASSERT_TRUE(store->dialog.peek());
    // The answer becomes the command and the run goes on with it, but ends before the command is
    // used, as the new file has no tick yet.
    store->answerDialog(true, "exec false");
    ASSERT_TRUE(waitFor([&] { return store->toast.peek().has_value(); }));
    EXPECT_EQ(store->toast.peek(), "Tick the files to commit");
    project.ticks.setIncluded(true, project.allChanges());
    // The status is that of the last command, while the name is that of the first, cat. A bare
    // echo prints a line end, which is cleaned to nothing.
    for (auto [tool, title] :
         {std::pair{"echo no key >&2; false", "“cat” exited with status 1."}, {"echo", "“cat” printed nothing."}}) {
        useTool(tool);
        MessageGeneration::toggle(*store);
        ASSERT_TRUE(isOver());
        EXPECT_EQ(store->dialog.peek()->message, title);
        store->answerDialog(false);
    }
}

// ---------------------------------------------------------------------------------------------------- Reviews

TEST_F(Assistant, ReviewsEachCommitInATabOfItsOwn) {
    const QString first = repository.commit("First", "a.txt", "first text\n"),
                  second = repository.commit("Second", "a.txt", "second text\n");
    const test::Folder home;                       // a stranger's repository may lead into it
    home.write("keys", "mine");
    // Anything written to this path inside the repository would go through the link and change
    // keys, which is compared at the end.
    EXPECT_EQ(symlink(qPrintable(home.path("keys")), qPrintable(repository.path(".git/QORVEL_REVIEW.md"))), 0);
    // Counted before the reviews and after their tabs are removed: the folders made for the
    // prompts must be gone with the tabs.
    const auto prompts = [] { return QDir(processTemporaryFolder()).entryList(QDir::Dirs | QDir::NoDotAndDotDot).size(); };
    const auto before = prompts();
    Project& project = open(repository);
    store->settings.terminals.terminalShell.set("/bin/bash --norc");
    // Prints just the added lines of the prompt, so each tab shows which commit it was given. The
    // two reviews start without waiting for each other, and neither may overwrite the other's
    // prompt.
    store->settings.tools.aiCommand.set("sleep 0.2; grep -o '^+[a-z]* text'");
    for (const QString& hash : {first, second}) Review::ofCommit(*store, hash, project);
    ASSERT_TRUE(waitFor([&] { return store->terminals->sessions.peek().size() == 2; }));
    EXPECT_EQ(project.allChanges().size(), 0);     // the files are no changes of the repository
    QSet<QString> said;
    for (const auto& tab : store->terminals->sessions.peek()) {
        tab->setSize({});
        ASSERT_TRUE(waitFor([&] { return shown(tab->emulator).contains("$") || shown(tab->emulator).contains("#"); }));
        said += shown(tab->emulator).section('\n', 0, 2);
        // The terminal shows the typed line too, but with the sum unsolved; 42 can only come from
        // a shell that still works after the review.
        tab->type("echo still $((40+2))\r");
        EXPECT_TRUE(waitFor([&] { return shown(tab->emulator).contains("still 42"); }));
    }
    EXPECT_EQ(said, QSet({fill("Reviewing %1 with sleep…\n\n+first text", first.left(7)),
                          fill("Reviewing %1 with sleep…\n\n+second text", second.left(7))}));
    store->terminals->removeProject(project);
    EXPECT_TRUE(waitFor([&] { return prompts() == before; }));
    EXPECT_EQ(home.read("keys"), "mine");
    store->settings.terminals.terminalShell.set({});
}
