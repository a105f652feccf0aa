#include "ui/RootView.h"

#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/PopupLayer.h"

namespace qorv {

using namespace view;

View RootView::body() {
    auto& c = chrome();
    View line = Fill(c.border).frame({.width = 1});
    View projects = VStack({.spacing = len(6), .align = Align::Left}, {
        ForEach(*store->projects, [&](const std::shared_ptr<Project>& project) {
            bool selected = project.get() == store->selectedProject();
            return Text(project->name)
                .font(pt(12.5), selected ? Semibold : Regular)
                .color(selected ? c.accent : c.textPrimary)
                .onClick([this, project] { store->select(*project); })
                .id(project->id.toString());
        }),
    });
    return ZStack({
        HStack({.spacing = 0}, {
            Scroll(projects.padding(12).expandWidth(Align::Left)).frame({.width = len(240)}).background(c.sidebar),
            line,
            Fill(c.panel).frame({.width = len(340)}),
            line,
            Fill(c.window),
        }),
        store->popup ? Floating(PopupLayer{.popup = **store->popup}) : nothing,
    }).background(c.window);
}

}  // namespace qorv
