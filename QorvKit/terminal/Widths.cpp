#include "terminal/Widths.h"

#include <unicode/uchar.h>

#include <QtGlobal>

namespace qorv {

namespace {

int computed(char32_t c) {
    // Signs that Unicode counts as formatting, but which are printed.
    switch (c) {
        case 0xAD:
        case 0x600:
        case 0x601:
        case 0x602:
        case 0x603:
        case 0x604:
        case 0x605:
        case 0x6DD:
        case 0x70F:
        case 0x890:
        case 0x891:
        case 0x8E2:
        case 0x110BD:
        case 0x110CD:
            return 1;
    }
    if ((c >= 0x1160 && c <= 0x11FF) || (c >= 0xD7B0 && c <= 0xD7FF)) return 0;  // they join the syllable before them
    if ((c >= 0x3248 && c <= 0x324F) || (c >= 0x4DC0 && c <= 0x4DFF)) return 2;
    switch (u_charType(UChar32(c))) {
        case U_NON_SPACING_MARK:
        case U_ENCLOSING_MARK:
        case U_FORMAT_CHAR:
            return 0;
    }
    int width = u_getIntPropertyValue(UChar32(c), UCHAR_EAST_ASIAN_WIDTH);
    return width == U_EA_WIDE || width == U_EA_FULLWIDTH ? 2 : 1;
}

}  // namespace

int columnsOf(char32_t c) {
    static quint8 known[0x110000];  // one more than the width; only pages that were asked for take memory
    if (c >= std::size(known)) return 1;
    if (!known[c]) known[c] = quint8(computed(c) + 1);
    return known[c] - 1;
}

}  // namespace qorv
