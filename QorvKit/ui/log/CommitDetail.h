// What the selected commits say and what they changed, below the log or beside it.

#pragma once

#include "model/ChangeTree.h"
#include "settings/Settings.h"
#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;
struct Commit;
struct MessageRoom;

struct CommitDetail : Component {
    std::shared_ptr<Project> project;
    double height;                                 // that the pane has
    Provided<AppStore> store = {};
    State<double> shownMessage = 0, wholeMessage = 0;      // heights
    State<std::optional<double>> dragStart = {}, chosenBefore = {};

    View body();

   private:
    View message(const Commit&, double room);
    View header(const Commit&) const;
    View copyButton(const QString& hash) const;
    View divider(const MessageRoom& room);
    void resizeMessage(std::optional<double> down, const MessageRoom& room);
    View files(const QList<ChangeRow>& rows) const;
    View fileList(const QList<ChangeRow>& rows) const;
    bool handleKey(const InputEvent&, const ChangeRow* current) const;
    void open(const ChangeRow&) const;
};

// How the height below the tabs is shared between the message and so many rows of files.
struct MessageRoom {
    double height;
    int rows;

    double files() const;                          // that one or two rows of them always keep
    double filesBeside(double message) const;      // the least beside a text so high, for which they give way; 0: none is shown
    double most() const;                           // that the divider can give the message
    double shown(Settings::LogDetails, std::optional<double> chosen) const;
};

}  // namespace qorv
