// A board with notes, calendars and other objects, which are kept in one file.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "vfilepath.h"
#include "vform.h"
#include "volecontainer.h"
#include "voleobject.h"

class Board final : public VForm {
    VCLASS(Board, VForm)
public:
    // The frame's form shows the menus of the object that is being edited.
    void Create(VWindow& parent, VOleContainer& frame, const VString& file);

    // Whether there is nothing left to be saved.
    bool Save();

    // Closes the windows of linked files, which aren't saved with the board. False when the person
    // keeps one open that can't be saved.
    bool CloseLinked();

    bool Can(int command) const;
    void Do(int command);

    // While it is arranged, objects can only be moved, and get no clicks.
    bool IsArranged() const { return !fObjects.GetAllowInplaceActive(); }

    unsigned long GetDialogCode(unsigned int key, long message) override;

private:
    static void Prepare(VOleObject& object);
    static void TakeOwnSize(VOleObject& object);
    bool Added(VObject*, VOleNewObjectEventData* data);
    void Insert(const std::function<bool(VOleObject&)>& make);
    void InsertFile();
    void Paste();
    VPoint FindPlace(const VOleObject& object) const;
    VPoint FindCorner(const VOleObject& object, const VPoint& start) const;
    void LeaveAway(VOleObject& object);

    // Where an object is held to get another size: which of its sides move.
    struct Grip {
        VLink<VOleObject> object;
        int across = 0, down = 0;  // -1 for left and top, 1 for right and bottom
    };
    Grip FindGrip(const VPoint& point) const;
    bool Pressed(VWindow*, VMouseEventData* data);
    bool Moved(VWindow*, VMouseEventData* data);
    bool Released(VWindow*, VMouseEventData* data);
    bool KeyPressed(VWindow*, VKeyPressEventData* data);

    VFilePath fFile;
    VOleContainer fObjects{this};
    Grip fGrip;
    std::vector<std::unique_ptr<VOleObject>> fInserted;  // the others are the container's own
};
