// In a fresh clone or a copied folder the index's stat data fits no file, and each status reads all of them again.
//
// A copy of the index learns it, which may take seconds, and is put in place in a moment: the user's own Git fails at any lock
// that it meets.

#pragma once

#include "platform/files/files.h"
#include "platform/files/location.h"

#include <memory>

namespace qorv::Git {

class FreshIndex {
   public:
    // None for a host, and when Git could not read the files.
    static std::shared_ptr<FreshIndex> make(const Location& gitDirectory, const Location& repo);
    ~FreshIndex();                                 // the copy goes, unless it was put in place
    FreshIndex(const FreshIndex&) = delete;
    FreshIndex& operator=(const FreshIndex&) = delete;

    static constexpr char ending[] = ".qorvel";    // how the name of the copy ends

    bool putInPlace() const;                       // false: somebody else has changed or locked the index meanwhile

   private:
    FreshIndex(const QString& index, const files::FileInfo& before);
    QString index, copy;
    files::FileInfo before;                        // the index when it was copied
};

}  // namespace qorv::Git
