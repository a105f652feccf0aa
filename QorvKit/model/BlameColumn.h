// The column of the viewer that tells who last changed each line.
//
// It belongs to the viewer, and asks for itself whenever another text is shown. Main thread only.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/taskslot.h"
#include "platform/tasks/timers.h"

#include <QString>

#include <functional>
#include <memory>
#include <optional>

namespace qorv {

class ViewerModel;
struct AnnotationHover;
struct LineAnnotations;

class BlameColumn final {
   public:
    explicit BlameColumn(ViewerModel& viewer);

    Observed<bool> isOn = false;
    Observed<bool> isAsking = false;               // Git, which may take its time
    Observed<std::shared_ptr<const AnnotationHover>> hover;              // the line that the pointer rests on

    void toggle();
    std::function<void(const QString& commit)> onOpenCommit;             // set by the store

    struct Target {
        QString path;
        std::optional<QString> revision;           // none: the file of the working tree
        bool operator==(const Target&) const = default;
    };
    std::optional<Target> target() const;          // none: nothing to blame

    // For the viewer: another text is shown, the shown one was saved or changed by others, or none is left.
    void update();
    void updateSoon();
    void clear();

   private:
    enum class Report { No, Yes };
    void annotate(Report report);                  // `Yes`: the user has just asked and is told why there is nothing

    ViewerModel& viewer;
    Timer timer;
    TaskSlot asking;
    struct Blamed {
        Location root;
        Target target;
        QString signature;                         // in the working tree
        bool operator==(const Blamed&) const = default;
    };
    struct Answer {
        Blamed of;
        std::shared_ptr<const LineAnnotations> column;
    };
    std::optional<Answer> last;
    std::optional<int> lastWidth;                  // in columns: kept free while the next one is made
};

}  // namespace qorv
