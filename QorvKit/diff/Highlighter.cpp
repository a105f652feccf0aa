/*
 * Hands each line to the scanner of its language family and passes on what the line leaves open.
 * Long texts are cut into stretches that are coloured at the same time, each from a default state.
 * The merge then goes through the stretches in order and colours again the lines for which that
 * state was wrong.
 */
#include "diff/Highlighter.h"

#include "diff/LineScan.h"
#include "platform/tasks/parallel.h"
#include "platform/text/utf8limit.h"

#include <ranges>

namespace qorv::Highlighter {

namespace {

using Family = LanguageSpec::Family;

constexpr qsizetype fewLines = 5000;               // for one thread
constexpr qsizetype longestLine = 4000;            // in UTF-8; what is longer was written by a program for programs

}  // namespace

QList<SyntaxSpan> highlightLine(const QString& line, const LanguageSpec& spec, State& state) {
    if (line.isEmpty() || spec.family == Family::plain || isLongerInUTF8(line, longestLine)) return {};
    LineScan scan(line);
    // Below an open comment or string such a line goes to the scanner instead, which may find the
    // end of it there.
    if (scan.has("#!/", 0) && state == State()) return {{0, scan.size, TokenKind::comment}};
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
    // Several stretches at once, each as if nothing were open before it. Where something was, its lines are
    // coloured again until that makes no difference any more.
    const auto parts = inStretches(lines.size(), fewLines, [&](qsizetype from, qsizetype to) {
        Highlighted part;
        part.spans.reserve(to - from);
        part.states.reserve(to - from + 1);
        State state;
        for (qsizetype line = from; line < to; ++line) {
            part.states.append(state);
            part.spans.append(highlightLine(lines[line], spec, state));
        }
        part.states.append(state);
        return part;
    });
    Highlighted result = parts.front();
    for (const Highlighted& part : parts | std::views::drop(1)) {
        const qsizetype start = result.spans.size(), end = start + part.spans.size();
        // Taken off because the next part brings its own entry for the same place, the state
        // before its first line.
        State state = result.states.takeLast();
        result.spans += part.spans;
        result.states += part.states;
        // If a block comment crosses the border and ends three lines on, those lines are coloured
        // again. Once the recorded state equals the real one, the rest would come out the same. At
        // `end` only a state is left to correct, no line.
        for (qsizetype line = start; result.states[line] != state; ++line) {
            result.states[line] = state;
            if (line == end) break;
            result.spans[line] = highlightLine(lines[line], spec, state);
        }
    }
    return result;
}

}  // namespace qorv::Highlighter
