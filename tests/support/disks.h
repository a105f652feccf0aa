// Disks that are full or cannot be written, for tests. They need the right to mount: without it a test is skipped.

#pragma once

#include "support/folder.h"

namespace qorv::test {

bool canMount();

// A file system of its own with so much room; what is in it goes with the object.
class SmallDisk : public Folder {
   public:
    explicit SmallDisk(qint64 bytes);
    ~SmallDisk();

    void fill() const;                             // takes all the room that is left; removing "filler" gives it back
};

// The same files as in `folder` in a place where nothing can be written, not even by the superuser.
class ReadOnlyView {
   public:
    explicit ReadOnlyView(const QString& folder);
    ~ReadOnlyView();
    ReadOnlyView(const ReadOnlyView&) = delete;
    ReadOnlyView& operator=(const ReadOnlyView&) = delete;

    QString path() const { return place.path(); }
    QString path(const QString& name) const { return place.path(name); }

   private:
    Folder place;
};

}  // namespace qorv::test
