// The settings: a list of sections, and the chosen one beside it.

#pragma once

#include "view/view.h"

#include <QSet>

namespace qorv {

struct SettingsView : Component {
    enum class Section { general, themes, fonts, viewer, git };
    static inline Section lastSection = Section::general;      // in any window; the next opening begins there

    State<Section> section = lastSection;
    State<QSet<Section>> visited = QSet{lastSection};          // they stay as the user has left them

    View body();

   private:
    void select(Section);
    View contentFor(Section);
};

}  // namespace qorv
