// Formulas for web pages: the browser sets them, without any script.

#pragma once

#include <QString>

namespace qorv::MathML {

QString write(const QString& source, bool isDisplay);          // throws MathError. Any thread

}  // namespace qorv::MathML
