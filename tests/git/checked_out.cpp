/*
 * Checks that Git::lastCheckout tells a file that Git has written from one that somebody else
 * wrote. One test takes a file through checkout, reset, add, stash and gc and compares the
 * returned time with the file's own after each; the other does so for a conflict. Both ask
 * directly and by way of a host.
 */
#include "git/status/CheckedOut.h"

#include "platform/files/files.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace qorv {
namespace {

TEST(CheckedOutFiles, AreToldFromThoseThatGitHasTakenIn) {
    const test::Host host;
    const test::Repository repo;
    repo.commit("one", "a", "1\n");
    repo.commit("two", "a", "2\n");
    const auto isCheckedOut = [&] {
        const qint64 written = files::info(repo.path("a"))->mtime;
        const bool isHere = Git::lastCheckout(written, {}, "a", repo.location()) == written;
        // The answer by way of the host must be the same, whichever it is.
        EXPECT_EQ(Git::lastCheckout(written, {}, "a", host.location(repo.path())) == written, isHere);
        return isHere;
    };
    const auto write = [&](const char* bytes) {
        repo.write("a", bytes);
        std::this_thread::sleep_for(std::chrono::milliseconds(20));        // the clock of a disk is no finer
    };
    EXPECT_FALSE(isCheckedOut());
    repo.git({"checkout", "--quiet", "HEAD~1"});
    EXPECT_TRUE(isCheckedOut());
    write("3\n");
    EXPECT_FALSE(isCheckedOut());
    repo.git({"reset", "--quiet", "--hard"});
    EXPECT_TRUE(isCheckedOut());
    const qint64 reset = files::info(repo.path("a"))->mtime;
    write("4\n");
    // HEAD has "1\n" here, which the last reset put back. Given other bytes, the answer is the
    // time of that reset, although the file was written since.
    EXPECT_EQ(Git::lastCheckout(0, "2\n", "a", repo.location()), reset);
    EXPECT_EQ(Git::lastCheckout(0, "1\n", "a", repo.location()), 0);        // it was like that before
    // The index now holds the time of bytes the user wrote, so a matching entry in it does not
    // prove a checkout.
    repo.git({"add", "a"});
    EXPECT_FALSE(isCheckedOut());
    repo.git({"reset", "--quiet", "--hard"});
    repo.git({"hash-object", "-w", "a"});          // as `git add --all` does right after it
    EXPECT_TRUE(isCheckedOut());
    write("5\n");
    repo.git({"stash"});
    repo.git({"stash", "pop"});                    // the file has what others wrote, as if Git had not been there
    EXPECT_FALSE(isCheckedOut());
    repo.git({"reset", "--quiet", "--hard"});
    // Packs the objects, so the next checkout takes its blob from a pack.
    repo.git({"gc", "--quiet", "--prune=now"});
    repo.git({"checkout", "--quiet", "--force", "main"});
    EXPECT_TRUE(isCheckedOut());
}

// The index has no time of them.
TEST(CheckedOutFiles, MayBeInConflict) {
    const test::Host host;
    const test::Repository repo;
    repo.makeConflict("a");
    const auto isCheckedOut = [&](const Location& place) {
        const qint64 written = files::info(repo.path("a"))->mtime;
        // Not `==` as above, because a time later than the file's own will do here.
        return Git::lastCheckout(written, {}, "a", place) >= written;
    };
    for (const Location& place : {repo.location(), host.location(repo.path())}) EXPECT_TRUE(isCheckedOut(place));
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    repo.write("a", "both\n");
    for (const Location& place : {repo.location(), host.location(repo.path())}) EXPECT_FALSE(isCheckedOut(place));
}

}  // namespace
}  // namespace qorv
