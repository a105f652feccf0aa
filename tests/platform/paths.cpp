#include "platform/files/files.h"
#include "platform/files/location.h"
#include "platform/files/paths.h"

#include "support/folder.h"

#include <gtest/gtest.h>

#include <unistd.h>

namespace qorv {
namespace {

TEST(Paths, KeepEveryByte) {
    QByteArray all;
    for (int byte = 1; byte < 256; byte++) all += char(byte);
    for (const QByteArray& bytes : {all, QByteArray("caf\xE9/\xED\xB2\x80/中.txt"), QByteArray("\xF0\x9F\x98\x80\xF0\x9F")}) {
        EXPECT_EQ(pathToBytes(pathFromBytes(bytes)), bytes) << bytes.toHex().constData();
    }
    EXPECT_EQ(pathFromBytes("ä中"), u"ä中"_qs);
    EXPECT_EQ(shownPath(pathFromBytes("caf\xE9\n")), u"caf\uFFFD␊"_qs);
    EXPECT_EQ(shownPath(u"a\u202Etxt.exe"), u"a\uFFFDtxt.exe"_qs);
}

TEST(Paths, AreStandardisedByTextAlone) {
    const std::pair<const char*, const char*> cases[] = {
        {"/a//b/./c/", "/a/b/c"}, {"/a/../../b", "/b"}, {"/", "/"},   {"//", "/"},         {"a/..", "."},
        {"../a/../../b", "../../b"}, {"./a", "a"},      {"", ""},
    };
    for (const auto& [path, standard] : cases) EXPECT_EQ(standardPath(path), standard) << path;
}

TEST(Paths, HaveNamesAndParents) {
    EXPECT_EQ(lastName("/a/b/"), "b");
    EXPECT_EQ(lastName("/"), "/");
    EXPECT_EQ(parentPath("/a"), "/");
    EXPECT_EQ(parentPath("a"), "");
    EXPECT_EQ(parentPath("/a/b/"), "/a");
    EXPECT_EQ(extension("a.tar.gz"), "gz");
    EXPECT_EQ(extension("x.y/.gitignore"), "");
    EXPECT_EQ(stem("b/a.tar.gz"), "a.tar");
    EXPECT_EQ(ancestorPaths("a/b/c"), (QStringList{"a", "a/b"}));
}

TEST(Paths, AreInsideByWholeComponents) {
    EXPECT_TRUE(isInside("/a/b/c", "/a/b"));
    EXPECT_FALSE(isInside("/a/bc", "/a/b"));
    EXPECT_FALSE(isInside("/a/b", "/a/b"));
    EXPECT_TRUE(isInside("/a", "/"));
    EXPECT_EQ(relativePath("/a/b/c", "/a/x/y"), "../../b/c");
    EXPECT_EQ(relativePath("/a/b", "/a"), "b");
}

TEST(Paths, JoinWithOneSlash) {
    EXPECT_EQ(join("/root", "/x"), "/root/x");
    EXPECT_EQ(join("/", "x"), "/x");
}

TEST(Paths, ResolveLinksUpToWhatIsMissing) {
    const test::Folder folder;
    folder.write("real/file", "x");
    ASSERT_EQ(symlink("real", folder.path("link").toUtf8().constData()), 0);
    EXPECT_EQ(realPath(folder.path("link/file")), folder.path("real/file"));
    EXPECT_EQ(realPath(folder.path("link/new/deep")), folder.path("real/new/deep"));
}

TEST(Locations, KeepTheirTextExactly) {
    const Location place = Location::fromProjectKey("ssh://Me@srv-:2222/srv/a%20b%FF%25/");
    ASSERT_TRUE(place.isRemote());
    EXPECT_EQ(place.sshTarget(), (SSHTarget{"Me", "srv-", 2222}));
    EXPECT_EQ(pathToBytes(place.path()), "/srv/a b\xFF%/");
    EXPECT_EQ(place.projectKey(), "ssh://Me@srv-:2222/srv/a%20b%FF%25");
    EXPECT_EQ(place.sshTarget()->sshArguments(), (QStringList{"-p", "2222", "Me@srv-"}));
    EXPECT_EQ(place.child("x").path(), place.path() + "x");
    EXPECT_EQ(Location::fromProjectKey("ssh://host").projectKey(), "ssh://host/");
    EXPECT_EQ(Location::folder("/a/50%#?/").projectKey(), "/a/50%#?");
}

TEST(Locations, RefuseWhatSshWouldTakeForAnOption) {
    for (const char* address : {"-oProxyCommand=x", "-l@host", "", "a b", "h:x", "h:99999"}) {
        EXPECT_FALSE(Location::fromProjectKey(QString("ssh://%1/y").arg(address)).isRemote()) << address;
    }
}

}  // namespace
}  // namespace qorv
