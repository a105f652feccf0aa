#include "platform/processes/computer.h"

#include "platform/processes/running.h"

#include <csignal>

namespace qorv::process {

Computer& thisComputer() {
    struct Here : Computer {
        Programs programs() override {
            Programs all;
            for (const Running& one : allRunning()) all.push_back({one.id, one.parent, commandLine(one.id)});
            return all;
        }
        void signal(const Programs& programs, int number) override {
            for (const Program& program : programs) kill(program.id, number);
        }
    };
    static Here here;
    return here;
}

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
    const QByteArray name = program.words.value(0), script = program.words.value(1);
    return name == "git" || name.endsWith("/git") || name.contains("/git-core/") || script.contains("/git-core/");
}

}  // namespace qorv::process
