#include "tools/host/commands/Commands.h"

#include <iostream>

namespace host
{

namespace
{
juce::MemoryBlock saveState (juce::AudioPluginInstance& plugin)
{
    juce::MemoryBlock state;
    plugin.getStateInformation (state);
    return state;
}

/** The level of the difference of both, in dB of full scale. */
double compare (const Rendering& a, const Rendering& b)
{
    const auto length = juce::jmin (a.audio.getNumSamples(), b.audio.getNumSamples());
    double largest = 0.0;

    for (int channel = 0; channel < a.audio.getNumChannels(); ++channel)
        for (int i = 0; i < length; ++i)
            largest = juce::jmax (largest, std::abs (static_cast<double> (a.audio.getSample (channel, i)) - b.audio.getSample (channel, i)));

    return juce::Decibels::gainToDecibels (largest, -200.0);
}

/** Hosts may set a switch to 0.7, which a restored one reports as 1: then taking over the 0.7 changes nothing. */
bool hasSameMeaning (juce::AudioPluginInstance& restored, int index, float originalValue, const Song& song, const RenderSettings& settings)
{
    const auto before = saveState (restored);
    restored.getParameters()[index]->setValue (originalValue);
    render (restored, song, settings);
    return saveState (restored) == before;
}

/** Projects get damaged. Changes each of the last bytes that the plug-in has written itself, which JUCE's host packs as Base64 within XML. The
    last of all belong to JUCE's wrapper: without them the plug-in's own part is still whole, and is to come back. */
void damageEnd (juce::AudioPluginInstance& plugin, const juce::MemoryBlock& state)
{
    constexpr size_t numDamaged = 100, numOfWrapper = 31;
    const auto xml = juce::AudioProcessor::getXmlFromBinary (state.getData(), static_cast<int> (state.getSize()));
    auto* component = xml != nullptr ? xml->getChildByName ("IComponent") : nullptr;
    juce::MemoryBlock bytes;

    if (component == nullptr || ! bytes.fromBase64Encoding (component->getAllSubText()) || bytes.getSize() < numDamaged)
        juce::ConsoleApplication::fail ("The state has no part of the plug-in's own");

    for (size_t position = bytes.getSize() - numDamaged; position < bytes.getSize(); ++position)
    {
        for (const auto change : { 1, 0x80, 0xff })
        {
            auto damaged = bytes;
            damaged[position] = static_cast<char> (damaged[position] ^ change);
            component->deleteAllChildElements();
            component->addTextElement (damaged.toBase64Encoding());

            juce::MemoryBlock project;
            juce::AudioProcessor::copyXmlToBinary (*xml, project);
            plugin.setStateInformation (project.getData(), static_cast<int> (project.getSize()));

            if (position >= bytes.getSize() - numOfWrapper && saveState (plugin) != state)
                juce::ConsoleApplication::fail ("A project with a damaged byte " + juce::String (bytes.getSize() - position) + " before its end doesn't come back");
        }
    }
}

void checkBypass (juce::AudioPluginInstance& plugin, const Song& song, const RenderSettings& settings)
{
    auto& bypass = *plugin.getBypassParameter();

    for (const auto value : { 1.0f, 0.0f })
    {
        bypass.setValue (value);
        render (plugin, song, settings);        // which brings the plug-in what was set
        const auto state = saveState (plugin);
        bypass.setValue (1.0f - value);
        render (plugin, song, settings);
        plugin.setStateInformation (state.getData(), static_cast<int> (state.getSize()));

        if (std::abs (bypass.getValue() - value) > 0.5f)
            juce::ConsoleApplication::fail ("The state doesn't keep whether the plug-in is bypassed");
    }
}
}

void checkState (Plugin& plugin, const Arguments& arguments)
{
    const auto settings = getRenderSettings (arguments);
    const auto song = getSong (arguments);
    juce::Random random (static_cast<juce::int64> (getNumber (arguments, "--seed", 1)));

    const auto tolerance = getNumber (arguments, "--tolerance", -90.0);
    const auto original = plugin.create (settings.sampleRate, settings.largestBlock);

    // As long as this fails, the instrument leaves something to chance, and the rest says nothing.
    const auto playFresh = [&] { return render (*plugin.create (settings.sampleRate, settings.largestBlock), song, settings); };

    if (compare (playFresh(), playFresh()) > tolerance)
        juce::ConsoleApplication::fail ("Two fresh instances sound different");

    for (auto* parameter : original->getParameters())
        if (parameter->isAutomatable() && parameter != original->getBypassParameter())
            parameter->setValue (random.nextFloat());

    const auto before = render (*original, song, settings);     // parameter changes arrive with the first block
    const auto state = saveState (*original);

    const auto restored = plugin.create (settings.sampleRate, settings.largestBlock);
    restored->setStateInformation (state.getData(), static_cast<int> (state.getSize()));

    if (saveState (*restored) != state)
        juce::ConsoleApplication::fail ("The restored instance saves another state");

    const auto after = render (*restored, song, settings);

    if (const auto file = findFile (arguments, ".state"); file != juce::File())
        file.replaceWithData (state.getData(), state.getSize());

    for (int i = 0; i < original->getParameters().size(); ++i)
    {
        const auto *a = original->getParameters()[i], *b = restored->getParameters()[i];

        if (std::abs (a->getValue() - b->getValue()) > 0.0001f && ! hasSameMeaning (*restored, i, a->getValue(), song, settings))
            juce::ConsoleApplication::fail ("The state does not restore the parameter " + a->getName (1000).quoted());
    }

    const auto difference = compare (before, after);

    std::cout << "State: " << state.getSize() << " bytes, renders differ by " << juce::String (difference, 1) << " dB\n";

    if (difference > tolerance)
        juce::ConsoleApplication::fail ("The restored instance sounds different");

    checkBypass (*restored, song, settings);
    damageEnd (*restored, state);
}

} // namespace host
