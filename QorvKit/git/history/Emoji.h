// Emoji in commit messages: ":bug:" means 🐛.

#pragma once

#include <QString>

namespace qorv {

QString replaceEmojiShortcodes(const QString& text);         // leaves unknown ones as they are

}  // namespace qorv
