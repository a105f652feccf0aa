/*
 * Holds glyph data as tables and turns characters into their forms in other alphabets by offsets
 * into Unicode's mathematical blocks. The functions share no state and can be called in any order.
 * Slant, accent position and the choice of italics are looked up by the plain letter, so they have
 * to be asked before styled() has replaced it. Greek letters pass through greekSlot(), which
 * brings their scattered code points into one sequence.
 */
#include "math/MathGlyphs.h"

namespace qorv::MathGlyphs {

namespace {

// The order in which the mathematical alphabets have the Greek letters.
std::optional<int> greekSlot(char32_t c) {
    // Capitals take slots 0 to 16 and 18 to 24, small letters 26 to 50. The code point between the
    // two runs of capitals is unassigned, and the gaps at 17 and 25 as well as the slots from 51
    // on belong to the characters listed below. So "α" is 26, and in italics 0x1D6E2 + 26 =
    // 0x1D6FC.
    if (c >= 0x391 && c <= 0x3A1) return int(c - 0x391);
    if (c >= 0x3A3 && c <= 0x3A9) return int(c - 0x3A3) + 18;
    if (c >= 0x3B1 && c <= 0x3C9) return int(c - 0x3B1) + 26;
    static constexpr struct { char32_t c; int slot; } others[] = {
        {0x3F4, 17}, {0x2207, 25}, {0x2202, 51}, {0x3F5, 52}, {0x3D1, 53}, {0x3F0, 54}, {0x3D5, 55}, {0x3F1, 56}, {0x3D6, 57}};
    for (const auto& other : others)
        if (other.c == c) return other.slot;
    return {};
}

// Ink of a run of characters, both ends included. The runs must be sorted and must not overlap,
// since ink() finds them by binary search. A character between two runs has no entry.
struct Extent { char32_t first, last; double height, depth; };
constexpr Extent extents[] = {
    {0x0020, 0x0020, 0, 0}, {0x0021, 0x0021, 0.669, 0.008}, {0x0028, 0x0029, 0.736, 0.196}, {0x002B, 0x002B, 0.576, 0.09},
    {0x002C, 0x002C, 0.121, 0.132}, {0x002E, 0x002E, 0.114, 0.008}, {0x002F, 0x002F, 0.709, 0.089},
    {0x0030, 0x0039, 0.647, 0.012}, {0x003A, 0x003A, 0.478, 0.008}, {0x003B, 0x003B, 0.478, 0.132},
    {0x003C, 0x003C, 0.547, 0.027}, {0x003D, 0x003D, 0.49, 0}, {0x003E, 0x003E, 0.547, 0.027}, {0x003F, 0x003F, 0.669, 0.008},
    {0x0041, 0x0050, 0.662, 0.01}, {0x0051, 0x0051, 0.669, 0.173}, {0x0052, 0x005A, 0.662, 0.01},
    {0x005B, 0x005B, 0.736, 0.196}, {0x005C, 0x005C, 0.709, 0.089}, {0x005D, 0x005D, 0.736, 0.196},
    {0x0061, 0x0061, 0.485, 0.01}, {0x0062, 0x0062, 0.706, 0.01}, {0x0063, 0x0063, 0.485, 0.01},
    {0x0064, 0x0064, 0.706, 0.01}, {0x0065, 0x0065, 0.485, 0.01}, {0x0066, 0x0066, 0.706, 0.01},
    {0x0067, 0x0067, 0.485, 0.225}, {0x0068, 0x0068, 0.706, 0.01}, {0x0069, 0x0069, 0.673, 0.01},
    {0x006A, 0x006A, 0.673, 0.225}, {0x006B, 0x006C, 0.706, 0.01}, {0x006D, 0x006F, 0.485, 0.01},
    {0x0070, 0x0071, 0.485, 0.225}, {0x0072, 0x0073, 0.485, 0.01}, {0x0074, 0x0074, 0.61, 0.01},
    {0x0075, 0x0078, 0.485, 0.01}, {0x0079, 0x0079, 0.485, 0.225}, {0x007A, 0x007A, 0.485, 0.01},
    {0x007B, 0x007B, 0.736, 0.196}, {0x007C, 0x007C, 0.706, 0.22}, {0x007D, 0x007D, 0.736, 0.196}, {0x00A0, 0x00A0, 0, 0},
    {0x00AC, 0x00AC, 0.416, 0}, {0x00B1, 0x00B1, 0.576, 0.09}, {0x00D7, 0x00D7, 0.576, 0.09}, {0x00F0, 0x00F0, 0.715, 0.014},
    {0x00F7, 0x00F7, 0.576, 0.09}, {0x0131, 0x0131, 0.485, 0.01}, {0x0237, 0x0237, 0.482, 0.235}, {0x0391, 0x03A9, 0.669, 0},
    {0x03B1, 0x03B1, 0.485, 0.014}, {0x03B2, 0x03B2, 0.74, 0.225}, {0x03B3, 0x03B3, 0.487, 0.225},
    {0x03B4, 0x03B4, 0.715, 0.014}, {0x03B5, 0x03B5, 0.485, 0.014}, {0x03B6, 0x03B6, 0.74, 0.225},
    {0x03B7, 0x03B7, 0.487, 0.225}, {0x03B8, 0x03B8, 0.715, 0.014}, {0x03B9, 0x03BA, 0.485, 0.014},
    {0x03BB, 0x03BB, 0.715, 0.014}, {0x03BC, 0x03BC, 0.487, 0.225}, {0x03BD, 0x03BD, 0.485, 0.014},
    {0x03BE, 0x03BE, 0.74, 0.225}, {0x03BF, 0x03C0, 0.485, 0.014}, {0x03C1, 0x03C2, 0.487, 0.225},
    {0x03C3, 0x03C5, 0.485, 0.014}, {0x03C6, 0x03C7, 0.487, 0.225}, {0x03C8, 0x03C8, 0.74, 0.225},
    {0x03C9, 0x03C9, 0.485, 0.014}, {0x03D1, 0x03D1, 0.715, 0.014}, {0x03D5, 0x03D5, 0.74, 0.225},
    {0x03D6, 0x03D6, 0.485, 0.014}, {0x03DD, 0x03DD, 0.487, 0.225}, {0x03F0, 0x03F0, 0.485, 0.014},
    {0x03F1, 0x03F1, 0.487, 0.225}, {0x03F5, 0x03F5, 0.485, 0.014}, {0x2016, 0x2016, 0.706, 0.22},
    {0x2026, 0x2026, 0.114, 0.008}, {0x2032, 0x2032, 0.703, 0}, {0x2035, 0x2035, 0.703, 0}, {0x210F, 0x210F, 0.706, 0.022},
    {0x2111, 0x2111, 0.706, 0.022}, {0x2113, 0x2113, 0.706, 0.022}, {0x211C, 0x211C, 0.706, 0.022},
    {0x2135, 0x2137, 0.706, 0.022}, {0x2190, 0x2190, 0.46, 0}, {0x2191, 0x2191, 0.678, 0.16}, {0x2192, 0x2192, 0.46, 0},
    {0x2193, 0x2193, 0.678, 0.16}, {0x2194, 0x2194, 0.46, 0}, {0x2195, 0x2195, 0.747, 0.23}, {0x2196, 0x2199, 0.678, 0.16},
    {0x219A, 0x219B, 0.46, 0}, {0x219E, 0x219E, 0.46, 0}, {0x21A0, 0x21A0, 0.46, 0}, {0x21A6, 0x21A6, 0.46, 0},
    {0x21A9, 0x21AA, 0.46, 0}, {0x21AE, 0x21AE, 0.46, 0}, {0x21C7, 0x21C7, 0.564, 0.046}, {0x21C9, 0x21C9, 0.564, 0.046},
    {0x21CB, 0x21D0, 0.564, 0.046}, {0x21D1, 0x21D1, 0.678, 0.16}, {0x21D2, 0x21D2, 0.564, 0.046},
    {0x21D3, 0x21D3, 0.678, 0.16}, {0x21D4, 0x21D4, 0.564, 0.046}, {0x21D5, 0x21D5, 0.747, 0.23}, {0x21DD, 0x21DD, 0.46, 0},
    {0x2200, 0x2200, 0.678, 0}, {0x2202, 0x2202, 0.715, 0.014}, {0x2203, 0x2203, 0.678, 0}, {0x2204, 0x2204, 0.793, 0.125},
    {0x2205, 0x2205, 0.597, 0.081}, {0x2207, 0x2207, 0.678, 0}, {0x2208, 0x2208, 0.547, 0.027}, {0x2209, 0x2209, 0.678, 0.16},
    {0x220B, 0x220B, 0.547, 0.027}, {0x220C, 0x220C, 0.678, 0.16}, {0x220F, 0x2211, 0.782, 0.248},
    {0x2212, 0x2214, 0.576, 0.09}, {0x2216, 0x2216, 0.709, 0.089}, {0x2217, 0x2219, 0.5, 0}, {0x221A, 0x221A, 0.922, 0.265},
    {0x221D, 0x221E, 0.49, 0}, {0x2223, 0x2226, 0.706, 0.22}, {0x2227, 0x222A, 0.549, 0.032}, {0x222B, 0x2230, 0.727, 0.226},
    {0x223C, 0x223C, 0.49, 0}, {0x2243, 0x2243, 0.49, 0}, {0x2245, 0x2245, 0.547, 0.027}, {0x2247, 0x2247, 0.678, 0.16},
    {0x2248, 0x2248, 0.49, 0}, {0x224D, 0x224D, 0.49, 0}, {0x2260, 0x2260, 0.678, 0.16}, {0x2261, 0x2261, 0.49, 0},
    {0x2262, 0x2262, 0.678, 0.16}, {0x2264, 0x2265, 0.64, 0.14}, {0x226A, 0x226B, 0.547, 0.027},
    {0x226E, 0x2271, 0.678, 0.16}, {0x2272, 0x2273, 0.64, 0.14}, {0x227A, 0x227B, 0.547, 0.027},
    {0x2280, 0x2281, 0.678, 0.16}, {0x2282, 0x2283, 0.547, 0.027}, {0x2284, 0x2285, 0.678, 0.16},
    {0x2286, 0x2287, 0.64, 0.14}, {0x2288, 0x2289, 0.678, 0.16}, {0x228A, 0x228B, 0.64, 0.14}, {0x228E, 0x228E, 0.549, 0.032},
    {0x228F, 0x2290, 0.547, 0.027}, {0x2291, 0x2292, 0.64, 0.14}, {0x2293, 0x2294, 0.549, 0.032},
    {0x2295, 0x2299, 0.638, 0.122}, {0x22A2, 0x22A5, 0.678, 0}, {0x22A8, 0x22A9, 0.678, 0}, {0x22B2, 0x22B3, 0.547, 0.027},
    {0x22B4, 0x22B5, 0.64, 0.14}, {0x22C0, 0x22C3, 0.786, 0.27}, {0x22C4, 0x22C6, 0.5, 0}, {0x22EE, 0x22EE, 0.626, 0.107},
    {0x22EF, 0x22EF, 0.32, 0}, {0x22F1, 0x22F1, 0.536, 0.017}, {0x2308, 0x230B, 0.736, 0.196}, {0x25B3, 0x25B3, 0.83, 0.13},
    {0x25BD, 0x25BD, 0.83, 0.13}, {0x27E8, 0x27E9, 0.736, 0.196}, {0x27EE, 0x27EF, 0.736, 0.196}, {0x27F5, 0x27F7, 0.46, 0},
    {0x27F8, 0x27FA, 0.564, 0.046}, {0x27FC, 0x27FC, 0.46, 0}, {0x2A00, 0x2A02, 0.786, 0.27}, {0x2A04, 0x2A04, 0.786, 0.27},
    {0x2A06, 0x2A06, 0.786, 0.27}, {0x2A7D, 0x2A7E, 0.64, 0.14}, {0x2AAF, 0x2AB0, 0.64, 0.14},
};

// Both tests cover ASCII alone, so c - 'A' or c - 'a' is always a valid index into a table of 26.
bool isCapital(char32_t c) { return c >= 'A' && c <= 'Z'; }
bool isSmall(char32_t c) { return c >= 'a' && c <= 'z'; }

}  // namespace

// Looks among the exceptions first and then adds the letter's distance to the start of its
// alphabet. Bold "B" is 0x1D400 + 1. The normal variant has no starts at all and so never gives an
// answer.
std::optional<char32_t> styled(char32_t c, MathVariant variant) {
    // The first code point of each run; 0 means that the alphabet has none, as italics have no
    // digits.
    struct Alphabet { char32_t capitals, small, digits, greek; };
    static constexpr Alphabet alphabets[] = {          // in the order of MathVariant
        {}, {0x1D434, 0x1D44E, 0, 0x1D6E2}, {0x1D400, 0x1D41A, 0x1D7CE, 0x1D6A8}, {0x1D468, 0x1D482, 0, 0x1D71C},
        {0x1D49C, 0x1D4B6, 0, 0}, {0x1D504, 0x1D51E, 0, 0}, {0x1D538, 0x1D552, 0x1D7D8, 0}, {0x1D5A0, 0x1D5BA, 0x1D7E2, 0},
        {0x1D670, 0x1D68A, 0x1D7F6, 0}};
    // Letters that had their place in Unicode before.
    static constexpr struct { MathVariant variant; char32_t from, to; } older[] = {
        {MathVariant::italic, U'h', U'ℎ'},       {MathVariant::italic, U'ı', 0x1D6A4},    {MathVariant::italic, U'ȷ', 0x1D6A5},
        {MathVariant::script, U'B', U'ℬ'},       {MathVariant::script, U'E', U'ℰ'},       {MathVariant::script, U'F', U'ℱ'},
        {MathVariant::script, U'H', U'ℋ'},       {MathVariant::script, U'I', U'ℐ'},       {MathVariant::script, U'L', U'ℒ'},
        {MathVariant::script, U'M', U'ℳ'},       {MathVariant::script, U'R', U'ℛ'},       {MathVariant::script, U'e', U'ℯ'},
        {MathVariant::script, U'g', U'ℊ'},       {MathVariant::script, U'o', U'ℴ'},       {MathVariant::fraktur, U'C', U'ℭ'},
        {MathVariant::fraktur, U'H', U'ℌ'},      {MathVariant::fraktur, U'I', U'ℑ'},      {MathVariant::fraktur, U'R', U'ℜ'},
        {MathVariant::fraktur, U'Z', U'ℨ'},      {MathVariant::doubleStruck, U'C', U'ℂ'}, {MathVariant::doubleStruck, U'H', U'ℍ'},
        {MathVariant::doubleStruck, U'N', U'ℕ'}, {MathVariant::doubleStruck, U'P', U'ℙ'}, {MathVariant::doubleStruck, U'Q', U'ℚ'},
        {MathVariant::doubleStruck, U'R', U'ℝ'}, {MathVariant::doubleStruck, U'Z', U'ℤ'}};
    // This must come before the arithmetic: italic "h" would otherwise become 0x1D44E + 7, a code
    // point that Unicode leaves unassigned because "ℎ" existed already.
    for (const auto& letter : older)
        if (letter.from == c && letter.variant == variant) return letter.to;
    const Alphabet& alphabet = alphabets[int(variant)];
    if (alphabet.capitals && isCapital(c)) return alphabet.capitals + (c - 'A');
    if (alphabet.small && isSmall(c)) return alphabet.small + (c - 'a');
    if (alphabet.digits && c >= '0' && c <= '9') return alphabet.digits + (c - '0');
    // The optional is tested, not the slot, so capital alpha with slot 0 gets its form as well.
    if (const auto slot = alphabet.greek ? greekSlot(c) : std::nullopt) return alphabet.greek + char32_t(*slot);
    return {};
}

// Capital Greek letters are left out and stay upright, while the small ones and their variant
// shapes count as italic. The dotless i and j are there because they stand in for letters under
// accents.
bool isItalicLetter(char32_t c) {
    return isCapital(c) || isSmall(c) || (c >= U'α' && c <= U'ω') ||
           std::u32string_view(U"ϵϑϰϕϱϖıȷ").find(c) != std::u32string_view::npos;
}

std::optional<Ink> ink(char32_t c, bool isSlanted) {
    // The slanted "f" reaches below the baseline, unlike the upright one in the table, so it has
    // to be caught before the search. For other characters the slant makes no difference here.
    if (c == 'f' && isSlanted) return Ink{0.711, 0.225};
    // Finds the first run that doesn't end before c; whether c lies in it is decided by its start.
    // "E" meets the run from 0x41 to 0x50 and gets its ink. "#" is 0x23 and meets the run that
    // starts at 0x28, so there is no answer and the font has to be asked.
    const auto* found = std::ranges::lower_bound(extents, c, {}, &Extent::last);
    if (found == std::end(extents) || c < found->first) return {};
    return Ink{found->height, found->depth};
}

// Expects the plain letter: "F" gives 65 thousandths, thus 0.065 em, but its italic form U+1D439
// falls through to 0.
double italicCorrection(char32_t c) {
    // Thousandths of an em from A to Z. An element holds at most 255, and the tables need exactly
    // 26 entries, since the index isn't checked further.
    static constexpr uchar capitals[] = {0,  30, 50, 20, 30, 65, 25, 45, 45,  60,  65, 0,   45,
                                         65, 20, 35, 20, 15, 30, 65, 75, 100, 100, 80, 110, 35};
    static constexpr uchar small[] = {0, 5, 0, 20, 0, 20, 0, 10, 20, 20, 5, 20, 0, 0, 0, 0, 0, 0, 0, 15, 0, 15, 15, 10, 15, 10};
    if (isCapital(c)) return capitals[c - 'A'] / 1000.0;
    if (isSmall(c)) return small[c - 'a'] / 1000.0;
    switch (c) {
        case U'β': return 0.03;
        case U'δ':
        case U'ζ': return 0.02;
        case U'θ':
        case U'ξ':
        case U'ϑ': return 0.025;
        case U'κ': return 0.01;
        default: return 0;
    }
}

// Like italicCorrection(), this expects the plain letter. "A" gives 0.139 em, and the small "f"
// has the largest value with 0.181.
double skew(char32_t c) {
    static constexpr uchar capitals[] = {139, 83, 152, 69, 103, 118, 131, 101, 98,  136, 122, 5,   85,
                                         103, 96, 95,  96, 70,  108, 100, 114, 120, 93,  111, 116, 97};
    static constexpr uchar small[] = {62, 91, 83,  102, 88, 181, 48, 105, 83, 144, 83, 81, 65,
                                      57, 57, 111, 81,  59, 72,  61, 52,  68, 76,  65, 75, 63};
    if (isCapital(c)) return capitals[c - 'A'] / 1000.0;
    if (isSmall(c)) return small[c - 'a'] / 1000.0;
    // Greek letters share one value. As greekSlot() also knows "∇" and "∂", these get it too;
    // digits and other signs have their accent in the middle.
    return greekSlot(c) ? 0.07 : 0;
}

}  // namespace qorv::MathGlyphs
