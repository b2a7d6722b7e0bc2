// Drags between this program and others.
#pragma once

#include "ole/exchange/shareddata.h"
#include "screen/screen.h"
#include "user/desktop/clipboardforms.h"

namespace platform {

// Data that this program drags to others. It is copied when the first of them asks.
class DragSource final : public ClipboardSource {
public:
    explicit DragSource(IDataObject* data) : fData(data) {}

    std::vector<std::string> GetTypes() override;
    void Supply(const std::string& type,
                std::function<void(std::optional<std::string>)> answer) override {
        answer(ExportData(fHandles, type));
    }

private:
    Held<IDataObject> fData;  // until it is copied
    std::vector<SharedItem> fItems;
    std::vector<ClipboardItem> fHandles;
};

// What the MK_ keys ask for, among the allowed effects; and the other way round.
DragAction ActionFor(DWORD keys, DWORD allowed);
DWORD EffectOf(DragAction action);

}  // namespace platform
