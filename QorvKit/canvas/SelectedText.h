// Questions about what is selected in a canvas. They copy none of it: of a whole file that takes its time.

#pragma once

#include <QString>

#include <optional>

namespace qorv {

class CodeCanvasView;

bool selectsText(const CodeCanvasView&);
std::optional<QString> selectedWords(const CodeCanvasView&);   // in one row: nobody searches for more

}  // namespace qorv
