#include "markdown/providers/GlobalPathProvider.h"
#include "markdown/text/PageIcons.h"

namespace orva
{
namespace
{

struct IconFactories
{
    IconFactories()     { list.push_back (std::make_unique<PageIcons>()); }

    juce::CriticalSection lock;
    std::vector<std::unique_ptr<PathFactory>> list;

    static IconFactories& get()
    {
        static IconFactories factories;
        return factories;
    }
};

} // namespace

void MarkdownParser::GlobalPathProvider::addFactory (std::unique_ptr<PathFactory> factory)
{
    auto& factories = IconFactories::get();
    const juce::ScopedLock sl (factories.lock);

    if (std::ranges::none_of (factories.list, [&] (auto& known) { return known->getId() == factory->getId(); }))
        factories.list.push_back (std::move (factory));
}

juce::Path MarkdownParser::GlobalPathProvider::findIcon (const juce::String& name)
{
    auto& factories = IconFactories::get();
    const juce::ScopedLock sl (factories.lock);

    for (const auto& factory : factories.list)
        if (auto path = factory->createPath (name); ! path.isEmpty())
            return path;

    return {};
}

juce::Image MarkdownParser::GlobalPathProvider::getImage (const MarkdownLink& link, float width)
{
    if (link.getType() != MarkdownLink::Type::Icon || width <= 0.0f)
        return {};

    auto path = findIcon (link.toString (MarkdownLink::Format::IconName));

    if (path.isEmpty())
        return {};

    const auto size = juce::jmax (10.0f, getWidth (link, width));
    path.scaleToFit (0.0f, 0.0f, size, size, true);

    juce::Image image (juce::Image::ARGB, (int) size, (int) size, true);
    juce::Graphics g (image);
    g.setColour (parent != nullptr ? parent->getStyleData().textColour : juce::Colours::white);
    g.fillPath (path);
    return image;
}

} // namespace orva
