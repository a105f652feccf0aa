// A file on this machine, which nobody else can open while a text meets it.

#pragma once

#include "model/FilePlace.h"
#include "platform/files/untouched.h"

namespace qorv {

class FileHere final : public FilePlace {
   public:
    FileHere(const Location& root, const QString& path) : FilePlace(root, path) {}

   private:
    void begin(const Encounter&, qint64 ownStashes, const std::function<void(const QByteArray&)>& toExpect) override;
    bool outlastsGit() override;
    bool isToBeAskedAgain(const Met&, int times) override;
    void end() override { openedPlace.reset(); }

    Found open(const Encounter&, bool isToBeWritten) override;
    void letGo() override { file.reset(); }
    bool isStillThere() override;
    bool isOther() override { return place && number != files::numberOf(*place); }
    std::optional<Found> lastOfFormer() override;
    void remember() override;
    std::optional<Found> write(const QByteArray& now) override;
    bool isGitAtWork() override;
    QStringList youngStashes() override;
    qint64 now() override;

    bool isVersion(const Encounter&, const Found&);

    std::optional<files::Untouched> file;
    QByteArray opened;                             // what it held
    quint64 number = 0;                            // of the opened file on its disk
    std::shared_ptr<const Descriptor> openedPlace, place;      // of the one last seen
    QByteArray lastSeen;                           // what that one held
    bool isFormerRead = false;
    qint64 heldUpSince = 0;                        // somebody has it open ever since
};

}  // namespace qorv
