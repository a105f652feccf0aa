// The selected row of a list of files. Every key means this row, though another file may be looked at, or none.

#pragma once

namespace qorv {

class AppStore;

namespace SelectedRow {

bool show(AppStore&);                              // its file, with its changes; false: it is none, or the list hides it
void open(AppStore&);                              // and gives the viewer the keyboard

// For commands about a file. They mean the shown one, unless a list of files has the keyboard and another row is selected there.
// False: that row is no file.
bool showMeantFile(AppStore&);

// While somebody types in a text, it stays as it is though the list of changes goes on. This shows it as its change.
void compareShown(AppStore&);

}  // namespace SelectedRow
}  // namespace qorv
