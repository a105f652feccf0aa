#include "platform/text/pattern.h"

#include "platform/text/language.h"

namespace qorv {

namespace {

std::vector<TextRange> groupsOf(const QRegularExpressionMatch& match) {
    std::vector<TextRange> groups;
    for (int i = 0; i <= match.lastCapturedIndex(); i++) groups.push_back({match.capturedStart(i), match.capturedLength(i)});
    return groups;
}

}  // namespace

Pattern Pattern::make(const QString& expression, PatternOptions options) {
    // With its limit an expression such as (a+)+$ gives up after 0.1 ms a line instead of 16.
    QString before = options.wholeText ? QString() : u"(*LIMIT_MATCH=20000)"_qs, after;
    if (options.wholeWords) {
        before += u"\\b(?:";
        after = u")\\b"_qs;
    }
    QRegularExpression::PatternOptions flags = QRegularExpression::UseUnicodePropertiesOption;
    if (options.ignoreCase) flags |= QRegularExpression::CaseInsensitiveOption;
    const QString inner = options.literal ? QRegularExpression::escape(expression) : expression;
    QRegularExpression compiled(before + inner + after, flags);
    if (!compiled.isValid())
        throw PatternError{{say("This is not a valid expression: ", "表达式无效：") + compiled.errorString()}};
    compiled.optimize();
    return Pattern(std::move(compiled));
}

std::optional<Pattern::Match> Pattern::first(QStringView text, qsizetype from) const {
    const QRegularExpressionMatch match = expression.match(text, from);
    if (!match.hasMatch()) return {};
    return groupsOf(match);
}

}  // namespace qorv
