// Small real repositories for tests, made by the real Git in a folder that goes away with the object. The user's own Git
// configuration plays no part, and names, dates and therefore object names are the same in every run.

#pragma once

#include "support/folder.h"

#include <QStringList>

namespace qorv::test {

class Repository : public Folder {
   public:
    // On branch "main", without a commit. `options` go to `git init`: "--bare", "--object-format=sha256".
    explicit Repository(const QStringList& options = {});

    // Runs Git in the repository and answers with its output, without the last line feed. A failure fails the test.
    QString git(const QStringList& arguments, const QByteArray& input = {}) const;
    int status(const QStringList& arguments) const;                          // runs Git where a failure is expected

    // Stages everything and commits it, each commit one minute after the last. Answers with the hash.
    QString commit(const QString& message) const;
    QString commit(const QString& message, const QString& name, const QByteArray& bytes) const;    // writes the file first
    QString head() const { return git({"rev-parse", "HEAD"}); }

    // Branch "main" with "side" being merged into it: `name` is in conflict, "ours" against "theirs".
    void makeConflict(const QString& name = "file.txt") const;

   private:
    mutable int commits = 0;
};

}  // namespace qorv::test
