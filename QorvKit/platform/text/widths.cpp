#include "platform/text/widths.h"

#include "platform/text/text.h"

#include <unicode/uchar.h>

#include <QtGlobal>

#include <clocale>
#include <cwchar>

namespace qorv {

namespace {

// Shells place their cursor by the C library's count, which differs from one version to the next.
int widthInLibrary(char32_t c) {
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    if (!unicode) return -1;
    const locale_t before = uselocale(unicode);
    const int width = wcwidth(wchar_t(c));
    uselocale(before);
    return width;
}

int computed(char32_t c) {
    if (const int width = widthInLibrary(c); width >= 0) return width;
    switch (u_charType(UChar32(c))) {
        case U_NON_SPACING_MARK:
        case U_ENCLOSING_MARK:
        case U_FORMAT_CHAR:
            return 0;
    }
    const int width = u_getIntPropertyValue(UChar32(c), UCHAR_EAST_ASIAN_WIDTH);
    return width == U_EA_WIDE || width == U_EA_FULLWIDTH ? 2 : 1;
}

}  // namespace

int columnsOf(char32_t c) {
    static quint8 known[0x110000];  // one more than the width; only pages that were asked for take memory
    if (c >= std::size(known)) return 1;
    if (!known[c]) known[c] = quint8(computed(c) + 1);
    return known[c] - 1;
}

int columnsOf(QStringView text) {
    int count = 0;
    for (const char32_t c : scalars(text)) count += columnsOf(c);
    return count;
}

}  // namespace qorv
