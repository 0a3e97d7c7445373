#pragma once

#include <array>
#include <mutex>
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"

namespace orva
{

/** Gives a module a matrix that says which of its channels goes to which channel of its target. */
class RoutableProcessor
{
public:
    static constexpr int maxChannels = 16;

    /** The module is the object itself, seen as a processor. */
    explicit RoutableProcessor (Processor& self)    : RoutableProcessor (&self) {}

    /** For what is no module: it has a lock of its own, and the audio lock isn't taken. */
    RoutableProcessor()                             : RoutableProcessor (nullptr) {}

    virtual ~RoutableProcessor() = default;

    /** The number of source channels changed; the audio lock is held. */
    virtual void sourceChannelCountChanged() = 0;
    virtual void destinationChannelCountChanged() = 0;

    /** After every change of connections or channel counts. */
    virtual void routingChanged() {}

    //==============================================================================
    class MatrixData : public RestorableObject,
                       public SafeChangeBroadcaster
    {
    public:
        MatrixData (RoutableProcessor& owner, Processor* ownerProcessor);

        /** Channel i goes to channel i for the first two, all others nowhere. */
        void resetToDefault();

        /** False when a channel is out of range. */
        bool addConnection (int sourceChannel, int destinationChannel);
        bool removeConnection (int sourceChannel, int destinationChannel);

        /** Limited to 1 ... 16. */
        void setNumSourceChannels (int, juce::NotificationType);
        void setNumDestinationChannels (int, juce::NotificationType);

        int getNumSourceChannels() const noexcept                 { return numSourceChannels; }
        int getNumDestinationChannels() const noexcept            { return numDestinationChannels; }

        /** -1: the channel goes nowhere. */
        int getConnection (int sourceChannel) const noexcept      { return connections[static_cast<size_t> (sourceChannel)]; }

        /** A second destination of the channel, or -1. */
        int getSend (int sourceChannel) const noexcept            { return sends[static_cast<size_t> (sourceChannel)]; }
        void setSend (int sourceChannel, int destinationChannel);

        /** With a limit of 2 the matrix always keeps a stereo pair. */
        void setConnectionLimit (int newLimit) noexcept           { connectionLimit = newLimit; }

        /** Whose channels the destinations are. */
        Processor* getTargetProcessor() const noexcept            { return targetProcessor.get(); }
        void setTargetProcessor (Processor* target)               { targetProcessor = target; }

        //==============================================================================
        /** While metering, the owner writes the peaks of each block. */
        Relaxed<bool> meteringEnabled { false };
        std::array<Relaxed<float>, maxChannels> sourceLevels, destinationLevels;

        juce::ValueTree exportAsValueTree() const override;
        void restoreFromValueTree (const juce::ValueTree&) override;

    private:
        std::unique_lock<std::recursive_mutex> lockAudio() const;
        void routingHasChanged();
        void refreshStereoPair() noexcept;
        int countConnections() const noexcept;
        bool areInRange (int sourceChannel, int destinationChannel) const noexcept;

        RoutableProcessor& owner;
        Processor* const ownerProcessor;    // may be none
        int connectionLimit = 0;
        Relaxed<int> numSourceChannels { 2 }, numDestinationChannels { 2 };
        std::array<Relaxed<int>, maxChannels> connections, sends;
        WeakReference<Processor> targetProcessor;
    };

    MatrixData& getMatrix() noexcept                { return matrix; }
    const MatrixData& getMatrix() const noexcept    { return matrix; }

    /** The lowest connected source channel and its destination, and the highest. */
    Relaxed<int> leftSourceChannel { -1 }, rightSourceChannel { -1 };

private:
    explicit RoutableProcessor (Processor* self);

    MatrixData matrix;
};

} // namespace orva
