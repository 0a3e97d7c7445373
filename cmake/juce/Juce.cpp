// JUCE's modules bring their own sources; this file gives the library one of its own and carries the precompiled header.
