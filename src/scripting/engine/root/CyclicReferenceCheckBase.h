#pragma once

#include <functional>
#include <unordered_set>
#include <vector>
#include <juce_core/juce_core.h>

namespace orva::script
{

/** Finds script objects that refer to each other in a circle and are therefore never freed.

    Whatever holds script values where a walk over properties and elements doesn't see them derives from it. */
class CyclicReferenceCheckBase
{
public:
    /** How the check shows its progress and is stopped; it runs on a thread of its own. */
    struct Progress
    {
        std::function<void (const juce::String&)> showStatus = [] (const juce::String&) {};
        std::function<void (double)> showProgress = [] (double) {};     /**< from 0 up to below 1 */
        std::function<bool()> shouldStop = [] { return false; };
    };

    /** A run of the check. */
    struct ThreadData
    {
        struct Visited
        {
            const juce::ReferenceCountedObject* object;
            juce::Identifier path;
        };

        Progress progress;
        juce::String cycleText;                 /**< names both ends of the reference that closed a cycle */
        int numChecked = 0;
        bool overflow = false;                  /**< deeper than 200 levels */

        std::vector<Visited> currentPath;       /**< the objects that lead to the one being walked through */
        std::unordered_set<const juce::ReferenceCountedObject*> finished;
    };

    virtual ~CyclicReferenceCheckBase() = default;

    virtual void prepareForCheck() {}

    /** Walks through what the object holds. False ends the whole check: a cycle, too many levels, or a request to stop. */
    virtual bool checkOwnReferences (ThreadData&, const juce::Identifier& path) = 0;

    //==============================================================================
    /** Walks through one value, which the object that is being checked holds. */
    static bool checkReferencesOfVar (ThreadData&, const juce::var& value, const juce::Identifier& path);
};

} // namespace orva::script
