/*
 * Runs the tree side of a SysTreeView32 control: it stores items, answers messages about them, and
 * keeps selection, branches and label changes in step with the parent window. Handle passes the
 * tree's own message range to HandleItems, offers the rest to HandleInput, and deals with what
 * remains itself. Many methods stop midway to notify the parent, which may delete items during
 * that call, so they carry handles across it and look items up again. Changes to items and
 * branches go through Change, which marks the arrangement as old; arranging waits until painting
 * or a question about places needs it.
 */
#include "treeview.h"
#include "kernel/text.h"

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

namespace platform {
namespace {

// A null handle and TVI_ROOT both stand for the invisible root that holds the top items.
bool IsRoot(HTREEITEM item) {
    return !item || item == TVI_ROOT;
}

}  // namespace

TreeView::~TreeView() {
    if (fBold)
        DeleteObject(fBold);
}

void TreeView::Change() {
    // Only the change that turns fIsOld from false to true asks for a redraw, so inserting a
    // thousand items in a row asks once, as long as nothing is arranged in between.
    if (!std::exchange(fIsOld, true))
        Redraw();
}

LRESULT TreeView::Tell(UINT code, UINT action, HTREEITEM before, HTREEITEM now, POINT place) {
    auto describe = [this](HTREEITEM handle) {
        TVITEM record{};
        // A null or unknown handle leaves the record zeroed, so its mask tells the parent that
        // there is no item on this side. Text is not sent along.
        if (const TreeItem* item = fItems.Find(handle)) {
            record.mask = TVIF_HANDLE | TVIF_STATE | TVIF_PARAM;
            record.hItem = handle;
            record.state = item->state;
            record.stateMask = ~0U;
            record.lParam = item->data;
        }
        return record;
    };
    NMTREEVIEW record{{}, action, describe(before), describe(now), place};
    return Report(code, record.hdr);
}

// --- Items ---

TreeView::Contents TreeView::GetContents(const TreeItem& item, UINT parts) const {
    // The stored values are copied before the parent is asked, because the item may be gone when
    // Report returns. The item is not touched after that.
    Contents contents{parts & TVIF_TEXT ? item.text : "", item.image, item.selectedImage,
                      item.children == TreeItem::kCounted ? item.first != nullptr
                                                          : item.children != 0};
    // Asks only for parts that are both wanted and left to the program. If text and image are
    // wanted, the text is a callback and the image is 3, the parent is asked for the text alone
    // and 3 is returned as it is.
    const UINT asked = parts & ((item.asksForText ? TVIF_TEXT : 0) |
                                (item.image == I_IMAGECALLBACK ? TVIF_IMAGE : 0) |
                                (item.selectedImage == I_IMAGECALLBACK ? TVIF_SELECTEDIMAGE : 0) |
                                (item.children == I_CHILDRENCALLBACK ? TVIF_CHILDREN : 0));
    if (!asked)
        return contents;
    // Starts as an empty string, so a parent that ignores the request yields an empty text.
    char buffer[260] = "";
    NMTVDISPINFO request{
        {}, {asked, item.handle, item.state, ~0U, buffer, sizeof buffer, 0, 0, 0, item.data}};
    Report(TVN_GETDISPINFO, request.hdr);
    const TVITEM& answer = request.item;
    // Read through pszText and not from the buffer, since the parent may answer by pointing it at
    // a string of its own.
    if (asked & TVIF_TEXT)
        contents.text = answer.pszText ? answer.pszText : "";
    if (asked & TVIF_IMAGE)
        contents.image = answer.iImage;
    if (asked & TVIF_SELECTEDIMAGE)
        contents.selectedImage = answer.iSelectedImage;
    if (asked & TVIF_CHILDREN)
        contents.hasChildren = answer.cChildren != 0;
    return contents;
}

bool TreeView::IsLeaving(const TreeItem& item) const {
    // With no deletion going on the walk starts at null and answers false. Otherwise one marked
    // item anywhere on the way up is enough.
    const TreeItem* around = fDeletions ? &item : nullptr;
    while (around && !around->isLeaving)
        around = around->parent;
    return around;
}

HTREEITEM TreeView::Insert(const TVINSERTSTRUCT& record) {
    TreeItem* parent = IsRoot(record.hParent) ? &fItems.GetRoot() : fItems.Find(record.hParent);
    // A parent that belongs to a branch being deleted takes no new items, or the loop in
    // DeleteBranch could go on finding fresh children.
    if (!parent || IsLeaving(*parent))
        return nullptr;
    const HTREEITEM after = record.hInsertAfter;
    // LPSTR_TEXTCALLBACK is a marker and not a readable string, so such an item is sorted in as if
    // its text were empty.
    const bool hasText = record.item.mask & TVIF_TEXT && record.item.pszText &&
                         record.item.pszText != LPSTR_TEXTCALLBACK;
    TreeItem* item;
    if (after == TVI_SORT) {
        item = &fItems.InsertSorted(*parent, hasText ? record.item.pszText : "");
    } else {
        // A null hInsertAfter counts as TVI_LAST. Any other handle but TVI_FIRST has to name a
        // child of this same parent, or nothing is inserted.
        const bool isLast = !after || after == TVI_LAST;
        TreeItem* previous = isLast ? parent->last : fItems.Find(after);
        if (!isLast && after != TVI_FIRST && (!previous || previous->parent != parent))
            return nullptr;
        item = &fItems.Insert(*parent, previous);
    }
    SetContents(*item, record.item);
    // An item that comes selected is the selection, when there is none.
    if (item->state & TVIS_SELECTED && !fCaret)
        fCaret = item->handle;
    Change();
    return item->handle;
}

void TreeView::SetContents(TreeItem& item, const TVITEM& record) {
    if (record.mask & TVIF_TEXT) {
        item.asksForText = record.pszText == LPSTR_TEXTCALLBACK;
        const char* text = item.asksForText || !record.pszText ? "" : record.pszText;
        // The same text again leaves the sorted order valid. The width is forgotten even so,
        // because a callback text can differ while the stored one stays empty.
        if (item.text != text) {
            item.text = text;
            fItems.ForgetOrder(*item.parent);
        }
        ForgetWidth(item);
    }
    if (record.mask & TVIF_IMAGE)
        item.image = record.iImage;
    if (record.mask & TVIF_SELECTEDIMAGE)
        item.selectedImage = record.iSelectedImage;
    if (record.mask & TVIF_CHILDREN)
        item.children = record.cChildren;
    if (record.mask & TVIF_PARAM)
        item.data = record.lParam;
    if (record.mask & TVIF_STATE) {
        const UINT before = item.state;
        // Only bits in stateMask are replaced. With state 0x22 (expanded and selected), and 0x10
        // (bold) as both new state and mask, the result is 0x32 and changed is 0x10: the width is
        // forgotten, the rows are kept.
        item.state = (before & ~record.stateMask) | (record.state & record.stateMask);
        const UINT changed = before ^ item.state;
        // Without children, opening or closing an item neither shows nor hides a row.
        if (changed & TVIS_EXPANDED && item.first)
            fItems.ForgetRows();
        if (changed & (TVIS_BOLD | TVIS_STATEIMAGEMASK))
            ForgetWidth(item);
    }
}

bool TreeView::Write(const TVITEM& record) {
    TreeItem* item = fItems.Find(record.hItem);
    if (!item)
        return false;
    SetContents(*item, record);
    Change();
    return true;
}

bool TreeView::Read(TVITEM& record) {
    const TreeItem* item = fItems.Find(record.hItem);
    if (!item)
        return false;
    const Contents contents = GetContents(*item, record.mask);
    // GetContents may have asked the parent, so the old pointer can't be used for the data and
    // state below.
    item = fItems.Find(record.hItem);
    if (!item)
        return false;
    if (record.mask & TVIF_TEXT && record.pszText && record.cchTextMax > 0)
        CopyWhatFits(contents.text, record.pszText, record.cchTextMax);
    if (record.mask & TVIF_IMAGE)
        record.iImage = contents.image;
    if (record.mask & TVIF_SELECTEDIMAGE)
        record.iSelectedImage = contents.selectedImage;
    if (record.mask & TVIF_CHILDREN)
        record.cChildren = contents.hasChildren;
    if (record.mask & TVIF_PARAM)
        record.lParam = item->data;
    // The caller gets just the bits it named in stateMask; a mask of 0 yields 0.
    if (record.mask & TVIF_STATE)
        record.state = item->state & record.stateMask;
    return true;
}

HTREEITEM TreeView::GetNeighbour(WPARAM relation, HTREEITEM handle) {
    auto handleOf = [](const TreeItem* item) { return item ? item->handle : nullptr; };
    switch (relation) {
    case TVGN_ROOT: return handleOf(fItems.GetRoot().first);
    case TVGN_CARET: return fCaret;
    case TVGN_DROPHILITE: return fMarked;
    // fTop may be out of date until the pending changes are arranged.
    case TVGN_FIRSTVISIBLE: Arrange(); return handleOf(fItems.GetRow(fTop));
    default: break;
    }
    // The root can be asked for its first child and for no other relation.
    const TreeItem* item =
        IsRoot(handle) && relation == TVGN_CHILD ? &fItems.GetRoot() : fItems.Find(handle);
    if (!item)
        return nullptr;
    switch (relation) {
    case TVGN_NEXT: return handleOf(item->next);
    case TVGN_PREVIOUS: return handleOf(item->previous);
    case TVGN_PARENT: return handleOf(item->parent);
    case TVGN_CHILD: return handleOf(item->first);
    case TVGN_NEXTVISIBLE:
    case TVGN_PREVIOUSVISIBLE: break;
    default: return nullptr;
    }
    // Row numbers have to be counted before they are read. An item without a row has no visible
    // neighbours.
    fItems.CountRows();
    if (item->row == TreeItem::kHidden)
        return nullptr;
    return handleOf(fItems.GetRow(item->row + (relation == TVGN_NEXTVISIBLE ? 1 : -1)));
}

bool TreeView::Delete(HTREEITEM handle) {
    const bool isAll = IsRoot(handle);
    // Closing the label and moving the selection below both can reach the parent, so the branch is
    // looked up anew after each.
    auto find = [&] { return isAll ? &fItems.GetRoot() : fItems.Find(handle); };
    TreeItem* branch = find();
    if (!branch)
        return false;
    if (const TreeItem* edited = fItems.Find(fEdited); edited && edited->IsWithin(*branch)) {
        fLabelEdit.Close(false);
        branch = find();
    }
    const TreeItem* caret = fItems.Find(fCaret);
    if (branch && caret && caret->IsWithin(*branch)) {
        // The selection moves out before the branch goes: to the next sibling, else the previous
        // one, else the parent. Of A, B and C, deleting B selects C and deleting C selects B. The
        // root has none of these, so clearing the tree just drops the selection.
        const TreeItem* heir = branch->next       ? branch->next
                               : branch->previous ? branch->previous
                                                  : branch->parent;
        const HTREEITEM before = fCaret;
        SetCaret(heir ? heir->handle : nullptr);
        if (fCaret)
            Tell(TVN_SELCHANGED, TVC_UNKNOWN, before, fCaret);
        branch = find();
    }
    if (branch)
        DeleteBranch(*branch);
    return true;
}

// The owner is told of each item, and may then delete any others, also those around it.
void TreeView::DeleteBranch(TreeItem& branch) {
    const HTREEITEM handle = branch.handle;
    TreeItem& root = fItems.GetRoot();
    // A count and not a flag, since the parent may start another deletion while it is told of this
    // one.
    fDeletions++;
    branch.isLeaving = true;
    for (TreeItem* item = &branch; item;) {
        // Goes down to a leaf first, so children are removed before their parent. If A holds B and
        // C, and B holds D, the order is D, B, C, A.
        while (item->first)
            item = item->first;
        if (item == &root)
            break;
        const HTREEITEM leaf = item->handle;
        // The mark is set before telling, so a nested deletion that meets this item doesn't
        // announce it a second time.
        if (!std::exchange(item->isToldOf, true))
            Tell(TVN_DELETEITEM, 0, leaf, nullptr);
        item = fItems.Find(leaf);
        if (!item) {
            // The leaf was deleted during the notice, so the walk starts again from the top of the
            // branch. If that is gone too, item is null and the loop ends.
            item = handle ? fItems.Find(handle) : &root;
            continue;
        }
        // Taken before Remove, while the links can still be read. The branch itself comes last and
        // has no successor, so its siblings are spared.
        TreeItem* next = leaf == handle ? nullptr : item->next ? item->next : item->parent;
        fItems.Remove(*item);
        for (HTREEITEM* kept : {&fCaret, &fMarked})
            if (*kept == leaf)
                *kept = nullptr;
        item = next;
    }
    root.isLeaving = false;
    fDeletions--;
    Change();
}

// --- Selection ---

void TreeView::SetCaret(HTREEITEM handle) {
    // Moves the selected bit together with fCaret and tells nobody; Select and Delete send the
    // notices. A null handle leaves nothing selected.
    if (TreeItem* before = fItems.Find(fCaret))
        before->state &= ~TVIS_SELECTED;
    fCaret = handle;
    if (TreeItem* now = fItems.Find(handle))
        now->state |= TVIS_SELECTED;
    Redraw();
}

bool TreeView::Select(HTREEITEM handle, UINT how) {
    if (handle && !fItems.Find(handle))
        return false;
    if (handle != fCaret) {
        // A nonzero answer refuses the change. The parent may also have deleted the new item
        // meanwhile, which counts as a failure and leaves the selection alone.
        if (Tell(TVN_SELCHANGING, how, fCaret, handle) || (handle && !fItems.Find(handle)))
            return false;
        // Read only after the notice, during which the parent may have moved the selection itself.
        const HTREEITEM before = fCaret;
        SetCaret(handle);
        Show(handle);
        Tell(TVN_SELCHANGED, how, before, handle);
        return true;
    }
    // Selecting the selected item again only brings it into view, without notices.
    Show(handle);
    return true;
}

bool TreeView::Mark(HTREEITEM handle) {
    if (handle && !fItems.Find(handle))
        return false;
    if (TreeItem* before = fItems.Find(fMarked))
        before->state &= ~TVIS_DROPHILITED;
    fMarked = handle;
    if (TreeItem* now = fItems.Find(handle))
        now->state |= TVIS_DROPHILITED;
    Redraw();
    return true;
}

// --- Branches ---

// Answers whether the item is then as it was wanted.
bool TreeView::Expand(HTREEITEM handle, UINT action) {
    TreeItem* item = fItems.Find(handle);
    if (!item)
        return false;
    // TVE_TOGGLE is 3, the bits of TVE_COLLAPSE (1) and TVE_EXPAND (2) together, so it must be
    // tested first. TVE_COLLAPSE with TVE_COLLAPSERESET leaves 1 under this mask and closes.
    const bool opens = (action & TVE_TOGGLE) == TVE_TOGGLE ? !item->IsExpanded()
                                                           : (action & TVE_TOGGLE) == TVE_EXPAND;
    if (item->IsExpanded() == opens)
        return true;
    const UINT what = opens ? TVE_EXPAND : TVE_COLLAPSE;
    if (opens && !HasChildren(*item))
        return false;
    if (Tell(TVN_ITEMEXPANDING, what, nullptr, handle))
        return false;
    // The parent may have added the children only now.
    item = fItems.Find(handle);
    if (!item || (opens && !item->first))
        return false;
    // TVIS_EXPANDEDONCE outlasts an ordinary closing; only the reset below takes it away.
    item->state =
        opens ? item->state | TVIS_EXPANDED | TVIS_EXPANDEDONCE : item->state & ~TVIS_EXPANDED;
    fItems.ForgetRows();
    Change();
    const TreeItem* caret = fItems.Find(fCaret);
    // A selected item inside the closed branch would be hidden, so the selection moves to the item
    // that was closed.
    if (!opens && caret && caret != item && caret->IsWithin(*item))
        Select(handle);
    if (action & TVE_COLLAPSERESET && !opens) {
        // Each Delete tells the parent, so both the item and its first child are fetched anew
        // every time round.
        while ((item = fItems.Find(handle)) && item->first)
            Delete(item->first->handle);
        if (item)
            item->state &= ~TVIS_EXPANDEDONCE;
    }
    if (!fItems.Find(handle))
        return false;
    Tell(TVN_ITEMEXPANDED, what, nullptr, handle);
    return true;
}

// Opens what hides an item, from the outside in.
void TreeView::OpenAround(HTREEITEM handle) {
    // Filled from the inside out and emptied from the back. For C in B in A, both closed, it holds
    // B, A, and A is opened first. Handles are kept because Expand tells the parent; the first one
    // that stays closed ends the work.
    std::vector<HTREEITEM> closed;
    for (const TreeItem* item = fItems.Find(handle); item; item = item->parent)
        if (item->parent && !item->parent->IsExpanded())
            closed.push_back(item->parent->handle);
    for (; !closed.empty(); closed.pop_back())
        if (!Expand(closed.back(), TVE_EXPAND))
            return;
}

// --- Changing a label ---

HWND TreeView::EditLabel(HTREEITEM handle) {
    if (!Show(handle))
        return nullptr;
    std::string text = GetContents(*fItems.Find(handle), TVIF_TEXT).text;
    // The field is opened before the parent is told, so that TVM_GETEDITCONTROL can already find
    // it during TVN_BEGINLABELEDIT.
    fLabelEdit.Open(window, text.c_str(),
                    [this, handle](const char* changed) { EndEdit(handle, changed); });
    TreeItem* item = fItems.Find(handle);
    if (!item)
        return fLabelEdit.Drop(), nullptr;
    // Set before the notice, so that a Delete from within it finds the edited item and closes the
    // field.
    fEdited = handle;
    NMTVDISPINFO record{{},
                        {TVIF_HANDLE | TVIF_TEXT | TVIF_STATE | TVIF_PARAM, handle, item->state,
                         ~0U, text.data(), static_cast<int>(text.size() + 1), 0, 0, 0, item->data}};
    const LRESULT isRefused = Report(TVN_BEGINLABELEDIT, record.hdr);
    item = fItems.Find(handle);
    if (isRefused || !item)
        return fLabelEdit.Drop(), nullptr;
    return fLabelEdit.Show(GetTextPlace(*item));
}

void TreeView::EndEdit(HTREEITEM handle, const char* text) {
    fEdited = nullptr;
    const TreeItem* item = fItems.Find(handle);
    if (!item)
        return;
    // Copied before the parent is told, so Write doesn't depend on the caller's pointer still
    // being good afterwards. A null text means that the label was not changed, and is passed on as
    // null.
    const std::string changed = text ? text : "";
    NMTVDISPINFO record{{},
                        {TVIF_HANDLE | TVIF_STATE | TVIF_PARAM | (text ? TVIF_TEXT : 0), handle,
                         item->state, ~0U, const_cast<char*>(text),
                         static_cast<int>(changed.size() + 1), 0, 0, 0, item->data}};
    // The new label is stored only if the parent answers nonzero. Writing it also makes a callback
    // text a stored one.
    if (Report(TVN_ENDLABELEDIT, record.hdr) && text)
        Write({TVIF_TEXT, handle, 0, 0, const_cast<char*>(changed.c_str())});
}

// --- Messages ---

LRESULT TreeView::HandleItems(UINT message, WPARAM wParam, LPARAM lParam) {
    const auto item = reinterpret_cast<HTREEITEM>(lParam);
    switch (message) {
    case TVM_INSERTITEM:
        return reinterpret_cast<LRESULT>(Insert(*reinterpret_cast<const TVINSERTSTRUCT*>(lParam)));
    case TVM_DELETEITEM: return Delete(item);
    case TVM_GETCOUNT: return fItems.GetCount();
    case TVM_GETITEM: return Read(*reinterpret_cast<TVITEM*>(lParam));
    case TVM_SETITEM: return Write(*reinterpret_cast<const TVITEM*>(lParam));
    case TVM_GETNEXTITEM: return reinterpret_cast<LRESULT>(GetNeighbour(wParam, item));
    case TVM_EXPAND: return Expand(item, static_cast<UINT>(wParam));
    case TVM_SELECTITEM:
        // Selecting another item by message ends the letters typed so far, so the next one starts
        // a new search.
        if (wParam == TVGN_CARET && item != fCaret)
            fTyped.End();
        return wParam == TVGN_CARET          ? Select(item)
               : wParam == TVGN_DROPHILITE   ? Mark(item)
               : wParam == TVGN_FIRSTVISIBLE ? ShowFirst(item)
                                             : false;
    case TVM_SORTCHILDREN: {
        TreeItem* parent = IsRoot(item) ? &fItems.GetRoot() : fItems.Find(item);
        if (!parent)
            return false;
        fItems.Sort(*parent);
        Change();
        return true;
    }
    case TVM_EDITLABEL: return reinterpret_cast<LRESULT>(EditLabel(item));
    case TVM_GETEDITCONTROL: return reinterpret_cast<LRESULT>(fLabelEdit.GetField());
    case TVM_ENDEDITLABELNOW:
        if (!fLabelEdit.GetField())
            return false;
        // A nonzero wParam asks to cancel, whereas Close takes whether to keep the text.
        fLabelEdit.Close(!wParam);
        return true;
    default: return HandlePlaces(message, wParam, lParam);
    }
}

LRESULT TreeView::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message >= TVM_INSERTITEM && message <= TVM_ENDEDITLABELNOW)
        return HandleItems(message, wParam, lParam);
    if (HandleInput(message, wParam, lParam))
        return 0;
    switch (message) {
    case WM_CREATE: Measure(); return 0;
    case WM_DESTROY:
        fLabelEdit.Drop();
        // With the selection cleared first, and DeleteBranch called directly, no heir is selected
        // while the window goes. The parent still gets TVN_DELETEITEM for the items and can
        // release their data.
        fCaret = nullptr;
        DeleteBranch(fItems.GetRoot());
        return 0;
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_SIZE: Change(); return 0;
    case WM_SETFONT:
        // The base class has to take the new font before Measure works with it.
        Control::Handle(message, wParam, lParam);
        Measure();
        return 0;
    case WM_SETREDRAW:
        DefWindowProc(window, message, wParam, lParam);
        // Changes made while drawing was off have already set fIsOld, so Change would not ask for
        // a redraw again; it is made up for here.
        if (wParam && fIsOld)
            Redraw();
        return 0;
    // Rows and positions must be up to date before the base class paints.
    case WM_PAINT: Arrange(); break;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
        Report(message == WM_SETFOCUS ? NM_SETFOCUS : NM_KILLFOCUS);
        return 0;
    case WM_HSCROLL:
    case WM_VSCROLL: Scroll(message == WM_VSCROLL ? SB_VERT : SB_HORZ, LOWORD(wParam)); return 0;
    default: break;
    }
    return Control::Handle(message, wParam, lParam);
}

void RegisterTreeView() {
    RegisterControl("SysTreeView32", HandleControl<TreeView>);
}

}  // namespace platform
