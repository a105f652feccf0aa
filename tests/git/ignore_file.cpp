/*
 * Checks how paths become lines of an ignore file and how such lines are added to one. The first
 * test writes the lines into a real repository and lets Git say what they hide, while the second
 * compares bytes. In both, having nothing to add gives no contents at all, so a caller can tell
 * that no write is needed.
 */
#include "git/files/IgnoreFile.h"

#include "platform/files/paths.h"
#include "support/repository.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

// What Git makes of a line is what counts: each hides its own path and leaves a similar one alone.
TEST(IgnorePattern, HidesOnePathAndNoOther) {
    // Mostly, the second path is one that the first would hide, or hide instead, if it were
    // written as a bare pattern: "[id].tsx" would match "i.tsx".
    const std::pair<QString, QString> cases[] = {
        {"docs/notes.txt", "docs/notes2txt"},
        {"a*b", "aXb"},
        {"[id].tsx", "i.tsx"},
        {"what?", "whats"},
        {"back\\slash", "backslash"},
        {"two  ", "two"},
        {"!important", "important"},
        {"#1", "1"},
        {"x\nsrc", "src"},
        {"end\r", "end"},
        {pathFromBytes("caf\xe9 "), pathFromBytes("caf\xe8 ")},
        {"sub/a\u2028b", "sub/b"},
    };
    for (const bool isDirectory : {false, true}) {
        const test::Repository repo;
        QStringList lines, hidden;
        for (const auto& [path, similar] : cases) {
            // Git lists no empty folders, so each folder gets a file.
            for (const QString& each : {path, similar}) repo.write(isDirectory ? each + "/file" : each, "x");
            lines.append(ignorePattern(path, isDirectory));
            // With --directory, Git names a hidden folder once, with a slash at its end.
            hidden.append(isDirectory ? path + '/' : path);
        }
        const auto contents = Git::appendingIgnoreLines(lines, {});
        ASSERT_TRUE(contents);
        repo.write(".git/info/exclude", *contents);
        QStringList ignored = repo.git({"ls-files", "-z", "--others", "--ignored", "--exclude-standard", "--directory"})
                                  .split(QChar(0), Qt::SkipEmptyParts);
        EXPECT_THAT(ignored, testing::UnorderedElementsAreArray(hidden));
        EXPECT_EQ(Git::appendingIgnoreLines(lines, *contents), std::nullopt);
    }
}

TEST(IgnoreFile, GetsOnlyMissingLines) {
    struct Case {
        QStringList lines;
        QByteArray before;
        std::optional<QByteArray> after;
    };
    // In the third case "/a " with its blank is another line than "/a". The unfinished last line
    // is closed first, new lines take over the "\r\n" of the file, and the invalid byte stays.
    const Case cases[] = {
        {{"/a"}, "", "/a\n"},
        {{"/a", "/b", "/a"}, "/b", "/b\n/a\n"},
        {{"/a"}, "/a \r\n\xff", "/a \r\n\xff\r\n/a\r\n"},
        {{"/a", "/b"}, "/b\r\n/a", {}},
        {{}, "/a", {}},
    };
    for (const auto& [lines, before, after] : cases)
        EXPECT_EQ(Git::appendingIgnoreLines(lines, before), after) << before.constData();
}

}  // namespace
}  // namespace qorv
