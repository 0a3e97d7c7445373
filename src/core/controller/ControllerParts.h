#pragma once

#include <functional>
#include <memory>

namespace juce { class Font; class LookAndFeel; }

namespace orva
{

class FileHandlerBase;
class MainController;
class MarkdownDatabaseHolder;
class PoolBase;
class UserPrompt;

/** Services that a controller takes from rooms above `core`. A headless instance leaves out those that it doesn't need. */
struct ControllerParts
{
    template <typename Type, typename... Arguments>
    using Creator = std::function<std::unique_ptr<Type> (MainController&, Arguments...)>;

    /** The look of the interface, whose script may draw parts of it. */
    Creator<juce::LookAndFeel> createLookAndFeel;

    /** Gives such a look another font. */
    std::function<void (juce::LookAndFeel&, const juce::Font&)> setLookAndFeelFont;

    /** The windows that ask and tell the user something. Without them every question counts as cancelled. */
    Creator<UserPrompt> createUserPrompt;

    /** The documentation that the interface shows. */
    std::function<std::shared_ptr<MarkdownDatabaseHolder> (MainController&)> createProjectDocHolder;

    /** The pool of the sampler's sounds. */
    Creator<PoolBase, FileHandlerBase&> createSamplePool;

    /** The name of a sample that a sample map needs and the sample folder lacks; empty when all are there. */
    std::function<juce::String (MainController&, const juce::ValueTree& sampleMap, const juce::File& sampleFolder,
                                const juce::Array<juce::File>& existingFiles)> findMissingSample;

    /** The source code that includes the nodes in that folder. */
    std::function<juce::String (const juce::File& nodeFolder)> writeNodeIncludes;
};

} // namespace orva
