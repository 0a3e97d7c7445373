#pragma once

#include <cstdint>
#include <utility>

/*  The interface between this framework and a patch library. The library is another program: the order of the virtual functions and the layout of
    the records are the interface, and nothing of it may change. Functions that nobody here calls keep the places of the others. */
namespace soul::patch
{

inline constexpr int libraryVersion = 4101;

struct RefCountedBase
{
    virtual void addReference() noexcept = 0;
    virtual void release() noexcept = 0;        /**< deletes the object with its last reference */
    virtual ~RefCountedBase() = default;
};

/** Adds a reference of its own to what it is given. */
template <typename Object>
class RefCountingPtr
{
public:
    RefCountingPtr() = default;
    explicit RefCountingPtr (Object* o) noexcept : object (o)                       { if (object != nullptr) object->addReference(); }
    RefCountingPtr (const RefCountingPtr& other) noexcept : RefCountingPtr (other.object) {}
    RefCountingPtr (RefCountingPtr&& other) noexcept : object (std::exchange (other.object, nullptr)) {}
    ~RefCountingPtr()                                                               { if (object != nullptr) object->release(); }

    RefCountingPtr& operator= (RefCountingPtr other) noexcept                       { std::swap (object, other.object); return *this; }

    Object* get() const noexcept                                                    { return object; }
    Object* operator->() const noexcept                                             { return object; }
    explicit operator bool() const noexcept                                         { return object != nullptr; }

private:
    Object* object = nullptr;
};

/** Where a list of the library lies. */
template <typename Item>
struct Span
{
    Item* first;
    Item* last;

    Item* begin() const noexcept    { return first; }
    Item* end() const noexcept      { return last; }
};

struct String : RefCountedBase
{
    virtual const char* getCharPointer() const = 0;
};

//==============================================================================
// Objects of the framework. Those that a function returns have a reference already.

struct VirtualFile : RefCountedBase
{
    virtual String* getName() = 0;
    virtual String* getAbsolutePath() = 0;
    virtual VirtualFile* getParent() = 0;
    virtual VirtualFile* getChildFile (const char* subPath) = 0;
    virtual int64_t getSize() = 0;
    virtual int64_t getLastModificationTime() = 0;
    virtual int64_t read (uint64_t startPosition, void* destination, uint64_t numBytes) = 0;
};

struct CompilerCache : RefCountedBase
{
    virtual void storeItemInCache (const char* key, const void* data, uint64_t numBytes) = 0;
    virtual uint64_t readItemFromCache (const char* key, void* destination, uint64_t destinationSize) = 0;
};

struct DebugMessageHandler : RefCountedBase
{
    virtual void handleDebugMessage (uint64_t frame, const char* endpointName, const char* message) = 0;
};

//==============================================================================
// Objects of the library

struct PatchPlayerConfiguration
{
    double sampleRate = 0.0;
    uint32_t maxFramesPerBlock = 0;
};

#pragma pack (push, 1)
struct Bus
{
    String* name;
    uint32_t numChannels;
};

struct MIDIMessage
{
    uint32_t frameIndex;
    uint8_t bytes[3];
};

struct Parameter : RefCountedBase
{
    virtual void unused4() = 0;
    virtual void setValue (float) = 0;

    String* id;
    String* name;
    String* unit;
    float minValue, maxValue, step, initialValue;
};
#pragma pack (pop)

static_assert (sizeof (Bus) == 12 && sizeof (MIDIMessage) == 7);

struct RenderContext
{
    const float* const* inputChannels;
    float* const* outputChannels;
    const MIDIMessage* incomingMIDI;
    MIDIMessage* outgoingMIDI;
    uint32_t numFrames, numInputChannels, numOutputChannels, numMIDIMessagesIn, maximumMIDIMessagesOut, numMIDIMessagesOut;
};

enum class RenderResult : int32_t { ok, noProgramLoaded, wrongNumberOfChannels };

struct PatchPlayer : RefCountedBase
{
    virtual void unused4() = 0;
    virtual bool isPlayable() const = 0;
    virtual void unused6() = 0;
    virtual bool needsRebuilding (const PatchPlayerConfiguration&) const = 0;
    virtual Span<Bus> getInputBuses() const = 0;
    virtual Span<Bus> getOutputBuses() const = 0;
    virtual Span<Parameter*> getParameters() const = 0;
    virtual void reset() = 0;
    virtual RenderResult render (RenderContext&) = 0;
};

struct Patch : RefCountedBase
{
    virtual void unused4() = 0;
    virtual void unused5() = 0;
    virtual void unused6() = 0;
    virtual PatchPlayer* compileNewPlayer (const PatchPlayerConfiguration&, CompilerCache*, void* sourcePreprocessor, void* externalDataProvider,
                                           DebugMessageHandler*) = 0;
};

} // namespace soul::patch
