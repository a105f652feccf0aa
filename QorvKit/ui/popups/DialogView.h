// The one dialog of a window, drawn from its request. What is typed stays here until it is answered; every answer goes through
// the store.

#pragma once

#include "store/DialogRequest.h"
#include "view/focustoken.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct DialogView : Component {
    enum class Field { first, second };

    DialogRequest request;
    Provided<AppStore> store = {};
    State<QString> text = {}, secondText = {};
    State<bool> secondEdited = false;              // it no longer follows the first
    State<QString> chosenParent = {};              // the folder for what follows; empty: as proposed
    State<std::optional<Field>> focusedField = {};
    State<FocusToken> firstToken = {}, secondToken = {};
    view::Scroller scroller = {};                  // of the choices
    Alive alive = {};

    View body();

   private:
    View head() const;
    View choices();
    View input(const DialogRequest::Input&, Field);
    View output() const;
    View buttons();

    void begin();
    void type(const QString&);
    void typeSecond(const QString&);
    QString followed() const;
    void submit(Field);
    void chooseFolder(const QString& message, Field);
    bool accepts() const;                          // both texts: the dialog can be confirmed

    bool handleKey(const InputEvent&);
    void confirm();
    void cancel();
};

}  // namespace qorv
