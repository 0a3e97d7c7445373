#pragma once

#include "base/threads/WeakReference.h"
#include "core/presets/UserPresetHandler.h"
#include "ui/presets/PresetBrowserChildComponentBase.h"

namespace orva
{

/** The tags that the instrument offers. Clicks choose which of them a preset must have to be listed; in the edit mode they
    change the tags of the loaded preset. */
class TagList : public juce::Component,
                public PresetBrowserChildComponentBase,
                private UserPresetHandler::Listener,
                private juce::Timer
{
public:
    TagList (PresetBrowser&, UserPresetHandler&);
    ~TagList() override;

    struct Listener
    {
        virtual ~Listener() = default;
        virtual void tagSelectionChanged (const juce::StringArray& selectedTags) = 0;

        /** The tags of a preset were edited. */
        virtual void tagCountChanged() {}

        ORVA_WEAK_REFERENCEABLE
    };

    void addTagListener (Listener* listener)            { listeners.add (listener); }

    void showEditButton (bool);
    void presetFileLoaded (const juce::File&) override;

    static constexpr int rowHeight = 30;

    /** The tags take as many rows as they need. */
    void layOut (int width);

private:
    struct Tag : public juce::Component
    {
        Tag (TagList& l, const juce::String& name) : list (l)   { setName (name); }

        void mouseDown (const juce::MouseEvent&) override       { list.tagClicked (*this); }
        void paint (juce::Graphics&) override;

        TagList& list;
        bool isActive = false;          ///< the loaded preset has it
        bool isSelected = false;        ///< presets must have it
    };

    void presetFilesChanged() override;
    void timerCallback() override;

    void rebuildTags();
    void updateEditButton();
    void toggleEditMode();
    void tagClicked (Tag&);
    void editTag (Tag&);
    void repaintTags();
    void changeLayout();

    UserPresetHandler& handler;
    juce::File loadedPreset;
    juce::StringArray presetTags, selectedTags;
    bool isBlinking = false, isEditingAllowed = true;
    juce::TextButton editButton { "Edit Tags" };
    std::vector<std::unique_ptr<Tag>> tags;
    WeakListenerList<Listener> listeners;
};

} // namespace orva
