/*
 * Searches bytes for a text folded beforehand: pure ASCII is lowered and compared in place,
 * anything else is decoded and folded first.
 */
#include "git/history/SearchedText.h"

#include "platform/text/text.h"

#include <cstring>

namespace qorv::Git {

SearchedText::SearchedText(const QString& text) : folded(foldForSearch(text)) {
    if (!containsNonASCII(folded)) ascii = folded.toLatin1();
}

bool SearchedText::isIn(QByteArrayView utf8) {
    if (lowered.size() < utf8.size()) lowered.resize(utf8.size() * 2);
    char* const out = lowered.data();
    char all = 0;
    for (qsizetype i = 0; i < utf8.size(); i++) {
        const char c = utf8[i];
        all |= c;
        out[i] = char(c >= 'A' && c <= 'Z' ? c + 32 : c);
    }
    if (all & 0x80) return foldForSearch(decode(utf8)).contains(folded);
    // A text with other characters cannot occur in pure ASCII, so an empty `ascii` means not
    // found.
    return !ascii.isEmpty() && memmem(out, size_t(utf8.size()), ascii.data(), size_t(ascii.size()));
}

}  // namespace qorv::Git
