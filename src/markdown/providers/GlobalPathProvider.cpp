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

PagePicture MarkdownParser::GlobalPathProvider::getPicture (const MarkdownLink& link)
{
    if (link.getType() != MarkdownLink::Type::Icon)
        return {};

    return PagePicture::fromIcon (findIcon (link.toString (MarkdownLink::Format::IconName)), parent != nullptr ? parent->getStyleData().textColour : juce::Colours::white);
}

} // namespace orva
