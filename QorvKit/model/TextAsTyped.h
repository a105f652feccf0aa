// A text on its way to a worker, as it was when it went there.

#pragma once

#include "editing/EditorSession.h"

namespace qorv {

struct TextAsTyped {
    QStringList lines;
    TextFormat format;
    std::optional<QList<bool>> crlf;

    static TextAsTyped of(const EditorSession& text) { return {text.lines(), text.format, text.crlf}; }

    // Lets go of the lines: the next key would have to copy a hundred thousand of them. None: the file's encoding lacks a letter.
    std::optional<QByteArray> encode() {
        lines.detach();
        const auto bytes = EditableText::encode(lines, format, crlf);
        lines = {};                                // `clear` would keep the room
        return bytes;
    }
};

}  // namespace qorv
