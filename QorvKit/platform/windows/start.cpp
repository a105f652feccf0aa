#include "platform/windows/start.h"

#include "platform/drawing/fonts.h"
#include "platform/text/language.h"
#include "platform/windows/dispatch.h"
#include "platform/windows/style.h"

#include <QLibraryInfo>
#include <QTimer>
#include <QTranslator>

#include <clocale>
#include <csignal>

namespace qorv {

namespace {

// The few texts of Qt's own panels and fields.
void translateQt(QApplication& app) {
    auto* translator = new QTranslator(&app);
    if (translator->load(QStringLiteral("qtbase_zh_CN"), QLibraryInfo::path(QLibraryInfo::TranslationsPath))) {
        app.installTranslator(translator);
    }
}

}  // namespace

std::unique_ptr<QApplication> startPlatform(int& argc, char** argv) {
    signal(SIGPIPE, SIG_IGN);
    QApplication::setStyle(newStyle());
    auto app = std::make_unique<QApplication>(argc, argv);
    setlocale(LC_NUMERIC, "C");                    // Qt takes over the locale of the desktop, and a German one writes "1,5"
    QApplication::setApplicationName(QStringLiteral("Qorvel"));
    QGuiApplication::setDesktopFileName(QStringLiteral("qorvel"));
    QApplication::setQuitOnLastWindowClosed(false);
    if (usesChinese()) translateQt(*app);
    QApplication::setFont(widgetFont(font(13)));
    QTimer::singleShot(1000, app.get(), [] {       // opens each of them, which the first window need not wait for
        for (auto& family : missingFontFamilies()) {
            qWarning("The font %s is not installed; texts will not look as they should.", qUtf8Printable(family));
        }
    });
    startInput();
    return app;
}

}  // namespace qorv
