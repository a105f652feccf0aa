/*
 * Checks how a request to open something becomes a folder, and how a folder becomes the
 * repositories to show. An address either names the main window or a file in a hand-off folder
 * whose content is the path; that file is used up by reading it. SingleRepository then looks
 * upwards from a folder inside a repository, or downwards to a given depth.
 */
#include "app/OpenRequest.h"
#include "store/SingleRepository.h"
#include "support/repository.h"

#include <gtest/gtest.h>

using namespace qorv;
using namespace qorv::test;

TEST(OpenRequests, ComeThroughAddresses) {
    const Folder handOff;
    handOff.write("1F-ab", "/some/folder\n");                // the line feed belongs to the name
    handOff.write("2", "relative");
    handOff.write("3", QByteArray(5000, '/'));
    // The path is fine here; the name of 65 characters is what gets refused.
    handOff.write(QString(65, 'a'), "/long");
    handOff.write("xyz", "/name");
    struct Case {
        QString address;
        std::optional<OpenRequest> asked;
    };
    // The order counts: 1F-ab works the first time and is gone the second. `OpenRequest()` is a
    // request without a folder, `{}` is no request at all.
    for (const auto& [address, asked] : QList<Case>{
             {"QORVEL://MAIN/whatever", OpenRequest()},
             {"qorvel://open/1F-ab", OpenRequest{"/some/folder\n"}},
             {"qorvel://open/1F-ab", {}},                    // once only
             {"qorvel://open/2", {}},
             {"qorvel://open/3", {}},
             {"qorvel://open/" + QString(65, 'a'), {}},
             {"qorvel://open/xyz", {}},
             {"qorvel://open", {}},
             {"qorvel://other/1F-ab", {}},
             {"qorvel:main", {}},
             {"https://main", {}},
         }) {
        EXPECT_EQ(parseOpenURL(address, handOff.path()), asked) << address.toStdString();
    }
    // A relative path is refused but its file is still taken away; a name that is not allowed
    // leaves its file untouched.
    EXPECT_FALSE(handOff.has("2"));
    EXPECT_TRUE(handOff.has("xyz"));
}

TEST(SingleRepositories, StandForAFolder) {
    const Repository repository;
    repository.write("sub/file.txt", "");
    const auto inside = SingleRepository::find(Location::folder(repository.path("sub")), 2);
    ASSERT_TRUE(inside);
    EXPECT_EQ(inside->roots, QList{repository.location()});
    EXPECT_EQ(inside->path(), repository.path());

    const Folder several;
    several.write("b/.git/HEAD", "");
    several.write("deep/a/.git/HEAD", "");
    // Three levels down, so a depth of 2 does not reach it.
    several.write("deep/er/c/.git/HEAD", "");
    const auto above = SingleRepository::find(several.location(), 2);
    ASSERT_TRUE(above);
    EXPECT_EQ(above->roots, (QList{Location::folder(several.path("b")), Location::folder(several.path("deep/a"))}));
    EXPECT_EQ(above->path(), several.path());
    EXPECT_FALSE(SingleRepository::find(several.location(), 0));
}
