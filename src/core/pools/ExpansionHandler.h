#pragma once

#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"
#include "codec/OlacArchiver.h"
#include "core/pools/Expansion.h"
#include "core/pools/SharedPoolBase.h"

#include <functional>

namespace orva
{

/** Finds, initialises and installs the expansions of an instance and knows the current one.

    It belongs to the message thread. Any thread may look expansions up and build references.
*/
class ExpansionHandler : private olac::OlacArchiver::Listener
{
public:
    struct Listener
    {
        virtual ~Listener() = default;

        /** The list changed; the argument is the current expansion or null. */
        virtual void expansionPackCreated (Expansion* current)          { expansionPackLoaded (current); }

        /** Another expansion, or none, became the current one. */
        virtual void expansionPackLoaded (Expansion* /*current*/)       {}

        /** Messages of installations and failed initialisations. They may come on the sample-loading thread. */
        virtual void logMessage (const juce::String& /*message*/, bool /*isCritical*/) {}

        ORVA_WEAK_REFERENCEABLE
    };

    struct ErrorEntry
    {
        WeakReference<Expansion> expansion;
        juce::String message;
    };

    using Factory = std::function<std::unique_ptr<Expansion> (const juce::File& folder)>;

    explicit ExpansionHandler (MainController* controller);
    ~ExpansionHandler() override;

    /** Makes the expansion of a folder, or null. Without a factory no expansion is ever created. */
    void setExpansionFactory (Factory newFactory);

    /** Lists every expansion in the expansion folder that is not listed yet; true when there was one. */
    bool createAvailableExpansions();

    /** Lists the expansion that the factory makes for a folder without any. A failure says why, for the user. */
    juce::Result createNewExpansion (const juce::File& folder);

    /** Is there a factory? */
    bool canCreateExpansions() const noexcept                           { return factory != nullptr; }

    /** Initialises all expansions again; true when any of them became usable or unusable. */
    bool initialiseAllExpansions();

    /** Other types are refused from now on. */
    void setAllowedExpansions (const juce::Array<int>& types);
    const juce::Array<int>& getAllowedExpansions() const noexcept       { return allowedTypes; }

    void setCurrentExpansion (Expansion* expansion, juce::NotificationType notification = juce::sendNotificationAsync);

    /** False when no expansion has that name; then none is current. An empty name clears the current one. */
    bool setCurrentExpansion (const juce::String& name);

    Expansion* getCurrentExpansion() const;

    /** 0 while expansions are disabled. */
    int getNumExpansions() const;
    Expansion* getExpansion (int index) const;
    juce::Array<Expansion*> getListOfAvailableExpansions() const;

    static juce::var getNameList (const juce::Array<Expansion*>& expansions);

    /** The errors of expansions that are not listed. */
    const juce::Array<ErrorEntry>& getInitialisationErrors() const noexcept { return initialisationErrors; }

    /** Unpacks a pack on the sample-loading thread, then lists it. False when the file is no such pack. */
    bool installFromResourceFile (const juce::File& resourceFile);

    /** The folder that holds the expansions; created when missing. */
    juce::File getExpansionFolder() const;

    /** The expansion that a text beginning with "{EXP::Name}" refers to, or null. */
    Expansion* getExpansionForWildcardReference (const juce::String& referenceText) const;

    /** The name of the expansion in this folder, also of one that isn't listed; empty when there is none. */
    juce::String getNameForFolder (const juce::File& folder) const;

    /** Loads an image from the expansion that the reference names, else from the instrument's own pool. */
    PooledImage loadImageReference (const PoolHelpers::Reference& reference,
                                    PoolHelpers::LoadPolicy policy = PoolHelpers::LoadPolicy::ReuseOrLoadWeak) const;

    void addListener (Listener* listener)                               { listeners.add (listener); }
    void removeListener (Listener* listener)                            { listeners.remove (listener); }

    bool isEnabled() const noexcept                                     { return enabled; }
    void setEnabled (bool shouldBeEnabled) noexcept                     { enabled = shouldBeEnabled; }

    /** For packs of the type Encrypted. */
    juce::String encryptionKey;

private:
    /** Events that wait for their delivery. A new list includes a new current expansion. */
    struct Notifier : juce::AsyncUpdater
    {
        enum Event : int { None = 0, Loaded, Created };

        explicit Notifier (ExpansionHandler& h) : handler (h) {}
        ~Notifier() override                                            { cancelPendingUpdate(); }

        void send (Event event, juce::NotificationType notification);
        void handleAsyncUpdate() override;

        ExpansionHandler& handler;
        std::atomic<int> pending { None };
    };

    void onStatus (const juce::String& message) override;
    void onVerbose (const juce::String&) override                       {}
    void onCriticalError (const juce::String& message) override         { sendLogMessage (message, true); }

    std::unique_ptr<Expansion> createExpansionForFile (const juce::File& folder, juce::Result& result);
    void install (const juce::String& name, const juce::File& resourceFile);

    juce::Result initialise (Expansion& expansion) const;
    void checkAllowedExpansions (juce::Result& result, const Expansion& expansion) const;
    void rememberError (Expansion& expansion, const juce::String& message);
    void forgetError (const Expansion& expansion);

    void add (juce::OwnedArray<Expansion>& list, std::unique_ptr<Expansion> expansion);
    std::unique_ptr<Expansion> take (juce::OwnedArray<Expansion>& list, int index);
    void sortByName();
    void sendLogMessage (const juce::String& message, bool isCritical);

    MainController* const controller;
    Factory factory;
    juce::Array<int> allowedTypes { Expansion::FileBased, Expansion::Intermediate, Expansion::Encrypted };
    std::atomic<bool> enabled { true };
    WeakListenerList<Listener> listeners;

    juce::CriticalSection lock;     // for the lists and the folder's path, which any thread reads
    juce::OwnedArray<Expansion> expansions, uninitialisedExpansions;
    mutable juce::String expansionFolderPath;

    juce::Array<ErrorEntry> initialisationErrors;
    WeakReference<Expansion> currentExpansion;
    double installProgress = 0.0;
    Notifier notifier { *this };

    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ExpansionHandler)
};

} // namespace orva
