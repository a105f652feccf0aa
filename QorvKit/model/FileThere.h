// A file on a host. Each look is one exchange, and each write another one: there the file is compared once more, since nobody can
// keep others from it. All times are those of the host.

#pragma once

#include "model/FilePlace.h"
#include "remote/SeenThere.h"

namespace qorv {

class FileThere final : public FilePlace {
   public:
    FileThere(const Location& root, const QString& path) : FilePlace(root, path) {}

   private:
    void begin(const Encounter&, qint64 ownStashes, const std::function<void(const QByteArray&)>& toExpect) override;
    bool isToBeAskedAgain(const Met&, int) override { return false; }

    Found open(const Encounter&, bool isToBeWritten) override;
    void letGo() override {}
    bool isStillThere() override { return !isReplaced; }
    bool isOther() override { return true; }       // numbers of files are given again at once
    std::optional<Found> lastOfFormer() override { return {}; }
    void remember() override { lastSeen = seen.now; }
    std::optional<Found> write(const QByteArray& now) override;
    bool isGitAtWork() override;
    QStringList youngStashes() override;
    qint64 now() override { return seen.now * 1'000'000'000; }

    void look();

    QByteArray known;
    SeenThere seen;
    qint64 lastSeen = 0;                           // when nobody else had written since, in seconds there
    enum class Look { None, Unused, Used } lastLook = Look::None;
    bool wasToBeWritten = false, isReplaced = false;
};

}  // namespace qorv
