// The areas of QorvKit are floors of a house: each may include those below it, never one above.

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>
#include <sstream>

namespace {

// Reads the headers and sources below QorvKit line by line and compares the area of each file, its
// first folder, with the areas it includes. QORV_FLOORS lists the areas separated by white space,
// lowest first, so a position in this vector is a height.
const std::vector<std::string> floors = [] {       // from the ground up
    std::istringstream names(QORV_FLOORS);
    return std::vector<std::string>(std::istream_iterator<std::string>(names), {});
}();

// An unknown name yields floors.size(), one past the top floor, and the test checks for that
// value.
long floorOf(const std::string& area) { return std::find(floors.begin(), floors.end(), area) - floors.begin(); }

TEST(House, NobodyIncludesAFloorAbove) {
    const std::filesystem::path root = std::filesystem::path(QORV_SOURCE_FOLDER) / "QorvKit";
    const std::regex include("^\\s*#\\s*include\\s*\"([a-z]+)/");
    int read = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root)) {
        if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp") continue;
        const auto relative = entry.path().lexically_relative(root);
        const std::string area = relative.begin()->string();
        ASSERT_LT(floorOf(area), long(floors.size())) << relative << " stands in no known area";
        std::ifstream file(entry.path());
        read++;
        for (std::string line; std::getline(file, line);) {
            std::smatch found;
            // Includes that start with a folder which is no floor are skipped, as their height
            // means nothing.
            if (!std::regex_search(line, found, include) || floorOf(found[1]) == long(floors.size())) continue;
            EXPECT_LE(floorOf(found[1]), floorOf(area)) << relative << " includes " << found[1] << ", which lies above it";
        }
    }
    EXPECT_GT(read, 0);
}

}  // namespace
