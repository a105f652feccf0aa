// Matrices, cases and aligned equations. Numbers are parts of an em.

#include "math/MathTypesetter.h"

#include <QHash>

#include <algorithm>

namespace qorv {

namespace {

// How an environment is set: the group decides the level of its cells, the gaps and the sides of
// its columns, while left and right name the fences. Only left is tested before the fences are
// drawn, so give both or neither.
struct ArrayLook {
    enum class Group { small, cases, aligned, gathered, lines, array, matrix };
    using enum Group;
    Group group = matrix;
    const char* left = nullptr;
    const char* right = nullptr;
    bool isSpacious() const { return group == aligned || group == gathered; }  // each row as if it stood alone
};

// A name that is not listed, plain "matrix" among them, gets the default look: a matrix without
// fences. The "." of the cases is not the same as null: it still goes to fence(), and in TeX it
// stands for a side without a sign.
ArrayLook lookOf(const QString& env) {
    using enum ArrayLook::Group;
    static const QHash<QString, ArrayLook> known = {{"smallmatrix", {small}},
                                                    {"cases", {cases, "{", "."}},
                                                    {"rcases", {cases, ".", "}"}},
                                                    {"aligned", {aligned}},
                                                    {"align", {aligned}},
                                                    {"align*", {aligned}},
                                                    {"split", {aligned}},
                                                    {"gathered", {gathered}},
                                                    {"gather", {gathered}},
                                                    {"gather*", {gathered}},
                                                    {"equation", {gathered}},
                                                    {"equation*", {gathered}},
                                                    {"lines", {lines}},
                                                    {"array", {array}},
                                                    {"pmatrix", {matrix, "(", ")"}},
                                                    {"bmatrix", {matrix, "[", "]"}},
                                                    {"Bmatrix", {matrix, "{", "}"}},
                                                    {"vmatrix", {matrix, "|", "|"}},
                                                    {"Vmatrix", {matrix, "‖", "‖"}}};
    return known.value(env);
}

// Serves for the room that a vertical rule takes as well as for the stroke that is drawn, so the
// two agree.
constexpr double ruleOfArrays = 0.05;

// Where the columns of an array stand, and the rules between them.
struct Columns {
    struct Place {
        double left;
        MathColumn side;
        // What the column is wider than the cell: with 4 to spare, the cell moves by 0 at the
        // left, 4 at the right and 2 in the centre.
        double leftOf(double spare) const {
            return left + (side == MathColumn::left ? 0 : side == MathColumn::right ? spare : spare / 2);
        }
    };
    std::vector<Place> places = {};
    std::vector<double> rules = {};
    double width = 0;
};

// As the formula says: "l|cr". Columns beyond that are centred.
Columns specifiedColumns(std::vector<MathColumn> specified, const std::vector<double>& widths, double unit) {
    const auto given = size_t(std::ranges::count_if(specified, [](MathColumn column) { return column != MathColumn::rule; }));
    // Relies on cells() giving at least as many widths as the formula names columns; with fewer,
    // the unsigned sum would come out wrong. For "l|c" and four widths, two centred columns are
    // appended.
    specified.resize(specified.size() + widths.size() - given, MathColumn::center);
    Columns columns;
    for (size_t i = 0; i < specified.size(); i++) {
        if (specified[i] == MathColumn::rule) {
            if (i > 0 && specified[i - 1] == MathColumn::rule) columns.width += 0.2 * unit;
            columns.rules.push_back(columns.width);
            columns.width += ruleOfArrays * unit;
        } else {
            // Half an em lies on each side of a column, at the outer edges too. For "l|c" with
            // widths 1 and 2 and an em of 1, the columns begin at 0.5 and 2.55, the rule stands at
            // 2, and the whole is 5.05 wide.
            columns.places.push_back({columns.width + 0.5 * unit, specified[i]});
            columns.width += widths[columns.places.size() - 1] + unit;
        }
    }
    return columns;
}

Columns usualColumns(const ArrayLook& look, const std::vector<double>& widths, double unit) {
    const bool isAligned = look.group == ArrayLook::aligned;
    Columns columns;
    for (size_t i = 0; i < widths.size(); i++) {
        const bool isSecond = isAligned && i % 2;      // of a pair around a sign such as "="
        // No gap inside a pair, so that both halves of an equation meet at the sign. Aligned
        // widths of 2, 3, 2 and 3 with an em of 1 begin at 0, 2, 6 and 8.
        if (i > 0 && !isSecond) columns.width += look.group == ArrayLook::small ? 0.5556 * unit : unit;
        const MathColumn side = look.group == ArrayLook::cases || isSecond ? MathColumn::left
                                : isAligned                                ? MathColumn::right
                                                                           : MathColumn::center;
        columns.places.push_back({columns.width, side});
        columns.width += widths[i];
    }
    return columns;
}

}  // namespace

// The cells of an array, and how large they make its rows and columns.
struct MathTypesetter::Grid {
    // Height and depth are measured from the baseline that the cells of the row share.
    struct Row { std::vector<Box> cells; double height, depth; };
    std::vector<Row> rows;
    std::vector<double> widths;
};

MathTypesetter::Box MathTypesetter::array(const MathArray& node, const Style& outer) const {
    const ArrayLook look = lookOf(node.env);
    Style style = outer;
    style.isCramped = false;
    if (look.group == ArrayLook::small) style.level = MathLevel::script;
    else if (look.isSpacious()) style.level = MathLevel::display;
    else if (look.group != ArrayLook::lines) style.level = std::max(MathLevel::text, outer.level);

    // The cells come first: a column is as wide as its widest cell, so no place is known before
    // all of them are set.
    Grid grid = cells(node, style);
    const Columns columns = look.group == ArrayLook::array ? specifiedColumns(node.columns, grid.widths, em(style))
                                                           : usualColumns(look, grid.widths, em(style));
    double tall = 0;
    for (const auto& row : grid.rows) tall += row.height + row.depth;
    // Centres the array on the axis of the formula around it, hence the em of outer. A total of 3
    // with the axis at 0.25 gives a height of 1.75 and a depth of 1.25.
    Box whole{.width = columns.width, .height = tall / 2 + axis * em(outer)};
    whole.depth = tall - whole.height;
    const double thin = ruleOfArrays * em(style);
    // Runs downwards from the top edge, with 0 at the baseline of the whole.
    double y = -whole.height;
    const auto addRules = [&](size_t row) {
        // Horizontal rules above a row; the index behind the last row stands for those at the
        // bottom. They are spread evenly around y and take no room: two of them lie 0.075 em above
        // and below it.
        const int count = row < node.lines.size() ? node.lines[row] : 0;
        for (int i = 0; i < count; i++)
            whole.add(MathRule{{0, y + (i - (count - 1) / 2.0) * 0.15 * em(style) - thin / 2, columns.width, thin}, outer.color});
    };
    for (size_t i = 0; i < grid.rows.size(); i++) {
        auto& row = grid.rows[i];
        addRules(i);
        y += row.height;
        for (size_t column = 0; column < row.cells.size(); column++) {
            // Has to be read before the cell is moved away in the next line.
            const double spare = grid.widths[column] - row.cells[column].width;
            whole.place(std::move(row.cells[column]), columns.places[column].leftOf(spare), y);
        }
        y += row.depth;
    }
    // By now y is at the bottom edge.
    addRules(grid.rows.size());
    for (const double x : columns.rules) whole.add(MathRule{{x, -whole.height, thin, tall}, outer.color});
    return look.left ? fence(look.left, look.right, std::move(whole), outer) : whole;
}

MathTypesetter::Grid MathTypesetter::cells(const MathArray& node, const Style& style) const {
    const ArrayLook look = lookOf(node.env);
    const double stretch = look.group == ArrayLook::small ? 0.5 : look.group == ArrayLook::cases ? 1.2 : 1;
    const double unit = em(style), skip = stretch * 1.2 * unit;
    // Columns that the formula names count even if no row fills them; their width stays 0. Taking
    // the longest row as well keeps each cell within widths.
    size_t columns = size_t(std::ranges::count_if(node.columns, [](MathColumn column) { return column != MathColumn::rule; }));
    for (const auto& row : node.rows) columns = std::max(columns, row.size());
    Grid grid{.rows = {}, .widths = std::vector<double>(columns)};
    for (const auto& cells : node.rows) {
        // The least size of a row, so that low or empty cells do not pull the lines together: with
        // an em of 10 and no stretch, 8.4 above the baseline and 3.6 below.
        Grid::Row row{{}, 0.7 * skip, 0.3 * skip};
        for (size_t i = 0; i < cells.size(); i++) {
            Pieces pieces;
            // "= b" is spaced as if something stood before it.
            if (look.group == ArrayLook::aligned && i % 2) pieces.push_back({.level = style.level});
            append(cells[i], style, pieces);
            row.cells.push_back(pack(std::move(pieces)));
            const Box& cell = row.cells.back();
            row.height = std::max(row.height, cell.height);
            row.depth = std::max(row.depth, cell.depth);
            grid.widths[i] = std::max(grid.widths[i], cell.width);
        }
        // Added behind the last row as well, so it counts in the height on which the array is
        // centred.
        if (look.isSpacious()) row.depth += 0.3 * unit;
        grid.rows.push_back(std::move(row));
    }
    return grid;
}

}  // namespace qorv
