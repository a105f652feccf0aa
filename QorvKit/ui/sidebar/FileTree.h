// The list of the file tree: keys, clicks and menus of its folders and files.

#pragma once

#include "model/TreeRow.h"
#include "platform/input/input.h"
#include "platform/windows/menu.h"
#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

template <class Row>
struct ListDrop;

struct FileTree : Component {
    std::shared_ptr<Project> project;
    QList<TreeRow> rows;
    bool isFiltering;                              // they are what the filter has found
    Provided<AppStore> store = {};
    State<int> top = 0;                            // the topmost row in sight

    View body();

   private:
    struct Guide;
    std::optional<Guide> guide() const;

    ListDrop<TreeRow> dropping();
    bool handleKey(const InputEvent&, const TreeRow* current);
    bool editFilter(const InputEvent&);
    void stepOut(const TreeRow&);
    void stepIn(const TreeRow&);

    void toggle(const TreeRow&);
    void open(const TreeRow&);
    void rename(const TreeRow&);
    void remove(const TreeRow&);

    MenuItem item(const QString& title, const TreeRow&, std::function<void(const TreeRow&)> run);
    Menu menu(const TreeRow&);
    Menu folderItems(const TreeRow&);
    Menu fileItems(const TreeRow&);
};

// Whether a key types a part of a path, and so goes to the filter: letters and digits of any script, ".", "_", "-" and "/".
bool typesPath(const QString& text);

}  // namespace qorv
