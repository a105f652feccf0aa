// A fresh temporary folder for a test.

#pragma once

#include "platform/files/location.h"

#include <QByteArray>
#include <QString>

namespace qorv::test {

// A folder of its own in $TMPDIR, else /tmp, removed with everything in it.
class Folder {
   public:
    Folder();
    ~Folder();
    Folder(const Folder&) = delete;
    Folder& operator=(const Folder&) = delete;

    QString path() const { return place; }
    QString path(const QString& name) const;       // of something in it
    Location location() const { return Location::folder(place); }

    // Folders on the way are made. Names may hold any byte: see `pathFromBytes`.
    void write(const QString& name, const QByteArray& bytes) const;
    QByteArray read(const QString& name) const;    // a failed read fails the test
    bool has(const QString& name) const;           // links are not followed
    void remove(const QString& name) const;

   protected:
    QString place;
};

}  // namespace qorv::test
