#pragma once

#include "base/debug/ApiProviderBase.h"
#include "base/debug/SettableDebugInfo.h"
#include "snex/runtime/BreakpointHandler.h"

namespace snex::jit
{

/** The variables of a program that is halted. Message thread. */
class BreakpointDataProvider final : public orva::ApiProviderBase,
                                     public orva::ApiProviderBase::Holder
{
public:
    explicit BreakpointDataProvider (const BreakpointHandler& h) : handler (h) {}

    int getNumDebugObjects() const override                         { return static_cast<int> (rows.size()); }
    orva::DebugInformationBase* getDebugInformation (int index) override;
    void getColourAndLetterForType (int type, juce::Colour&, char& letter) override;

    ApiProviderBase* getApiProvider() override                      { return this; }

    /** Reads the variables anew. Only while the program is halted. */
    void refreshProvider() override;

private:
    const BreakpointHandler& handler;
    std::vector<std::unique_ptr<orva::SettableDebugInfo>> rows;
};

} // namespace snex::jit
