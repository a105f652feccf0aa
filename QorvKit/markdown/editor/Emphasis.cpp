#include "markdown/editor/Emphasis.h"

#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Emphasis {

namespace {

QString markOf(Style style) {
    switch (style) {
        case Style::strong: return u"**"_qs;
        case Style::strike: return u"~~"_qs;
        case Style::code: return u"`"_qs;
        default: return u"*"_qs;
    }
}

bool isWebAddress(const QString& text) {
    const bool isWeb = text.startsWith(u"http://", Qt::CaseInsensitive) || text.startsWith(u"https://", Qt::CaseInsensitive);
    return isWeb && text.size() > 10 && std::ranges::none_of(text, [](QChar c) { return isWhite(c.unicode()); });
}

// Each closing sign has an opening one before it, as a link's text and address need it.
bool isBalanced(QStringView text, QChar open, QChar close) {
    int depth = 0;
    for (qsizetype at = 0; at < text.size() && depth >= 0; ++at) {
        if (text[at] == u'\\')
            ++at;
        else
            depth += text[at] == open ? 1 : text[at] == close ? -1 : 0;
    }
    return depth == 0;
}

QString withoutBrackets(const QString& words) {
    if (isBalanced(words, u'[', u']')) return words;
    QString result;
    for (qsizetype at = 0; at < words.size(); ++at) {
        if (words[at] == u'\\' && at + 1 < words.size())
            result += words[at++];
        else if (words[at] == u'[' || words[at] == u']')
            result += u'\\';
        result += words[at];
    }
    return result;
}

MarkdownStep around(const QString& text, const Range& selection, const QString& mark) {
    const int size = int(mark.size());
    return {{{selection, mark + text.sliced(selection.from, selection.length()) + mark}}, {selection.from + size, selection.to + size}};
}

}  // namespace

MarkdownStep toggle(const MarkdownDocument& document, const QString& text, const Range& selection, Style style) {
    const auto holds = [&](const auto& span) {
        return span.style == style && span.contentStart > span.start && span.start <= selection.from && selection.to <= span.end;
    };
    const auto span = std::find_if(document.spans.rbegin(), document.spans.rend(), holds);
    if (span != document.spans.rend()) {
        const Range content{span->contentStart, span->contentEnd};
        if (selection.isEmpty() && selection.from == content.to && !content.isEmpty()) return MarkdownStep::moving(span->end);
        const int opening = span->contentStart - span->start;
        const auto inside = [&](int place) { return std::clamp(place, content.from, content.to) - opening; };
        return {{{{span->start, content.from}, {}}, {{content.to, span->end}, {}}}, {inside(selection.from), inside(selection.to)}};
    }

    const QString mark = markOf(style);
    const int size = int(mark.size()), at = selection.from;
    const QStringView all = text;
    if (selection.isEmpty() && at >= size && at + size <= text.size() && all.sliced(at - size, size) == mark && all.sliced(at, size) == mark) {
        const bool isTouched = (at > size && text[at - size - 1] == mark[0]) || (at + size < text.size() && text[at + size] == mark[0]);
        if (!isTouched) return {{{{at - size, at + size}, {}}}, {at - size, at - size}};
    }
    return around(text, selection, mark);
}

std::optional<MarkdownStep> wrap(const QString& text, const Range& selection, const QString& typed) {
    const bool isMark = typed == u"*" || typed == u"_" || typed == u"~" || typed == u"`";
    if (!isMark || selection.isEmpty() || QStringView(text).sliced(selection.from, selection.length()).contains(u'\n')) return {};
    return around(text, selection, typed);
}

std::optional<MarkdownStep> link(const MarkdownDocument& document, const QString& text, const Range& selection, const QString& pasted) {
    const QString address = trim(pasted).toString(), words = text.sliced(selection.from, selection.length());
    if (selection.isEmpty() || words.contains(u'\n') || !isWebAddress(address) || isWebAddress(trimBlanks(words).toString())) return {};
    const bool isInCode = document.lines[size_t(document.lineIndex(selection.from))].kind == MarkdownDocument::Kind::code ||
                          std::ranges::any_of(document.spans, [&](const auto& span) {
                              return span.style == Style::code && span.start <= selection.from && selection.to <= span.end;
                          });
    if (isInCode) return {};
    const QString target = isBalanced(address, u'(', u')') ? address : u'<' + address + u'>';
    return MarkdownStep::replacing(selection, u'[' + withoutBrackets(words) + u"]("_qs + target + u')');
}

}  // namespace qorv::Emphasis
