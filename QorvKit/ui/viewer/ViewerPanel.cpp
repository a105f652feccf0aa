#include "ui/viewer/ViewerPanel.h"

#include "canvas/CodeScrollContainer.h"
#include "markdown/editor/MarkdownView.h"
#include "model/BlameColumn.h"
#include "model/Find.h"
#include "model/MarkdownPanes.h"
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/controls/EmptyListState.h"
#include "ui/viewer/AnnotationCard.h"
#include "ui/viewer/ConflictBar.h"
#include "ui/viewer/FindBar.h"
#include "ui/viewer/ImageDiffView.h"
#include "ui/viewer/PaneTitles.h"
#include "ui/viewer/ViewerEmptyState.h"
#include "ui/viewer/ViewerHeader.h"

namespace qorv {

using namespace view;

// Over the code, which goes on taking the pointer.
// Above the text, or below it where marked lines begin at the top.
static View noteCapsule(const QString& text, bool isBelow) {
    auto& c = chrome();
    View capsule = Text(text).font(pt(11.5), Medium).color(c.textSecondary).padding(12, 5).background(c.elevated, Shape::Capsule)
        .shadow({.color = QColor(0, 0, 0, 51), .blur = 6, .offset = {0, 2}});
    return VStack({.spacing = 0}, {
        isBelow ? View(Spacer()) : Gap(0, 10),
        Floating(capsule).clickThrough(),
        isBelow ? View(Gap(0, 24)) : Spacer(),
    });
}

// Sets a name only when it has changed: screen readers are told of it each time.
static void setHeardName(QWidget& text, const QString& name) {
    if (text.accessibleName() != name) text.setAccessibleName(name);
}

View ViewerPanel::body() {
    auto& c = chrome();
    auto& viewer = *store->viewer;
    const auto& shown = *viewer.shown;
    bool inConflict = shown && shown->root == project->url && viewer.showsConflicts();
    return VStack({.spacing = 0}, {
        ViewerHeader{.project = project},
        Fill(c.hairline).frame({.height = 1}),
        inConflict ? View(ConflictBar{.project = project, .path = shown->path}) : nothing,
        viewer.find->isVisible ? View(FindBar{}) : nothing,
        content(),
    }).background(c.window);
}

// Source and live view, each on a half or one over the other. Below the live view the code keeps its size and place.
View ViewerPanel::content() {
    const auto mode = store->viewer->markdown->mode.get().value_or(MarkdownMode::source);
    const bool isSplit = mode == MarkdownMode::split, coversCode = mode == MarkdownMode::rendered;
    const View code = VStack({.spacing = 0}, {
        mode == MarkdownMode::source ? titles() : nothing,
        ZStack({canvas(), cover(), annotation()}),
    });
    const auto fill = [](Children&, Proposal offer) { return QSizeF(std::max(offer.w, 0.0), std::max(offer.h, 0.0)); };
    const auto place = [isSplit](Children& children, QSizeF size) {
        const double left = isSplit ? std::round(size.width() / 2) : 0;
        children.place(0, {0, 0}, {isSplit ? left : size.width(), size.height()});
        const Proposal rest{size.width() - left, size.height()};
        for (int index = 1; index < children.count; index++) children.place(index, {left, 0}, rest);
    };
    return Layout(fill, place, {
        code.hidden(coversCode),
        mode == MarkdownMode::source ? nothing : markdown(),
        isSplit ? Floating(Fill(chrome().hairline).frame({.width = 1})).expand(Align::Left).clickThrough() : nothing,
    });
}

View ViewerPanel::markdown() {
    return Hosted<MarkdownView>([this] {
        auto* view = new MarkdownView;
        Reader::apart([&] { store->viewer->markdown->attach(*view); });
        return view;
    }, [this](MarkdownView& view) { setHeardName(*view.text, heardName()); }).expand();
}

View ViewerPanel::titles() {
    const auto& document = *store->viewer->document;
    if (!document || !document->isText() || document->isPlainFile) return nothing;
    return PaneTitles{
        .left = document->leftTitle,
        .right = document->rightTitle,
        .unified = store->viewer->isUnified(),
        .dividerX = store->viewer->dividerX,
    };
}

// Made once, and always there. The viewer's model tells it what to show.
View ViewerPanel::canvas() {
    return Hosted<CodeScrollContainer>([this] {
        auto* container = new CodeScrollContainer;
        Reader::apart([&] { store->viewer->attach(*container); });
        return container;
    }, [this](CodeScrollContainer& container) { setHeardName(*container.canvas, heardName()); }).expand();
}

// What a screen reader calls the text. Notes that are painted over the code can't be read out by themselves, so they are a part
// of it.
QString ViewerPanel::heardName() const {
    const auto& shown = *store->viewer->shown;
    if (!shown) return say("No file is open", "没有打开文件");
    const auto& document = *store->viewer->document;
    const auto* message = document ? std::get_if<DiffDocument::Message>(&document->content) : nullptr;
    return lastName(shown->path) + (message ? ". " + message->title + ". " + message->detail : QString());
}

// What lies over the code, or stands in its place.
View ViewerPanel::cover() {
    auto& viewer = *store->viewer;
    auto covering = [](const View& page) { return Floating(page.expand().background(chrome().window)); };
    if (!*viewer.shown) return covering(ViewerEmptyState{.project = project});

    viewer.diffRevision.get();                     // a new comparison may change the note
    const auto& document = *viewer.document;
    if (auto* image = std::get_if<DiffDocument::Image>(&document->content)) {
        return covering(ImageDiffView{
            .oldImage = image->oldImage,
            .newImage = image->newImage,
            .leftTitle = document->leftTitle,
            .rightTitle = document->rightTitle,
        });
    }
    if (auto* message = std::get_if<DiffDocument::Message>(&document->content)) {
        return covering(EmptyListState("doc.questionmark", message->title, message->detail));
    }
    return document->note ? noteCapsule(*document->note, !document->hunks.isEmpty()) : nothing;
}

View ViewerPanel::annotation() {
    const auto& hover = store->viewer->blame->hover.get();
    if (!hover) return nothing;
    return AnnotationCard{.hover = *hover, .lineHeight = std::round(store->settings.viewer.fontSize * 1.5)};
}

}  // namespace qorv
