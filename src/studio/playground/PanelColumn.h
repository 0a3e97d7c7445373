#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace snex::jit
{

/** Panels below each other, which buttons show and hide. Those that don't fit are reached by scrolling. */
class PanelColumn final : public juce::Viewport
{
public:
    using GetHeight = std::function<int (int width)>;

    PanelColumn();

    /** Adds a panel that is hidden at first, below the others. Panels without `GetHeight` come last and share the height that is left.
        Returns the button, which has its place elsewhere. */
    juce::TextButton& add (const char* buttonText, const char* title, juce::Component& panel, GetHeight = {});

    bool showsPanels() const;

    /** Call it when the column has another size. A panel that takes another height moves those below it by itself. */
    void layOut();

    /** A panel was shown or hidden. */
    std::function<void()> onChange;

private:
    struct Header final : juce::Component
    {
        using juce::Component::Component;
        void paint (juce::Graphics&) override;
    };

    struct Part
    {
        juce::TextButton button;
        Header header;
        juce::Component& panel;
        const GetHeight getHeight;
    };

    struct Content final : juce::Component
    {
        explicit Content (PanelColumn& c) : column (c) {}
        void childBoundsChanged (juce::Component*) override;

        PanelColumn& column;
        bool isLaidOut = false;         // at this moment
    };

    Content content { *this };
    std::vector<std::unique_ptr<Part>> parts;
};

} // namespace snex::jit
