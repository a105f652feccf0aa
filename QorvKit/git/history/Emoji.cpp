/*
 * Replaces known shortcodes, looked up by binary search, and copies the text between them in
 * pieces; `copied` is where the text not yet taken over begins.
 */
#include "git/history/Emoji.h"

#include "git/history/EmojiTable.h"

#include <algorithm>

namespace qorv {

namespace {

const EmojiName* find(QStringView name) {
    const auto isBefore = [](const EmojiName& entry, QStringView name) { return QLatin1String(entry.name) < name; };
    // Needs the table sorted by this same comparison, or known names are missed.
    const auto found = std::lower_bound(emojiNames.begin(), emojiNames.end(), name, isBefore);
    return found != emojiNames.end() && QLatin1String(found->name) == name ? &*found : nullptr;
}

}  // namespace

QString replaceEmojiShortcodes(const QString& text) {
    QString replaced;
    qsizetype copied = 0;
    for (qsizetype open = text.indexOf(':'); open >= 0;) {
        const qsizetype close = text.indexOf(':', open + 1);
        if (close < 0) break;
        const EmojiName* emoji = find(QStringView(text).sliced(open + 1, close - open - 1));
        if (!emoji) {
            // In "10:30:bug:" the name "30" is unknown, and the colon after it opens "bug".
            open = close;                          // it may begin the next one
            continue;
        }
        replaced += QStringView(text).sliced(copied, open - copied);
        replaced += QString::fromUtf8(emoji->emoji);
        copied = close + 1;
        open = text.indexOf(':', copied);
    }
    // Zero means that nothing was replaced.
    if (copied == 0) return text;
    replaced += QStringView(text).sliced(copied);
    return replaced;
}

}  // namespace qorv
