// Small real repositories for tests, made by the real Git in a folder that goes away with the object. The user's own Git
// configuration plays no part, and names, dates and therefore object names are the same in every run.

#pragma once

#include "platform/location.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

namespace qorv::test {

// A folder of its own below /tmp, removed with everything in it.
class Folder {
   public:
    Folder();
    ~Folder();
    Folder(const Folder&) = delete;
    Folder& operator=(const Folder&) = delete;

    QString path() const { return place; }
    QString path(const QString& name) const;       // of something in it
    Location location() const { return Location::folder(place); }

    // Folders on the way are made. Names may hold any byte: see `pathFromBytes`.
    void write(const QString& name, const QByteArray& bytes) const;
    QByteArray read(const QString& name) const;    // a failed read fails the test
    bool has(const QString& name) const;           // links are not followed
    void remove(const QString& name) const;

   protected:
    QString place;
};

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
