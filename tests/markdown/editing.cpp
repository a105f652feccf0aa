// The live view, worked in by keys and mouse.

#include "markdown/editor/MarkdownView.h"
#include "platform/testing/fakes.h"
#include "platform/testing/robot.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "support/application.h"
#include "support/folder.h"
#include "support/marked_text.h"
#include "support/random_text.h"
#include "support/text_alone.h"

#include <QAccessible>
#include <QDragEnterEvent>
#include <QFile>

#include <gtest/gtest.h>

namespace qorv {
namespace {

using test::anchorMark;
using test::headMark;
using test::Random;
using test::upTo;
using Kind = MarkdownDocument::Kind;

// The tests drive a real window as a user does: a document with signs for caret and selection goes
// in through edit(), keys and mouse go through the window by way of robot, and marked() or text()
// reads the outcome from the session, not from the view. GoogleTest builds a new fixture for each
// test, but within one test the window and the clipboard are shared by all its cases.
class MarkdownEditing : public testing::Test {
   protected:
    // The order matters: widgets need the application object, and clipboard and animation are
    // replaced before the first widget could use the real ones.
    MarkdownEditing() {
        test::application();
        qorv::fakes().clipboard = std::make_shared<QMimeData>();
        qorv::fakes().animation = false;
        qorv::fakes().beep = [this] { beeps++; };
        window = std::make_unique<Window>(Window::Options{.size = {700, 500}, .leastSize = {100, 100}});
        window->setContent(pane = new MarkdownView);
        view = pane->text;
        window->bringForward();
        // The view has the 500 of the window's height only once it has been laid out, and keys go
        // where the focus is. Tests that click at a computed place or press keys rely on both
        // being settled here.
        test::waitFor([&] { return window->isActiveWindow() && view->height() == 500; });
        giveFocus(view);
    }

    std::shared_ptr<EditorSession> sessionOf(const QStringList& lines) {
        return EditorSession::open(test::textAlone(lines), Location::folder("/"), "a.md", false);
    }
    // Takes the signs for caret and anchor out of the string, opens a new session with the rest
    // and sets the selection from them. Tests that want no caret call sessionOf() and show()
    // themselves instead.
    void edit(const QString& marked) {
        const test::MarkedText text(marked);
        session = sessionOf(text.lines);
        view->show(session->document->right, session, false);
        view->select(text.anchor, text.head);
    }
    QString text() const { return session->lines().join(u'\n'); }
    // Needs a selection: the optional is read without asking, so before a caret has been placed
    // only text() may be used.
    QString marked() const {
        const auto [anchor, head] = *session->selection;
        return test::marked(session->lines(), anchor, head);
    }
    // Keys are separated by blanks, so a blank itself has to be written as Space. A part that
    // begins with a quotation mark is typed, the others are pressed: with '↩ "- Space "b' Return
    // is pressed, "-" typed, Space pressed and "b" typed. A quotation mark that stands alone is
    // pressed as a key.
    void press(const QString& keys) {
        for (const QString& each : keys.split(u' ')) {
            each.size() > 1 && each[0] == u'"' ? robot::type(window.get(), each.mid(1)) : robot::press(window.get(), each);
        }
    }

    FakesScope fakes;
    std::unique_ptr<Window> window;
    MarkdownView* pane = nullptr;
    MarkdownTextView* view = nullptr;
    std::shared_ptr<EditorSession> session;
    int beeps = 0;
};

// A quotation mark types what follows it.
TEST_F(MarkdownEditing, KeysKnowListsTablesAndMarks) {
    // A row holds the text before, the keys and the text after. In the texts ‸ is the head of the
    // selection, where the caret stands, and ‹ is the anchor, written only when it differs from
    // the head. So '|a‸|b|' becomes '|a‹|‸b|' with ⇧→, and the Delete that follows changes
    // nothing, as the pipe stays. The texts are the source and not what is shown, so hidden marks
    // stand in them as well.
    const std::tuple<const char16_t*, const char16_t*, const char16_t*> cases[] = {
        // Lists and quotes go on, and end on an empty line.
        {u"- one‸", u"↩", u"- one\n- ‸"},
        {u"- one\n- ‸", u"↩", u"- one\n\n‸"},
        {u"3) one‸", u"↩", u"3) one\n4) ‸"},
        {u"- [x] done‸", u"↩", u"- [x] done\n- [ ] ‸"},
        {u"- on‸e", u"↩", u"- on\n- ‸e"},
        {u"1. a\n   - b\n   - ‸", u"↩", u"1. a\n   - b\n2. ‸"},
        {u"> - a‸", u"↩", u"> - a\n> - ‸"},
        {u"x\n\n1. > a‸", u"↩ ↩ ↩ \"b", u"x\n\n1. > a\n\n2. b‸"},
        {u"x\n\n- > a\n  - ‸", u"↩", u"x\n\n- > a\n- ‸"},
        {u"- ‸", u"⇧↩", u"- \n- ‸"},
        {u"- a‸", u"↩ ⌫ ⇧↩ \"b", u"- a\n\n  b‸"},
        {u"word‸", u"↩", u"word\n‸"},
        {u"‸one  \ntwo", u"↘ \"s Space Space Space \"x", u"ones   x‸  \ntwo"},
        {u"one‸\ntwo", u"Space Space \"x", u"one  x‸\ntwo"},
        {u"## ‸Head", u"↩", u"\n## ‸Head"},
        {u"Head‸\n===", u"↩ \"a", u"Head\n===\na‸"},
        // An empty item is one, though the notation would make a heading of the line above it.
        {u"- a‸", u"↩ ⇥ ↩ \"b", u"- a\n- b‸"},
        {u"1. a‸", u"↩ ⇥ ⇧⇥ \"b", u"1. a\n2. b‸"},
        {u"a‸", u"↩ \"- Space ⌫ \"b", u"a\nb‸"},
        // Marked words keep their marks on both sides of a break, which stands outside of them at their ends.
        {u"- a‸", u"Space ⌘B \"b ↩ \"c", u"- a **b**\n- c‸"},
        {u"- a [**b‸c**](d) e", u"↩ \"x", u"- a [**b**](d)\n- [**x‸c**](d) e"},
        {u"a **b ‸c** d", u"↩", u"a **b \n‸c** d"},
        {u"> a **b‸c** d", u"↩ ↩", u"> a **b**\n> \n> **‸c** d"},
        // Another mark takes the place of one that a key has written.
        {u"1. a‸", u"↩ ⇥ \"- Space \"b", u"1. a\n   - b‸"},
        {u"- a‸", u"↩ \"- Space \"b", u"- a\n- b‸"},
        {u"- a‸", u"↩ \"1986. Space \"b", u"- a\n- 1986. b‸"},
        {u"‸", u"\"1. Space \"- Space \"b", u"1. - b‸"},
        {u"- a‸", u"↩ Space Space \"- Space \"b", u"- a\n  - b‸"},
        {u"- a‸", u"↩ Space Space Space Space \"* Space \"b", u"- a\n    * b‸"},
        {u"- a‸", u"↩ Space \"b Space \"- Space", u"- a\n-  b - ‸"},
        {u"- a‸", u"↩ \"## Space \"b", u"- a\n## b‸"},
        {u"> a‸", u"↩ \"> Space \"b ↩ \"## Space \"c", u"> a\n> b\n> ## c‸"},
        {u"‸", u"\"> Space \"> Space \"b", u"> > b‸"},
        // Marks go by Backspace, one after another.
        {u"- [ ] ‸task", u"⌫", u"- ‸task"},
        {u"- [ ] ‸task", u"⌫ ⌫", u"‸task"},
        {u"- a\n  ‸b", u"⌫", u"- a‸b"},
        {u"> ‸a", u"⌫", u"‸a"},
        // A paragraph of several lines leaves its quote or item as a whole, and further lines only join the one above.
        {u"x\n\n> ‸first\n> second", u"⌫", u"x\n\n‸first\nsecond"},
        {u"> [!NOTE]\n> ‸a\n> b", u"⌫", u"> [!NOTE]\n\n‸a\nb"},
        {u"> ‸a\nb\n> c\n>\n> d", u"⌫", u"‸a\nb\nc\n>\n> d"},
        {u"> > ‸a\n> > b\n> c", u"⌫", u"> ‸a\n> b\n> c"},
        {u"> a\n> ‸b", u"⌫", u"> a‸b"},
        {u"> ‸a\n> ===\n> b", u"⌫", u"‸a\n===\n> b"},
        {u"> ‸a\n> b\n| c |\n|---|", u"⌫", u"‸a\nb\n| c |\n|---|"},
        {u"x\n\n> ‸a\n$$\nb\n$$", u"⌫", u"x\n\n‸a\n$$\nb\n$$"},
        {u"- ‸a\n  b\nc", u"⌫", u"‸a\nb\nc"},
        {u"- x\n- ‸a\n  b", u"⌫", u"- x\n  ‸a\n  b"},
        {u"10. ‸a\n    b\n\n    c", u"⌫", u"‸a\nb\n\nc"},
        {u"> ```‸\n> a\n> ```", u"↖ ⌫", u"‸```\na\n```"},
        {u"    a\n\n    ‸b", u"⌫", u"    a\n\n‸b"},
        {u"- \n\n      ‸a", u"⌫ ⌫ ⌫", u"- ‸a"},
        {u"    a‸\nb", u"⌦", u"    a\n‸b"},
        // Items move with what belongs to them.
        {u"- a\n- b‸\n  - c", u"⇥", u"- a\n  - b‸\n    - c"},
        {u"- a\n- b‸\n  ```\n  c\n\n  d\n  ```\n- e", u"⇥", u"- a\n  - b‸\n    ```\n    c\n\n    d\n    ```\n- e"},
        {u"*   a\n*   b‸", u"⇥", u"*   a\n    *   b‸"},
        {u"10. a\n11. b‸\n    c", u"⇥", u"10. a\n    1. b‸\n       c"},
        {u"1. a\n   1. b\n2. c‸", u"⇥", u"1. a\n   1. b\n   2. c‸"},
        {u"9. a\n   1. b‸\n      c", u"⇧⇥", u"9. a\n10. b‸\n    c"},
        {u"1. a\n1. b‸", u"↩", u"1. a\n1. b\n1. ‸"},
        {u"- a\n  - b‸\n    c", u"⇧⇥", u"- a\n- b‸\n  c"},
        {u"- a‸", u"⇥", u"- a‸"},
        // Code.
        {u"```\na‸\n```", u"↓ \"bc", u"```\na\n```\nbc‸"},
        {u"> ```\n> a\n> ```‸\n> c", u"\"b", u"> ```\n> a\n> ```\n> b‸\n> c"},
        {u"```cpp‸", u"↩", u"```cpp\n‸\n```"},
        {u"```cpp‸", u"↩ \"a ↩ \"``` ↩ \"b", u"```cpp\na\n```\nb‸"},
        {u"> ~~~\n> ~~‸\n> ~~~\n> b", u"\"~", u"> ~~~\n> ~~~‸\n> b"},
        {u"```\n``‸\na\n```", u"\"`", u"```\n```‸\na\n```"},
        {u"```\n  a‸\n```", u"↩", u"```\n  a\n  ‸\n```"},
        {u"- ```c\n  if (a) {‸\n  ```", u"↩ \"b; ↩ \"}", u"- ```c\n  if (a) {\n      b;\n  }‸\n  ```"},
        {u"- ```js\n  {\n    b;\n  ‸\n  ```", u"\"}", u"- ```js\n  {\n    b;\n  }‸\n  ```"},
        {u"> ```js\n> {\n>   b;‸\n> ```", u"↩ \"}", u"> ```js\n> {\n>   b;\n> }‸\n> ```"},
        {u"> ```js\n>   f({‸})\n> ```", u"↩ \"a", u"> ```js\n>   f({\n>     a‸\n>   })\n> ```"},
        {u"```\n‹a\nb‸\n```", u"⇥", u"```\n    ‹a\n    b‸\n```"},
        {u"```\n      a‸\n```", u"⇧⇥", u"```\n  a‸\n```"},
        {u"a‹b‸c", u"⌘C → ⌘V", u"abb‸c"},
        // Emphasis.
        {u"a ‹word‸", u"⌘B", u"a **‹word‸**"},
        {u"a **‹word‸**", u"⌘B", u"a ‹word‸"},
        {u"a **word‸** b", u"⌘B", u"a **word**‸ b"},
        {u"a *‸*", u"⌘I", u"a ‸"},
        {u"a‸", u"Space ⌘I \"b ⌘I Space \"c", u"a *b* c‸"},
        {u"- ‹one\n- two‸ ", u"⌘B", u"- **‹one**\n- **two‸** "},
        {u"‹one\n\n```\ncode\n```\n\ntwo‸", u"⌘B ⌘B", u"‹one\n\n```\ncode\n```\n\ntwo‸"},
        {u"> ‹a **b** c\n> d‸", u"⌘B", u"> **‹a b c\n> d‸**"},
        {u"a ‹b [c‸d](e) f", u"⌘I", u"a *‹b [c‸d](e)* f"},
        {u"| ‹a | b‸ |\n|---|---|", u"⌘B", u"| **‹a** | **b‸** |\n|---|---|"},
        {u"a‹(b)‸c", u"⌘B ⌘B", u"a‹(b)‸c"},
        {u"a ‹word‸", u"\"_", u"a _‹word‸_"},
        {u"‹a\nb‸", u"\"_", u"_‸"},
        // The caret passes over marks that are not shown.
        {u"a\n- ‸b", u"←", u"a‸\n- b"},
        {u"a‸\n- b", u"→", u"a\n- ‸b"},
        {u"- a‸\n- b", u"↓", u"- a\n- b‸"},
        {u"- ab‸", u"↖", u"- ‸ab"},
        {u"## a‸b", u"↖ \"x", u"## x‸ab"},
        {u"## ‸a", u"← ← ↖", u"## ‸a"},
        {u"# a\n\nb‸", u"⌘↖ \"x", u"# x‸a\n\nb"},
        {u"# a‸", u"⌘↖ ↑ \"x", u"# x‸a"},
        {u"b‸\n# a", u"→ \"x", u"b\n# x‸a"},
        {u"b\n\n# a‸", u"⌘↑ \"x", u"b\n\n# x‸a"},
        {u"b\n- c\n# a‸", u"⌘↑ ⌘↑ \"x", u"b\n- x‸c\n# a"},
        {u"a‸ ![b](c)", u"→ → \"x", u"a ![x‸b](c)"},
        {u"a ![‸b](c)", u"← \"x", u"a x‸![b](c)"},
        // Each line is a row.
        {u"x\n\none\ntwo\nthree\n\n‸b", u"↑ ↑", u"x\n\none\ntwo\n‸three\n\nb"},
        // Whole lines are selected with their marks.
        {u"‸a\n\n- b\n- c", u"⇧↓ ⇧↓ ⇧↓ ⌘X", u"‸- c"},
        {u"- a\n- b\n\n‸c", u"⇧↑ ⇧↑ ⌘X", u"- a\n\n‸c"},
        {u"‸a\n- b", u"⇧↓ ⌘X \"x", u"- x‸b"},
        {u"‸a\n- b", u"⇧↓ ⌘X ⌘V", u"a\n‸- b"},
        {u"- ‸a\n- b\n- c", u"⇧↓ ⌘X", u"‸- b\n- c"},
        {u"x‸x\n- a\n- b", u"⇧↓ ↖ ⌫", u"xx\n‸a\n- b"},
        {u"# A\n\n‸## B\n\nb\n\n# C", u"⇧↓ ⇧↓ ⇧↓ ⇧↓ ⌘X ↘ ↩ ⌘V", u"# A\n\n# C\n## B\n\nb\n\n‸"},
        {u"- ‸a\n- bc\n- d", u"⇧↓ ⇧→ ⌫", u"- ‸c\n- d"},
        {u"- ‸a\n- b\n- c", u"⇧↓ ⇧↓ ⇧← \"x", u"- x‸\n- c"},
        // Items that come into a list take its place, rows go to a table.
        {u"- ‸a\n- b\n  - c", u"⇧↓ ⌘X ↓ ↖ ⌘V", u"- b\n  - a\n  - ‸c"},
        {u"- ‸a\n- b\n- c", u"⇧↓ ⌘X ↓ ↘ ↩ ⌘V", u"- b\n- c\n- a‸"},
        {u"> - ‸a\n> - b\n\n1. c", u"⇧↓ ⌘C ↓ ↓ ↖ ⌘V", u"> - a\n> - b\n\n- a\n1. ‸c"},
        {u"- ‸a\n- b\n  - c\n\nx", u"⇧↓ ⌘X ↓ ↘ ⌘V", u"- b\n  - c\n  - a‸\n\nx"},
        {u"| a |\n|---|\n| ‸b |\n| c |\n| d |", u"⇧↓ ⌘X ↓ ⌘V", u"| a |\n|---|\n| c |\n| b |‸\n| d |"},
        {u"| a |\n|---|\n| ‸b |\n| c |", u"⇧↓ ⌘X ⌘↘ ⌘V", u"| a |\n|---|\n| c |\n| b |‸"},
        {u"- a\n- ‸", u"⇥ \"b", u"- a\n  - b‸"},
        {u"| a |\n|---|\n| ‸b |\n| c |", u"⇧↓ ⌘X \"x", u"| a |\n|---|\n| x‸c |"},
        {u"| a |\n|---|\n| ‸b |\n| c |\n| d |", u"⇧↓ ⌘X ↓ ⌫ \"x", u"| a |\n|---|\n| c |\n| x‸d |"},
        {u"> ‸a\n>\n> b\n>\n> c", u"⇧↓ ⇧↓ ⌘X ↓ ↓ ↖ ⌘V", u"> b\n>\n> a\n>\n> ‸c"},
        {u"‸```\na\n```\n- b", u"⇧↓ ⇧↓ ⇧↓ ⌘X ⌘↘ ⌘V", u"- b\n  ```\n  a\n  ```‸"},
        {u"‸a\n- b\n- c", u"⇧↓ ⌘X ↓ ↖ ⌘V", u"- b\na\n- ‸c"},
        // Code in items keeps their indentation, and only there.
        {u"1. a:‸", u"↩ ⌫ \"```sh ↩ \"make ↩ \"``` ↩ ↩ \"b", u"1. a:\n   ```sh\n   make\n   ```\n2. b‸"},
        {u"- [ ] a‸", u"↩ ⌫ ⌫ \"b", u"- [ ] a\n  b‸"},
        {u"- a\n- ‸", u"⌫ ⌫", u"- a\n‸"},
        {u"- ```\n  ‸a\n  b\n  ```\n\nx", u"⇧↓ ⇧↘ ⌘C ⌘↘ ⌘V", u"- ```\n  a\n  b\n  ```\n\nxa\nb‸"},
        {u"- ```\n  a\n‸\n  b\n  ```", u"\"x ↩ \"y", u"- ```\n  a\n  x\n  y‸\n  b\n  ```"},
        {u"- ```\n  if a:\n    b‸\n  ```", u"↩ ⌫ \"c", u"- ```\n  if a:\n    b\n  c‸\n  ```"},
        {u"- $$‸", u"↩ \"x ↩ \"$$ ↩ \"y", u"- $$\n  x\n  $$\n  y‸"},
        {u"- | a |‸", u"↩ \"|---| ↩ \"|b|", u"- | a |\n  |---|\n  |b‸ |"},
        {u"a‸\nb", u"↩ \"``` ↩ Space Space \"c ↩ \"```", u"a\n```\n  c\n```‸\nb"},
        {u"- one\n\n  par‸\n- two", u"↩ ↩ \"x", u"- one\n\n  par\n- x‸\n- two"},
        {u"<table>\n  <tr>‸\n</table>", u"↩ \"a ↖ \"b", u"<table>\n  <tr>\nb‸  a\n</table>"},
        // A note between steps leaves them steps, be the empty line new or old.
        {u"1. a\n2. b‸\n3. c", u"↩ ↩ \"No ↩ \"te", u"1. a\n2. b\n\nNo\nte‸\n\n3. c"},
        {u"1. a\n\n‸\n2. b", u"\"2 Space \"x", u"1. a\n\n2 x‸\n\n2. b"},
        {u"1. a\n\n‸\n2. b", u"\"2. Space \"x", u"1. a\n\n2. x‸\n2. b"},
        {u"1. ‸a\n2. b", u"⌫", u"‸a\n\n2. b"},
        {u"> 1. ‸a\n> 2. b", u"⌫", u"> ‸a\n>\n> 2. b"},
        {u"a\n‸\nb", u"\"x", u"a\nx‸\nb"},
        {u"1. a\n\n‸\n2. b", u"\"xyz ⌘Z", u"1. a\n\n‸\n2. b"},
        // A letter that shows goes alone, be it a mark; hidden marks go when nothing is left between them.
        {u"a **b c** ‸d", u"⌘⌫", u"a **b** ‸d"},
        {u"a **b‸**", u"⌫", u"a ‸"},
        {u"10. ‸a b\n\n    c", u"⌘⌦", u"10. ‸b\n\n    c"},
        {u"- a‸ b", u"⌫ \"x", u"- x‸ b"},
        {u"- **a‸** b", u"⌫ \"x", u"- **x‸** b"},
        {u"a **b‸** c", u"⌫ \"x", u"a **x‸** c"},
        {u"a $x‸$ b", u"⌫ \"y", u"a $y‸$ b"},
        {u"**one t‸**", u"⌫ \"x", u"**one x‸**"},
        {u"**one t‸**", u"⌫ ⌫ ⌫ \"x", u"**onx‸**"},
        {u"a **b**‸", u"⌫", u"a **b*‸"},
        {u"a ‹b **c** ‸d", u"⌫", u"a ‸d"},
        {u"2*3 and 4*‸5", u"⌫", u"2*3 and 4‸5"},
        {u"_a_‸ b", u"⌦", u"_a_‸b"},
        {u"`a` *b* `c`‸", u"⌫", u"`a` *b* `c‸"},
        {u"R&D;‸ x", u"⌫", u"R&D‸ x"},
        {u"List<int>‸ x", u"⌫", u"List<int‸ x"},
        {u"a $x^2$‸", u"⌫", u"a $x^2‸"},
        {u"a &lt;‸", u"⌫", u"a &lt‸"},
        {u"~~a‸~~\n\nb", u"⌫", u"‸\n\nb"},
        {u"~~a‸~~\n\nb", u"⌫ \"x", u"~~x‸~~\n\nb"},
        // What is typed takes the place of a first word.
        {u"A‸ box", u"⌫ \"The", u"The‸ box"},
        {u"- A‸ box\n  - c", u"⌫ \"The", u"- The‸ box\n  - c"},
        {u"x\n- A‸ box", u"⌫ ⌫", u"x\n‸box"},
        {u"a‸", u"Space \"![b](c) ⌫", u"a ![b](c‸"},
        {u"[ab](c)‸", u"⌫ \"x", u"[ab](cx‸"},
        {u"a ![b](c)‸", u"⌫", u"a ‸"},
        {u"a ![b](c)‸ d", u"⌘⌫", u"a ‸ d"},
        {u"a ‹b\n\n1. c\n   d ‸e\n\n   f\n2. g", u"⌫", u"a ‸\n1. e\n\n   f\n2. g"},
        {u"a [![b](c‹.png)](d) e\n\nf ‸g", u"⌫", u"a ‸g"},
        {u"[a](bc‸)", u"⌫", u"[a](b‸)"},
        {u"a ‹b\n\n```js‸\nc\nd", u"⌫", u"a ‸\nc\nd"},
        {u"a\n\n‹b\n```js\n‸", u"⌫", u"a\n\n‸"},
        {u"a ‹b\n\n<div>‸\nc\n</div>", u"\"x", u"a x‸\nc\n</div>"},
        // Where the source shows, a letter is one.
        {u"![abc‸](d.png)", u"⌫", u"![ab‸](d.png)"},
        {u"![a](bc‸d.png)", u"⌦", u"![a](bc‸.png)"},
        {u"a <!-- bc‸ --> d", u"⌫", u"a <!-- b‸ --> d"},
        {u"a <br‸> b", u"⌫", u"a <b‸> b"},
        {u"<div>\n<p>a</p>‸\n</div>", u"⌫", u"<div>\n<p>a</p‸\n</div>"},
        {u"a **‹b** c‸ d", u"\"x", u"a **x‸** d"},
        {u"a ‹b **c‸ d** e", u"⌘X ⌘V", u"a b **c‸ d** e"},
        {u"a ‹b **c‸ d** e", u"⌫ \"x", u"a x‸ **d** e"},
        {u"a ‹b **c‸ d** e", u"⌘C ↘ ⌘V", u"a b **c d** eb **c**‸"},
        // Marks around nothing go, and a blank at their edge moves out, also where they show.
        {u"**Very ‹important‸** news.", u"⌫", u"**Very** ‸ news."},
        {u"**‹Very‸ important** news.", u"⌦", u"‸ **important** news."},
        {u"**‹Note‸**\n\na", u"⌫", u"‸\n\na"},
        {u"`‹code‸` here", u"⌫", u"‸ here"},
        {u"[‹link‸](http://a.org) there", u"⌫", u"‸ there"},
        {u"<kbd>‹A‸</kbd> or", u"⌫", u"‸ or"},
        {u"a ~~**b‸**~~ c", u"⌫", u"a ‸ c"},
        {u"$a + ‹b‸$", u"⌫", u"$a +$ ‸"},
        {u"**Very ‹important**‸ news.", u"⌫", u"**Very** ‸ news."},
        {u"**one two‸** c", u"⌫ ⌫ ⌫", u"**one** ‸ c"},
        {u"**one two‸** c", u"⌫ ⌫ ⌫ ⌫ ⌫", u"**on‸** c"},
        {u"a **‸one two** c", u"⌦ ⌦ ⌦ ⌦ ⌦", u"a **‸wo** c"},
        {u"a **b‸** c", u"⌫ ⌫ ⌘Z", u"a **b‸** c"},
        {u"a | b\n--|--\n1 | **2‸**", u"⌫ \"x", u"a | b\n--|--\n1 | x‸ |"},
        // A paragraph joins the item or quote above it.
        {u"- a\n\n‸b\nc", u"⌫", u"- a\n‸b\nc"},
        {u"- a\n\n‸b", u"⌫ ⌫", u"- a‸b"},
        {u"- a‸\n\nb", u"⌦", u"- a‸\nb"},
        {u"> - a\n>\n> ‸b", u"⌫ ⌫", u"> - a\n> ‸b"},
        {u"> a\n\n‸b", u"⌫ ⌫", u"> a‸b"},
        {u"- \n‸a", u"⌫", u"- ‸a"},
        {u"- \n‸a **b**", u"⌫", u"- ‸a **b**"},
        {u"- \n‸a\n\n- [ ] b", u"⌫", u"- ‸a\n\n- [ ] b"},
        {u"- \n‸a\n\nb\n===", u"⌫", u"- ‸a\n\nb\n==="},
        {u"```\na\n```\n\n‸b\n\n# c", u"⌫ ⌫", u"```\na‸\n```\nb\n\n# c"},
        {u"```\na‸\n```\nb", u"⌦", u"```\na‸\n```\nb"},
        {u"```‸\na\n```\nb", u"⌫", u"‸a\nb"},
        {u"a\n  - b‸", u"⌫ \"c", u"a\n  - c‸"},
        {u"# ‸a\nb", u"⌫", u"‸a\nb"},
        {u"#‸ a", u"⌦", u"#‸a"},
        {u"##‸ a", u"⌫", u"#‸ a"},
        {u"- a\n- b‸\nc\n---\nd", u"⌫", u"- a\n- ‸\nc\n\n---\nd"},
        {u"- b‸\nc\n===\nd\n---\ne", u"⌫", u"- ‸\nc\n\n===\nd\n\n---\ne"},
        {u"1. a\n   - b‸\nc\n---", u"⌫", u"1. a\n\n   - ‸\nc\n\n---"},
        {u"a\n\n‹b\n\n    c *‸d*", u"⌫", u"a\n\n    ‸d*"},
        {u"a\n\n**‸*\n\nb", u"⌫", u"a\n\n*‸*\n\nb"},
        {u"| a |\n|---|\n| b‸ |\n1. c", u"⌘X", u"| a |\n|---|\n1. ‸c"},
        {u"1. a\n‸2. b", u"⌦", u"1. a\n2. ‸"},
        {u"- a\n- b‸\n\nc", u"⌘⌫ ⌘⌫ ⌘⌫", u"- a\n‸\n\nc"},
        // Delete joins the next line without its marks.
        {u"- [ ] a‸\n- [ ] b", u"⌦", u"- [ ] a‸b"},
        {u"> a‸\n> ## b", u"⌦", u"> a‸b"},
        {u"a\n‸\n## b", u"⌦", u"a\n‸## b"},
        {u"a‸\n\n---\n\nb", u"⌦", u"a‸\n\nb"},
        // Nothing joins a table: the caret goes there.
        {u"| a |\n|---|\n\n‸b", u"⌫", u"| a‸ |\n|---|\n\nb"},
        {u"| a |\n|---|\n‸\nb", u"⌫ ⌦", u"| a‸ |\n|---|\n\nb"},
        {u"| a |\n|---|\n\n‸\nb", u"⌫ ⌫", u"| a‸ |\n|---|\n\nb"},
        // Table cells.
        {u"|a‸|b|\n|-|-|\n|c|d|", u"⇥", u"|a|b‸|\n|-|-|\n|c|d|"},
        {u"|a|b‸|\n|-|-|\n|c|d|", u"⇥", u"|a|b|\n|-|-|\n|c‸|d|"},
        {u"|a|b|\n|-|-|\n|c‸|d|", u"⇧⇥", u"|a|b‸|\n|-|-|\n|c|d|"},
        {u"| a‸ | b |\n|---|---|", u"\"x", u"| ax‸ | b |\n|---|---|"},
        {u"| `a‸ |\n|---|", u"\"|", u"| `a\\|‸ |\n|---|"},
        {u"| ‸a |\n|---|", u"\"|", u"| \\|‸a |\n|---|"},
        {u"|a‸|b|\n|-|-|", u"⇧→ ⌦", u"|a‹|‸b|\n|-|-|"},
        {u"|a|‸\n|-|", u"\"x", u"|ax‸|\n|-|"},
        // A short row has all cells of the head; the first letter writes them.
        {u"| a | b |\n|---|---|\n| c‸", u"⇥ \"d", u"| a | b |\n|---|---|\n| c | d‸ |"},
        {u"| a | b | c |\n|---|---|---|\n| d‸ |\n| e |", u"⇥ ⇥ \"x", u"| a | b | c |\n|---|---|---|\n| d |  | x‸ |\n| e |"},
        {u"| a | b | c |\n|---|---|---|\n| d‸ |\n| e |", u"⇥ ⇥ ⇥ ⌫ \"x", u"| a | b | c |\n|---|---|---|\n| d |\n| x‸ |"},
        {u"| a | b |\n|---|---|\n| c‸ |", u"→ ←", u"| a | b |\n|---|---|\n| c‸ |"},
        {u"a | b\n--|--\nc‸", u"⇥ \"d", u"a | b\n--|--\nc | d‸ |"},
        {u"| a | b |\n|---|---|\n| c‸ |", u"⇥ ⌘B \"d", u"| a | b |\n|---|---|\n| c | **d‸** |"},
        {u"| a | b |\n|---|---|\n| c‸ |", u"⇥ \"de ⌘Z", u"| a | b |\n|---|---|\n| c |‸"},
        {u"| a | b |\n|---|---|\n| c‸ ||", u"⇥ \"de ⌘Z", u"| a | b |\n|---|---|\n| c |‸|"},
        // What is left of a row may be none.
        {u"| a |\n|---|\n| b |\n‸x- c", u"⌦", u"| a |\n|---|\n| b |\n‸- c"},
        // One can write a table as in any other editor.
        {u"| a | b |\n|---|---|‸", u"↩ \"|c|d| ↩ \"|e|f| ↩ ↩ \"text", u"| a | b |\n|---|---|\n|c | d |\n| e | f |\n\ntext‸"},
        {u"| a | b   | c |\n|---|-----|---|‸", u"↩ \"| Space \"d Space \"| Space \"e Space Space Space \"| Space \"f Space \"|",
         u"| a | b   | c |\n|---|-----|---|\n| d | e   | f ‸|"},
        {u"a | b\n--|--‸", u"↩ \"c Space \"| Space \"d", u"a | b\n--|--\nc | d‸ |"},
        {u"a | b\n--|--\nc | d‸", u"↩ \"e Space \"| Space \"f", u"a | b\n--|--\nc | d\n| e | f‸ |"},
        {u"| a |\n|---|\n| b |\n‸\ntext", u"\"x", u"| a |\n|---|\n| b |\n\nx‸\ntext"},
        {u"| a |\n|---|\n| b |\n‸", u"\"|c", u"| a |\n|---|\n| b |\n|c‸"},
        {u"| a | b |\n|---|---|\n| c‸ | d |", u"\"|x", u"| a | b |\n|---|---|\n| c\\|x‸ | d |"},
        {u"| a |\n|---|\n| c‸ |", u"\"| Space \"x", u"| a |\n|---|\n| c\\| x‸ |"},
        {u"| a |\n|---|\n| c‸ |", u"\"| ← → \"x", u"| a |\n|---|\n| cx‸ |"},
        {u"| a |\n|---|\n| c |‸\n\nd", u"\"x", u"| a |\n|---|\n| cx‸ |\n\nd"},
        {u"| abcd |\n|---|\n| e‸    |", u"\"fg ⌘Z", u"| abcd |\n|---|\n| e‸    |"},
        {u"| abcd |\n|---|\n| e‸ |", u"↩ \"| Space \"f Space \"|", u"| abcd |\n|---|\n| e |\n| f ‸|"},
        {u"| a |\n|---|\n|‸|", u"←", u"| a‸ |\n|---|\n||"},
        {u"| a‸ | b |\n|---|---|", u"→ ⌫", u"| a | ‸b |\n|---|---|"},
        {u"| a |\n|---|\n| ‸b |", u"⌫", u"| a |\n|---|\n| ‸b |"},
        {u"x\n| a | b |\n|---|---|\n| c‸ | d |\n\ny", u"↑ ↑", u"x‸\n| a | b |\n|---|---|\n| c | d |\n\ny"},
        // What is lined up stays so, and a slip that is taken back at once leaves no trace.
        {u"| abcd |\n|---|\n| e‸    |", u"\"fghi ⌫ ⌫ ⌫ ⌫", u"| abcd |\n|---|\n| e‸    |"},
        {u"| abcd |\n|---|\n| efg‸  |", u"⌫ ⌫ \"x", u"| abcd |\n|---|\n| ex‸   |"},
        {u"| a |\n|---|\n| efg‸  |", u"\"x ⌫", u"| a |\n|---|\n| efg‸  |"},
        {u"| abcd |\n|---|\n| efg‸  |", u"⌫ ⌫ ⌘Z", u"| abcd |\n|---|\n| efg‸  |"},
        {u"| 名字 | b |\n|---|---|\n| a‸b   | c |", u"\"中x ⌘Z \"x", u"| 名字 | b |\n|---|---|\n| ax‸b  | c |"},
        {u"| abcd |\n|---|\n| ‹efg‸  |", u"\"x", u"| abcd |\n|---|\n| x‸    |"},
        {u"| abcd | efgh |\n|---|---|\n| x    | y‸    |", u"⇥ \"abcdef ⇥ \"g",
         u"| abcd   | efgh |\n|---|---|\n| x      | y    |\n| abcdef | g‸    |"},
        {u"| ab | c |\n|---|---|\n| longer | d‸ |", u"⇥ \"abc ⇥ \"efg", u"| ab | c |\n|---|---|\n| longer | d |\n| abc | efg‸ |"},
        {u"| abcd |\n|---|\n| **e‸**|", u"⌫ \"x", u"| abcd |\n|---|\n| **x‸**|"},
        {u"| a  | b |\n|----|:-:|\n| cd | e |\n| f‸  | g |", u"\"ghi ⇥",
         u"| a    | b |\n|------|:-:|\n| cd   | e |\n| fghi | g‸ |"},
        // An emptied cell stays one, and a pipe in it is one sign with its backslash.
        {u"a | b\n--|--\n1‸ | 2", u"⌫ \"x", u"a | b\n--|--\nx‸ | 2"},
        {u"a | b\n--|--\n1 | 2‸", u"⌫ \"x", u"a | b\n--|--\n1 | x‸ |"},
        {u"| a\\|‸ |\n|---|", u"⌫", u"| a‸ |\n|---|"},
        {u"| a\\|‸ |\n|---|", u"← \"x", u"| ax‸\\| |\n|---|"},
        {u"- | a | b |‸", u"↩ \"|---|---| ↩ \"| Space \"c Space \"| Space \"1 Space \"|",
         u"- | a | b |\n  |---|---|\n  | c | 1 ‸|"},
        {u"- | Part | Use |‸", u"↩ \"|---|---| ↩ \"| Space \"c Space \"| Space \"1 Space \"| ↩ ↩ \"x",
         u"- | Part | Use |\n  |---|---|\n  | c | 1 |\n\n  x‸"},
        {u"| Part | Use |\n|---|---|‸", u"↩ \"| Space \"c Space \"| Space \"1 Space \"|",
         u"| Part | Use |\n|---|---|\n| c | 1 ‸|"},
        {u"| a | b |\n|---|---|‸", u"↩ \"| Space \"c Space \"| Space \"1 Space \"|", u"| a | b |\n|---|---|\n| c | 1 ‸|"},
        // Somebody writes over a sign of a fence.
        {u"$$\ny\n$‹$‸", u"\"x", u"y\nx‸"},
        {u"> `‹`‸`\n> a\n> ```", u"\"x", u"> x‸\n> a"},
        {u"> ```\n> a\n> b\n> ``‸`", u"⌫", u"> ‸a\n> b"},
        // Steps of words go by what is shown, as the deletions do.
        {u"Alpha‸ **gamma delta** end", u"⌘→", u"Alpha **gamma‸ delta** end"},
        {u"Alpha **gamma delta‸** end", u"⌘→", u"Alpha **gamma delta**‸ end"},
        {u"See [the page](x.org) now‸", u"⌘← ⌘←", u"See [the ‸page](x.org) now"},
        {u"| a‸ **b c** d |\n|---|", u"⌘→ ⌘→", u"| a **b‸ c** d |\n|---|"},
        {u"| a | **b‸** | c |\n|---|---|---|", u"⌘→ ⌘→", u"| a | **b** | ‸c |\n|---|---|---|"},
        {u"| a **b c** d‸ |\n|---|", u"⇧⌘← ⇧⌘← ⇧⌘←", u"| a **b ‸c** d‹ |\n|---|"},
        {u"| a ‸b | **c** d |\n|---|---|", u"⇧⌘→ ⇧⌘→ ⇧⌘→ ⇧⌘→", u"| a ‹b | **c‸** d |\n|---|---|"},
        {u"| a         |\n|-----------|\n| b **c‸** d |", u"⌘⌫", u"| a         |\n|-----------|\n| b ‸ d      |"},
        {u"| a ‹b **c‸ d** |\n|---|", u"⌦", u"| a ‸ **d** |\n|---|"},
        // A selection has all of a drawing or nothing.
        {u"ab‸c\n\n$$\nx\n$$\n\nxyz", u"⇧↓ ⇧↓", u"ab‹c\n\n$$\nx\n$$‸\n\nxyz"},
        {u"ab‸c\n\n$$\nx\n$$\n\nxyz", u"⇧↓ ⇧↓ ⇧↑", u"ab‹c\n\n‸$$\nx\n$$\n\nxyz"},
        {u"ab‸c\n\n$$\nx\n$$\n\nxyz", u"⇧↓ ⇧↓ ⇧↑ ⇧↑", u"ab‹c\n‸\n$$\nx\n$$\n\nxyz"},
        {u"ab‸c\n\n$$\nx\n$$\n\nxyz", u"⇧↓ ⇧↓ ⇧↓ ⇧↓ ⌫", u"ab‸z"},
        {u"abc\n\n$$\nx\n$$\n\nxy‸z", u"⇧↑ ⇧↑", u"abc\n\n‸$$\nx\n$$\n\nxy‹z"},
        {u"abc\n\n$$\nx\n$$\n\nxy‸z", u"⇧↑ ⇧↑ ⇧↓", u"abc\n\n$$\nx\n$$‸\n\nxy‹z"},
        {u"abc\n\n$$\nx‸\n$$\n\nxyz", u"⇧↓ ⇧↓", u"abc\n\n‹$$\nx\n$$\n‸\nxyz"},
        // An arrow changes no text; the first letter behind a table brings its line along.
        {u"| a |\n|---|\n| b‸ |", u"↓", u"| a |\n|---|\n| b‸ |"},
        {u"| a |\n|---|\n| b‸ |", u"↓ \"xy", u"| a |\n|---|\n| b |\n\nxy‸"},
        {u"| a‸ |\n|---|", u"→ \"x", u"| a |\n|---|\n\nx‸"},
        {u"| a |\n|---|\n| bcd |‸", u"⌫ ⌫", u"| a |\n|---|\n| b‸ |"},
        {u"| a |\n|---|\n| b cd |‸", u"⌘⌫", u"| a |\n|---|\n| b ‸ |"},
        {u"|‸a|\n|-|\n\nb", u"↑ ⌘↘ \"x", u"|a|\n|-|\n\nbx‸"},
        {u"b\n\n|a|\n|-|\n|‸c|", u"↓ ⌘↖ \"x", u"x‸b\n\n|a|\n|-|\n|c|"},
        {u"| a |\n|---|\n| b‸ |", u"↓ \"xy ⌘Z", u"| a |\n|---|\n| b‸ |"},
        {u"| a |\n|---|\n| b‸ |", u"↓ ↑ \"x", u"| a |\n|---|\n| bx‸ |"},
    };
    // edit() opens a new session for every row, so no steps of undo are left from the row before.
    // The clipboard stays, and a row that pastes therefore copies or cuts first. EXPECT rather
    // than ASSERT lets the other rows run on after a failure.
    for (const auto& [before, keys, after] : cases) {
        SCOPED_TRACE(QString::fromUtf16(keys).toStdString() + " in " + QString::fromUtf16(before).toStdString());
        edit(QString::fromUtf16(before));
        press(QString::fromUtf16(keys));
        EXPECT_EQ(marked(), QString::fromUtf16(after));
    }
}

// Sections, items, rows and code keep their marks wherever they go.
TEST_F(MarkdownEditing, WhatIsCutOutAndPastedAtOnceIsThereAgain) {
    const QString document =
        "# Title\n\nSome text\nthat goes on\n\n## Part\n- a\n- b\n  - c\n\n    more\n- [x] d\n\n"
        "1. one\n   ```sh\n   make\n\n     test\n   ```\n2. two\n\n"
        "> quote\n> - in it\n\n| a | b |\n|---|---|\n| c | d |\n| e | f |\n\nlast";
    static const QStringList keys = {"⇧↓", "⇧↓", "⇧↑", "⇧→", "⇧←", "⇧↘", "⇧↖", "⇧⌘→", "⇧⌘←"};
    int tried = 0;
    for (unsigned seed = 1; seed <= 1000; ++seed) {
        Random random(seed);
        edit(document + headMark);
        view->placeCaretInLine(upTo(int(session->lines().size()) - 1, random));
        // Half of the runs start where the view puts the caret in the line, the others at the end
        // of the line or one step further. Then one to six keys extend the selection, in either
        // direction.
        if (upTo(1, random)) press(upTo(1, random) ? "↘" : "→");
        for (int count = 1 + upTo(5, random); count > 0; --count) press(keys[upTo(int(keys.size()) - 1, random)]);

        const QString selected = marked();
        // Keys may take each other back, as ⇧→ and ⇧← do; a run that ends without a selection is
        // not counted.
        if (session->selection->anchor == session->selection->head) continue;
        press("⌘X ⌘V");
        // Compares the whole source, so marks that the cut has lost or the paste has added show up
        // even where the view would look the same.
        ASSERT_EQ(text(), document) << selected.toStdString();
        ++tried;
    }
    // Guards against selections that come to nothing: more than half of the 1000 seeds have to
    // reach the comparison.
    EXPECT_GT(tried, 500);
}

TEST_F(MarkdownEditing, LinesStayLinesWhereverTheyComeIn) {
    // The rows hold the text before, the clipboard and the text after. Pasted lines take on what
    // surrounds them: when 'x', 'y' and '- z' come in behind '- a', the first goes on in the item,
    // the others get its two columns of indentation, and the blank lines between them stay empty.
    // A list pasted into the middle of 'word' splits it and gets a blank line on either side.
    const std::tuple<const char16_t*, const char16_t*, const char16_t*> cases[] = {
        {u"- a‸\n- b", u"x\n\ny\n\n- z", u"- ax\n\n  y\n\n  - z‸\n- b"},
        {u"> a ‸b", u"x\n\ny\n", u"> a x\n>\n> y\n> ‸b"},
        {u"See‹ this›", u"https://a.org", u"See [this](https://a.org)‸"},
        {u"wo‸rd", u"1. a\n2. b", u"wo\n\n1. a\n2. b‸\n\nrd"},
        {u"two ‸words", u"```sh\nls\n```", u"two\n\n```sh\nls\n```‸\n\nwords"},
        {u"- a ‸b\n- c", u"- x\n- y", u"- a\n- x\n- y‸\n- b\n- c"},
        {u"‸words", u"```sh\nls\n```", u"```sh\nls\n```\n‸words"},
        {u"- ‸words", u"```sh\nls\n```", u"```sh\nls\n```\n- ‸words"},
        {u"‸words", u"| a |\n|---|\n| b |", u"| a |\n|---|\n| b |\n\n‸words"},
        {u"wo‸rds", u"x\n\n```sh\nls\n```", u"wox\n\n```sh\nls\n```\n‸rds"},
        {u"a ‹b **c› d** e", u"x\ny", u"a x\ny‸ **d** e"},
        {u"a\n\n‹- b\n- c›\n- d", u"- x\n- y\n", u"a\n\n- x\n- y\n‸\n- d"},
    };
    for (const auto& [before, pasted, after] : cases) {
        SCOPED_TRACE(QString::fromUtf16(before).toStdString());
        qorv::fakes().clipboard->setText(QString::fromUtf16(pasted));
        edit(QString::fromUtf16(before).replace(u'›', headMark));
        press("⌘V");
        EXPECT_EQ(marked(), QString::fromUtf16(after));
    }
}

// A file is opened to be read: until somebody writes there is no caret.
TEST_F(MarkdownEditing, WritesWithoutACaretAtWhatIsInSight) {
    for (const bool composes : {false, true}) {
        // Unlike edit(), this sets no selection, so the first letter has to find its place by
        // itself.
        session = sessionOf({"# Title", "", "text"});
        view->show(session->document->right, session, false);
        giveFocus(view);
        if (composes) robot::compose("ni");
        else press("\"ni");
        // The text comes in behind the mark of the heading, at the first place that is shown. The
        // composed text is still unfinished here, yet it stands in the session already.
        EXPECT_EQ(marked(), u"# ni‸Title\n\ntext"_qs);
    }
}

TEST_F(MarkdownEditing, TheFirstRowShowsWithTheSpaceAboveIt) {
    edit(u"# ‸a"_qs + QString(u"\n\nb"_qs).repeated(40));
    // The corner moves up as the view scrolls down. Scrolling back just far enough to show the
    // first row would leave it higher than at the start; the comparison at the end asks for the
    // very same place, and so for the space above the row too.
    const QPointF corner = view->columnCorner();
    press("⌘↘");
    EXPECT_LT(view->columnCorner().y(), corner.y());
    press("⌘↖");
    EXPECT_EQ(view->columnCorner(), corner);
}

TEST_F(MarkdownEditing, GoesToATableRowWithoutTakingTheTableApart) {
    edit(u"x‸\n\n| a | b |\n|---|---|\n| c | d |"_qs);
    for (const int line : {2, 3, 4}) {
        view->goToLine(line, 0);
        EXPECT_TRUE(view->openCell()) << marked().toStdString();
    }
}

TEST_F(MarkdownEditing, AClickReachesTheEmptyCellsOfAShortRow) {
    for (const bool composes : {false, true}) {
        edit(u"- ‸\n\n| a | b | c |\n|---|---|---|\n| d |\n| e | f | g |"_qs);
        const auto table = view->layout().tableAt(4);
        ASSERT_TRUE(table);
        const QPointF cell = view->columnCorner() + table->corner + table->table->cellRect({1, 2}).center();
        robot::click(window.get(), cell);
        EXPECT_EQ(text().section('\n', 4, 4), "| d |") << "a click changes nothing";
        EXPECT_EQ(view->openCell().value_or(MarkdownReveal::Cell()).column, 2);
        if (composes) robot::compose("ni"), robot::compose({}, "x");
        else press("\"x");
        EXPECT_EQ(marked().section('\n', 4, 4), u"| d |  | x‸ |"_qs);
        // One undo takes back both the letter and the cells that were written for it.
        press("⌘Z");
        EXPECT_EQ(text().section('\n', 4, 4), "| d |");
    }
}

TEST_F(MarkdownEditing, ComposesInACell) {
    edit(u"| a |\n|---|\n||‸"_qs);
    view->select({2, 1}, {2, 1});
    robot::compose("ni");
    // While it is being composed the text stands in the cell without blanks around it; they come
    // with the final text.
    EXPECT_EQ(text(), "| a |\n|---|\n|ni|");
    EXPECT_TRUE(view->openCell());
    robot::compose({}, "你");
    EXPECT_EQ(marked(), u"| a |\n|---|\n| 你‸ |"_qs);
    // A single undo leads back to the empty cell, so neither "ni" nor the added blanks are steps
    // of their own.
    press("⌘Z");
    EXPECT_EQ(text(), "| a |\n|---|\n||");
}

// What has to stay when it is deleted, an empty line that is made for the text, the marks of several words: all as if typed.
TEST_F(MarkdownEditing, ComposedTextComesInLikeTypedText) {
    for (const char16_t* before : {u"a ‹**b** *c*‸ d", u"# a‹\n‸---", u"=‸==\n* b", u"- a ‹b\n- c‸ d", u"| a ‹b‸ c |\n|---|"}) {
        QStringList steps[2];
        // steps[0] is filled by typing, steps[1] by composing. Each holds the marked text after
        // the input and the plain text after one undo, so comparing the two lists also compares
        // the place of the caret and the size of the undo step.
        for (const bool composes : {false, true}) {
            edit(QString::fromUtf16(before));
            if (composes) robot::compose("ni"), robot::compose({}, "x");
            else press("\"x");
            steps[composes] = {marked()};
            press("⌘Z");
            steps[composes] += text();
        }
        EXPECT_EQ(steps[0], steps[1]);
        // That both agree is not enough, as both could undo too little; so the result is also
        // compared with the text at the start.
        EXPECT_EQ(steps[1].last(), QString::fromUtf16(before).remove(anchorMark).remove(headMark));
    }
}

TEST_F(MarkdownEditing, PastesWhereLinesWereDeletedWithoutTakingTheNextOnesMarks) {
    // One line without a break joins the item, behind its mark. Several lines come in above the
    // item and leave its mark alone, though the caret stood before that mark in both cases.
    for (const auto& [pasted, after] : {std::pair(u"x", u"- a\n- x‸c"), std::pair(u"x\ny", u"- a\nx\ny‸\n- c")}) {
        edit(u"- a\n‸- c"_qs);
        qorv::fakes().clipboard->setText(QString::fromUtf16(pasted));
        press("⌘V");
        EXPECT_EQ(marked(), QString::fromUtf16(after));
        press("⌘Z");
        EXPECT_EQ(text(), "- a\n- c");
    }
}

TEST_F(MarkdownEditing, ComposesBehindAPipeOfACell) {
    edit(u"| a‸ |\n|---|"_qs);
    // A pipe typed in a cell is written with a backslash, two characters for one sign. What is
    // composed next has to stand behind both of them.
    press("\"|");
    robot::compose("ni");
    robot::compose({}, "你");
    EXPECT_EQ(marked(), u"| a\\|你‸ |\n|---|"_qs);
}

TEST_F(MarkdownEditing, ComposedTextLooksLikeWhatItReplaces) {
    // The marked letter goes in two ways: in the first text the composition replaces a selection,
    // in the second Backspace has already emptied the marks. In both the composed text has to be
    // bold like the letter before it.
    for (const char16_t* text : {u"a **‹b‸** c", u"a **b‸** c"}) {
        edit(QString::fromUtf16(text));
        if (!marked().contains(anchorMark)) press("⌫");
        robot::compose("ni");
        EXPECT_EQ(this->text(), "a **ni** c");
        robot::compose({}, "你");
        EXPECT_EQ(marked(), u"a **你‸** c"_qs);
    }
    // The marks went with their last letter and come back for the composition. When that ends
    // without any text they have to go again, so that no empty pair is left.
    edit(u"a **b‸** c"_qs);
    press("⌫");
    robot::compose("ni");
    robot::compose({});
    EXPECT_EQ(marked(), u"a ‸ c"_qs);
}

TEST_F(MarkdownEditing, TellsAssistiveToolsTheSourceLineOfTheCaret) {
    edit(u"# Title\nSome **bold‸** text\n\n| a |\n|---|"_qs);
    // Offsets count the source as one string with a line feed between the lines, marks included.
    auto* spoken = QAccessible::queryAccessibleInterface(view);
    ASSERT_TRUE(spoken && spoken->textInterface());
    auto& text = *spoken->textInterface();
    int from = 0, to = 0;
    EXPECT_EQ(text.textAtOffset(text.cursorPosition(), QAccessible::LineBoundary, &from, &to), "Some **bold** text\n");
    EXPECT_EQ(text.text(from, to), "Some **bold** text\n");
    // The caret stands behind the last letter of the word, where its offset already belongs to the
    // closing mark; one less lies in the word.
    EXPECT_EQ(text.textAtOffset(text.cursorPosition() - 1, QAccessible::WordBoundary, &from, &to), "bold");
    EXPECT_EQ(text.textAfterOffset(0, QAccessible::LineBoundary, &from, &to), "Some **bold** text\n");
    // The count itself is one past the last character, where a caret at the end of the text
    // stands. It belongs to the last line, which has no break behind it.
    EXPECT_EQ(text.textAtOffset(text.characterCount(), QAccessible::LineBoundary, &from, &to), "|---|");
    EXPECT_EQ(text.text(0, text.characterCount()), session->lines().join('\n'));
}

TEST_F(MarkdownEditing, ThePointerTicksTasksAndFollowsLinks) {
    view->clearFocus();                            // whoever comes by keyboard has a caret
    session = sessionOf({"- [ ] task", "", "A [link](b.md) and more words"});
    view->show(session->document->right, session, false);
    QStringList opened;
    view->onOpenLink = [&](const QString& address) { opened.append(address); };
    // One pixel to the right of the caret is on the letter behind it but nearer to its left edge,
    // so a click there leads back to the same column. Column 4 of 'A [link](b.md)' lies between
    // 'l' and 'i'.
    const auto placeOf = [&](int line, int column) {
        return view->columnCorner() + view->layout().caret({line, column}, false).center() + QPointF(1, 0);
    };
    const QPointF task = view->columnCorner() + MarkdownPainter::taskBox(view->layout(), 0).center();
    robot::click(window.get(), task);
    EXPECT_EQ(session->lines()[0], "- [x] task");
    EXPECT_EQ(session->selection, std::nullopt) << "a tick places no caret";
    robot::click(window.get(), task);
    EXPECT_EQ(session->lines()[0], "- [ ] task");

    robot::click(window.get(), placeOf(2, 4), 1, Mod::Command);
    EXPECT_EQ(opened, QStringList("b.md"));
    robot::click(window.get(), placeOf(2, 4));
    EXPECT_EQ(opened.size(), 1) << "where one can write, a plain click places the caret";
    EXPECT_EQ(marked().section(u'\n', 2), u"A [l‸ink](b.md) and more words"_qs);
    // Column 21 lies inside 'more', and the double click selects the word around it.
    robot::click(window.get(), placeOf(2, 21), 2);
    EXPECT_EQ(marked().section(u'\n', 2), u"A [link](b.md) and ‹more‸ words"_qs);

    // Without a session there is nothing to write to, and the plain click does what took the
    // command key before.
    view->show(session->document->right, nullptr, true);
    robot::click(window.get(), placeOf(2, 4));
    EXPECT_EQ(opened.size(), 2) << "in a text to be read it opens";
}

// Within the text it moves, as one step of undo; other programs give and get a copy.
TEST_F(MarkdownEditing, SelectedTextIsDraggedAndDropped) {
    const auto placeOf = [&](int column) {
        return QPointF(view->mapTo(window.get(), view->frameOf({0, column}).center().toPoint()));
    };
    // Every call starts from the same text, with the pointer on column 5, the middle letter of the
    // selected 'two'. The undo further below works on the session of the latest call.
    const auto carriedTo = [&](int column) {
        edit("one ‹two‸ three");
        robot::drag(window.get(), placeOf(5), placeOf(column));
        return text();
    };
    EXPECT_EQ(carriedTo(0), "twoone  three");
    EXPECT_EQ(carriedTo(13), "one  threetwo");
    // One undo is enough for taking the word out and putting it in elsewhere, and the selection
    // comes back too.
    press("⌘Z");
    EXPECT_EQ(marked(), u"one ‹two‸ three"_qs);
    // Column 6 lies within the selection itself, and a drop there changes nothing.
    EXPECT_EQ(carriedTo(6), "one two three");

    QMimeData strange;
    strange.setText("new ");
    // These events are made by hand and have no source within the program, so they stand for a
    // drag from another one. The entry is sent before the drop, as Qt does it.
    QDragEnterEvent enter(view->frameOf({0, 4}).center().toPoint(), Qt::CopyAction | Qt::MoveAction, &strange,
                          Qt::LeftButton, {});
    QCoreApplication::sendEvent(view, &enter);
    QDropEvent drop(view->frameOf({0, 4}).center(), Qt::CopyAction | Qt::MoveAction, &strange, Qt::LeftButton, {});
    drop.setDropAction(Qt::MoveAction);
    QCoreApplication::sendEvent(view, &drop);
    EXPECT_EQ(text(), "one new two three");
    // The other program offered a move as well. If the view accepted that, the program would take
    // the text out of its own document, so the answer has to be a copy.
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);

    // A folder is for the window, though Qt has a text for it.
    QMimeData folder;
    folder.setUrls({QUrl::fromLocalFile("/work/project")});
    QDragEnterEvent comes(view->frameOf({0, 4}).center().toPoint(), Qt::CopyAction, &folder, Qt::LeftButton, {});
    QCoreApplication::sendEvent(view, &comes);
    // Not accepted, the entry is left for a widget around the view.
    EXPECT_FALSE(comes.isAccepted());

    edit("one ‹two‸ three");
    // A press on selected text may begin a drag; without a move in between it has to end as a
    // plain click.
    robot::click(window.get(), placeOf(5));
    EXPECT_EQ(session->selection->anchor, session->selection->head) << "a click only places the caret";
}

TEST_F(MarkdownEditing, AClickOnADiagramOpensItsSourceAndOneInTheMarginStaysInItsLine) {
    view->clearFocus();
    session = sessionOf({"```mermaid", "graph LR", "A-->B", "```", "", "- item"});
    view->show(session->document->right, session, false);
    // Five pixels from the left edge of the column, level with the line. The layout is asked at
    // every click, because opening or closing the source of the diagram may move the lines below
    // it.
    const auto at = [&](int line) {
        return view->columnCorner() + QPointF(5, view->layout().caret({line, 0}, false).center().y());
    };
    robot::click(window.get(), at(0));
    EXPECT_EQ(marked(), u"```mermaid\ngraph LR\nA-->B‸\n```\n\n- item"_qs);
    robot::click(window.get(), at(5));
    // The first click leaves the diagram, the second comes when the caret is already in the item.
    // The caret has to end behind the mark of the item, with nothing selected.
    robot::click(window.get(), at(5));
    EXPECT_EQ(marked(), u"```mermaid\ngraph LR\nA-->B\n```\n\n- ‸item"_qs);
}

TEST_F(MarkdownEditing, ADrawingStaysWhileItsSourceIsHalfTyped) {
    edit(u"$$\n\\frac{1}{2}‸\n$$"_qs);
    const auto height = [&] { return view->layout().look(2).preview->size.height(); };
    const double drawn = height();
    // A "^" with nothing behind it leaves the formula unfinished. The last good drawing stays, and
    // the message adds 20 to its height. Once the sign is deleted the height is exactly as before,
    // so nothing of the message may remain.
    press("\"^");
    EXPECT_EQ(height(), drawn + 20) << "with the reason below it";
    press("⌫");
    EXPECT_EQ(height(), drawn);
}

TEST_F(MarkdownEditing, ADrawingStaysWhileItsSourceIsHalfTypedBesideIt) {
    view->clearFocus();
    session = sessionOf({"```mermaid", "pie", "\"Dogs\" : 3", "```", "", "$$", "\\frac{1}{2}", "$$"});
    view->show(session->document->right, session, false);
    const auto height = [&] { return view->layout().stack().height(); };
    const auto type = [&](const TextPosition& place, const QString& text) {
        // Goes to the session and past the input of the view, as work in the code beside it does.
        session->change(place.row, [&] { return QList{session->edit({place, place, text}, EditorSession::Kind::typing, {})}; });
    };
    const double drawn = height();
    type({2, 10}, "\n\"Ca");
    EXPECT_EQ(height(), drawn + 20) << "with the reason below it";
    // Column 11 is the end of the formula. Both drawings now have a message below them, 20 for
    // each.
    type({7, 11}, "^");
    EXPECT_EQ(height(), drawn + 40);
    // Completes the line to '"Cats" : 1', so the diagram is drawn anew and its message goes. The
    // formula keeps its own message, and the new diagram may be as high as it likes; that is why
    // the check only asks for less than before.
    type({3, 3}, "ts\" : 1");
    EXPECT_LT(height(), drawn + 40);
}

TEST_F(MarkdownEditing, LargeDiagramsArriveLater) {
    QStringList lines = {"```mermaid", "graph LR", "```", "", "text"};
    // Inserting at 2 keeps the edges between the first line of the graph and the closing fence.
    // Three hundred of them make the diagram large enough to be drawn later.
    for (int i = 0; i < 300; ++i) lines.insert(2, QString("n%1 --> n%2").arg(i).arg(i * 7 % 100));
    view->clearFocus();
    session = sessionOf(lines);
    view->show(session->document->right, session, false);
    EXPECT_TRUE(view->layout().look(0).isDrawnLater);
    const double before = view->layout().stack().height();
    ASSERT_TRUE(test::waitFor([&] { return !view->layout().look(0).isDrawnLater; }));
    EXPECT_NE(view->layout().stack().height(), before);
}

TEST_F(MarkdownEditing, PastedPicturesAndAddressesBecomeMarkdown) {
    const test::Folder folder;
    edit(u"See ‹this‸ word"_qs);
    view->setPictures({.folder = folder.location(), .root = folder.location()});
    // A new object each time, so that no format of the previous content remains beside the new
    // one: setting a text alone would leave an old image where it was.
    const auto clipboard = [&](auto fill) {
        qorv::fakes().clipboard = std::make_shared<QMimeData>();
        fill(*qorv::fakes().clipboard);
    };
    clipboard([](QMimeData& data) { data.setText("https://a.org/b_(c"); });
    press("⌘V");
    // The address has an opening parenthesis without a partner, which would upset the end of a
    // plain link target; angle brackets keep it whole.
    EXPECT_EQ(marked(), u"See [this](<https://a.org/b_(c>)‸ word"_qs);

    clipboard([](QMimeData& data) {
        QImage image(2, 2, QImage::Format_RGB32);
        image.fill(Qt::red);
        data.setImageData(image);
    });
    press("⌘V");
    EXPECT_TRUE(test::waitFor([&] { return text().contains("(assets/image-"); }));
    // By now the text has a link and a picture. Split at '](', its third section begins with the
    // path of the picture, and the closing parenthesis ends that path.
    const QString file = text().section("](", 2).section(u')', 0, 0);
    EXPECT_TRUE(QFile::exists(folder.path() + u'/' + file)) << file.toStdString();

    // The pairs of carriage return and line feed become plain breaks. The second line of text gets
    // the indentation of the item, while the empty line between stays empty.
    clipboard([](QMimeData& data) { data.setText("a\r\n\r\nb"); });
    edit(u"- ```\n  ‸\n  ```"_qs);
    press("⌘V");
    EXPECT_EQ(marked(), u"- ```\n  a\n\n  b‸\n  ```"_qs);

    clipboard([](QMimeData& data) { data.setHtml("<b>rich</b>"), data.setText("plain"); });
    edit(u"‸"_qs);
    press("⌘V");
    EXPECT_EQ(text(), "plain");
}

// Another program has written the file, or the code view beside it: what is being read stays where it is.
TEST_F(MarkdownEditing, ChangesElsewhereLeaveThePlace) {
    QStringList lines;
    for (int i = 0; i < 300; ++i) lines << QString("Paragraph %1").arg(i) << "";
    session = sessionOf(lines);
    view->show(session->document->right, session, false);
    view->scrollToLine(200, 0);
    ASSERT_EQ(view->topVisibleLine().first, 200);
    const auto insert = [&](const QString& text) {
        session->change(2, [&] { return QList{session->edit({{2, 0}, {2, 0}, text}, EditorSession::Kind::other, {})}; });
    };
    // Three line breaks come in above, so the line that was at the top is now 203.
    insert("# New\n\nand more\n");
    EXPECT_EQ(view->topVisibleLine().first, 203);
    // This adds one more line, and as the fence is not closed, the code runs to the end of the
    // document. The line at the top changes its kind and still has to stay at the top.
    insert("```\n");                                // all below becomes code
    EXPECT_EQ(view->layout().document().lines[400].kind, MarkdownDocument::Kind::code);
    EXPECT_EQ(view->topVisibleLine().first, 204);
}

// A long text is there at once; the rest of it is laid out while it is read.
TEST_F(MarkdownEditing, NothingInSightMovesWhileALongTextIsLaidOut) {
    QStringList lines;
    // This makes 6000 lines. The paragraphs have the even indexes, and the number of repeats goes
    // from 1 to 50, so their heights differ too much for an estimate to be exact.
    for (int i = 0; i < 3000; ++i) lines << QString("Paragraph %1 ").arg(i).repeated(1 + i % 50) << (i % 11 ? "" : "# Heading");
    const auto& page = view->layout();
    for (const int line : {20, 3000, 5400}) {
        session = sessionOf(lines);
        view->show(session->document->right, session, false);
        view->goToLine(line, 0.3);
        const auto place = [&] { return view->columnCorner().y() + page.stack().top(line); };
        // Both are taken while the rest of the text is not laid out yet. The estimated height is
        // compared with the exact one further below, to prove that there was still something left
        // to lay out.
        const double before = place(), estimated = page.stack().height();
        EXPECT_NEAR(before, 0.3 * view->height(), line == 20 ? 300 : 1);
        press("↑ ↑ ↓ ↓");
        EXPECT_EQ(session->selection->head.row, line);

        // A second layout with the same look, width and revealed marks, laid out to its end in one
        // go. It gives the height that the view has to reach in its own time.
        MarkdownLayout whole;
        whole.setLook(page.theme(), page.metrics());
        whole.setWidth(page.width());
        whole.load(lines, page.reveal());
        while (whole.layOutMore()) {}
        EXPECT_NE(estimated, whole.stack().height());
        ASSERT_TRUE(test::waitFor([&] { return std::abs(page.stack().height() - whole.stack().height()) < 0.1; }));
        // Heights above the line have changed from estimates to real ones in between. The scroll
        // position has to make up for that, so that the line stays within a tenth of a pixel.
        EXPECT_NEAR(place(), before, 0.1);
        EXPECT_NEAR(pane->farthestY(), whole.stack().height() + 60 - view->height(), 0.1);
    }
}

TEST_F(MarkdownEditing, FoundAndSelectedWordsAreMarkedInATableTallerThanTheWindow) {
    edit("‸\n| a | b |\n|---|---|" + QString("\n| word | x |").repeated(100) + "\n\nend");
    const auto ground = [&] {                      // above a letter
        QImage image(view->size(), QImage::Format_RGB32);
        view->render(&image, {}, {}, QWidget::DrawChildren);
        // Three pixels below the top edge of the letter's frame the ground shows and not the
        // letter.
        return image.pixel((view->frameOf({6, 3}).topLeft() + QPointF(0, 3)).toPoint());
    };
    const QRgb plain = ground();
    view->showMatches({{.line = 6, .range = {2, 6}}}, -1, false);
    EXPECT_NE(ground(), plain);
    view->showMatches({}, -1, false);
    EXPECT_EQ(ground(), plain);
    view->select(LinePosition{6, 2}, LinePosition{6, 6});
    EXPECT_NE(ground(), plain);
    // Whole rows, when it goes on outside of the table: no others go with Delete.
    for (const auto& [from, to, isSelected] : {std::tuple(0, 5, false), {0, 6, true}, {104, 7, false}, {104, 6, true}}) {
        view->select(LinePosition{from, 0}, LinePosition{to, 4});
        EXPECT_EQ(ground() != plain, isSelected) << from << " to " << to;
    }
}

// Every step stands lower than the one before, through tables, figures and whatever else.
TEST_F(MarkdownEditing, WalksDownToTheEndAndUpAgain) {
    // Figures, code, html and a table stand between ordinary lines, and the last line is long
    // enough to wrap, so that there are also steps within one line.
    const QString document =
        "# Title\n\ntext\nthat goes on\nover lines\n- a\n- b\n\n| a | b |\n|---|---|\n| c | d |\n| e | f |\n\n"
        "```mermaid\ngraph LR\nA-->B\n```\n\n```cpp\nint a;\n```\n> q\n\n---\n"
        "Setext\n===\n<p align=\"center\">\n<b>x</b>\ny\n</p>\n\nlast " + QString("word ").repeated(60);
    edit(document + headMark);
    view->select({0, 0}, {0, 0});
    const int lines = int(session->lines().size());
    // Presses the key until the selection stays as it is, which has to be at the end of the way.
    // way is 1 for down and -1 for up and turns the signs, so the same checks serve both
    // directions. After three steps for each line of the text the caret is taken to go round in a
    // circle.
    const auto walk = [&](const char* key, int way) {
        for (int step = 0; step < 3 * lines; ++step) {
            const auto before = *session->selection;
            const double y = view->layout().caret({before.head.row, before.head.column}, false).center().y();
            press(key);
            if (*session->selection == before) return;
            const auto now = session->selection->head;
            ASSERT_GE(way * (now.row - before.head.row), 0) << "step " << step << " from line " << before.head.row;
            // At the start or the end of a line the caret may move without a change of height, as
            // when the last step down goes to the end of the text. Inside a line the new place has
            // to be strictly lower, or higher on the way up.
            const bool isSameLine = now.row == before.head.row && now.column > 0 && now.column < session->lines()[now.row].size();
            if (isSameLine)
                ASSERT_GT(way * (view->layout().caret({now.row, now.column}, false).center().y() - y), 0) << "step " << step;
        }
        FAIL() << "it goes round";
    };
    walk("↓", 1);
    EXPECT_EQ(session->selection->head.row, lines - 1);
    walk("↑", -1);
    EXPECT_EQ(session->selection->head.row, 0);
}

TEST_F(MarkdownEditing, TurnsThePageAtADrawingAsHighAsTheWindow) {
    const QString diagram = "```mermaid\ngraph TB\nA-->B-->C-->D-->E-->F-->G-->H\n```\n\n";
    edit("# Title\n\n" + diagram + QString("text\n\n").repeated(30) + headMark);
    const int last = session->selection->head.row;
    const auto turn = [&](const char* key, int wanted) {
        // Twelve pages have to be enough. A page key that gets stuck at the drawing uses them up,
        // and the row is then wrong.
        for (int page = 0; page < 12 && session->selection->head.row != wanted; page++) press(key);
        EXPECT_EQ(session->selection->head.row, wanted) << key;
    };
    turn("⇞", 0);
    turn("⇟", last);
}

// Whatever had to change around it meanwhile, lest other lines become something else.
TEST_F(MarkdownEditing, ALetterTakesThePlaceOfADeletedOne) {
    static const QStringList words = {"alpha", "**b c**", "2*3", "R&D;", "List<int>", "src/*.h", "`x`",
                                      "[a](b)", "_i_ j", "$x^2$", "&copy;", "~~s~~", "中文", "c"};
    static const QStringList starts = {"", "", "- ", "> "};
    for (unsigned seed = 1; seed <= 300; ++seed) {
        Random random(seed);
        QStringList lines;
        for (int count = 1 + upTo(3, random); count > 0; --count) {
            QStringList line;
            for (int count = 1 + upTo(4, random); count > 0; --count) line << words[upTo(int(words.size()) - 1, random)];
            lines << starts[upTo(3, random)] + line.join(' ');
        }
        edit(lines.join('\n') + headMark);
        const int row = upTo(int(lines.size()) - 1, random), size = int(lines[row].size());
        // At least one character of the text itself has to stand before the caret: behind '- ' or
        // '> ' the first such column is 3, otherwise it is 1. Nearer to the start Backspace would
        // take the mark of the line instead.
        const int start = lines[row].startsWith("- ") || lines[row].startsWith("> ") ? 3 : 1;
        const int column = start + upTo(size - start, random);
        view->select({row, column}, {row, column});
        const QString before = marked();
        // The deleted letter may be the last one between its marks, or it may have kept a line
        // from becoming something else, so Backspace may change more than this letter. The typed
        // one has to bring all of that back.
        press("⌫ \"q");
        // In the end a single character differs: '- alpha' with the caret at column 3 becomes '-
        // qlpha'.
        lines[row][column - 1] = 'q';
        ASSERT_EQ(text(), lines.join('\n')) << before.toStdString();
    }
}

// But at the ends of a cell, of code and of the text.
TEST_F(MarkdownEditing, BackspaceAndDeleteAlwaysDoSomething) {
    static const QStringList blocks = {"# Title", "words **in bold**", "one\ntwo", "- a\n- b", "1. a\n2. `b`",
                                       "- a\n  - b\n\n    c", "> quote\n> on", "> - a\n>\n> b", "- > a", "- [ ] task",
                                       "```sh\nmake\n```", "$$\nx\n$$",
                                       "| a | b |\n|---|---|\n| c | d |", "---", "Under\n===", "<div>\nx\n</div>", "![a](b.png)",
                                       "[^1]: note", "[a]: http://a.org", "- ", "> ", "    code\n\n    more", "- \n\n      code"};
    for (unsigned seed = 1; seed <= 2000; ++seed) {
        Random random(seed);
        QString document = blocks[upTo(int(blocks.size()) - 1, random)];
        for (int count = 1 + upTo(3, random); count > 0; --count)
            document += (upTo(3, random) ? "\n\n" : "\n") + blocks[upTo(int(blocks.size()) - 1, random)];
        edit(document + headMark);
        // The caret goes to a random line and then to its end for Delete or its start for
        // Backspace, where there is no letter beside it in the line and the key has to find
        // something else to do.
        const int row = upTo(int(session->lines().size()) - 1, random);
        view->placeCaretInLine(row);
        const bool isForward = upTo(1, random);
        press(isForward ? "↘" : "↖");
        const QString before = marked();
        const TextPosition head = session->selection->head;
        // A reference into the layout. What is needed of it is worked out before the key is
        // pressed, because the deletion changes the document, and line may then refer to something
        // that is gone.
        const MarkdownDocument& parsed = view->layout().document();
        const auto& line = parsed.lines[size_t(head.row)];
        // Indented code is not excused and goes on to the check. line.index is used for a code
        // block only after the kind has been asked, since for other lines it means something else.
        const bool isInFences = line.kind == Kind::code && parsed.codeBlocks[size_t(line.index)].flavor !=
                                                               MarkdownDocument::CodeBlock::Flavor::indented;
        // The sign for the caret is a character of the string, so at the end of the text its index
        // is one less than the size. Towards the start, blanks and empty lines before the caret
        // count as nothing to delete.
        const auto caret = before.indexOf(headMark);
        const bool isAtEnd = isForward ? caret + 1 == before.size() : before.first(caret).trimmed().isEmpty();
        press(isForward ? "⌦" : "⌫");
        // The cell is asked for after the key, since Backspace behind a table only moves the caret
        // into its last cell.
        if (view->openCell() || isInFences || isAtEnd) continue;
        // The strings contain the selection, so a mere move of the caret counts as doing
        // something.
        EXPECT_NE(marked(), before) << (isForward ? "Delete" : "Backspace") << " seed " << seed;
    }
}

// Whatever is done in two views of one text, both show it as if it were new, and undoing all of it brings back every byte.
TEST_F(MarkdownEditing, RandomWorkIsNeverLost) {
    static const QStringList pieces = {"# T", "", "", "some **bold** text", "that goes", "on", "- item", "  - nested",
                                       "1. one", "> quote", "```", "code();", "| a | b |", "|---|---|", "| c | d |",
                                       "||", "$$", "x", "<b>x</b>", "x<br>y", "中文"};
    static const QStringList keys = {"↩", "⇧↩", "⇥", "⇧⇥", "⌫", "⌫", "⌦", "⌘⌫", "←", "→", "↑", "↓", "⇧↑", "⇧→", "⇧⌘→",
                                     "↖", "↘", "⌘B", "⌘I", "⌘X", "⌘V", "⌘C", "⌘Z", "⇧⌘Z", "⇧⌘⌫", "⎋"};
    // The window is the parent of this second view and deletes it. Its width of 400 makes lines
    // wrap elsewhere than in the first view.
    auto* other = new MarkdownView(window.get());
    other->resize(400, 300);
    other->show();
    for (unsigned seed = 1; seed <= 20; ++seed) {
        Random random(seed);
        QStringList lines;
        for (int count = 4 + upTo(20, random); count > 0; --count) lines.append(pieces[upTo(int(pieces.size()) - 1, random)]);
        const QString original = lines.join('\n');
        edit(original + headMark);
        other->text->show(session->document->right, session, false);
        for (int step = 0; step < 120; ++step) {
            // Of the ten values three type a sign, one uses the mouse, one composes, one pastes
            // and four press a key from the list.
            const int kind = upTo(9, random);
            const auto piece = [&] { return pieces[upTo(int(pieces.size()) - 1, random)]; };
            const auto place = [&] { return QPointF(upTo(699, random), upTo(499, random)); };
            if (kind < 3) {
                robot::type(window.get(), QStringList{"a", " ", "|", "*", "`", "-", "#", "é", "x y"}[upTo(8, random)]);
            } else if (kind == 3) {
                upTo(1, random) ? robot::click(window.get(), place(), 1 + upTo(1, random))
                                : robot::drag(window.get(), place(), place());
            } else if (kind == 4) {
                robot::compose("ni"), robot::compose({}, upTo(1, random) ? "你" : "");
            } else if (kind == 5) {
                qorv::fakes().clipboard->setText(piece() + u'\n' + piece() + (upTo(1, random) ? "\n" : ""));
                robot::press(window.get(), "⌘V");
            } else {
                robot::press(window.get(), keys[upTo(int(keys.size()) - 1, random)]);
            }
            for (const auto* each : {view, other->text}) {
                ASSERT_EQ(each->layout().text(), text()) << "seed " << seed << ", step " << step;
                // A layout made from nothing, with the same theme, metrics, width, edited box and
                // revealed marks as the one in the view. That one has lived through all the steps
                // so far, so a block that was not renewed after a change shows up as a difference.
                MarkdownLayout fresh;
                fresh.setLook(each->layout().theme(), each->layout().metrics());
                fresh.setWidth(each->layout().width());
                fresh.boxes.edited = each->layout().boxes.edited;
                fresh.load(session->lines(), each->layout().reveal());
                for (int line = 0; line < fresh.lineCount(); ++line) {
                    const auto &kept = each->layout().stack().block(line), &wanted = fresh.stack().block(line);
                    ASSERT_EQ(kept.shownText(), wanted.shownText())
                        << "seed " << seed << ", step " << step << ", line " << line << "\n"
                        << text().toStdString();
                    // Equal texts can still be wrapped differently, so the rows are compared too.
                    ASSERT_EQ(kept.rows(), wanted.rows())
                        << "seed " << seed << ", step " << step << ", line " << line << "\n"
                        << text().toStdString();
                }
            }
        }
        while (!session->undoStack.isEmpty()) view->undo();
        EXPECT_EQ(text(), original) << "seed " << seed;
    }
}

}  // namespace
}  // namespace qorv
