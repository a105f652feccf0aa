// The window's projects, the files of the selected one, and what belongs to the whole program.

#pragma once

#include "view/focustoken.h"
#include "view/view.h"

#include <memory>
#include <optional>

namespace qorv {

class AppStore;
class Project;

struct Sidebar : Component {
    Provided<AppStore> store = {};
    State<std::optional<QString>> search = {};     // none: its field is closed
    State<FocusToken> searchFocusToken = {};
    State<std::optional<double>> draggedHeight = {};       // of the list, when the divider below it was taken

    View body();

   private:
    View parts(double height);
    View switchesStrip() const;
    View header();
    View searchRow();
    View projects(double sidebarHeight);           // above the files of the selected one
    View tab(const QString& key);                  // of the window: its lines only
    View files() const;
    Project* usableProject() const;                // the selected one, when its files can be shown

    QString query() const;                         // of the search; empty: everything is listed
    QList<Project*> searchResults() const;
    void toggleSearch();
    void closeSearch();                            // and go on in the list of changes
    void moveSelection(int step);
    void submitSearch();

    double listHeight(double sidebar, double room) const;
    void resizeList(std::optional<double> moved, double height, double room);
};

}  // namespace qorv
