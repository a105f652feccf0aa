/*
 * Brings the tick of each pasted picture in line with its document: it belongs when the document
 * is ticked and its text still shows it. `isTicked` remembers the last decision between calls.
 */
#include "store/DocumentPictures.h"

#include "markdown/PastedPictures.h"
#include "model/Project.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "store/AppStore.h"

#include <algorithm>

namespace qorv::DocumentPictures {

void tickWithTheirDocuments(AppStore& store, Project& project) {
    const auto change = [&](const QString& path) {
        const auto found = std::ranges::find(project.allChanges(), path, &FileChange::path);
        return found == project.allChanges().end() ? std::nullopt : std::optional(*found);
    };
    for (PlacedPicture& placed : placedPictures()) {
        if (placed.root != project.url) continue;
        const auto document = change(placed.document), picture = change(placed.picture);
        const auto text = store.viewer->typed->lastText(placed.root, placed.document);
        // Without all three nothing can be decided, so the last decision stays for a later call.
        if (!document || !picture || !text) continue;
        const bool belongs = project.ticks.isIncluded(*document) && showsPicture(*text, placed);
        // Compares with the last decision, not with the present tick: a picture that the user has
        // unticked since then is passed over while its document still shows it.
        if (placed.isTicked == belongs) continue;
        placed.isTicked = belongs;
        if (project.ticks.isIncluded(*picture) != belongs) project.ticks.setIncluded(belongs, {*picture});
    }
}

}  // namespace qorv::DocumentPictures
