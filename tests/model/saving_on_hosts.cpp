// Files on hosts, which may be away, refuse, or answer when nobody hears it.

#include "model/saving.h"
#include "remote/SSHConnection.h"
#include "support/disks.h"

#include <thread>

namespace qorv {
namespace {

using namespace std::chrono_literals;

// The host has written the text, but nobody heard of it: what is typed next must neither be taken for older nor be lost.
TEST_F(Saving, GoesOnAfterAnAnswerThatWasLost) {
    const test::Host host(
        {.shell = "export SHELL=/bin/false; mkdir -p ~/bin; printf '#!/bin/sh\\n/bin/dd \"$@\"; sleep 0.7\\n' >~/bin/dd; "
                  "chmod +x ~/bin/dd; export PATH=~/bin:$PATH; exec sh"});
    repo.commit("first", "a.txt", "one\n");
    showOn(host);
    type("mine ", 0);
    EXPECT_TRUE(save());
    EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "mine one\n"; }));
    host.cutConnections();
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    type("next ", 0);
    EXPECT_TRUE(test::waitFor([&] {
        SSHConnection::connection(host.target()).clearFailure();
        viewer->refresh(repo.head());               // as the list does from time to time
        return repo.read("a.txt") == "next mine one\n";
    }));
    EXPECT_EQ(text(), "next mine one");
    EXPECT_FALSE(toasts.join(' ').contains("another program"));

    // What is taken back before the host is asked again goes from there too.
    type("wrong ", 0);
    EXPECT_TRUE(save());
    EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "wrong next mine one\n"; }));
    host.cutConnections();
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    canvas->undo();
    EXPECT_EQ(text(), "next mine one");
    SSHConnection::connection(host.target()).clearFailure();
    EXPECT_TRUE(save());
    viewer->close();
    EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "next mine one\n"; }));
}

// Nobody has heard that the host has written the words of one window, and the other one saves its own.
TEST_F(Saving, TakesNoWordsOfAnotherWindowForItsOwnAfterAnAnswerThatWasLost) {
    const test::Host host(
        {.shell = "export SHELL=/bin/false; mkdir -p ~/bin; printf '#!/bin/sh\\n/bin/dd \"$@\"; sleep 0.7\\n' >~/bin/dd; "
                  "chmod +x ~/bin/dd; export PATH=~/bin:$PATH; exec sh"});
    repo.commit("first", "a.txt", "one\ntwo\n");
    showOn(host);
    const auto other = viewer;
    const auto itsWindow = std::move(window);
    startViewer();
    showOn(host);
    type("mine ", 0);
    EXPECT_TRUE(save());
    EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "mine one\ntwo\n"; }));
    host.cutConnections();
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    SSHConnection::connection(host.target()).clearFailure();
    other->editor->change(1, [&] {
        const TextPosition place{1, 0};
        return QList{other->editor->edit({place, place, "also mine "}, EditorSession::Kind::typing, {place, place})};
    });
    other->typed->save();
    EXPECT_TRUE(test::waitFor([&] { return !other->typed->isOnItsWay(); }));
    viewer->refresh(repo.head());
    other->refresh(repo.head());
    EXPECT_TRUE(test::waitFor([&] { return clock.advance(1s), repo.read("a.txt") == "mine one\nalso mine two\n"; }, 10s))
        << repo.read("a.txt").toStdString();
}

// The list is read every few seconds, and after each save. A text that its host refuses is not sent again and again for that.
TEST_F(Saving, LeavesAHostThatRefusesATextAlone) {
    if (!test::canMount()) GTEST_SKIP() << "no right to mount";
    const test::Host host;
    const test::SmallDisk disk(1 << 20);
    disk.write("a.txt", "one\n");
    DiffRequest request = file(disk, "a.txt");
    request.root = host.location(disk.path());
    show(request);
    disk.fill();
    viewer->typed->onFileWritten = [this](const Location&) { viewer->refresh({}); };
    type(QString("mine ").repeated(2000), 0);
    const auto save = [&] {
        viewer->typed->save();
        EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    };
    save();
    for (int times = 0; times < 3; times++) {
        viewer->refresh({});
        settle();
    }
    EXPECT_EQ(disk.read("a.txt"), "one\n");
    EXPECT_EQ(toasts.size(), 1) << toasts.join('\n').toStdString();
    EXPECT_FALSE(toasts.join(' ').contains("/bin/sh")) << lastToast();
    EXPECT_TRUE(*viewer->typed->isDirty);
    save();                                        // whoever asks again hears it again
    EXPECT_EQ(toasts.size(), 2);
}

TEST_F(Saving, TellsOnceThatAHostIsAwayAndSavesWhenItIsBack) {
    const test::Host host;
    repo.commit("first", "a.txt", "one\n");
    showOn(host);
    host.refuseLogins();
    host.cutConnections();
    for (const char* word : {"mine ", "my ", "own "}) {
        type(word, 0);
        clock.advance(1s);                         // as after a pause
        settle();
        viewer->refresh(repo.head());
        settle();
    }
    EXPECT_EQ(toasts.size(), 1) << toasts.join('\n').toStdString();
    host.acceptLogins();
    EXPECT_TRUE(test::waitFor([&] {
        SSHConnection::connection(host.target()).clearFailure();
        viewer->refresh(repo.head());               // as the list does from time to time
        return repo.read("a.txt") == "own my mine one\n";
    }));
}

TEST_F(Saving, ReachesFilesOnHosts) {
    const test::Host host;
    repo.commit("first", "a.txt", "one\n");
    DiffRequest request = change("a.txt");
    request.root = host.location(repo.path());
    show(request);
    type("mine ", 0);
    EXPECT_EQ(viewer->typed->save(), TextState::onItsWay);
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    EXPECT_EQ(repo.read("a.txt"), "mine one\n");

    // Somebody else was faster; both quick writes after that are refused.
    repo.write("a.txt", "theirs\n");
    type("my ", 0);
    save();
    type("own ", 0);
    save();
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    EXPECT_EQ(text(), "theirs");
    EXPECT_EQ(repo.read("a.txt"), "theirs\n");
    canvas->undo();
    EXPECT_EQ(text(), "own my mine one");

    // The refusal has come but is not heard yet when the next text is made ready, which must not go over their version.
    EXPECT_TRUE(save());
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    repo.write("a.txt", "theirs once more\n");
    type("your ", 0);
    save();
    QCoreApplication::processEvents();             // from now on somebody waits for the answer
    std::this_thread::sleep_for(300ms);
    type("and ", 0);
    clock.advance(1s);
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay() && backgroundCalls() == 0; }));
    EXPECT_EQ(repo.read("a.txt"), "theirs once more\n");
    canvas->undo();
    EXPECT_EQ(text(), "and your own my mine one");

    // The answer comes when another file is shown.
    repo.write("a.txt", "theirs again\n");
    save();
    viewer->close();
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    ASSERT_EQ(viewer->typed->missing().size(), 1);
    show(request);
    EXPECT_EQ(text(), "and your own my mine one");
}

}  // namespace
}  // namespace qorv
