#include "settings/ExternalEditor.h"

#include "support/folder.h"
#include "support/print.h"

#include <gmock/gmock.h>

#include <sys/stat.h>

namespace qorv {
namespace {

using Words = std::optional<QStringList>;

TEST(ExternalEditor, SplitsCommandsLikeAShell) {
    EXPECT_EQ(ExternalEditor::splitWords("  a b\\ c 'd \\e' \"f \\\" g\"h ''\n"), (Words{{"a", "b c", "d \\e", "f \" gh", ""}}));
    for (const char* open : {"a 'b", "a \"b", "a \\"}) EXPECT_EQ(ExternalEditor::splitWords(open), Words());
}

TEST(ExternalEditor, FillsEachPlaceOnce) {
    const QString file = "/my 'repo'/a{line}{column}.txt";
    EXPECT_EQ(ExternalEditor::arguments("'my editor' --goto {file}:{line}:{column}", file, LineNumber(12), 3),
              (Words{{"my editor", "--goto", file + ":12:3"}}));
    EXPECT_EQ(ExternalEditor::arguments("'' {file}", file, LineNumber(1), 1), Words());
}

TEST(ExternalEditor, OpensFoldersWithTheSameCommand) {
    const QStringList opened = {"editor", "/a {line}"};
    for (const char* command :
         {"editor --goto {file}:{line}:{column}", "editor -g {file}", "editor --line {line} --column {column} {file}",
          "editor +{line} {file}", "editor {file}#{line},{column}"})
        EXPECT_EQ(ExternalEditor::folderArguments(command, "/a {line}"), opened) << command;
    EXPECT_EQ(ExternalEditor::folderArguments("editor --new {file}", "/a"), (Words{{"editor", "--new", "/a"}}));
}

TEST(ExternalEditor, SaysWhatIsWrongWithACommand) {
    EXPECT_EQ(ExternalEditor::problem(" \t"), "Type a command");
    EXPECT_EQ(ExternalEditor::problem("a '{file}"), "A quote is not closed");
    EXPECT_EQ(ExternalEditor::problem("a"), "Put {file} where the file goes");
    EXPECT_EQ(ExternalEditor::problem("a {file}"), std::nullopt);
}

TEST(ExternalEditor, FindsEditorsAndTheirNames) {
    const test::Folder place;
    const auto install = [&](const QString& program) {
        place.write(program, "#!/bin/sh\n");
        chmod(place.path(program).toUtf8(), 0755);
    };
    install("my tools/idea");
    install("bin/code");
    install("bin/not-an-editor");
    place.write("applications/code.desktop",
                "[Desktop Entry]\nType=Application\nName=The Code\nExec=env A=b /usr/share/code/code %F\n");
    const QByteArray path = qgetenv("PATH"), data = qgetenv("XDG_DATA_HOME");
    qputenv("PATH", (place.path("my tools") + ':' + place.path("bin") + ':').toUtf8() + path);
    qputenv("XDG_DATA_HOME", place.path().toUtf8());
    const QList<ExternalEditor> found = ExternalEditor::detect();
    qputenv("PATH", path);
    qputenv("XDG_DATA_HOME", data);

    EXPECT_THAT(found, testing::IsSupersetOf({
        ExternalEditor{"The Code", place.path("bin/code") + " --goto {file}:{line}:{column}"},
        ExternalEditor{"idea", '\'' + place.path("my tools/idea") + "' --line {line} --column {column} {file}"},
    }));
}

}  // namespace
}  // namespace qorv
