/*
 * Checks how addresses, files, folders and terminals are handed to the desktop, how installed
 * programs are found and how their command lines are built. The fixture puts a recorder in place
 * of the real opener, so most tests only compare what was passed on. The tests about failures
 * empty that hook again and supply scripts of their own through PATH or TERMINAL. They hear of
 * problems through notOpened(), whose listener lives as long as the Listening object. Environment
 * variables belong to the whole process, so each test puts back or unsets those it changes.
 */
#include "platform/desktop/desktop.h"

#include "platform/files/paths.h"
#include "platform/processes/programs.h"
#include "platform/testing/fakes.h"
#include "support/application.h"
#include "support/folder.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using test::application;
using test::waitFor;

struct Desktop : testing::Test {
    FakesScope scope;
    test::Folder folder;
    QStringList opened;
    void SetUp() override {
        application();
        // The comma expression records the address and then answers true, as an opener that
        // succeeded.
        fakes().open = [this](const QString& what) { return opened += what, true; };
    }
};

TEST_F(Desktop, OpensOnlyAddressesThatDoNoHarm) {
    for (auto* refused : {"file:///etc/passwd", "javascript:alert(1)", "ssh://host", "--help", "/bin/sh", ""}) {
        EXPECT_FALSE(openAddress(QString::fromLatin1(refused))) << refused;
    }
    EXPECT_TRUE(openAddress(u"https://host/a b"_qs.replace(u' ', u"%20"_qs)));
    // The subject survives, while both attachment fields go, whatever their case: a link must not
    // put a local file into a mail.
    EXPECT_TRUE(openAddress(u"mailto:me@host?subject=Hi&attach=/etc/passwd&Attachment=/x"_qs));
    EXPECT_EQ(opened, (QStringList{u"https://host/a%20b"_qs, u"mailto:me@host?subject=Hi"_qs}));
}

TEST_F(Desktop, AVanishedFileShowsItsFolder) {
    folder.write("here", "");
    // With one file still there, only that one is shown. The missing file alone leads to its
    // folder, and a path whose folder is missing too opens nothing and gives false.
    EXPECT_TRUE(showInFileManager({folder.path("here"), folder.path("gone")}));
    EXPECT_TRUE(showInFileManager({folder.path("gone")}));
    EXPECT_FALSE(showInFileManager({u"/nowhere/at/all"_qs}));
    EXPECT_EQ(opened, (QStringList{folder.path("here"), folder.path()}));
}

TEST_F(Desktop, TellsWhatCouldNotBeOpenedAndWhy) {
    // Without the hook the address reaches the script named xdg-open, which is found first because
    // its folder leads PATH. The old PATH stays behind it, since the scripts need programs such as
    // touch.
    fakes().open = {};
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", folder.path().toUtf8() + ':' + path);
    QStringList told;
    const Listening hearing = notOpened().listen([&](const QString& problem) { told << problem; });
    const auto toldWhen = [&](const QByteArray& script) {
        told.clear();
        folder.write("xdg-open", "#!/bin/sh\n" + script);
        chmod(folder.path("xdg-open").toUtf8(), 0755);
        EXPECT_TRUE(openAddress("https://host/a%20b"));
        // openAddress has already returned true by now; the failure is known only once the script
        // has ended, so it must be waited for.
        EXPECT_TRUE(waitFor([&] { return !told.isEmpty(); }, 10s)) << script.toStdString();
        return told.join('\n');
    };
    EXPECT_EQ(toldWhen("exit 3"), "Could not open https://host/a%20b: the desktop has no program for it");
    // Of several lines of error output the last one is told. With no output at all, as above, the
    // exit code has to supply the reason.
    EXPECT_EQ(toldWhen("echo starting >&2; echo no handler >&2; exit 4"), "Could not open https://host/a%20b: no handler");

    told.clear();
    folder.write("xdg-open", "#!/bin/sh\ntouch \"$0.done\"");
    EXPECT_TRUE(openFolder(folder.path()));
    EXPECT_TRUE(waitFor([&] { return folder.has("xdg-open.done"); }));
    // Silence cannot be waited for, so a wrong report gets 200 ms to arrive. The result is ignored
    // because running out of time is the good case.
    waitFor([&] { return !told.isEmpty(); }, 200ms);
    EXPECT_EQ(told, QStringList());
    qputenv("PATH", path);
}

TEST_F(Desktop, TellsThatNoTerminalProgramStarts) {
    fakes().open = {};
    // The file exists and is executable, but its interpreter does not exist, so starting it fails
    // in the system call itself. That is why the report is there without any waiting.
    folder.write("terminal", "#!/no/such/shell\n");
    chmod(folder.path("terminal").toUtf8(), 0755);
    qputenv("TERMINAL", folder.path("terminal").toUtf8());
    QStringList told;
    const Listening hearing = notOpened().listen([&](const QString& problem) { told << problem; });
    EXPECT_FALSE(openTerminal(folder.path()));
    EXPECT_EQ(told, QStringList{"No terminal program could be started"});
    qunsetenv("TERMINAL");
}

TEST_F(Desktop, ProgramsGetTheirFilesWordByWord) {
    const QString one = u"/a b"_qs, two = u"/$(x)'\""_qs;
    struct Case {
        const char* command;
        std::vector<QStringList> lines;
    };
    // %F puts all files into one command, while %f makes one command for each file. %i becomes two
    // words, and %U gives percent-encoded file addresses. In the last case %% is a plain percent
    // sign, %d vanishes, and the files go to the end because no field asked for them.
    const Case cases[]{
        {"edit %F", {{u"edit"_qs, one, two}}},
        {"edit --file=%f %i",
         {{u"edit"_qs, u"--file=/a b"_qs, u"--icon"_qs, u"pen"_qs}, {u"edit"_qs, u"--file="_qs + two, u"--icon"_qs, u"pen"_qs}}},
        {"\"/opt/my tools/edit\" \"a \\\"b\\\"\" %U",
         {{u"/opt/my tools/edit"_qs, u"a \"b\""_qs, u"file:///a%20b"_qs, u"file:///%24%28x%29%27%22"_qs}}},
        {"edit 100%% %c %d", {{u"edit"_qs, u"100%"_qs, u"Editor"_qs, one, two}}},
    };
    for (auto& [command, lines] : cases) {
        Program program{
            .path = {}, .name = u"Editor"_qs, .icon = u"pen"_qs, .command = QString::fromLatin1(command), .types = {}};
        EXPECT_EQ(commandLines(program, {one, two}), lines) << command;
    }
}

TEST_F(Desktop, ProgramsAreFoundOnceAndHiddenOnesNot) {
    // The name in the trailing action group must not replace the one from the main group.
    auto entry = [&](const char* name, const QByteArray& lines) {
        folder.write(QString::fromLatin1(name),
                     "[Desktop Entry]\nType=Application\nExec=x\n" + lines + "\n[Desktop Action new]\nName=Wrong\n");
    };
    // The user's b.desktop hides the system's file of the same name. Subfolders are searched too,
    // and the order ignores case and compares numbers by value, so 9 comes before 10.
    entry("mine/applications/b.desktop", "Name=File 10\nMimeType=text/plain;text/html;");
    entry("system/applications/b.desktop", "Name=Hidden behind mine");
    entry("system/applications/deep/a.desktop", "Name=file 9");
    entry("system/applications/c.desktop", "Name=Not shown\nNoDisplay=true");
    QByteArray home = qgetenv("XDG_DATA_HOME"), dirs = qgetenv("XDG_DATA_DIRS");
    qputenv("XDG_DATA_HOME", folder.path("mine").toUtf8());
    qputenv("XDG_DATA_DIRS", folder.path("system").toUtf8());
    auto found = programs();
    // Put back before the first ASSERT, which would leave the test early and pass the changed
    // variables on to later ones.
    qputenv("XDG_DATA_HOME", home);
    dirs.isNull() ? qunsetenv("XDG_DATA_DIRS") : qputenv("XDG_DATA_DIRS", dirs);
    ASSERT_EQ(found.size(), 2u);
    EXPECT_EQ(found[0].name, u"file 9");
    EXPECT_EQ(found[1].name, u"File 10");
    EXPECT_EQ(found[1].types, (QStringList{u"text/plain"_qs, u"text/html"_qs}));
}

TEST_F(Desktop, KnowsItsOwnMemory) {
    int before = memoryInMegabytes();
    // 64 << 20 bytes are 64 MB. Filling them with x touches every page, so the memory is really in
    // use, and reading the last byte below keeps the array needed until after the measurement.
    QByteArray much(64 << 20, 'x');
    EXPECT_NEAR(memoryInMegabytes() - before, 64, 3);
    EXPECT_EQ(much.back(), 'x');
}

}  // namespace
}  // namespace qorv
