// The work of others that the program is built with, and its licences.

#pragma once

#include <QList>
#include <QString>

namespace qorv::Acknowledgements {

struct Component {
    QString name, url, copyright;
    QString licence;                               // its name, for `licenceText`
};

QList<Component> components();
QString licenceText(const QString& licence);

}  // namespace qorv::Acknowledgements
