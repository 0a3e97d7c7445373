#pragma once

#include "base/network/HttpClient.h"

/** Tells whether the machine reaches the internet. */
namespace orva::connection
{

/** Public web sites, of which one should answer. Tests put their own server here. */
extern juce::StringArray probeAddresses;

/** Waits up to two seconds for each of them. */
bool isOnline (HttpClient&);

} // namespace orva::connection
