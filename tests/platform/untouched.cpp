// Files that nobody else has open.

#include "platform/files/untouched.h"

#include "support/folder.h"

#include <gmock/gmock.h>

#include <chrono>
#include <fstream>
#include <thread>

#include <fcntl.h>

namespace qorv {
namespace {

using files::Untouched;
using Others = Untouched::Others;
using Purpose = Untouched::Purpose;

// Who counts depends on the purpose: to read, only writers matter, and to write, readers do too.
// So a file that is open for reading gives None for the one and Read for the other. The
// descriptors are of this very process, which counts like any other. Each is closed at the end of
// its round, hence None at the end.
TEST(UntouchedFiles, KnowWhoHasThemOpen) {
    const test::Folder folder;
    folder.write("a.txt", "one");
    const QByteArray place = folder.path("a.txt").toUtf8();
    const struct {
        int how;
        Others toRead, toWrite;
    } cases[] = {{O_RDONLY, Others::None, Others::Read}, {O_WRONLY, Others::Write, Others::Write}};
    for (const auto& [how, toRead, toWrite] : cases) {
        const Descriptor other(open(place, how));
        EXPECT_EQ(Untouched(folder.path("a.txt"), Purpose::Read).others(), toRead);
        EXPECT_EQ(Untouched(folder.path("a.txt"), Purpose::Write).others(), toWrite);
    }
    EXPECT_EQ(Untouched(folder.path("a.txt"), Purpose::Write).others(), Others::None);
}

// Git, say, has asked for the length of the file before it opens it, so that any other text would be refused or cut off.
TEST(UntouchedFiles, GoFirstToWhoeverWaitsForThem) {
    const test::Folder folder;
    folder.write("a.txt", "one");
    std::jthread reader, ownReader;
    QByteArray found, foundHere;
    const auto begin = std::chrono::steady_clock::now();
    {
        Untouched file(folder.path("a.txt"), Purpose::Write);
        EXPECT_EQ(file.read(100).bytes, "one");
        reader = std::jthread([&] { found = folder.read("a.txt"); });
        ownReader = std::jthread([&] { foundHere = files::read(folder.path("a.txt"), 100).bytes; });
        // Time for both readers to get stuck in opening the file.
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        EXPECT_EQ(file.write("one", "another").state, files::InPlace::Changed);
        // Joined while the file object still lives, so it must be the refused write that lets the
        // readers go on, not the destructor.
        reader.join();
        ownReader.join();
    }
    EXPECT_EQ(found, "one");
    EXPECT_EQ(foundHere, "one") << "which doesn't count as a file that can't be read";
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(20)) << "a lease that is kept lasts for 45";
    // Nobody waits any more, so the same write now goes through.
    EXPECT_EQ(Untouched(folder.path("a.txt"), Purpose::Write).write("one", "another").state, files::InPlace::Written);
    EXPECT_EQ(folder.read("a.txt"), "another");
    EXPECT_EQ(Untouched(folder.path("a.txt"), Purpose::Write).others(), Others::None) << "while it is brought to the disk";
}

// Somebody reads it with `tail -f`, so that nobody can be kept out.
TEST(UntouchedFiles, AreNotWrittenOverWhereSomebodyWasFaster) {
    const test::Folder folder;
    folder.write("a.txt", "one\n");
    // Stays open to the end, so the write below can't rely on being alone with the file and has to
    // compare its text.
    const Descriptor reader(open(folder.path("a.txt").toUtf8(), O_RDONLY));
    Untouched file(folder.path("a.txt"), Purpose::Write);
    EXPECT_EQ(file.read(100).bytes, "one\n");
    // The stream is a temporary, closed at the end of this statement, so the new line is in the
    // file before the write.
    std::ofstream(folder.path("a.txt").toStdString(), std::ios::app) << "two\n";
    // The expected "one\n" is no longer what the file holds. Nothing is written, and the result
    // carries the newer text.
    const auto result = file.write("one\n", "my one\n");
    EXPECT_EQ(result.state, files::InPlace::Changed);
    EXPECT_EQ(result.onDisk, "one\ntwo\n");
    EXPECT_EQ(folder.read("a.txt"), "one\ntwo\n");
}

}  // namespace
}  // namespace qorv
