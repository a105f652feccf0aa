#include "diff/Highlighter.h"

namespace qorv::Highlighter {

QList<SyntaxSpan> highlightLine(const QString&, const LanguageSpec&, State&) { return {}; }

QList<QList<SyntaxSpan>> highlightLines(const QStringList&, const LanguageSpec&) { return {}; }

Highlighted highlightLinesWithStates(const QStringList& lines, const LanguageSpec&) {
    return {QList<QList<SyntaxSpan>>(lines.size()), QList<State>(lines.size() + 1)};
}

}  // namespace qorv::Highlighter
