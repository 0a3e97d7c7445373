#pragma once

#include "core/pools/Expansion.h"
#include "core/pools/SharedPoolBase.h"

#include <functional>

namespace orva
{

/** Finds, initialises and installs the expansions of an instance and knows the current one.

    It belongs to the message thread. Any thread may look expansions up and build references.
*/
class ExpansionHandler
{
public:
    struct Listener
    {
        Listener();
        virtual ~Listener();

        /** The list changed; the argument is the current expansion or null. */
        virtual void expansionPackCreated (Expansion* current)          { expansionPackLoaded (current); }

        /** Another expansion, or none, became the current one. */
        virtual void expansionPackLoaded (Expansion* /*current*/)       {}

        /** Messages of installations and failed initialisations. They may come on the sample-loading thread. */
        virtual void logMessage (const juce::String& /*message*/, bool /*isCritical*/) {}

        JUCE_DECLARE_WEAK_REFERENCEABLE (Listener)
    };

    struct ErrorEntry
    {
        juce::WeakReference<Expansion> expansion;
        juce::String message;
    };

    using Factory = std::function<std::unique_ptr<Expansion> (const juce::File& folder)>;

    explicit ExpansionHandler (MainController* controller);
    ~ExpansionHandler();

    /** Makes the expansion of a folder, or null. Without a factory no expansion is ever created. */
    void setExpansionFactory (Factory newFactory);

    /** Lists every expansion in the expansion folder that is not listed yet; true when there was one. */
    bool createAvailableExpansions();

    /** Lists the expansion that the factory makes for a folder without any. */
    void createNewExpansion (const juce::File& folder);

    /** Initialises all expansions again; true when any of them became usable or unusable. */
    bool initialiseAllExpansions();

    /** Other types are refused from now on. */
    void setAllowedExpansions (const juce::Array<int>& types);
    const juce::Array<int>& getAllowedExpansions() const noexcept       { return allowedTypes; }

    void setCurrentExpansion (Expansion* expansion, juce::NotificationType notification = juce::sendNotificationAsync);

    /** False when no expansion has that name; then none is current. An empty name clears the current one. */
    bool setCurrentExpansion (const juce::String& name);

    Expansion* getCurrentExpansion() const noexcept                     { return currentExpansion.get(); }

    /** 0 while expansions are disabled. */
    int getNumExpansions() const;
    Expansion* getExpansion (int index) const;
    juce::Array<Expansion*> getListOfAvailableExpansions() const;

    static juce::var getNameList (const juce::Array<Expansion*>& expansions);

    /** What went wrong with the expansions that are not listed. */
    const juce::Array<ErrorEntry>& getInitialisationErrors() const noexcept { return initialisationErrors; }

    /** Unpacks a pack on the sample-loading thread, then lists it. False when the file is no such pack. */
    bool installFromResourceFile (const juce::File& resourceFile);

    /** The folder that holds the expansions; created when missing. */
    juce::File getExpansionFolder() const;

    /** The expansion that a text beginning with "{EXP::Name}" refers to, or null. */
    Expansion* getExpansionForWildcardReference (const juce::String& referenceText) const;

    /** The listed expansion in this folder, or null. */
    Expansion* getExpansionForRootFolder (const juce::File& folder) const;

    /** Loads an image from the expansion that the reference names, else from the instrument's own pool. */
    PooledImage loadImageReference (const PoolHelpers::Reference& reference,
                                    PoolHelpers::LoadPolicy policy = PoolHelpers::LoadPolicy::ReuseOrLoadWeak) const;

    void addListener (Listener* listener);
    void removeListener (Listener* listener);

    bool isEnabled() const noexcept                                     { return enabled; }
    void setEnabled (bool shouldBeEnabled) noexcept                     { enabled = shouldBeEnabled; }

    /** For packs of the type Encrypted. */
    juce::String encryptionKey;

private:
    class Notifier;
    class Installer;

    Expansion* createExpansionForFile (const juce::File& folder, bool& initialised);
    juce::Result initialise (Expansion&) const;
    void rememberError (Expansion&, const juce::String& message);
    void forgetErrors (Expansion&);
    void sortByName();
    void sendLogMessage (const juce::String& message, bool isCritical);

    MainController* const controller;
    Factory factory;
    juce::Array<int> allowedTypes { 0, 1, 2 };
    std::atomic<bool> enabled { true };
    std::unique_ptr<Notifier> notifier;

    juce::CriticalSection listenerLock;
    juce::Array<juce::WeakReference<Listener>> listeners;

    juce::CriticalSection listLock;     // other threads look expansions up
    juce::OwnedArray<Expansion> expansions, uninitialisedExpansions;
    juce::Array<ErrorEntry> initialisationErrors;
    juce::WeakReference<Expansion> currentExpansion;
    mutable juce::String expansionFolderPath;

    JUCE_DECLARE_WEAK_REFERENCEABLE (ExpansionHandler)
    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ExpansionHandler)
};

} // namespace orva
