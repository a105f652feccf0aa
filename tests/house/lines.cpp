// The formatter keeps every line as long as it was written, so that views and tables stay as they were laid out. A line that
// nobody sees as a whole is read by nobody.

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

namespace {

constexpr long longest = 130;

long characters(const std::string& utf8) {
    return std::ranges::count_if(utf8, [](char unit) { return (unit & 0xc0) != 0x80; });
}

TEST(House, LinesEndWhereAReaderStillSeesThem) {
    int read = 0;
    for (const char* folder : {"Qorv", "QorvKit", "bench", "tests", "tools"}) {
        for (const auto& entry : std::filesystem::recursive_directory_iterator(QORV_SOURCE_FOLDER "/" + std::string(folder))) {
            if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp") continue;
            read++;
            int number = 0;
            std::ifstream file(entry.path());
            for (std::string line; std::getline(file, line);) {
                number++;
                EXPECT_LE(characters(line), longest) << entry.path().string() << ':' << number
                                                        << ": break it where a reader would pause";
            }
        }
    }
    EXPECT_GT(read, 0);
}

}  // namespace
