#pragma once

#include "tests/units/Table.h"

/** Ways of measuring that modules and nodes share. */
namespace orva::units
{

//==============================================================================
// In what was heard

/** Milliseconds until it passes a level, upwards or downwards. Not a number when it doesn't. */
double getTimeTo (const std::vector<float>& heard, double rate, double level, double fromMilliseconds = 0.0);

/** How often it rises through its middle in a second. */
double getFrequency (const std::vector<float>& heard, double rate);

/** The amplitude of a sine of that frequency in it. */
double getLevel (const std::vector<float>& heard, double rate, double hertz);

/** From a factor, or a ratio of frequencies. */
double toDecibels (double factor);
double toCents (double ratio);

//==============================================================================
/** What a number of the TempoSyncTable lasts, in milliseconds. */
Expected notesOf (double beatsPerMinute);

//==============================================================================
// Milliseconds

/** From the beginning of a note until a constant signal comes out at a level, from below or above. */
Measure reach (double level);

/** The same from the end of a note. */
Measure release (double level);

/** From the moment when a constant signal goes to another level until it comes out at a third one. */
Measure step (double from, double to, double level, double startMilliseconds = 1.0);

/** From the moment when another setting is turned. */
Measure turned (const juce::String& setting, double from, double to, double level);

/** Until a click comes out, or comes out again. */
Measure delay();
Measure echo();

//==============================================================================
// Hertz

/** Of what comes out while a constant signal goes in. */
Measure frequency (float input = 0.0f);

/** The loudest (or softest) frequency in the answer to a click, within some octaves of the expected one. */
Measure peak();
Measure notch (double octaves = 3.0);

/** Where the answer to a click has that level, against the one at a frequency that passes. */
Measure cutoff (double passingHertz, double decibels = -3.01);

//==============================================================================
// Decibels

/** Of a tone or of a constant signal, and of a sine against what went in. */
Measure level();
Measure gain (double hertz = 1000.0, double inputLevel = 0.25);

//==============================================================================
/** Of the right channel. */
Measure onRight (Measure);

/** The level above which a signal passes. */
Measure opening();

/** Cents: by how much a tone is higher than the middle A, after a message. */
Measure pitch (const juce::MidiMessage& = {});

} // namespace orva::units
