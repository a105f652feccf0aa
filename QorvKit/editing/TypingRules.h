// What the keys that do more than insert their character do to a text: line breaks keep the indentation, Tab goes to the next
// stop, whole lines are indented or go. Rules on plain lines; the canvas runs the edits.

#pragma once

#include "editing/EditorSession.h"

#include <optional>

namespace qorv::TypingRules {

// One edit and where the caret stands after it; none: just behind the new text.
struct Typed {
    EditorSession::Edit edit;
    std::optional<TextPosition> caret = {};
};

// Typed text takes the place of what is selected; a "}" alone on its line also takes back one step of indentation.
EditorSession::Edit insertion(const QStringList& lines, TextPosition from, TextPosition to, const QString& text,
                              const QString& indentUnit);
Typed lineBreak(const QStringList& lines, TextPosition from, TextPosition to, const QString& indentUnit);
QString tab(const QString& line, int column, const QString& indentUnit);

// The lines that a selection touches: one that ends at the start of a line leaves that out.
Range linesOf(TextPosition from, TextPosition to);

// Indents or outdents the selected lines. No edits: nothing can be taken away.
struct Shifted {
    QList<EditorSession::Edit> edits;              // from the last line to the first
    EditorSession::Selection selection;
};
Shifted shift(const QStringList& lines, const EditorSession::Selection& selection, const QString& indentUnit, bool outdent);

EditorSession::Edit withoutLines(const QStringList& lines, const Range& rows);

}  // namespace qorv::TypingRules
