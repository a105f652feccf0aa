/*
 * Hands the page to a separate program through its standard input and lets it write the PDF into a
 * temporary folder. Only a finished file then takes the place of the target, and each failure
 * reaches the caller as an Error with a sentence for the user.
 */
#include "markdown/PdfPrinter.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/process.h"
#include "platform/tasks/job.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv {

namespace {

constexpr int noDisplay = 5;                       // the printer's exit status

// Beside our own program, else wherever programs are.
QString printer(const Environment& environment) {
    const QString name = "qorvel-html2pdf", beside = join(parentPath(programPath()), name);
    if (files::isExecutableFile(beside)) return beside;
    if (const auto found = findExecutable(name, environment)) return *found;
    throw Error{say("Exporting PDF files needs the program qorvel-html2pdf.", "导出 PDF 需要程序 qorvel-html2pdf。")};
}

}  // namespace

void printToPdf(const QByteArray& html, const QString& pdfFile) {
    const Environment environment = processEnvironment();
    const QString folder = newLocalFolder(), page = join(folder, "page.pdf");
    // Set up before the program is even looked for, so the folder also goes when printer() throws.
    const ScopeGuard cleanUp([&] { files::removeItem(folder); });
    const auto output =
        process::run({.program = printer(environment), .args = {page}, .environment = environment, .input = html});
    if (output.exit != process::Exit() || !files::isFile(page)) {
        // Errors often end with the line that matters. Trimming comes first, or a final line break
        // would leave an empty last line.
        const QString reason = output.exit.status == noDisplay
                                   ? say("There is no display to draw on.", "没有可用来绘制页面的显示器。")
                                   : trim(decode(output.err)).toString().section('\n', -1);
        throw Error{say("The page could not be printed.", "无法打印这个页面。") + (reason.isEmpty() ? "" : '\n' + reason)};
    }
    files::replaceItem(page, pdfFile);
}

}  // namespace qorv
