// The clipboard, and for code and terminals the selection of X11, which the middle button pastes.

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
bool hasImage();

void copySelection(const QString&);                // nothing where the desktop has none
std::optional<QString> pastedSelection();

}  // namespace qorv
