/*
 * Lists the running programs, sends them signals, and picks related ones out of such a list. The
 * selecting functions work purely on the list they are given, following parent ids or comparing
 * groups, so one snapshot can serve several questions.
 */
#include "platform/processes/computer.h"

#include "platform/processes/running.h"

#include <algorithm>
#include <csignal>
#include <set>

namespace qorv::process {

Computer& thisComputer() {
    struct Here : Computer {
        Programs programs() override {
            Programs all;
            for (const Running& one : allRunning()) all.push_back({one.id, one.parent, commandLine(one.id), one.session});
            return all;
        }
        void signal(const Programs& programs, int number) override {
            // The result of `kill` is not looked at, so one program that has already ended does
            // not hold up the rest.
            for (const Program& program : programs) kill(program.id, number);
        }
    };
    static Here here;
    return here;
}

// The list of parents grows while it is walked, generation by generation. If 10 started 11 and 11
// started 12, asking for 10 gives 11 and 12, without 10 itself.
Computer::Programs startedBy(pid_t first, const Computer::Programs& all) {
    Computer::Programs found;
    std::vector<pid_t> parents{first};
    for (size_t i = 0; i < parents.size(); i++) {
        for (const auto& program : all) {
            if (program.parent != parents[i]) continue;
            found.push_back(program);
            parents.push_back(program.id);
        }
    }
    return found;
}

bool isGit(const Computer::Program& program) {
    // A missing word counts as empty. The second word catches scripts of git's that an interpreter
    // runs.
    const QByteArray name = program.words.value(0), script = program.words.value(1);
    return name == "git" || name.endsWith("/git") || name.contains("/git-core/") || script.contains("/git-core/");
}

Computer::Programs helpersOf(pid_t command, const Computer::Programs& all) {
    Computer::Programs own, found;
    if (const auto itself = std::ranges::find(all, command, &Computer::Program::id); itself != all.end()) own.push_back(*itself);
    for (size_t i = 0; i < own.size(); i++) {
        // Copied, since adding to `own` below may move its elements.
        const pid_t parent = own[i].id;
        const bool isByGit = isGit(own[i]);
        for (const auto& program : all)
            if (program.parent == parent) (isByGit && !isGit(program) ? found : own).push_back(program);
    }
    // Holds the first programs below git that are not git; their own children are not followed.
    return found;
}

Computer::Programs orphansOf(pid_t leader, const Computer::Programs& all) {
    const auto itself = std::ranges::find(all, leader, &Computer::Program::id);
    // A leader that is gone from the list is taken to have led the group of its own number.
    const pid_t group = itself == all.end() ? leader : itself->group;
    std::set<pid_t> others{leader};
    for (const auto& program : startedBy(leader, all)) others.insert(program.id);
    Computer::Programs found;
    for (const auto& program : all) {
        const bool hasEnded = program.words.value(0).isEmpty();      // but nobody has asked how
        if (program.group == group && !others.contains(program.id) && !hasEnded) found.push_back(program);
    }
    return found;
}

}  // namespace qorv::process
