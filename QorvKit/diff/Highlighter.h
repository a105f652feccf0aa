// Colours source text line by line. What a line leaves open (a comment, a string) travels in a small state, so that after
// an edit the colouring can start at the edited line and stop where the state is as it was.

#pragma once

#include "diff/LanguageSpec.h"

#include <QList>
#include <QString>
#include <QStringList>

namespace qorv {

enum class TokenKind : uchar { plain, keyword, string, comment, number, annotation, function, constant, tag, attribute };

// A coloured piece of a line in UTF-16 units. Those of a line ascend and do not overlap; the rest of the line is plain.
struct SyntaxSpan {
    int start = 0, length = 0;
    TokenKind kind = TokenKind::plain;
    bool operator==(const SyntaxSpan&) const = default;
};

namespace Highlighter {

struct State {
    enum class Mode : uchar {
        normal, blockComment, string, rawString, markupComment, markupTag, markupString, cdata, script, fence, hereDocument
    };
    Mode mode = Mode::normal;
    uchar delimiter = 0;                           // the quote of the open string, the sign of the open fence
    bool triple = false;                           // which three of them opened
    uint word = 0;                                 // what ends it: a word by its hash, or so many signs
    bool operator==(const State&) const = default;
};

struct Highlighted {
    QList<QList<SyntaxSpan>> spans;                // one list a line
    QList<State> states;                           // the state before each line, and the one behind the last
};

// Takes `state` from the start of the line to its end. Empty lines and those above 4000 UTF-8 bytes get no colours and
// leave it as it is.
QList<SyntaxSpan> highlightLine(const QString& line, const LanguageSpec& spec, State& state);

// One list a line; no list at all for plain text.
QList<QList<SyntaxSpan>> highlightLines(const QStringList& lines, const LanguageSpec& spec);
Highlighted highlightLinesWithStates(const QStringList& lines, const LanguageSpec& spec);

}  // namespace Highlighter
}  // namespace qorv
