// JUCE's plug-in classes with the VST3 host switched on. The linker takes these in place of the shared library's.
#define JUCE_PLUGINHOST_VST3 1
#include <juce_audio_processors/juce_audio_processors.cpp>
