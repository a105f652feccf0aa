// Shows what becomes of a text: a document as page, a formula or a diagram as picture. The endings of the two files say what is
// meant.

#include "Renderers.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/error.h"
#include "platform/text/text.h"
#include "platform/windows/start.h"

#include <QDir>

#include <cstdio>

using namespace qorv;

namespace {

// Exit status 2 marks a wrong call, while 1 marks a file that could not be read or rendered. The
// list comes from the table itself, so a new line there shows up here.
int usage() {
    std::fputs("render [--dark] [--zoom N] IN OUT\n", stderr);
    for (const auto& each : renderers()) std::fprintf(stderr, "  .%s to .%s\n", each.from, each.to);
    return 2;
}

// The dot is part of the comparison, so `notes.xmd` does not pass for `md`. Case counts, and the
// first matching line of the table wins.
const Renderer* rendererFor(const QString& from, const QString& to) {
    for (const auto& each : renderers()) {
        if (from.endsWith(QLatin1Char('.') + QLatin1String(each.from)) && to.endsWith(QLatin1Char('.') + QLatin1String(each.to)))
            return &each;
    }
    return nullptr;
}

}  // namespace

int main(int argc, char** argv) {
    // Has to happen before `startPlatform`, since Qt chooses its platform plugin when the
    // application is created.
    if (!qEnvironmentVariableIsSet("DISPLAY") && !qEnvironmentVariableIsSet("WAYLAND_DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const auto application = startPlatform(argc, argv);
    QStringList words = application->arguments().mid(1);
    Rendering rendering;
    // Options end at the first word without `--`, so they must stand before IN and OUT.
    while (!words.isEmpty() && words.first().startsWith("--")) {
        const QString option = words.takeFirst();
        if (option == "--dark") rendering.dark = true;
        else if (option == "--zoom" && !words.isEmpty()) rendering.zoom = words.takeFirst().toDouble();
        else return usage();
    }
    const Renderer* renderer = words.size() == 2 ? rendererFor(words[0], words[1]) : nullptr;
    if (!renderer || rendering.zoom <= 0) return usage();

    const auto source = files::read(words[0], 64 << 20);
    if (source.state != files::ReadState::Read) {
        std::fprintf(stderr, "%s: cannot be read\n", qUtf8Printable(words[0]));
        return 1;
    }
    rendering.text = decode(source.bytes);
    rendering.folder = parentPath(standardPath(QDir::current().absoluteFilePath(words[0])));
    try {
        // `render` finishes before `writeAtomic` begins, so an `Error` thrown while rendering
        // leaves OUT as it was.
        files::writeAtomic(words[1], renderer->render(rendering));
    } catch (const Error& error) {
        std::fprintf(stderr, "%s: %s\n", qUtf8Printable(words[0]), qUtf8Printable(error.text));
        return 1;
    }
}
