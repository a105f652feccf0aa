#include "app/AboutView.h"

#include "app/Acknowledgements.h"
#include "platform/desktop/desktop.h"
#include "platform/drawing/symbols.h"
#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "themes/CodeFont.h"

namespace qorv {

using namespace view;

namespace {

View creditOf(const Acknowledgements::Component& component) {
    return HStack({.spacing = len(8)}, {
        Text(component.name).font(pt(11), Semibold).color(chrome().textPrimary),
        Text(component.url).font(pt(11)).color(chrome().accent)
            .cursor(Cursor::Hand).onClick([url = component.url] { openAddress(url); }),
    });
}

// One text for all that share it, below their names.
View licence(const QString& name, const QList<Acknowledgements::Component>& components) {
    return VStack({.spacing = len(2), .align = Align::Left}, {
        ForEach(components, [&](auto& component) {
            if (component.licence != name) return View();
            return Text({{.text = component.name, .color = chrome().textPrimary, .weight = Semibold},
                         {.text = "  © " + component.copyright}}).font(pt(11)).color(chrome().textSecondary);
        }),
        Text(Acknowledgements::licenceText(name)).font(codeTextFont(9.5)).color(chrome().textSecondary)
            .selectable().padding({.top = len(6)}),
    });
}

}  // namespace

View AboutView::body() {
    auto& c = chrome();
    const auto components = Acknowledgements::components();
    QStringList licences;
    for (const auto& component : components) licences.append(component.licence);
    licences.removeDuplicates();

    View head = VStack({.spacing = len(6)}, {
        Picture(applicationIcon(192)).frame({len(96), len(96)}),
        Text("Qorvel").font(pt(20), Bold).color(c.textPrimary),
        Text(say("Version ", "版本 ") + QORV_VERSION).font(pt(11)).color(c.textSecondary).selectable(),
        Text(say("Built with open-source software:", "Qorvel 使用了以下开源软件："))
            .font(pt(11)).color(c.textSecondary).padding({.top = len(10)}),
        ForEach(components, creditOf),
    });
    View content = VStack({.spacing = len(20), .align = Align::Left}, {
        head.expandWidth(),
        ForEach(licences, [&](auto& name) { return licence(name, components); }),
    });
    return Scroll(content.padding(len(24)).expandWidth(Align::Left)).background(c.window);
}

}  // namespace qorv
