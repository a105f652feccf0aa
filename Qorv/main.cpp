#include "platform/paths.h"
#include "remote/ProxyRelay.h"

#include <QApplication>
#include <QWidget>

int main(int argc, char** argv) {
    QStringList arguments;
    for (int i = 0; i < argc; i++) arguments.append(qorv::pathFromBytes(argv[i]));
    if (const auto status = qorv::ProxyRelay::main(arguments)) return *status;

    QApplication app(argc, argv);
    QWidget window;
    window.setWindowTitle(QStringLiteral("Qorvel"));
    window.resize(1360, 840);
    window.show();
    return app.exec();
}
