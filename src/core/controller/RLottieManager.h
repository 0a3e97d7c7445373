#pragma once

#include <memory>
#include <juce_core/juce_core.h>
#include "base/threads/WeakReference.h"

namespace orva
{

class MainController;

/** The run-time library that plays vector animations. It is looked for once, on first use. */
class RLottieManager
{
public:
    virtual ~RLottieManager() = default;

    /** The controller's manager. When the library can't be used, the editor shows why. Not on the audio thread. */
    static WeakReference<RLottieManager> getOrCreate (MainController*);

    /** Call it before any other operation. A loaded library stays. */
    void init();

    /** Empty when the library is usable. */
    const juce::String& getErrorMessage() const noexcept    { return errorMessage; }

    /** The functions of the library; null until it is loaded. */
    struct Functions
    {
        void* (*createFromData) (const char* data, const char* key, const char* resourcePath) = nullptr;
        void (*destroy) (void* animation) = nullptr;
        void (*render) (void* animation, size_t frame, juce::uint32* pixels, size_t width, size_t height, size_t bytesPerLine) = nullptr;
        double (*getFrameRate) (const void* animation) = nullptr;
        size_t (*getTotalFrames) (const void* animation) = nullptr;
    };

    const Functions& getFunctions() const noexcept          { return functions; }

protected:
    virtual juce::File getLibraryFolder() const = 0;

private:
    void loadFunctions();
    void setError (const juce::String&);

    juce::String errorMessage { "This Manager is not initialised. Call init() before using it" };
    Functions functions;
    std::unique_ptr<juce::DynamicLibrary> library;

    ORVA_WEAK_REFERENCEABLE
};

/** Looks for the library where its installer puts it. */
class OrvaRLottieManager : public RLottieManager
{
    juce::File getLibraryFolder() const override    { return juce::File ("/usr/local/lib/"); }
};

} // namespace orva
