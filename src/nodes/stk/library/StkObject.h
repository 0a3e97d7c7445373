#pragma once

/*  The interface of the library in this folder, for the STK nodes. They open it when the first of them is made, since STK itself needs a lot that
    must not keep a host from loading the plug-in. */
namespace scriptnode::stk
{

enum class StkType { DelayA, DelayL, JCRev, PRCRev, Chorus, FormSwep, Plucked, Guitar };

/** An effect or instrument for a single voice. It keeps the sample rate that it was made for. */
class StkObject
{
public:
    virtual ~StkObject() = default;

    /** Values that the object can't use change nothing. */
    virtual void setParameter (int index, double value) noexcept = 0;

    virtual void clear() noexcept = 0;
    virtual void noteOn (double /*frequency*/, double /*amplitude*/) noexcept {}
    virtual void noteOff() noexcept {}

    /** Reverbs, chorus and formant filter work on two channels, the others on the first. */
    virtual void process (float* const* channels, int numChannels, int numSamples) noexcept = 0;
};

/** The one function that the library exports; its name is "createStkObject". What STK states in samples gets longer by the factor. */
using CreateStkObject = StkObject* (*) (StkType, double sampleRate, int hostFactor);

} // namespace scriptnode::stk
