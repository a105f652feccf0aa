#include "app/Acknowledgements.h"

#include "platform/text/text.h"

#include <QFile>

static void loadLicences() { Q_INIT_RESOURCE(licences); }          // must stand outside of all namespaces

namespace qorv::Acknowledgements {

QList<Component> components() {
    return {
        {"Qt", "https://www.qt.io", "The Qt Company Ltd. and other contributors", "LGPL-3"},
        {"ICU", "https://icu.unicode.org", "1991–2022 Unicode, Inc.", "MIT"},
        {"Bootstrap Icons", "https://icons.getbootstrap.com", "2019–2021 The Bootstrap Authors", "MIT"},
        {"gemoji", "https://github.com/wooorm/gemoji", "2014 Titus Wormer", "MIT"},
        {"Inter", "https://rsms.me/inter", "2016–2022 The Inter Project Authors", "OFL-1.1"},
        {"JetBrains Mono", "https://www.jetbrains.com/lp/mono", "2020 The JetBrains Mono Project Authors", "OFL-1.1"},
        {"STIX Two", "https://www.stixfonts.org", "2001–2021 The STIX Fonts Project Authors", "OFL-1.1"},
        {"Noto", "https://notofonts.github.io", "2010–2017 Google Inc.", "OFL-1.1"},
    };
}

QString licenceText(const QString& licence) {
    loadLicences();
    QFile file(":/licences/" + licence + ".txt");
    return file.open(QIODevice::ReadOnly) ? trim(decode(file.readAll())).toString() : QString();
}

}  // namespace qorv::Acknowledgements
