/*
 * Has a body that yields nothing, whatever the store holds.
 */
#pragma once
#include "view/view.h"
namespace qorv {
class AppStore;
struct ProjectTabBar : Component {
    Provided<AppStore> store = {};
    View body() { return view::nothing; }
};
}
