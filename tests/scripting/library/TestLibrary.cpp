// A dynamic library with one DSP module, as authors of instruments write them.

#include <cstring>
#include "scripting/dsp/DspBaseObject.h"

namespace
{
    /** Halves the signal, and has a constant of each kind. */
    struct Half : orva::DspBaseObject
    {
        void prepareToPlay (double, int) override {}

        void processBlock (float** data, int numChannels, int numSamples) override
        {
            for (int channel = 0; channel < numChannels; ++channel)
                for (int i = 0; i < numSamples; ++i)
                    data[channel][i] *= 0.5f;
        }

        int getNumParameters() const override               { return 0; }
        float getParameter (int) const override             { return 0.0f; }
        void setParameter (int, float) override             {}
        int getNumConstants() const override                { return 3; }

        void getConstantId (int index, char* name, int& size) const noexcept override
        {
            static constexpr const char* names[] { "answer", "text", "data" };
            size = static_cast<int> (std::strlen (names[index]));
            std::memcpy (name, names[index], static_cast<size_t> (size));
        }

        bool getConstant (int index, float& value) const noexcept override      { return index > 100 && value > 0.0f; }

        bool getConstant (int index, int& value) const noexcept override
        {
            value = 42;
            return index == 0;
        }

        bool getConstant (int index, char* text, size_t& size) const noexcept override
        {
            std::memcpy (text, "words", size = 5);
            return index == 1;
        }

        bool getConstant (int index, float** data, int& size) noexcept override
        {
            *data = values;
            size = 3;
            return index == 2;
        }

        float values[3] { 1.0f, 2.0f, 3.0f };
    };
}

#define ORVA_EXPORT extern "C" __attribute__ ((visibility ("default")))

ORVA_EXPORT int initialise (const char* arguments)
{
    return std::strcmp (arguments, "arguments") == 0 ? 0 : 4;
}

ORVA_EXPORT orva::DspBaseObject* createDspObject (const char* name)
{
    return std::strcmp (name, "half") == 0 ? new Half() : nullptr;
}

ORVA_EXPORT void destroyDspObject (orva::DspBaseObject* object)
{
    delete object;
}

ORVA_EXPORT const juce::StringArray* getModuleList()
{
    static const juce::StringArray names { "half" };
    return &names;
}
