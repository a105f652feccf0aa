/*
 * Reads the process table from /proc, anew at each call. `told` fetches one file of a process as
 * raw bytes; `running` parses the stat file that it gets this way, and `allRunning` does so for
 * each folder named by a number. A process that ends midway yields too little text and so counts
 * as not running.
 */
#include "platform/processes/running.h"

#include "platform/processes/descriptor.h"

#include <algorithm>
#include <memory>

#include <csignal>

#include <dirent.h>
#include <fcntl.h>

namespace qorv::process {

QByteArray told(pid_t id, const char* file) {
    const Descriptor from(open(("/proc/" + QByteArray::number(id) + '/' + file).constData(), O_RDONLY | O_CLOEXEC));
    QByteArray text;
    char piece[4096];
    // Files in /proc give no useful size beforehand, so it reads until nothing more comes. A
    // failed read ends the loop too.
    for (ssize_t count; from && (count = read(from.get(), piece, sizeof piece)) > 0;) text.append(piece, count);
    return text;
}

std::optional<Running> running(pid_t id) {
    const QByteArray state = told(id, "stat");     // "12 (any name) S 7 …"
    // A name may hold spaces and parentheses itself, so it reaches to the last one: "12 (a) b) S
    // 7" gives "a) b".
    const qsizetype name = state.indexOf('(') + 1, nameEnd = state.lastIndexOf(')');
    const QByteArrayList fields = state.mid(nameEnd + 2).split(' ');
    // Empty text splits into a single field and leaves here, before `sliced` could meet a missing
    // name. Counting starts at the state, so index 19 is the 22nd field of the line.
    if (fields.size() < 20 || fields[0] == "Z") return {};
    return Running{.id = id,
                   .parent = fields[1].toInt(),
                   .group = fields[2].toInt(),
                   .session = fields[3].toInt(),
                   .began = fields[19].toLongLong(),
                   .name = state.sliced(name, nameEnd - name)};
}

std::vector<Running> allRunning() {
    std::vector<Running> all;
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir("/proc"), closedir);
    while (const dirent* entry = folder ? readdir(folder.get()) : nullptr) {
        // Names that are no numbers, such as "self", become 0 and are passed over.
        const pid_t id = QByteArrayView(entry->d_name).toInt();
        if (const auto one = id > 0 ? running(id) : std::nullopt) all.push_back(*one);
    }
    return all;
}

bool groupRuns(pid_t group) {
    const auto isMember = [group](const Running& one) { return one.group == group; };
    // The signal 0 only asks whether the group exists, and ended processes that nobody has waited
    // for still count there. The list leaves those out.
    return kill(-group, 0) == 0 && std::ranges::any_of(allRunning(), isMember);
}

QByteArrayList commandLine(pid_t id) {
    QByteArray line = told(id, "cmdline");
    // Each argument ends with a NUL: without this, "ls", "-l" would get an empty third. No text at
    // all gives a list of one empty entry.
    if (line.endsWith('\0')) line.chop(1);
    return line.split('\0');
}

}  // namespace qorv::process
