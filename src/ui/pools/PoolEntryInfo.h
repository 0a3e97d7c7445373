#pragma once

#include "core/pools/PoolReference.h"
#include "markdown/renderer/MarkdownRenderer.h"

namespace orva
{

/** Tells what is known of one entry of a pool, with a picture of it. */
class PoolEntryInfo : public juce::Component
{
public:
    /** Makes the picture; null once the entry is gone. */
    using GetPreview = std::function<juce::Image (float width)>;

    PoolEntryInfo (const PoolHelpers::Reference&, const juce::var& metadata, GetPreview);
    ~PoolEntryInfo() override;

    static juce::String createText (const PoolHelpers::Reference&, const juce::var& metadata);

    void paint (juce::Graphics&) override;

    std::function<void()> onClose;

private:
    class PreviewProvider;

    MarkdownRenderer page;
};

} // namespace orva
