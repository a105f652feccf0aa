/*
 * Tests that only one instance of the program claims a runtime folder, by running this test binary
 * again as child processes. The disabled Start tests are the bodies of those children; start()
 * picks one by its filter, and the Instance tests judge what it prints or how it ends. Parent and
 * children meet in the same runtime folder, which has to be in place before claim is called. The
 * remaining tests stay within this process and cover how arguments are sorted into paths and
 * addresses, and saving when the display is lost.
 */
#include "platform/desktop/instance.h"

#include "platform/files/files.h"
#include "platform/processes/process.h"
#include "support/application.h"
#include "support/folder.h"

#include <QEventLoop>

#include <gtest/gtest.h>

#include <atomic>
#include <iostream>
#include <thread>

using namespace qorv;

namespace {

// This test program once more, as a start of its own.
process::Spawn start(const test::Folder& runtime, const QString& part, const Environment& more = {}) {
    // The link names the running binary, so the child has the same tests without any path being
    // configured.
    process::Spawn spawn{.program = *files::linkTarget("/proc/self/exe"),
                         .args = {"--gtest_also_run_disabled_tests", "--gtest_filter=Start.DISABLED_" + part},
                         .folder = runtime.path(),
                         .environment = processEnvironment()};
    // The folder travels under a name of its own and is copied to XDG_RUNTIME_DIR only inside the
    // child's test body.
    spawn.environment["RUNTIME"] = runtime.path();
    for (const auto& [name, value] : more) spawn.environment[name] = value;
    return spawn;
}

// Every test program has folders of its own; these shall share one.
void shareRuntimeFolder() { qputenv("XDG_RUNTIME_DIR", qgetenv("RUNTIME")); }

}  // namespace

TEST(Start, DISABLED_Claims) {
    shareRuntimeFolder();
    // The quote, the space and the line break have to reach the first instance unchanged.
    bool first = claim({.arguments = {qEnvironmentVariable("NAME"), "it's \n"}, .folder = "/from"});
    std::cout << (first ? "<first>" : "<later>") << std::flush;
    if (!first) return;
    test::application();
    int requests = 0;
    onStartRequest([&](const StartRequest& request) {
        std::cout << "<" << request.arguments.join('|').toStdString() << "|" << request.folder.toStdString() << "|"
                  << request.activationToken.toStdString() << ">" << std::flush;
        requests++;
    });
    // Ten starts compete and one becomes first, so it hears of the nine others.
    EXPECT_TRUE(test::waitFor([&] { return requests == 9; }));
}

TEST(Start, DISABLED_Hangs) {
    shareRuntimeFolder();
    EXPECT_TRUE(claim({}));
    std::cout << "ready" << std::flush;
    // No event loop runs here, so the claim is held but no request gets an answer. The limit ends
    // the child even if nobody kills it.
    sleep(20);
}

TEST(Start, DISABLED_WaitsForItsEnd) {
    test::application();
    bool saved = false;
    onEndRequest([&] { saved = true; });
    std::cout << "ready" << std::flush;
    EXPECT_TRUE(test::waitFor([&] { return saved; }));
}

TEST(Instance, ManyStartsAtOnceBecomeOne) {
    test::Folder runtime;
    std::vector<QByteArray> printed(10);
    std::vector<std::thread> starts;
    for (int number = 0; number < 10; number++) {
        starts.emplace_back([&, number] {
            // Each thread writes only to its own element of a vector that no longer grows, so no
            // lock is needed.
            printed[number] =
                process::run(start(runtime, "Claims", {{"NAME", QString::number(number)}, {"XDG_ACTIVATION_TOKEN", "t"}})).out;
        });
    }
    for (auto& one : starts) one.join();
    auto isFirst = [](const QByteArray& text) { return text.contains("<first>"); };
    // This has to stop the test on failure, as the iterator found next is dereferenced.
    ASSERT_EQ(std::count_if(printed.begin(), printed.end(), isFirst), 1);
    auto first = std::find_if(printed.begin(), printed.end(), isFirst);
    for (int number = 0; number < 10; number++) {
        QByteArray request = "<" + QByteArray::number(number) + "|it's \n|/from|t>";
        // If start 3 came first, its output holds the requests of 0 to 2 and 4 to 9 once each, and
        // none of its own.
        EXPECT_EQ(first->count(request), number == first - printed.begin() ? 0 : 1) << number;
    }
}

TEST(Instance, ADeadOneIsReplacedAndAHangingOneReported) {
    test::Folder runtime;
    QByteArray usual = qgetenv("XDG_RUNTIME_DIR");
    qputenv("XDG_RUNTIME_DIR", runtime.path().toUtf8());
    auto hanging = std::make_unique<process::Child>(start(runtime, "Hangs"));
    // Without this wait the claim below could come before the child's and succeed.
    for (QByteArray seen; !seen.contains("ready");) seen += *hanging->readSome();
    EXPECT_THROW(claim({}), Error);
    hanging->killAfter(std::chrono::milliseconds(0));
    hanging->wait();
    // The killed child had no chance to tidy up, yet its claim must not block the next one.
    EXPECT_TRUE(claim({}));
    qputenv("XDG_RUNTIME_DIR", usual);
}

TEST(Instance, ReadsWhatToOpen) {
    StartRequest request{.arguments = {"sub/../a b", "/abs", "file:///x%20y/%E9", "file://localhost/z", "file:/100%",
                                       "-x", "", "Qorvel:open/1F"},
                         .folder = "/from"};
    EXPECT_EQ(request.paths(), (QStringList{"/from/a b", "/abs"}));
    // The byte E9 alone is no valid UTF-8, so it is kept as the lone surrogate DC00 + E9 = DCE9.
    // The address with the bare percent sign is dropped.
    EXPECT_EQ(request.filePaths(), (QStringList{QString("/x y/") + QChar(0xdce9), "/z"}));
    EXPECT_EQ(request.addresses(), QStringList{"Qorvel:open/1F"});
}

TEST(Instance, AskedToEndItSavesFirst) {
    test::Folder runtime;
    process::Child child(start(runtime, "WaitsForItsEnd"));
    QByteArray seen;
    while (!seen.contains("ready")) seen += *child.readSome();
    child.terminate();
    EXPECT_EQ(child.wait(), process::Exit{});
}

// Qt ends the program as soon as it has said this, in whichever thread.
TEST(Instance, SavesBeforeALostDisplayEndsTheProgram) {
    test::application();
    std::atomic<bool> isSaved = false;
    bool wasSaved = false;
    onSaveRequest([&] { isSaved = true; });
    QEventLoop loop;
    std::thread wayland([&] {
        // The save has to be over when this call returns, which is why the flag is read right
        // after it.
        qWarning("The Wayland connection broke. Did the Wayland compositor die?");
        wasSaved = isSaved;
        // The loop belongs to the main thread, so quitting is queued there and also works if exec
        // has not begun yet.
        QMetaObject::invokeMethod(&loop, &QEventLoop::quit, Qt::QueuedConnection);
    });
    loop.exec();
    wayland.join();
    EXPECT_TRUE(wasSaved);
}
