#include "diff/Highlighter.h"

#include "diff/LineScan.h"
#include "platform/text/text.h"

namespace qorv::Highlighter {

namespace {

using Family = LanguageSpec::Family;

constexpr qsizetype longestLine = 4000;            // in UTF-8; what is longer was written by a program for programs

}  // namespace

QList<SyntaxSpan> highlightLine(const QString& line, const LanguageSpec& spec, State& state) {
    if (line.isEmpty() || spec.family == Family::plain) return {};
    if (3 * line.size() > longestLine && utf8Length(line) > longestLine) return {};
    LineScan scan(line);
    switch (spec.family) {
        case Family::cLike: scanCode(scan, spec, state); break;
        case Family::markup: scanMarkup(scan, state); break;
        case Family::markdown: scanMarkdown(scan, state); break;
        case Family::yaml: scanYaml(scan); break;
        case Family::keyValue: scanKeyValue(scan); break;
        case Family::plain: break;
    }
    return {scan.spans.cbegin(), scan.spans.cend()};
}

QList<QList<SyntaxSpan>> highlightLines(const QStringList& lines, const LanguageSpec& spec) {
    if (spec.family == Family::plain) return {};
    return highlightLinesWithStates(lines, spec).spans;
}

Highlighted highlightLinesWithStates(const QStringList& lines, const LanguageSpec& spec) {
    if (spec.family == Family::plain) return {QList<QList<SyntaxSpan>>(lines.size()), QList<State>(lines.size() + 1)};
    Highlighted result;
    result.spans.reserve(lines.size());
    result.states.reserve(lines.size() + 1);
    State state;
    for (const QString& line : lines) {
        result.states.append(state);
        result.spans.append(highlightLine(line, spec, state));
    }
    result.states.append(state);
    return result;
}

}  // namespace qorv::Highlighter
