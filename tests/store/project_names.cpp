/*
 * Checks that projects with the same last folder get a name with just enough added to tell them
 * apart, and that the sidebar's search finds them by those parts.
 */
#include "store/ProjectNames.h"
#include "store/SidebarTree.h"
#include "store/store_fixture.h"

using namespace qorv;
using namespace qorv::test;

struct ProjectNames : StoreTest {};

TEST_F(ProjectNames, TellThoseOfOneNameApart) {
    // Indices are those of the added projects. The two on "near" share the host too, so their
    // parent folder is added.
    const std::pair<const char*, const char*> cases[]{
        {"/src/paid/app", "app · paid"},
        {"/src/home/app", "app · home"},
        {"/src/lib", "lib"},
        {"ssh://far/srv/app", "app · far"},
        {"ssh://me@near/srv/app", "app · near · srv"},
        {"ssh://me@near/old/app", "app · near · old"},
    };
    for (const auto& [key, name] : cases) add(key);
    for (int i = 0; i < int(std::size(cases)); i++) EXPECT_EQ(shownName(*store->projects.peek()[i], *store), cases[i].second);
    EXPECT_EQ(SidebarTree::projectIndices(*store, "far"), QSet{3});
    EXPECT_EQ(SidebarTree::projectIndices(*store, "app home"), QSet{1});
}
