#include "core/controller/RLottieManager.h"

#include "base/system/LibraryFile.h"
#include "core/controller/MainController.h"

namespace orva
{

/** The name under which the distribution installs the library; the system knows where. */
static constexpr auto packagedLibrary = "librlottie.so.0-1";

WeakReference<RLottieManager> RLottieManager::getOrCreate (MainController* controller)
{
    static juce::CriticalSection creation;      // scripts and editors may ask at the same time
    const juce::ScopedLock sl (creation);

    auto& manager = controller->getAnimationManager();

    if (manager == nullptr)
    {
        manager = std::make_unique<OrvaRLottieManager>();
        manager->init();

        if (manager->errorMessage.isNotEmpty())
            controller->postOverlayMessage (OverlayMessageBroadcaster::CustomError, manager->errorMessage);
    }

    return manager.get();
}

void RLottieManager::init()
{
    errorMessage = {};

    if (library != nullptr)
        return;

    // The texts name the file as it is called on every platform.
    const auto namedFile = getLibraryFolder().getChildFile ("librlottie.dylib");
    const auto file = namedFile.existsAsFile() ? namedFile : namedFile.withFileExtension ("so");

    library = std::make_unique<juce::DynamicLibrary>();

    if (file.existsAsFile())
    {
        if (! openLibraryFile (*library, file))
            return setError ("The file exists, but the rLottie library can't be loaded correctly");
    }
    else if (! library->open (packagedLibrary))
    {
        return setError ("The file " + namedFile.getFullPathName() + " can't be found.");
    }

    loadFunctions();
}

void RLottieManager::loadFunctions()
{
    const auto load = [this] (auto& function, const char* symbol, const char* name)
    {
        function = reinterpret_cast<std::decay_t<decltype (function)>> (library->getFunction (symbol));

        if (function == nullptr)
            setError ("The " + juce::String (name) + " function can't be found. Make sure you've build the library sucessfully.");

        return function != nullptr;
    };

    load (functions.createFromData, "lottie_animation_from_data", "init")
        && load (functions.destroy, "lottie_animation_destroy", "destroy")
        && load (functions.render, "lottie_animation_render", "render")
        && load (functions.getFrameRate, "lottie_animation_get_framerate", "framerate")
        && load (functions.getTotalFrames, "lottie_animation_get_totalframe", "numFrames");
}

void RLottieManager::setError (const juce::String& message)
{
    errorMessage = message.isNotEmpty() ? message : "Unknown Error";
    functions = {};
    library.reset();
}

} // namespace orva
