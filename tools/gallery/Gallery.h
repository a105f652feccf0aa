// The gallery: every word of the view layer and every control, to be looked at and tried in all looks.

#pragma once

#include "store/AppStore.h"
#include "view/view.h"

#include <vector>

namespace qorv::gallery {

struct Page {
    QString id, title;
    std::function<View()> view;
};

std::vector<Page> pages();

// The groups of pages, each in the file of its name.
std::vector<Page> leaves();
std::vector<Page> containers();
std::vector<Page> modifiers();
std::vector<Page> gestures();
std::vector<Page> controls();
std::vector<Page> lists();
std::vector<Page> dialogs();

// A named example, and a row or column of them.
View sample(const QString& name, View view);
View samples(Views views);

// Dialogs and popups by name: they open from their page, and one by one for pictures.
struct Opener {
    QString title;
    std::function<void(AppStore&)> open;
};
std::vector<Opener> openers();

struct GalleryView : Component {
    std::shared_ptr<AppStore> store;
    Observed<std::optional<QString>>* page;

    View body();
};

}  // namespace qorv::gallery
