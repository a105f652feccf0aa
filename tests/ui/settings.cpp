/*
 * Opens the settings page, single sections of it and the popup around it, and checks what they
 * offer for given settings and given lists of installed programs and fonts. The page remembers its
 * section in a static, and edition and installed lists belong to the whole process, so the fixture
 * puts all of these back after each test. Values are set by hand, without looking for programs or
 * fonts on the machine.
 */
#include "support.h"

#include "platform/desktop/edition.h"
#include "settings/LookSettings.h"
#include "settings/ToolSettings.h"
#include "settings/ViewerSettings.h"
#include "ui/controls/SegmentedPicker.h"
#include "ui/popups/PopupLayer.h"
#include "ui/settings/Installed.h"
#include "ui/settings/Sections.h"
#include "ui/settings/SettingsView.h"

namespace qorv {
namespace {

using namespace view;

struct SettingsPage : UiTest {
    // Runs before the destructor of UiTest, so the store is still there to be reset. Without this
    // a test would start with the section, edition or font left by the one before.
    ~SettingsPage() override {
        setEdition(Edition::direct);
        SettingsView::lastSection = SettingsView::Section::general;
        Installed::shared().editors.set({});
        Installed::shared().codeFonts.set({});
        store->settings.tools.editor.set({});
        store->settings.viewer.codeFontFamily.set({});
    }
    View page() { return SettingsView{}.provide(store.get()); }
};

TEST_F(SettingsPage, OpensWhereItWasLeft) {
    Probe first(page(), {660, 600});
    first.find("Fonts").click();
    EXPECT_TRUE(first.has("Code font"));
    EXPECT_FALSE(first.has("Language"));
    // A second page knows nothing of the first but the section kept in SettingsView::lastSection,
    // which the click has changed.
    Probe second(page(), {660, 600});
    EXPECT_TRUE(second.has("Code font"));
}

// Pickers are one stop of the Tab key.
TEST_F(SettingsPage, IsSetWithTheKeyboard) {
    struct Picker : Component {
        Observed<int>* value;
        View body() {
            return SegmentedPicker{.titles = {"One", "Two", "Three"}, .selected = *value,
                                   .onPick = [this](int index) { value->set(index); }};
        }
    };
    Observed<int> value = 0;
    show(Picker{.value = &value});
    press("⇥");
    // The selection goes 0, 1, 2, stays at 2 and comes back to 1. If it wrapped round at the end,
    // the last key would leave it at 2.
    for (auto key : {"→", "→", "→", "←"}) press(key);
    EXPECT_EQ(value.peek(), 1);
}

// Whoever presses it again need not look for it: the card moves instead.
TEST_F(SettingsPage, KeepsTheButtonForLargerTextsUnderThePointer) {
    SettingsView::lastSection = SettingsView::Section::fonts;
    Probe popup(PopupLayer{.popup = Popup::settings}.provide(store.get()), {1200, 800});
    // Taken once, before the text grows. Three clicks at this same point lead from 13 to 16, so
    // none of them may miss the button.
    const QPointF larger = popup.find("Larger").frame().center();
    popup.hover(larger);
    for (int i = 0; i < 3; i++) popup.click(larger);
    EXPECT_EQ(store->settings.look.uiFontSize.peek(), 16);
}

TEST_F(SettingsPage, ShowsTheChosenEditorAlsoWhenItIsNotFound) {
    // The list of installed editors doesn't contain this command, so the picker has to show the
    // name from the setting itself.
    store->settings.tools.editor.set(ExternalEditor{.name = "Mine", .command = "mine {file}"});
    Installed::shared().editors.set({{.name = "Known", .command = "known {file}"}});
    Probe probe(ToolsSection{}.provide(store.get()), {470, 600});
    EXPECT_TRUE(probe.has("Mine"));
    store->settings.tools.editor.set(ExternalEditor{.name = "typed by hand", .command = "known {file}"});
    probe.settle();
    EXPECT_TRUE(probe.has("Known"));               // the same command is the same editor
}

TEST_F(SettingsPage, MarksAFontThatIsGone) {
    store->settings.viewer.codeFontFamily.set("Gone Mono");
    Probe probe(FontsSection{}.provide(store.get()), {470, 600});
    EXPECT_TRUE(probe.has("Gone Mono"));           // nobody has looked yet
    // As soon as the list holds a font, a chosen family that isn't among them gets its mark; an
    // empty list says nothing about it.
    Installed::shared().codeFonts.set({"Some Mono"});
    probe.settle();
    EXPECT_TRUE(probe.has("Gone Mono (not installed)"));
}

TEST_F(SettingsPage, OffersNoProgramsInTheStoreEdition) {
    // Set before the sections are built. The fixture goes back to the direct edition afterwards.
    setEdition(Edition::appStore);
    EXPECT_FALSE(Probe(ToolsSection{}.provide(store.get()), {470, 600}).has("Terminal shell"));
    EXPECT_FALSE(Probe(FontsSection{}.provide(store.get()), {470, 600}).has("Terminal font"));
}

}  // namespace
}  // namespace qorv
