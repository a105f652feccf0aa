#include "git/status/CheckedOut.h"

#include "platform/files/files.h"
#include "support/repository.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace qorv {
namespace {

TEST(CheckedOutFiles, AreToldFromThoseThatGitHasTakenIn) {
    const test::Repository repo;
    repo.commit("one", "a", "1\n");
    repo.commit("two", "a", "2\n");
    const auto isCheckedOut = [&] {
        const qint64 written = files::info(repo.path("a"))->mtime;
        return Git::lastCheckout(written, "a", repo.location()) == written;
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
    EXPECT_EQ(Git::lastCheckout(0, "a", repo.location()), reset);
    write("2\n");                                  // which it has from before
    repo.git({"add", "a"});
    EXPECT_FALSE(isCheckedOut());
    repo.git({"gc", "--quiet", "--prune=now"});
    repo.git({"checkout", "--quiet", "--force", "main"});
    EXPECT_TRUE(isCheckedOut());
}

}  // namespace
}  // namespace qorv
