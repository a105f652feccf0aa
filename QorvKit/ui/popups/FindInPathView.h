// Searches the text of all files: the lines found, and the file around the selected one.

#pragma once

#include "store/search/FindInPathModel.h"
#include "view/view.h"

namespace qorv {

struct FindInPathView : Component {
    Provided<AppStore> store = {};

    View body();

   private:
    View head() const;
    View options() const;
    View hits() const;
    View previewHead() const;
    View preview() const;
};

View FindHitRow(const FindInPathModel::Hit&, const std::optional<QString>& projectName);

}  // namespace qorv
