// Charts as people write them. To look at one: build/tools/render tests/mermaid/charts/cloud.mmd /tmp/cloud.png

#include "measure.h"
#include "mermaid/Mermaid.h"
#include "platform/files/files.h"
#include "platform/text/text.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace qorv::Mermaid {

namespace {

QRectF boxOf(const MermaidText& text) {
    const double left = text.align == MermaidAlign::start    ? text.x
                        : text.align == MermaidAlign::middle ? text.x - text.width / 2
                                                             : text.x - text.width;
    return {left, text.y, text.width, text.lineHeight * double(text.lines.size())};
}

class Chart : public testing::TestWithParam<std::string> {
   protected:
    MermaidDiagram diagram() const {
        const auto source = files::read(QString(QORV_SOURCE_FOLDER "/tests/mermaid/charts/") + GetParam().c_str(), 1 << 20);
        return render(decode(source.bytes), evenMeasure, 14);
    }
};

TEST_P(Chart, CanBeReadEverywhere) {
    const MermaidDiagram chart = diagram();
    const QRectF page(0, 0, chart.width, chart.height);
    std::vector<const MermaidText*> texts;
    for (const MermaidShape& shape : chart.shapes) {
        const auto* text = std::get_if<MermaidText>(&shape.geometry);
        if (!text) continue;
        EXPECT_TRUE(page.contains(boxOf(*text))) << text->lines.join(' ').toStdString();
        for (const MermaidText* other : texts) {
            EXPECT_FALSE(boxOf(*text).adjusted(0.5, 0.5, -0.5, -0.5).intersects(boxOf(*other)))
                << text->lines.join(' ').toStdString() << " over " << other->lines.join(' ').toStdString();
        }
        texts.push_back(text);
    }
    EXPECT_GT(texts.size(), 5u);
    EXPECT_EQ(chart, diagram());
}

std::vector<std::string> charts() {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(QORV_SOURCE_FOLDER "/tests/mermaid/charts")) {
        names.push_back(entry.path().filename());
    }
    std::sort(names.begin(), names.end());
    return names;
}

INSTANTIATE_TEST_SUITE_P(Mermaid, Chart, testing::ValuesIn(charts()), [](const auto& info) {
    return info.param.substr(0, info.param.find('.'));
});

}  // namespace
}  // namespace qorv::Mermaid
