#pragma once

class QWidget;

namespace qorv {

// Shows a window that the user has chosen, on whichever workspace it is. Qt asks as a program that wants attention, and not at
// all for a window elsewhere, which many desktops unmap. Does nothing where the desktop isn't X11.
void goToWorkspaceOf(const QWidget& window);

}  // namespace qorv
