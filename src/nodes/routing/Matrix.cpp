#include "nodes/routing/Matrix.h"
#include "base/trees/ValueTreeConversion.h"
#include "core/controller/MainController.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/routing/RoutingNodes.h"

namespace scriptnode::routing
{

void Matrix::initialise (NodeBase& n)
{
    node = &n;
    getMatrix().enablePooledUpdate (&node->getLink().controller.getUIUpdater());
    embeddedData.initialise (node, this);
}

void Matrix::store()
{
    if (node == nullptr)
        return;

    const NetworkEdit edit (node->getLink());

    if (isStoring || edit.getNetwork() == nullptr)
        return;

    const juce::ScopedValueSetter<bool> scope (isStoring, true);
    embeddedData.set (compressValueTree (getMatrix().exportAsValueTree()));
}

/** The start of an instrument may be remembered before the matrix has a text. */
void Matrix::restore (const juce::String& text)
{
    if (isStoring)
        return;

    if (text.isEmpty())
        getMatrix().resetToDefault();
    else
        getMatrix().restoreFromValueTree (readCompressedValueTree (text));
}

//==============================================================================
void Matrix::prepare (const PrepareSpecs& specs)
{
    getMatrix().setNumSourceChannels (specs.numChannels, juce::sendNotification);
    getMatrix().setNumDestinationChannels (specs.numChannels, juce::sendNotification);
}

void Matrix::process (ProcessData& block) noexcept
{
    if (block.size < 1)
        return;

    const auto showLevels = [&block] (auto& levels, int numLevels)
    {
        for (int i = 0; i < juce::jmin (numLevels, block.numChannels); ++i)
            levels[static_cast<size_t> (i)] = block.data[i][0];
    };

    showLevels (getMatrix().sourceLevels, getMatrix().getNumSourceChannels());
    route (block);
    showLevels (getMatrix().destinationLevels, getMatrix().getNumDestinationChannels());
}

void Matrix::route (const ProcessData& block) noexcept
{
    std::array<std::array<float, 64>, scriptnode::maxChannels> sources;
    const auto numSources = juce::jmin (getMatrix().getNumSourceChannels(), block.numChannels);
    const auto numDestinations = juce::jmin (getMatrix().getNumDestinationChannels(), block.numChannels);

    for (int start = 0; start < block.size; start += static_cast<int> (sources[0].size()))
    {
        const auto num = juce::jmin (static_cast<int> (sources[0].size()), block.size - start);

        for (int i = 0; i < block.numChannels; ++i)
        {
            juce::FloatVectorOperations::copy (sources[static_cast<size_t> (i)].data(), block.data[i] + start, num);
            juce::FloatVectorOperations::clear (block.data[i] + start, num);
        }

        for (int i = 0; i < numSources; ++i)
            for (const auto destination : { getMatrix().getConnection (i), getMatrix().getSend (i) })
                if (juce::isPositiveAndBelow (destination, numDestinations))
                    juce::FloatVectorOperations::add (block.data[destination] + start, sources[static_cast<size_t> (i)].data(), num);
    }
}

NodeForms getMatrix()    { return makeForms<Matrix, void, BypassTime::Fixed>(); }

} // namespace scriptnode::routing
