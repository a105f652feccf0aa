// The text of one side as it is shown: lines and their colours. Shared by the document, the canvas and the editor;
// made on a worker, then touched on the main thread only.

#pragma once

#include "diff/EditableText.h"
#include "diff/Highlighter.h"

#include <memory>
#include <optional>

namespace qorv {

class TextBuffer {
   public:
    explicit TextBuffer(QStringList lines = {});

    // Stands for every side that does not exist. Never to be edited.
    static const std::shared_ptr<TextBuffer>& empty();

    // Replaces text and keeps colours, states and width in step; the new lines wait to be coloured.
    Replacement replace(LinePosition from, LinePosition to, const QString& text);

    int lineCount() const { return int(lines.size()); }

    QStringList lines;
    QList<QList<SyntaxSpan>> spans;                            // empty, or one list a line
    std::optional<QList<Highlighter::State>> states;           // of an editable side: one more than lines
    int maxColumns = 0;                                        // width of the widest line; never shrinks
};

}  // namespace qorv
