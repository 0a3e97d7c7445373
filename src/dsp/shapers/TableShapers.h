#pragma once

#include <cmath>
#include "base/data/Table.h"
#include "dsp/shapers/ShaperBase.h"

namespace orva
{

/** Shapers that read a drawn curve; a change of it is heard from the next sample on. */
template <class Derived>
class ShaperWithTable : public ShaperWithFunction<Derived>
{
public:
    SampleLookupTable& getTable() noexcept    { return table; }

protected:
    SampleLookupTable table;
};

/** The curve from silence to full scale, for both polarities. */
class TableShaper : public ShaperWithTable<TableShaper>
{
public:
    float shape (float x) const noexcept
    {
        return x == 0.0f ? 0.0f : std::copysign (table.getInterpolatedValue (std::abs (x) * 511.0f), x);
    }
};

/** The same for voices; it reaches the curve's end a little earlier. */
class PolytableShaper : public ShaperWithTable<PolytableShaper>
{
public:
    float shape (float x) const noexcept
    {
        return x == 0.0f ? 0.0f : std::copysign (table.getInterpolatedValue (std::abs (x) * 512.0f), x);
    }
};

/** The curve from negative to positive full scale. */
class PolytableAsymetricalShaper : public ShaperWithTable<PolytableAsymetricalShaper>
{
public:
    float shape (float x) const noexcept
    {
        return 2.0f * table.getInterpolatedValue ((x + 1.0f) * 256.0f) - 1.0f;
    }
};

} // namespace orva
