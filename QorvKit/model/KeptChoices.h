// What is left out of the next commit of a repository, for all of its windows and for the next start: whatever was left out on
// purpose stays out until somebody ticks it. It has a file of its own, as there may be thousands of choices. Main thread only.

#pragma once

#include "model/CommitChoices.h"
#include "platform/files/location.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"

#include <memory>

namespace qorv {

class KeptChoices {
   public:
    static std::shared_ptr<KeptChoices> of(const Location& repository);        // one for each place

    Observed<CommitChoices, Always> now;
    void keep(const CommitChoices&);               // tells the other windows, and writes a moment later
    void takeOver(const QString& key);             // before `load`: what was left out under another path of the repository
    Task<> load();                                 // until this has ended nobody knows what is left out

    static void flush();                           // all that waits to be written. At quit
    static Signal<const QString&>& problems();     // for the user: they could not be written

   private:
    struct File;
    explicit KeptChoices(const QString& key);

    std::shared_ptr<File> file;
    QSet<QString> otherKeys;                       // under which choices may be stored as well
    bool isLoaded = false;
    quint64 version = 0;                           // counts changes
    Timer soon;
};

}  // namespace qorv
