#pragma once

#include <vector>

namespace orva
{

class Processor;

/** The numbers that scripts can set in a module, each with an index: attributes, Processor::SpecialParameter, and those below. Any thread. */
namespace ApiHelpers::ModuleNumbers
{

/** Whether a sampler cycles its groups, and the macros of a chain. */
constexpr int CyclesGroups = -100, FirstMacro = -200;

/** In the order in which they can be set: what one says of others comes before these. Without the controls of a script, which don't outlive it. */
std::vector<int> findAll (const Processor&);

float get (Processor&, int index);
void set (Processor&, int index, float value);

} // namespace ApiHelpers::ModuleNumbers
} // namespace orva
