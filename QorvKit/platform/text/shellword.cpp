/*
 * Leaves a word of ASCII letters, digits and a few listed signs as it is; anything else, the empty
 * word included, goes through `quoteShell`.
 */
#include "platform/text/shellword.h"

#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

QString shellWord(const QString& word) {
    const bool isPlain = !word.isEmpty() && std::ranges::all_of(word, [](QChar c) {
        return c.unicode() < 128 && (c.isLetterOrNumber() || QStringLiteral("_./-+@:,%=").contains(c));
    });
    return isPlain ? word : quoteShell(word);
}

}  // namespace qorv
