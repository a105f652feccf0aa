// The vocabulary of formulas: which commands there are, and what each stands for. Names come without their backslash. An
// absent answer means that the command is of another kind.

#pragma once

#include "math/MathNode.h"

namespace qorv::MathCommands {

struct Sign { QString text; MathClass kind; };
std::optional<Sign> symbol(const QString& name);       // \alpha, \leq
Sign character(char32_t);                              // as typed: "-" is a minus sign
QString negated(const QString& relation);              // "=" to "≠"

std::optional<MathOperator> op(const QString& name);   // \sum, \sin
std::optional<MathOperator> op(char32_t typed);        // ∑

std::optional<double> space(const QString& name);
std::optional<MathAccent> accent(const QString& name);
std::optional<MathVariant> alphabet(const QString& name);                      // \mathbf{…}
std::optional<MathVariant> alphabetSwitch(const QString& name);                // \bf: from here on
std::optional<MathVariant> textAlphabet(const QString& name);                  // \textbf{…}
std::optional<MathClass> atomClass(const QString& name);
std::optional<MathLevel> level(const QString& name);
std::optional<MathFracKind> fraction(const QString& name);

struct BigSize { int size; MathClass kind; };
std::optional<BigSize> bigSize(const QString& name);   // \Biggl is 4, opening
std::optional<QString> delimiter(const QString& name);
std::optional<QString> delimiter(char32_t typed);

std::optional<QRgb> color(const QString& specification);
bool isEnvironment(const QString& name);

}  // namespace qorv::MathCommands
