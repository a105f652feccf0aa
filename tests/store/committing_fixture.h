// A repository whose commits are made by the store, and hooks of Git's for them.

#pragma once

#include "changes_fixture.h"
#include "platform/files/paths.h"
#include "store/committing/Committing.h"

#include <sys/stat.h>

namespace qorv::test {

struct Commits : ChangesTest {
    void commit(const QString& message) const {
        project->commitMessage.set(message);
        Committing::commit(*store);
        settle();
    }
    void addHook(const QString& name, const QByteArray& script) const {
        repository.write(".git/hooks/" + name, "#!/bin/sh\n" + script);
        ASSERT_EQ(chmod(pathToBytes(repository.path(".git/hooks/" + name)), 0755), 0);
    }
    QString committed() const { return repository.git({"show", "--format=%B", "--name-only", "HEAD"}).simplified(); }
    QString text(const QString& name) const { return repository.git({"show", "HEAD:" + name}); }
};

}  // namespace qorv::test
