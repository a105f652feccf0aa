// The clipboard; never the X11 selection.

#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

void copyText(const QString&);                     // replaces everything that was there
std::optional<QString> pastedText();               // nothing when it holds no plain text, as with files
bool hasText();
QStringList pastedFiles();                         // local ones
std::optional<QByteArray> pastedImage();           // as PNG

}  // namespace qorv
