#pragma once

#include "base/data/SliderPackData.h"

namespace orva
{

/** A module with slider packs. */
class SliderPackProcessor
{
public:
    /** A pack that is saved with the module has a key. */
    explicit SliderPackProcessor (const char* keyOfFirst = nullptr) : savedKey (keyOfFirst != nullptr ? keyOfFirst : juce::Identifier()) {}
    virtual ~SliderPackProcessor() = default;

    virtual SliderPackData* getSliderPackData (int index) = 0;
    virtual const SliderPackData* getSliderPackData (int index) const = 0;
    virtual int getNumSliderPacks() const    { return 1; }

    void saveSliderPacks (juce::ValueTree& tree) const
    {
        if (savedKey.isValid())
            tree.setProperty (savedKey, getSliderPackData (0)->toBase64(), nullptr);
    }

    void restoreSliderPacks (const juce::ValueTree& tree)
    {
        if (savedKey.isValid())
            getSliderPackData (0)->fromBase64 (tree[savedKey]);
    }

private:
    const juce::Identifier savedKey;
};

} // namespace orva
