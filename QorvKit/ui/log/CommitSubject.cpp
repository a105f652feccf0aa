/*
 * Draws a commit's subject on one line with its emoji shortcodes replaced, or a paler "No message"
 * if the subject is empty.
 */
#include "ui/log/CommitSubject.h"

#include "git/history/Emoji.h"
#include "platform/text/language.h"
#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View CommitSubject(const Commit& commit) {
    const bool isEmpty = commit.subject.isEmpty();
    return Text(isEmpty ? say("No message", "没有说明") : replaceEmojiShortcodes(commit.subject))
        .font(pt(12.5)).color(isEmpty ? chrome().textTertiary : chrome().textPrimary).lines(1);
}

}  // namespace qorv
