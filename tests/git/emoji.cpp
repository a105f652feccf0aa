#include "git/history/Emoji.h"

#include "git/history/EmojiTable.h"
#include "platform/text/text.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace qorv {
namespace {

TEST(Emoji, ReplaceKnownShortcodesOnly) {
    const std::pair<QString, QString> cases[] = {
        {"Fix :bug: in parser :tada:", "Fix 🐛 in parser 🎉"},
        {":nosuchname:+1:", ":nosuchname👍"},
        {"::+1::-1:", ":👍👎"},
        {"Merge at 10:30:45", "Merge at 10:30:45"},
        {":Smile: and :smile", ":Smile: and :smile"},
    };
    for (const auto& [text, shown] : cases) EXPECT_EQ(replaceEmojiShortcodes(text), shown);
}

TEST(Emoji, AreFoundByEveryNameAndStayWhole) {
    int joined = 0;
    for (const EmojiName& entry : emojiNames) {
        const QString emoji = replaceEmojiShortcodes(fill(":%1:", entry.name));
        EXPECT_EQ(emoji, QString::fromUtf8(entry.emoji)) << entry.name;
        EXPECT_EQ(countCharacters(emoji), 1) << entry.name;
        joined += emoji.contains(QChar(0x200d));
    }
    EXPECT_EQ(joined, 228);
}

}  // namespace
}  // namespace qorv
