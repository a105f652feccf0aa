#include "platform/files/prefs.h"

#include "platform/files/files.h"
#include "platform/text/json.h"
#include "support/application.h"
#include "support/disks.h"
#include "support/folder.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using test::application;
using test::waitFor;

struct PreferencesFile : testing::Test {
    test::Folder folder;
    const QString path = folder.path("preferences.json");
    void SetUp() override { application(); }
    QJsonObject saved() const { return readJson(folder.read("preferences.json"))->toObject(); }
};

TEST_F(PreferencesFile, KeepsKindsApart) {
    folder.write("preferences.json",
                 R"({"digits": "12", "yes": true, "one": 1, "half": -1.5, "big": 9007199254740993, "none": null})");
    Preferences prefs(path);
    EXPECT_EQ(prefs.integer("digits"), std::nullopt);
    EXPECT_EQ(prefs.text("digits"), "12");
    EXPECT_EQ(prefs.integer("yes"), std::nullopt);
    EXPECT_EQ(prefs.boolean("one"), std::nullopt);
    EXPECT_EQ(prefs.number("one"), 1.0);
    EXPECT_EQ(prefs.integer("half"), -1);
    EXPECT_EQ(prefs.integer("big"), 9007199254740993);
    EXPECT_EQ(prefs.text("none"), std::nullopt);
    EXPECT_TRUE(prefs.flag("yes"));
    EXPECT_FALSE(prefs.flag("absent"));
}

TEST_F(PreferencesFile, ABurstIsOneWriteAndForeignKeysSurvive) {
    folder.write("preferences.json", R"({"fromTheFuture": {"a": [1, 2]}, "old": 1})");
    const auto before = files::info(path)->inode;
    Preferences prefs(path);
    QSet<quint64> inodes;                          // an atomic write makes a new file
    QString latin1(QChar(0xDCE9));                 // a path byte that is no UTF-8
    for (int i = 0; i < 100; i++) {
        prefs.set("width", i + 0.5);
        prefs.set("folder", latin1);
        EXPECT_EQ(prefs.number("width"), i + 0.5);
        waitFor([&] {
            inodes << files::info(path)->inode;
            return true;
        });
    }
    prefs.set("old", std::optional<int>());
    EXPECT_EQ(inodes, QSet<quint64>{before});
    ASSERT_TRUE(waitFor([&] { return files::info(path)->inode != before; }));
    const QJsonObject future = {{"a", QJsonArray{1, 2}}};
    EXPECT_EQ(saved(), (QJsonObject{{"fromTheFuture", future}, {"width", 99.5}, {"folder", latin1}}));
    const auto after = files::info(path)->inode;
    prefs.set("width", 99.5);
    prefs.flush();
    EXPECT_EQ(files::info(path)->inode, after) << "nothing has changed";
}

// As in a container, or on two machines with one home.
TEST_F(PreferencesFile, KeepsWhatAnotherCopyOfTheProgramHasWritten) {
    folder.write("preferences.json", R"({"projects": ["a"], "width": 1, "old": 1})");
    Preferences mine(path), theirs(path);
    theirs.set("projects", QJsonArray{"a", "b"});
    theirs.remove("old");
    theirs.flush();
    mine.set("width", 2);
    mine.flush();
    EXPECT_EQ(saved(), (QJsonObject{{"projects", QJsonArray{"a", "b"}}, {"width", 2}}));

    // Neither has heard of what the other has added to its list since.
    mine.set("projects", QJsonArray{"a", "c"});
    mine.flush();
    theirs.set("projects", QJsonArray{"b", "d"});
    theirs.flush();
    mine.set("projects", QJsonArray{"c", "a", "e"});
    mine.flush();
    EXPECT_EQ(saved()["projects"].toArray(), (QJsonArray{"c", "e", "b", "d"}));
}

TEST_F(PreferencesFile, IsPrivateAndWrittenAtTheEnd) {
    {
        Preferences prefs(path);
        prefs.set("a", "b");
    }
    EXPECT_EQ(saved(), (QJsonObject{{"a", "b"}}));
    EXPECT_EQ(files::info(path)->mode & 0777, 0600u);
}

TEST_F(PreferencesFile, DamagedIsSetAsideAndToldOnce) {
    folder.write("preferences.json", R"({"a": 1,)");
    folder.write("preferences.damaged-1.json", "from the last time");
    Preferences prefs(path);
    prefs.set("a", 2);
    prefs.flush();
    QStringList problems;
    prefs.onProblem([&](const QString& problem) { problems << problem; });
    prefs.onProblem([&](const QString& problem) { problems << problem; });
    ASSERT_EQ(problems.size(), 1);
    EXPECT_TRUE(problems[0].contains("preferences.damaged-2.json"));
    EXPECT_EQ(folder.read("preferences.damaged-2.json"), R"({"a": 1,)");
    EXPECT_EQ(folder.read("preferences.damaged-1.json"), "from the last time");
    EXPECT_EQ(saved(), (QJsonObject{{"a", 2}}));
}

TEST(Preferences, AFullDiskIsToldOnceAndLosesNothing) {
    if (!test::canMount()) GTEST_SKIP() << "needs the right to mount";
    test::application();
    test::SmallDisk disk(256 << 10);
    disk.write("preferences.json", R"({"a": 1})");
    disk.fill();
    Preferences prefs(disk.path("preferences.json"));
    int problems = 0;
    prefs.onProblem([&](const QString&) { problems++; });
    prefs.set("a", QString(100'000, 'x'));
    ASSERT_TRUE(waitFor([&] { return problems == 1; }));
    prefs.flush();
    EXPECT_EQ(problems, 1);
    EXPECT_EQ(disk.read("preferences.json"), R"({"a": 1})");
    disk.remove("filler");
    prefs.flush();
    EXPECT_GT(files::info(disk.path("preferences.json"))->size, 100'000);
}

}  // namespace
}  // namespace qorv
