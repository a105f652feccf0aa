// The entry of every test program.

#include "platform/files/files.h"
#include "platform/tasks/background.h"
#include "support/application.h"
#include "support/folder.h"
#include "support/leftovers.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include <sys/stat.h>

namespace {

// What one test leaves behind, such as copies for an undo, is not there for the next.
struct FreshTemporaryFolder : testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override { qorv::removeProcessTemporaryFolder(); }
};

int runTests() {
    // Nothing of the person who runs the tests is read or written.
    const qorv::test::Folder home;
    qorv::test::removeAtOurEnd(home.path().toUtf8());
    qputenv("TMPDIR", home.path().toUtf8());       // so that all others lie in it
    for (auto variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"}) {
        qputenv(variable, home.path().toUtf8() + '/' + variable);
    }
    return RUN_ALL_TESTS();
}

}  // namespace

int main(int argc, char** argv) {
    // The same languages and the same order of names on every desktop, for the programs that are started too.
    setenv("LC_ALL", "C.UTF-8", 1);
    unsetenv("LANGUAGE");
    setenv("QT_QPA_PLATFORM", "offscreen", 0);     // also when started by hand
    umask(022);                                    // as sessions on hosts have it: files are compared with their modes
    testing::InitGoogleTest(&argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new FreshTemporaryFolder);
    qorv::test::failOnTaskFaults();
    qorv::endProgram(runTests());
}
