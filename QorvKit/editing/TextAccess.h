// What assistive tools are told of a text that is shown and edited: its lines, the caret, what is selected and what is typed.

#pragma once

#include "editing/EditorSession.h"

class QWidget;

namespace qorv {

class TextEditor;

void offerTextsToAssistiveTools();                 // once is enough

// These cost nothing while no such tool runs.
void tellCaret(QWidget& widget, const TextEditor& editor);
void tellEdit(QWidget& widget, const TextEditor& editor, const QList<EditorSession::Outcome>& outcomes);

}  // namespace qorv
