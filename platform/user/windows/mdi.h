// Documents: windows that share the middle of a frame. A client window holds them, and knows which
// of them the person works with.
#pragma once

#include <string>

#include "creating.h"

namespace platform {

void RegisterDocumentClient();

// Makes a window with WS_EX_MDICHILD inside a client window.
Ref<Window> CreateDocument(Creation creation);

// A press anywhere in a document makes it the active one.
void ActivateDocumentAround(Window& pressed);

// A document has been shown, hidden, or arranged in another way.
void DocumentChanged(Window& document);

// A window has left a parent, which may have been a client window, as may be its new one.
void DocumentMoved(Window& document, HWND before);

// A maximised document has its icon and buttons in the menu bar of the frame.
bool IsMaximisedDocument(const Window& window);
Ref<Window> FindMaximisedDocument(Window& frame);

class DocumentClient final : public WindowPart {
public:
    DocumentClient(HWND window, const CLIENTCREATESTRUCT* record);

    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam);

    HWND GetActive() const { return fActive; }
    UINT GetNextId() const { return fFirstId + static_cast<UINT>(fDocuments.size()); }
    void Add(HWND document);
    void Remove(HWND document);
    void Activate(HWND document);
    void ActivateAnother(bool keepsOnly = false);  // or the present one, when there is no other

    // The document of an entry in the list; null for other commands.
    HWND FindDocument(UINT id) const;

    // Something has changed that the frame shows: a title, or which document is maximised.
    void TellFrame();
    void SetTitle(std::string title);

    // Minimised documents stand at the lower edge.
    void PlaceIcons();

    // Shows scroll bars when documents reach beyond the edges.
    void ShowScrollBars();

private:
    HWND GetNeighbour(HWND document, bool isBefore) const;
    HWND GoOn(HWND document, bool isBefore);
    std::vector<HWND> GetArranged(bool skipsDisabled) const;
    bool Cascade(bool skipsDisabled);
    bool Tile(UINT how);
    void ShowList();
    LRESULT SetMenus(HMENU bar, HMENU list);
    void Scroll(int bar, WPARAM code);

    const HWND fWindow;
    const HWND fFrame;
    const UINT fFirstId;
    const bool fScrolls;
    HMENU fList = nullptr;         // the menu at whose end the documents stand
    std::vector<HWND> fDocuments;  // as they were made
    HWND fActive = nullptr;
    std::optional<std::string> fTitle;  // of the frame, without a document's
    bool fHasMarks = false;             // whether the frame has those of a document
    bool fIsScrolling = false;
};

// The client of a window, if that has one. Its object stays as long as somebody works with it, also
// when handlers destroy the window meanwhile.
class HeldClient {
public:
    HeldClient() = default;
    explicit HeldClient(const Ref<Window>& window);

    explicit operator bool() const { return fClient; }
    DocumentClient* operator->() const { return fClient; }

private:
    Ref<Window> fWindow;
    DocumentClient* fClient = nullptr;
};

HeldClient FindDocumentClient(HWND window);

}  // namespace platform
