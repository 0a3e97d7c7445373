#pragma once

#include "modules/synths/SineSynth.h"
#include "tests/support/HeadlessInstance.h"
#include "ui/InterfaceParts.h"

namespace orva::test
{

/** An instance with its look and one module, for widgets that want to be bound. */
struct WidgetTestInstance : public HeadlessInstance
{
    explicit WidgetTestInstance (ControllerParts parts = createParts()) : HeadlessInstance (std::move (parts)) {}

    static ControllerParts createParts()
    {
        ControllerParts parts;
        addInterfaceParts (parts);
        return parts;
    }

    SineSynth& addSine()
    {
        auto sine = std::make_unique<SineSynth> (this, "Sine", 8);
        auto& result = *sine;
        root.getHandler()->add (std::move (sine), nullptr);
        return result;
    }

    ModulatorSynthChain& root = setRoot (std::make_unique<ModulatorSynthChain> (this, "Root", 64));
    SineSynth& sine = addSine();
};

} // namespace orva::test
