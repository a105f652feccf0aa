#include "platform/windows/start.h"

#include "platform/drawing/fonts.h"
#include "platform/input/keysinorder.h"
#include "platform/text/language.h"
#include "platform/windows/dispatch.h"
#include "platform/windows/style.h"

#include <QLibraryInfo>
#include <QRegularExpression>
#include <QTimer>
#include <QTranslator>

#include <clocale>
#include <csignal>
#include <cstdio>
#include <optional>

#include <unistd.h>

namespace qorv {

namespace {

// The few texts of Qt's own panels and fields. The menus of fields say the same as ours: "撤销", not "撤消(U)".
class QtTexts : public QTranslator {
   public:
    using QTranslator::QTranslator;
    QString translate(const char* context, const char* text, const char* comment, int count) const override {
        static const QRegularExpression letter(R"(\(&\w\))");
        const QString translated = QTranslator::translate(context, text, comment, count);
        const bool isField = QByteArrayView(context) == "QLineEdit" || QByteArrayView(context) == "QWidgetTextControl";
        return isField ? QString(translated).remove(letter).replace(u"撤消"_qs, u"撤销"_qs) : translated;
    }
};

void translateQt(QApplication& app) {
    auto* translator = new QtTexts(&app);
    if (translator->load(QStringLiteral("qtbase_zh_CN"), QLibraryInfo::path(QLibraryInfo::TranslationsPath))) {
        app.installTranslator(translator);
    }
}

// Qt would print a page about plugins and leave a core dump.
void endWithoutDisplay(QtMsgType type, const QMessageLogContext& from, const QString& message) {
    if (type == QtFatalMsg) {
        const QString why = say("Qorvel needs a desktop to show its windows on, and found none.\n",
                                "Qorvel 需要图形桌面来显示窗口，但没有找到。\n");
        std::fputs(qUtf8Printable(why), stderr);
        _exit(1);
    }
    if (!QByteArrayView(from.category).startsWith("qt.qpa")) std::fprintf(stderr, "%s\n", qUtf8Printable(message));
}

// For a character that no font has, Qt names all fonts, each on a line.
void leaveOutFonts() {
    static QtMessageHandler usual = qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& at, const QString& text) {
        if (!text.contains(u"OpenType support missing")) usual(type, at, text);
    });
}

}  // namespace

std::unique_ptr<QApplication> startPlatform(int& argc, char** argv) {
    signal(SIGPIPE, SIG_IGN);
    QApplication::setStyle(newStyle());
    const auto before = qInstallMessageHandler(endWithoutDisplay);
    std::optional<KeysInOrder> keysInOrder(std::in_place);
    auto app = std::make_unique<QApplication>(argc, argv);
    keysInOrder.reset();
    qInstallMessageHandler(before);
    leaveOutFonts();
    addOwnFonts();
    setlocale(LC_NUMERIC, "C");                    // Qt takes over the locale of the desktop, and a German one writes "1,5"
    QApplication::setApplicationName(QStringLiteral("Qorvel"));
    QGuiApplication::setDesktopFileName(QStringLiteral("qorvel"));
    QApplication::setQuitOnLastWindowClosed(false);
    if (usesChinese()) translateQt(*app);
    QApplication::setFont(widgetFont(font(pt(13))));
    QTimer::singleShot(1000, app.get(), [] {       // opens each of them, which the first window need not wait for
        for (auto& family : missingFontFamilies()) {
            qWarning("The font %s is not installed; texts will not look as they should.", qUtf8Printable(family));
        }
    });
    startInput();
    return app;
}

}  // namespace qorv
