#pragma once

#include <cstddef>

namespace orva
{

/** A small DSP module that scripts run on their buffers.

    Modules may also come from dynamic libraries: so the order of these functions and their types never change. */
class DspBaseObject
{
public:
    virtual ~DspBaseObject() = default;

    virtual void prepareToPlay (double sampleRate, int samplesPerBlock) = 0;
    virtual void processBlock (float** data, int numChannels, int numSamples) = 0;

    virtual int getNumParameters() const = 0;
    virtual float getParameter (int index) const = 0;
    virtual void setParameter (int index, float newValue) = 0;

    /** The module keeps the text. Lengths are in bytes. */
    virtual const char* getStringParameter (int /*index*/, size_t& textLength)                          { textLength = 0; return nullptr; }
    virtual void setStringParameter (int /*index*/, const char* /*text*/, size_t /*textLength*/)        {}

    /** Constants that scripts find on the module. A name has at most 64 bytes, and `size` counts them. */
    virtual int getNumConstants() const                                                                 { return 0; }
    virtual void getConstantId (int /*index*/, char* /*name*/, int& /*size*/) const noexcept            {}

    /** Each constant answers one of these. What isn't overridden makes the names of the parameters stand for their indexes. */
    virtual bool getConstant (int /*index*/, float& /*value*/) const noexcept                           { return false; }
    virtual bool getConstant (int index, int& value) const noexcept                                     { value = index; return index < getNumParameters(); }
    virtual bool getConstant (int /*index*/, char* /*text*/, size_t& /*size*/) const noexcept           { return false; }
    virtual bool getConstant (int /*index*/, float** /*data*/, int& /*size*/) noexcept                  { return false; }
};

} // namespace orva
