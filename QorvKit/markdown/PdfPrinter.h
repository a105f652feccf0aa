// Prints an HTML page into a PDF file, with the program `qorvel-html2pdf`. It is a package of its own, since the engine behind it
// is larger than everything else that Qorvel needs.

#pragma once

#include <QByteArray>
#include <QString>

namespace qorv {

// Blocks for seconds: workers only, whose stop it obeys. An existing file stays as it is until the new one is whole.
void printToPdf(const QByteArray& html, const QString& pdfFile);

}  // namespace qorv
