#include "scripting/dsp/DspInstance.h"
#include "base/data/FloatSanitizers.h"
#include "base/data/VariantBuffer.h"
#include "base/variables/SharedArray.h"
#include "core/controller/MainController.h"
#include "core/logging/DebugLogger.h"
#include "scripting/dsp/core/CoreModule.h"
#include "scripting/processors/JavascriptMasterEffect.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva
{

DspInstance::DspInstance (ProcessorWithScriptingContent* p, const juce::String& name, std::shared_ptr<DspBaseObject> m)
    : ConstScriptingObject (p, p->asProcessor(), maxConstants), moduleName (name), module (std::move (m))
{
    addFunction ("processBlock", api<&DspInstance::processBlock>);
    addFunction ("prepareToPlay", api<&DspInstance::prepareToPlay>);
    addFunction ("setParameter", api<&DspInstance::setParameter>);
    addFunction ("getParameter", api<&DspInstance::getParameter>);
    addFunction ("setStringParameter", api<&DspInstance::setStringParameter>);
    addFunction ("getStringParameter", api<&DspInstance::getStringParameter>);
    addFunction ("isBypassed", api<&DspInstance::isBypassed>);
    addFunction ("setBypassed", api<&DspInstance::setBypassed>);
    addFunction ("getInfo", api<&DspInstance::getInfo>);
    addFunction ("getNumParameters", api<&DspInstance::getNumParameters>);
    addFunction ("getNumConstants", api<&DspInstance::getNumModuleConstants>);
    addFunction ("getConstant", api<&DspInstance::getConstant>);
    addFunction ("getConstantId", api<&DspInstance::getConstantId>);

    addConstants();
}

/** Scripts may have kept buffers that show the module's memory. */
DspInstance::~DspInstance()
{
    for (int i = 0; i < ApiClass::getNumConstants(); ++i)
    {
        if (auto* buffer = getBuffer (getConstantValue (i)))
        {
            buffer->buffer.setSize (1, 0);
            buffer->size = 0;
        }
    }
}

//==============================================================================
static juce::String readConstantName (const DspBaseObject& module, int index)
{
    std::array<char, 64> name {};
    int size = 0;
    module.getConstantId (index, name.data(), size);
    return juce::String::fromUTF8 (name.data(), static_cast<int> (std::find (name.begin(), name.begin() + juce::jlimit (0, 64, size), '\0') - name.begin()));
}

static juce::var readConstant (DspBaseObject& module, int index)
{
    int integer = 0;
    float number = 0.0f;
    std::array<char, 512> text {};
    size_t textSize = 0;
    float* data = nullptr;
    int dataSize = 0;

    if (module.getConstant (index, integer))                    return integer;
    if (module.getConstant (index, number))                     return static_cast<double> (number);
    if (module.getConstant (index, text.data(), textSize))      return juce::String::fromUTF8 (text.data(), static_cast<int> (std::min (textSize, text.size())));
    if (module.getConstant (index, &data, dataSize))            return new VariantBuffer (data, data != nullptr ? dataSize : 0);

    return juce::var::undefined();
}

void DspInstance::addConstants()
{
    for (int i = 0; i < module->getNumConstants(); ++i)
        if (const auto name = readConstantName (*module, i); name.isNotEmpty())
            if (const auto value = readConstant (*module, i); ! value.isUndefined())
                addConstant (name, value);
}

void DspInstance::refreshBufferConstants()
{
    for (int i = 0; i < module->getNumConstants(); ++i)
    {
        const auto constant = findConstant (readConstantName (*module, i));
        auto* buffer = constant >= 0 ? getBuffer (getConstantValue (constant)) : nullptr;
        float* data = nullptr;
        int size = 0;

        if (buffer != nullptr && module->getConstant (i, &data, size))
        {
            buffer->size = data != nullptr ? size : 0;
            buffer->buffer.setDataToReferTo (&data, 1, buffer->size);
        }
    }
}

//==============================================================================
void DspInstance::prepareToPlay (double sampleRate, int samplesPerBlock)
{
    if (! (sampleRate > 0.0) || samplesPerBlock <= 0)
        return;

    // Spectra are as long as the next power of two.
    juce::AudioBuffer<float> newBuffer (2, juce::nextPowerOfTwo (juce::jmin (samplesPerBlock, 1 << 24)));

    const Lock l (lock);
    module->prepareToPlay (sampleRate, samplesPerBlock);
    resetModule();
    std::swap (dryBuffer, newBuffer);
    refreshBufferConstants();
    prepared = true;
}

/** Others may come from a library, which knows of no such thing. */
void DspInstance::resetModule() const noexcept
{
    if (auto* core = dynamic_cast<ScriptingDsp::CoreModule*> (module.get()))
        core->reset();
}

void DspInstance::forgetOldSound() const noexcept
{
    const auto* effect = dynamic_cast<const JavascriptMasterEffect*> (getProcessor());

    if (const auto number = effect != nullptr ? effect->getNumSilences() : 0; std::exchange (numSilences, number) != number)
        resetModule();
}

void DspInstance::setParameter (int index, float newValue)
{
    // A filter that has heard of infinity stays silent for ever.
    if (! std::isfinite (newValue))
        return;

    script::checkRange (index, 0, module->getNumParameters() - 1);
    const Lock l (lock);

    if (index < module->getNumParameters())
        module->setParameter (index, newValue);
}

float DspInstance::getParameter (int index) const
{
    script::checkRange (index, 0, module->getNumParameters() - 1);
    const Lock l (lock);
    forgetOldSound();       // a meter shows it
    return module->getParameter (index);
}

void DspInstance::setStringParameter (int index, const juce::String& text)
{
    const Lock l (lock);
    module->setStringParameter (index, text.toRawUTF8(), text.getNumBytesAsUTF8());
}

juce::String DspInstance::getStringParameter (int index) const
{
    const Lock l (lock);
    size_t length = 0;
    const auto* text = module->getStringParameter (index, length);
    return text != nullptr ? juce::String::fromUTF8 (text, static_cast<int> (length)) : juce::String();
}

int DspInstance::getNumParameters() const               { return module->getNumParameters(); }
int DspInstance::getNumModuleConstants() const          { return module->getNumConstants(); }

void DspInstance::setBypassed (bool shouldBeBypassed)
{
    const Lock l (lock);
    bypassed = shouldBeBypassed;
}

juce::var DspInstance::getConstant (int index) const    { return getConstantValue (index); }

juce::String DspInstance::getConstantId (int index) const
{
    juce::Array<juce::Identifier> names;
    getAllConstantNames (names);
    return names[index].toString();
}

juce::String DspInstance::getInfo() const
{
    juce::String info;
    info << "Name: " << moduleName << "\nParameters: " << getNumParameters() << "\n";

    for (int i = 0; i < getNumParameters(); ++i)
        info << "Parameter #" << i << ": current value: " << getParameter (i) << "\n";

    info << "\nConstants: " << getNumModuleConstants() << "\n";

    for (int i = 0; i < getNumModuleConstants(); ++i)
        info << "Constant #" << i << ": " << getConstantId (i) << " = " << getConstant (i).toString() << "\n";

    return info;
}

//==============================================================================
DspInstance::Channels DspInstance::readChannels (const juce::var& bufferOrArray) const
{
    Channels channels;

    const auto add = [&] (VariantBuffer& buffer)
    {
        const auto numSamples = juce::jmin (buffer.size, buffer.buffer.getNumSamples());

        if (channels.count > 0 && numSamples != channels.numSamples)
            throw juce::String ("Buffer size mismatch");

        if (channels.count == maxChannels)
            throw juce::String ("processBlock takes up to 16 buffers");

        channels.numSamples = numSamples;
        channels.data[static_cast<size_t> (channels.count++)] = numSamples > 0 ? buffer.buffer.getWritePointer (0) : nullptr;
    };

    if (bufferOrArray.isArray())
    {
        const SharedArray array (bufferOrArray);

        for (int i = 0; i < array.size(); ++i)
        {
            juce::var element;
            auto* buffer = array.read (i, element) ? getBuffer (element) : nullptr;

            if (buffer == nullptr)
                throw juce::String ("processBlock must be called on array of buffers");

            add (*buffer);
        }
    }
    else if (auto* buffer = getBuffer (bufferOrArray))
        add (*buffer);
    else
        throw juce::String ("Data Buffer is not valid");

    if (channels.numSamples > dryBuffer.getNumSamples())
        throw moduleName + ": the block is longer than prepareToPlay was told.";

    return channels;
}

void DspInstance::processBlock (const juce::var& bufferOrArray)
{
    using Location = DebugLogger::Location;
    auto& logger = getScriptProcessor()->getController()->getDebugLogger();

    if (! lock.tryEnter())
    {
        logger.addLockFailure (getProcessor(), Location::DspInstanceRendering);
        lock.enter();
    }

    const std::unique_ptr<juce::SpinLock, void (*) (juce::SpinLock*)> unlock (&lock, [] (juce::SpinLock* l) { l->exit(); });

    if (! prepared)
        throw moduleName + ": prepareToPlay must be called before processing buffers.";

    const auto mustFade = bypassed != wasBypassed;

    if (bypassed && ! mustFade)
        return;

    forgetOldSound();

    auto channels = readChannels (bufferOrArray);
    logger.addFailure (getProcessor(), Location::ScriptFXRendering, channels.count == 2 || ! bufferOrArray.isArray(), 165.0);

    if (logger.isRecording())
        checkForLog (logger, channels, Location::DspInstanceRendering);

    sanitise (channels);

    if (mustFade && bufferOrArray.isArray() && channels.count < 2)
        throw juce::String ("Array wasn't initialized correctly");

    if (mustFade)
        processWithFade (channels);
    else
        module->processBlock (channels.data.data(), channels.count, channels.numSamples);

    if (logger.isRecording())
        checkForLog (logger, channels, Location::DspInstanceRenderingPost);

    sanitise (channels);
}

void DspInstance::checkForLog (DebugLogger& logger, const Channels& channels, DebugLogger::Location location) const
{
    for (int i = 0; i < juce::jmin (2, channels.count); ++i)
        logger.checkSampleData (getProcessor(), location, i == 0, channels.data[static_cast<size_t> (i)], channels.numSamples);
}

void DspInstance::sanitise (const Channels& channels) const noexcept
{
    for (int i = 0; i < channels.count; ++i)
        FloatSanitizers::sanitizeValues (channels.data[static_cast<size_t> (i)], channels.numSamples);
}

void DspInstance::processWithFade (Channels& channels)
{
    const auto numFaded = juce::jmin (2, channels.count);

    for (int i = 0; i < numFaded; ++i)
        dryBuffer.copyFrom (i, 0, channels.data[static_cast<size_t> (i)], channels.numSamples);

    module->processBlock (channels.data.data(), channels.count, channels.numSamples);
    wasBypassed = bypassed;

    if (wasBypassed)
        resetModule();      // else it would go on with what it has heard last, and a meter show it until then

    const auto step = 1.0f / static_cast<float> (juce::jmax (1, channels.numSamples));

    for (int channel = 0; channel < numFaded; ++channel)
    {
        auto* wet = channels.data[static_cast<size_t> (channel)];
        const auto* dry = dryBuffer.getReadPointer (channel);

        for (int i = 0; i < channels.numSamples; ++i)
        {
            const auto position = static_cast<float> (i) * step;
            const auto dryGain = bypassed ? position : 1.0f - position;
            wet[i] = FloatSanitizers::sanitizeValue (wet[i]) * (1.0f - dryGain) + dry[i] * dryGain;
        }
    }
}

} // namespace orva
