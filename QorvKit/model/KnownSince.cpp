#include "model/KnownSince.h"

#include <QHash>

#include <ctime>

namespace qorv::KnownSince {

static QHash<Location, qint64>& times() {
    static QHash<Location, qint64> all;
    return all;
}

void noteRead(const Location& file, double secondsAgo) {
    timespec now;
    clock_gettime(CLOCK_REALTIME_COARSE, &now);    // the clock of files, which is some milliseconds behind others
    times().insert(file, now.tv_sec * 1'000'000'000 + now.tv_nsec - qint64(secondsAgo * 1e9));
}

void noteWritten(const Location& file, qint64 time) { times().insert(file, time); }
void forget(const Location& file) { times().remove(file); }
qint64 of(const Location& file) { return times().value(file, never); }

}  // namespace qorv::KnownSince
