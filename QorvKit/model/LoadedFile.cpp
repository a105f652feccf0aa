#include "model/LoadedFile.h"

#include "git/stashes/Stash.h"
#include "model/HalfWritten.h"
#include "platform/files/files.h"
#include "platform/tasks/background.h"
#include "platform/tasks/timers.h"
#include "remote/HostFiles.h"
#include "remote/SSHConnection.h"

namespace qorv {

namespace {

bool canBeEdited(const DiffDocument& document) { return document.editing && !document.editing->readOnlyReason; }

// The list may not know yet that a deleted file has been written anew.
DiffRequest asOnDisk(DiffRequest request) {
    const bool isDeletion = request.kind == FileChange::Kind::deleted;
    if (!isDeletion || request.root.isRemote() || !std::holds_alternative<DiffRequest::Worktree>(request.source)) return request;
    const auto info = files::info(request.root.child(request.path).path());
    if (info && info->kind == files::Kind::File) request.kind = FileChange::Kind::modified;
    return request;
}

class Loading {
   public:
    explicit Loading(const FileToLoad& file) : file(file), request(file.request), host(request.root.sshTarget()) {}

    LoadedFile carryOut() {
        read();
        if (hasLostAnswers()) read();              // most breaks are over at once
        // Git takes a file away before it writes it anew, perhaps again and again. Whoever has opened it in that moment types on,
        // and needs a text.
        for (int tries = 1; tries < 5 && file.isExpected && !canBeEdited(*loaded.document) && hasMoved(); ++tries) read();
        const bool isLarge = loaded.document->left->lineCount() + loaded.document->right->lineCount() > 10'000;
        if (isLarge) loaded.document = freedOnWorker(loaded.document);
        if (request.showsConflict()) loaded.conflict = Git::conflict(request.path, request.root);
        noteWhatIsMissing();
        loaded.document->loadMilliseconds = (seconds() - start) * 1000;
        return loaded;
    }

   private:
    int failures() const { return host ? SSHConnection::connection(*host).failures() : 0; }
    QString stamp() const { return HostFiles::stamp(request.path, request.root); }

    void read() {
        failuresBefore = failures();
        // Before the file is read: if it changes in between, the next look finds another stamp, and loads it again.
        const QString before = stamp();
        wasThere = file.isExpected && isThereSoon(request.root.child(request.path));
        start = seconds();
        loaded = {asOnDisk(request).load(file.limits, file.head), before};
    }
    bool hasLostAnswers() const { return failures() != failuresBefore; }
    bool hasMoved() const {
        const QString now = stamp();
        return now != loaded.stamp || (wasThere && now == HostFiles::stampOfNone);
    }

    // If the host has not answered every question, the document may be incomplete, and the next look loads it again.
    void noteWhatIsMissing() {
        const auto* message = std::get_if<DiffDocument::Message>(&loaded.document->content);
        const bool hasFailed = message && message->isFailure;
        loaded.isCut = hasLostAnswers();
        if (host && (hasFailed || loaded.isCut)) loaded.stamp = "unknown";
        const bool mayBeStashed = file.typedInto && !loaded.document->isText() && !(host && hasFailed);
        loaded.isStashed = mayBeStashed && Git::beforeStash(request.path, *file.typedInto, {}, request.root);
    }

    const FileToLoad& file;
    const DiffRequest& request;
    const std::optional<SSHTarget> host;
    LoadedFile loaded;
    int failuresBefore = 0;
    double start = 0;
    bool wasThere = false;
};

}  // namespace

bool shouldBeOnDisk(const DiffRequest& request) {
    const bool isRead = std::holds_alternative<DiffRequest::File>(request.source) ||
                        std::holds_alternative<DiffRequest::Worktree>(request.source);
    return isRead && request.kind != FileChange::Kind::deleted && !request.showsConflict();
}

LoadedFile loadFile(const FileToLoad& file) { return Loading(file).carryOut(); }

}  // namespace qorv
