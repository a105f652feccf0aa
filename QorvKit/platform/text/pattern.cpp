#include "platform/text/pattern.h"

#include "platform/text/language.h"

namespace qorv {

namespace {

std::vector<TextRange> groupsOf(const QRegularExpressionMatch& match) {
    std::vector<TextRange> groups;
    for (int i = 0; i <= match.lastCapturedIndex(); i++) groups.push_back({match.capturedStart(i), match.capturedLength(i)});
    return groups;
}

// As Git has it: "@" may begin a word, too.
QString asWholeWords(const QString& expression) {
    static const QString letter = u"(?![\\p{Han}\\p{Hiragana}\\p{Katakana}\\p{Thai}\\p{Lao}\\p{Khmer}\\p{Myanmar}ー])"
                                  u"[\\p{L}\\p{N}_]"_qs;
    // Accents may be characters of their own, up to two in living languages. Signs have such characters as well.
    static const QString before = u"(?<!%1|%1\\p{M}|%1\\p{M}\\p{M})(?:"_qs.arg(letter);
    static const QString behind = u")(?!%1|(?<=%1|%1\\p{M})\\p{M})"_qs.arg(letter);
    return before + expression + behind;
}

}  // namespace

Pattern Pattern::make(const QString& expression, PatternOptions options) {
    // With its limit an expression such as (a+)+$ gives up after 0.1 ms a line instead of 16.
    const QString limit = options.wholeText ? QString() : u"(*LIMIT_MATCH=20000)"_qs;
    QRegularExpression::PatternOptions flags = QRegularExpression::UseUnicodePropertiesOption;
    if (options.ignoreCase) flags |= QRegularExpression::CaseInsensitiveOption;
    const QString inner = options.literal ? QRegularExpression::escape(expression) : expression;
    QRegularExpression compiled(limit + (options.wholeWords ? asWholeWords(inner) : inner), flags);
    if (!compiled.isValid())
        throw PatternError{{say("This is not a valid expression: ", "表达式无效：") + compiled.errorString()}};
    compiled.optimize();
    return Pattern(std::move(compiled));
}

std::optional<Pattern::Match> Pattern::find(QStringView text, qsizetype from, QRegularExpression::MatchOptions options) const {
    const QRegularExpressionMatch match = expression.match(text, from, QRegularExpression::NormalMatch, options);
    if (!match.hasMatch()) return {};
    return groupsOf(match);
}

std::optional<Pattern::Match> Pattern::first(QStringView text, qsizetype from) const {
    return find(text, from, QRegularExpression::NoMatchOption);
}

std::optional<Pattern::Match> Pattern::at(QStringView text, qsizetype place) const {
    return find(text, place, QRegularExpression::AnchorAtOffsetMatchOption);
}

}  // namespace qorv
