// Who copies the example of a header shall get something that compiles. So each of them stands in tests/app/examples.cpp as well.

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>

namespace {

// Collects the indented code from comments in the headers of QorvKit and looks for it in
// tests/app/examples.cpp. Both sides go through bare() and are joined without line breaks, so
// indentation and wrapping do not matter.
const std::filesystem::path tree = QORV_SOURCE_FOLDER;

// Without comments and white space.
std::string bare(const std::string& line) {
    return std::regex_replace(line, std::regex("(^| )//.*|\\s"), "");
}

bool looksLikeCode(const std::string& bareLine) { return bareLine.ends_with(';') || bareLine.ends_with(','); }

TEST(House, ExamplesInHeadersCompile) {
    std::string compiled, line;
    for (std::ifstream file(tree / "tests/app/examples.cpp"); std::getline(file, line);) compiled += bare(line);
    int examples = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(tree / "QorvKit")) {
        if (entry.path().extension() != ".h") continue;
        std::string example;
        bool isCode = false;
        for (std::ifstream file(entry.path()); std::getline(file, line);) {
            if (line.starts_with("//     ")) {
                // The leading slashes are cut off first, or bare() would take the whole line for a
                // comment.
                const std::string text = bare(line.substr(2));
                example += text;
                // One line that ends like code makes the block an example; indented prose is
                // passed over.
                isCode |= looksLikeCode(text);
                continue;
            }
            if (isCode) {
                examples++;
                EXPECT_NE(compiled.find(example), std::string::npos)
                    << entry.path().filename()
                    << " has an example that differs from tests/app/examples.cpp, or is missing there:\n"
                    << example;
            }
            example.clear();
            isCode = false;
        }
    }
    EXPECT_GT(examples, 0);
}

}  // namespace
