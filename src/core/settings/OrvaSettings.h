#pragma once

#include <vector>
#include <juce_data_structures/juce_data_structures.h>
#include "base/notices/SafeChangeBroadcaster.h"
#include "core/settings/SettingIds.h"

namespace orva
{

class MainController;

namespace OrvaSettings
{

/** The single settings of an instance: a tree with a child for each category, and in it a child for each setting, which
    holds its "value". Message thread. */
class Data : public SafeChangeBroadcaster
{
public:
    /** Reads the categories that have files, and adds what they lack. */
    explicit Data (MainController&);

    /** The value in the tree, with "Yes" and "No" as booleans. Settings that aren't there have their default as it is. */
    juce::var getSetting (const juce::Identifier& id) const;

    /** Void for a setting without a default. Some are read from the running instance. */
    juce::var getDefaultSetting (const juce::Identifier& id) const;

    /** Lets the running instance follow a setting whose new value is in the tree already. Most settings are only read when
        they are needed. */
    void applySettingChange (const juce::Identifier& id, const juce::var& newValue);

    /** The categories that the tree holds. */
    static std::vector<juce::Identifier> getFileIds();

    /** Gives a category tree each of its settings that it lacks, with the default. */
    void addMissingSettings (juce::ValueTree& category) const;

    juce::ValueTree data { "SettingRoot" };

    /** Where the user keeps nodes of his own, for the whole process. The setting "CustomNodePath" sets it. */
    static inline juce::File customNodeFolder;

    /** The same for the nodes of one instrument. */
    static inline juce::File projectNodeFolder;

private:
    juce::var getLiveSetting (const juce::Identifier& id) const;

    MainController& controller;
};

} // namespace OrvaSettings
} // namespace orva
