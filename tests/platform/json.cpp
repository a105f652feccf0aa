/*
 * Checks that values survive writing and strict reading, and that the loose reader yields the same
 * values for relaxed spellings while still refusing broken input.
 */
#include "platform/text/json.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

TEST(Json, ComesBackAsItWasWritten) {
    const qint64 large = 9'007'199'254'740'993;                        // no double holds it
    // The lone surrogate stands for a byte that was no UTF-8 and must not become a replacement
    // character. The last array element is null.
    const QJsonObject object{{"large", large}, {"half", QString(QChar(0xDCE9))}, {"list", QJsonArray{1.5, true, {}}}};
    EXPECT_EQ(readJson(writeJson(object)), object);
    EXPECT_EQ(readJson(writeJson("text")), QJsonValue("text"));
    for (const char* bad : {"", "{", "1,2", "{'a':1}", "[1,]", "1]", "1 2"}) EXPECT_FALSE(readJson(bad)) << bad;
}

TEST(LooseJson, ForgivesStyleButNoErrors) {
    const std::pair<const char*, const char*> cases[] = {
        {"{a: 'it\\'s', \"b\": [1, 2,], /* c */ d-e: null, } // end", R"({"a": "it's", "b": [1, 2], "d-e": null})"},
        {"\xEF\xBB\xBF-1.5e3", "-1500"},
        {"'\\u4e2d\\n'", "\"中\\n\""},
        {"[]", "[]"},
    };
    for (const auto& [loose, strict] : cases) {
        EXPECT_EQ(readLooseJson(loose), readJson(strict)) << loose;
        // Two failed reads would also compare equal above, so success is checked by itself.
        EXPECT_TRUE(readLooseJson(loose)) << loose;
    }
    for (const char* bad :
         {"", "{a}", "{a:1 b:2}", "[1 2]", "[,]", "'x", "'\\u12'", "no", "{} x", "/* {}", "'\xFF'", "1e999", "[1"}) {
        EXPECT_FALSE(readLooseJson(bad)) << bad;
    }
    EXPECT_TRUE(readLooseJson(QByteArray(64, '[') + QByteArray(64, ']')));
    // Nesting this deep has to be refused, not followed until the stack runs out.
    EXPECT_FALSE(readLooseJson(QByteArray(100'000, '[')));
}

}  // namespace
}  // namespace qorv
