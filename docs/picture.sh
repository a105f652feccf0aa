#!/bin/bash
# docs/picture.sh: takes the picture of the README anew, docs/qorvel.png, from repositories that are the same in every run.
set -e
top=$(cd "$(dirname "$0")/.." && pwd)
here=$top/tests/drive folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
source "$here/fixtures.sh"
cd "$folder"

# repository NAME [UNCOMMITTED FILES]
repository() {
    git init --quiet "$1"
    echo "# $1" >"$1/README.md"
    commit "$1" "Begin $1"
    for number in $(seq "${2:-0}"); do echo "$number" >"$1/note $number.txt"; done
}

harbour() {
    repository harbour
    mkdir -p harbour/src harbour/tests
    cat >harbour/src/tides.cpp <<'END'
#include "tides.h"

#include <algorithm>
#include <cmath>

namespace harbour {

// Heights are in metres above chart datum.
double heightAt(const Station& station, Time time) {
    double height = station.mean;
    for (const Constituent& part : station.constituents)
        height += part.amplitude * cos(part.speed * time.hours() + part.phase);
    return height;
}

// The next time at which a ship of this draught can enter.
Time nextEntry(const Station& station, const Ship& ship, Time from) {
    Time time = from;
    while (heightAt(station, time) < ship.draught)
        time = time + Minutes(1);
    return time;
}

std::vector<Berth> freeBerths(const Harbour& harbour, const Ship& ship) {
    std::vector<Berth> free;
    for (const Berth& berth : harbour.berths)
        if (!berth.taken && berth.length >= ship.length) free.push_back(berth);
    return free;
}

Schedule plan(const Harbour& harbour, const std::vector<Ship>& ships) {
    Schedule schedule;
    for (const Ship& ship : ships) {
        const auto berths = freeBerths(harbour, ship);
        if (berths.empty()) continue;
        schedule.add(ship, berths.front(), nextEntry(harbour.station, ship, ship.arrival));
    }
    return schedule;
}

}  // namespace harbour
END
    echo 'TEST(Tides, RiseAndFall) {}' >harbour/tests/tides.cpp
    echo 'build/' >harbour/.gitignore
    commit harbour "Plan berths by the tide"
    sed -i \
        -e 's/^\/\/ The next time at which a ship of this draught can enter\.$/\/\/ The next time at which a ship can enter with a hand of water below her keel; none: not within a day./' \
        -e 's/^Time nextEntry(/std::optional<Time> nextEntry(/' \
        -e 's/^    Time time = from;$/    const double needed = ship.draught + 0.1;/' \
        -e 's/^    while (heightAt(station, time) < ship.draught)$/    for (Time time = from; time < from + Hours(24); time = time + Minutes(1))/' \
        -e 's/^        time = time + Minutes(1);$/        if (heightAt(station, time) >= needed) return time;/' \
        -e 's/^    return time;$/    return std::nullopt;/' \
        -e 's/^        if (berths.empty()) continue;$/        const auto entry = nextEntry(harbour.station, ship, ship.arrival);\n        if (berths.empty() || !entry) continue;/' \
        -e 's/berths.front(), nextEntry(harbour.station, ship, ship.arrival)/berths.front(), *entry/' harbour/src/tides.cpp
    echo 'TEST(Tides, NoEntryWithinADay) {}' >>harbour/tests/tides.cpp
    echo '*.log' >>harbour/.gitignore
    echo 'How berths are given out.' >harbour/berths.md
}

harbour
repository charts 2
repository lighthouse
repository pilots 1
git -C pilots switch --quiet --create night-shift
repository weather
repository website 4

"$top/build/tools/qorvel-drive" --size 1568x920 --ratio 2 harbour charts lighthouse pilots weather website >/dev/null <<END
click tides.cpp
wait "HEAD"
field "Commit message"
type Tell when no tide lets a ship in
idle
picture $top/docs/qorvel.png
quit
END
