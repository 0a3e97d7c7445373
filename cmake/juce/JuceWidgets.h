/*  The same with widgets and plug-in classes, for the rooms that have an interface. */
#pragma once

#include "Juce.h"
#include <juce_gui_basics/juce_gui_basics.h>
#include <juce_gui_extra/juce_gui_extra.h>
#include <juce_audio_processors/juce_audio_processors.h>
