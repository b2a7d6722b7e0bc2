// Calls kept as bytes that need nothing else: what metafiles and printed pages are made of.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "gdi/dc.h"

namespace platform {

// Writes down every call on a context.
class CallLog : public Recording {
public:
    CallLog();
    ~CallLog() override;

    void Add(const DrawingCall& call) override;
    // Writes calls that lead to a state, but for its bitmap.
    void Add(const ContextState& state);
    const std::string& GetBytes() const;

private:
    std::unique_ptr<class CallWriter> fWriter;
};

// Hands the calls over one after another. False when the bytes are damaged: the calls before that
// have been handed over.
bool ReadCalls(std::string_view bytes, const std::function<void(const DrawingCall&)>& perform);

void Perform(const DrawingCall& call, DeviceContext& context);

}  // namespace platform
