// Tool tips.
#pragma once

#include "vcontrol.h"

#pragma GCC visibility push(default)

// What a tool is: a window, or a rectangle with a number inside one.
enum class VToolTipIdentifierType : int { Window, Rectangle };

enum class VToolTipDuration : int { Automatic, Reshow, AutoPop, Initial };

// Shows the texts of any number of tools, one at a time. Windows that have only one text make
// theirs by VWindow::SetToolTipText. "&&" stands for "&", as in menus.
//
// Tools are known by their index. They belong to the tool tip's window and end with it.
class VToolTip : public VControl {
    VCLASS(VToolTip, VControl)
public:
    VToolTip();

    void Activate();
    void Deactivate();
    bool SetDelayTime(int milliseconds, VToolTipDuration kind);
    int GetCount() const;

    // Adds a tool: a window, or a rectangle of the owner's client area, whose ID of 0 becomes the
    // next number. The owner gets NeedToolTipTextEvent when the text is asked for on demand. Both
    // get this tool tip as theirs.
    bool Add(VWindow* owner, VToolTipIdentifierType type, const VRect& rectangle, const char* text,
             VWindow* tool, long id, bool onDemand);
    bool Delete(int index);
    bool DeleteAll();

    // The tool at a place of a window; -1 when there is none.
    int Retrieve(const VPoint& point, const VWindow* window) const;

    // What a tool is like. Without such a tool getters answer -1, null or an empty value. A text on
    // demand is asked for, at the tool tip itself and then at the owner.
    long GetID(int index) const;
    void SetID(int index, long id);  // of a rectangle
    VWindow* GetParent(int index) const;
    bool SetParent(int index, VWindow* owner);
    VString GetText(int index);
    bool SetText(int index, const VString& text);
    VToolTipIdentifierType GetType(int index) const;
    void SetType(int index, VToolTipIdentifierType type);
    VWindow* GetWindow(int index) const;
    void SetWindow(int index, VWindow* tool);
    VRect GetRectangle(int index) const;
    bool SetRectangle(int index, const VRect& rectangle);

    // The same for the tool tip itself, which isn't among the controls of its parent.
    using VControl::GetParent;
    using VControl::GetRectangle;
    using VControl::GetText;
    using VControl::SetRectangle;
    using VControl::SetText;
    bool SetParent(VWindow* parent) override;

    VStyle GetDefaultStyle() const override;
    bool SetFont(const VFont& font, bool redraw = true) override;
    const char* InitializeClass() override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;
    bool LoadWindow(VWindow* parent, const VResourceID& id, HINSTANCE module) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;

private:
    bool fCreating = false;
};

#pragma GCC visibility pop
