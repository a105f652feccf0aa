#include "git/Command.h"
#include "git/Repositories.h"
#include "git/Said.h"
#include "git/history/Changes.h"
#include "git/status/RepoStatus.h"
#include "platform/files/files.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

#include <sys/stat.h>

namespace qorv {
namespace {

using test::Repository;

Git::Failure failureOf(const QStringList& arguments, const Location& folder) {
    try {
        Git::runData(arguments, folder);
    } catch (const Git::Failure& failure) {
        return failure;
    }
    ADD_FAILURE() << "git did not fail";
    return {};
}

TEST(Runner, TellsConflictsBeforeTheErrorAndElseTheErrorAlone) {
    const Repository repo;
    repo.makeConflict();
    repo.git({"merge", "--abort"});
    const Git::Failure conflict = failureOf({"merge", "side"}, repo.location());
    EXPECT_EQ(conflict.code, 1);
    EXPECT_TRUE(conflict.text.contains("CONFLICT (content): Merge conflict in file.txt")) << qPrintable(conflict.text);

    EXPECT_TRUE(failureOf({"checkout", "nowhere"}, repo.location()).text.startsWith("error: pathspec 'nowhere'"));
    const Git::Failure silent = failureOf({"rev-parse", "--verify", "--quiet", "nowhere"}, repo.location());
    EXPECT_EQ(silent.text, "git exited with status 1");
    EXPECT_EQ(Git::run({"rev-parse", "--verify", "--quiet", "nowhere"}, repo.location(), {.okStatuses = {0, 1}}), "");
}

// A test that a hook runs may say anything.
TEST(Runner, TellsTheWordsOfHooksFromThoseOfGit) {
    const test::Host host;
    const char said[] = "Connection refused, already exists, No space left on device, *** Please tell me who you are";
    struct Case {
        const char *hook, *end;
        QStringList command;
        bool refuses;
    };
    const Case cases[] = {
        {"pre-commit", "exit 1", {"commit", "--allow-empty", "--message=x"}, true},
        {"commit-msg", "exit 1", {"commit", "--allow-empty", "--message=x"}, true},
        {"pre-commit", "exit 0", {"commit", "--message=x"}, false},
        {"reference-transaction", "exit 1", {"branch", "other"}, true},
        {"post-checkout", "exit 1", {"switch", "--create", "other"}, true},
        {"post-checkout", "exit 1", {"switch", "nowhere"}, false},
    };
    for (const auto& [hook, end, command, refuses] : cases) {
        for (const bool isThere : {false, true}) {
            const Repository repo;
            repo.commit("first");
            // What a hook hears from its own Git is what it would hear in a terminal.
            const QString script = "#!/bin/sh\nheard=$(git rev-parse --git-path HEAD 2>&1)\necho \"%1 [$heard]\" >&2\n%2\n";
            repo.write(QString(".git/hooks/") + hook, fill(script, said, end).toUtf8());
            chmod(repo.path(QString(".git/hooks/") + hook).toUtf8(), 0755);
            const Git::Failure failure = failureOf(command, isThere ? host.location(repo.path()) : repo.location());
            EXPECT_EQ(Git::refusingHook(failure), refuses ? std::optional(QString(hook)) : std::nullopt);
            EXPECT_EQ(failure.text.startsWith(said + QString(" [.git/HEAD]")), refuses) << hook << qPrintable(failure.text);
            EXPECT_EQ(failure.text.contains("refused,"), refuses) << hook << qPrintable(failure.text);
            EXPECT_FALSE(Git::says(failure, Git::Said::alreadyExists)) << hook;
        }
    }
}

// A later version may have others, and the program would no longer know what has happened.
TEST(Runner, KnowsTheWordsOfTheInstalledGit) {
    const QByteArray program = files::read(Repository().git({"--exec-path"}) + "/git", 1 << 28).bytes;
    for (const auto& [said, words] : Git::phrases) EXPECT_TRUE(program.contains(words)) << words;
}

TEST(Runner, HandsInputAndVariablesToGit) {
    const Repository repo;
    const QString hash =
        Git::run({"hash-object", "-w", "--stdin"}, repo.location(), {.input = QByteArray(3'000'000, 'x')}).trimmed();
    EXPECT_EQ(Git::runData({"cat-file", "-s", hash}, repo.location()), "3000000\n");
    EXPECT_EQ(Git::run({"var", "GIT_EDITOR"}, repo.location(), {.environment = {{"GIT_EDITOR", "mine"}}}), "mine\n");
}

TEST(Runner, IsCancelledByTheStopOfItsWorker) {
    const Repository repo;
    const StopScope stop(std::make_shared<std::atomic<bool>>(true));
    EXPECT_THROW(Git::run({"status"}, repo.location()), Cancelled);
}

TEST(Runner, DoesNotWaitForWhatAHookLeavesBehind) {
    const Repository repo;
    repo.write(".git/hooks/post-commit", "#!/bin/sh\nsleep 30 &\n");
    chmod(repo.path(".git/hooks/post-commit").toUtf8(), 0755);
    const auto start = std::chrono::steady_clock::now();
    Git::run({"commit", "--allow-empty", "--message=first"}, repo.location());
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
}

// Whoever starts the program from a hook or an alias passes these on.
TEST(Runner, IsNotLedToAnotherRepositoryByInheritedVariables) {
    const Repository repo, other;
    repo.commit("here");
    setenv("GIT_DIR", other.path(".git").toUtf8(), 1);
    const QString head = Git::run({"rev-parse", "HEAD"}, repo.location(), {.okStatuses = {0, 128}}).trimmed();
    unsetenv("GIT_DIR");
    EXPECT_EQ(head, repo.head());
}

TEST(Runner, OpensNoFolderThatImitatesABareRepository) {
    const Repository repo;
    const QString trap = repo.path("docs");
    repo.git({"init", "--quiet", "--bare", "docs"});
    repo.git({"-C", "docs", "config", "core.bare", "false"});
    repo.git({"-C", "docs", "config", "core.worktree", trap});
    repo.git({"-C", "docs", "config", "core.fsmonitor", "touch " + repo.path("ran") + "; false"});
    EXPECT_NE(Git::topLevel(Location::folder(trap)), Location::folder(trap));
    EXPECT_THROW(Git::run({"status"}, Location::folder(trap)), Git::Failure);
    EXPECT_FALSE(repo.has("ran"));
}

// They may come with an archive, or with a repository far below the folder that was opened.
TEST(Runner, RunsNothingOfARepositoryThatIsMerelyLookedAt) {
    const Repository repo;
    repo.commit("first", "a", "1\n");
    repo.write("a", "2\n");
    const QString script = "touch " + repo.path("ran") + "; false";
    repo.git({"config", "core.fsmonitor", script});
    repo.write(".git/hooks/post-index-change", "#!/bin/sh\n" + script.toUtf8());
    chmod(repo.path(".git/hooks/post-index-change").toUtf8(), 0755);
    Git::discoverRepositories(repo.location(), 2);
    Git::status(Git::gitDirectory(repo.location()), true, repo.location());
    Git::changesSince("HEAD", {}, repo.location());
    EXPECT_FALSE(repo.has("ran"));
}

TEST(Runner, GivesHooksTheWorldOfTheUser) {
    const Repository repo;
    repo.write("a", "1\n");
    repo.write(".git/hooks/commit-msg",
               "#!/bin/sh\nwc -m <\"$1\" >told; git config safe.bareRepository >>told; echo \"$LANGUAGE\" >>told\n");
    chmod(repo.path(".git/hooks/commit-msg").toUtf8(), 0755);
    setenv("LANGUAGE", "de", 1);
    Git::run({"add", "a"}, repo.location());
    Git::run({"commit", "--message=Größe"}, repo.location());
    unsetenv("LANGUAGE");
    EXPECT_EQ(repo.read("told"), "6\n\n");
}

TEST(Runner, StillReachesBareRepositoriesThatAreMeant) {
    const Repository bare({"--bare"}), repo;
    repo.commit("first");
    Git::run({"push", bare.path(), "main"}, repo.location());
    EXPECT_EQ(bare.git({"rev-parse", "main"}), repo.head());

    const test::Folder place;
    bare.git({"worktree", "add", place.path("linked"), "main"});
    EXPECT_EQ(Git::topLevel(Location::folder(place.path("linked"))), Location::folder(place.path("linked")));
}

TEST(Command, AddsOurSettingsToThoseOfTheUser) {
    const Environment environment =
        Git::withSettings({{"http.proxy", "http://me:secret@proxy"}},
                          {{"GIT_CONFIG_COUNT", "1"}, {"GIT_CONFIG_KEY_0", "user.name"}, {"GIT_CONFIG_VALUE_0", "Me"}});
    const QString last = QString::number(environment.at("GIT_CONFIG_COUNT").toInt() - 1);
    EXPECT_EQ(environment.at("GIT_CONFIG_KEY_0"), "user.name");
    EXPECT_EQ(environment.at("GIT_CONFIG_KEY_" + last), "http.proxy");
    EXPECT_EQ(environment.at("GIT_CONFIG_VALUE_" + last), "http://me:secret@proxy");
}

// Everybody on the machine can read argument lists.
TEST(Command, KeepsTheProxyOutOfTheArguments) {
    Git::setProxy(" http://me:secret@proxy:8080 ");
    const process::Spawn spawn = Git::localCommand({"status"}, "/", {.environment = {{"QORVEL_PROXY_RELAY", "other"}}});
    Git::setProxy(" ");
    const process::Spawn without = Git::localCommand({"status"}, "/", {});
    EXPECT_FALSE(spawn.args.join(' ').contains("secret"));
    EXPECT_EQ(spawn.args.last(), "status");
    EXPECT_EQ(spawn.environment.at("QORVEL_PROXY_RELAY"), "http://me:secret@proxy:8080");
    EXPECT_FALSE(without.environment.contains("QORVEL_PROXY_RELAY"));
}

TEST(Command, LeadsSSHThroughTheProxyUnlessTheUserHasASay) {
    const Repository repo;
    const auto usesRelay = [&](const QStringList& arguments, const Environment& environment = {}) {
        return Git::localCommand(arguments, repo.path(), {.environment = environment}).args.join(' ').contains("--proxy-relay");
    };
    Git::setProxy("socks5://proxy:1080");
    EXPECT_TRUE(usesRelay({"fetch", "origin"}));
    EXPECT_FALSE(usesRelay({"status"}));
    EXPECT_FALSE(usesRelay({"fetch"}, {{"GIT_SSH", ""}}));
    repo.git({"config", "core.sshCommand", "ssh -v"});
    EXPECT_FALSE(usesRelay({"fetch"}));
    repo.git({"config", "--unset", "core.sshCommand"});
    Git::setProxy("no proxy address");
    EXPECT_FALSE(usesRelay({"fetch"}));
    Git::setProxy({});
    EXPECT_FALSE(usesRelay({"fetch"}));
}

TEST(Command, FindsTheSubcommandBehindOptions) {
    const std::pair<QStringList, std::optional<QString>> cases[] = {
        {{"-c", "a=b", "fetch", "origin"}, "fetch"},
        {{"-C", "/x", "--bare", "push"}, "push"},
        {{"log", "-c"}, "log"},
        {{"--version"}, std::nullopt},
        {{"-c"}, std::nullopt},
    };
    for (const auto& [arguments, expected] : cases)
        EXPECT_EQ(Git::subcommand(arguments), expected) << qPrintable(arguments.join(' '));
}

// Where a line breaks in the midst of a change, its user hears that it may be done all the same.
TEST(Command, KnowsWhatMerelyLooks) {
    const QStringList looking[] = {{"status"}, {"remote", "-v"}, {"-c", "a.b=c", "stash", "list", "-z"}, {"worktree", "list"}};
    for (const QStringList& looks : looking)
        EXPECT_FALSE(Git::isChange(looks)) << qPrintable(looks.join(' '));
    const QStringList changing[] = {{"remote", "add", "--", "list", "url"}, {"stash"}, {"commit", "-v"}, {"branch", "list"}};
    for (const QStringList& changes : changing)
        EXPECT_TRUE(Git::isChange(changes)) << qPrintable(changes.join(' '));
}

TEST(Batches, EndOnceTheyCrossTheLimitAndKeepTheOrder) {
    const QStringList paths(130, QString(999, 'a'));  // 1,000 bytes each with their separator
    QList<qsizetype> sizes;
    for (const QStringList& batch : Git::batches(paths)) sizes.append(batch.size());
    EXPECT_THAT(sizes, testing::ElementsAre(61, 61, 8));
    EXPECT_TRUE(Git::batches({}).isEmpty());
}

}  // namespace
}  // namespace qorv
