#pragma once

#include "ElectricPiano.h"

#include <string>

/** The impulse responses that the instrument's amplifier and its stage convolve with: loudspeakers and rooms, all equally loud. */
struct Impulse
{
    std::string name;
    std::vector<Signal> channels;    // left and right
};

/** How much louder than the sound they are, since 16 bits have to hold their ends. Whoever uses them takes it back. */
constexpr double impulseGain = 3.0;

std::vector<Impulse> renderSpaces();
