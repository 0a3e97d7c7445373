/*  The parts of JUCE that nearly every file uses, precompiled. Files include what they need all the same.
    Keep it small: each compiler run reads all of it. Nothing of our own belongs in here. */
#pragma once

#include <juce_core/juce_core.h>
#include <juce_events/juce_events.h>
#include <juce_data_structures/juce_data_structures.h>
#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_audio_formats/juce_audio_formats.h>
#include <juce_graphics/juce_graphics.h>
