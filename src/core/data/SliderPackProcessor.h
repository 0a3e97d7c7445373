#pragma once

#include "base/data/SliderPackData.h"

namespace orva
{

/** A module with slider packs. */
class SliderPackProcessor
{
public:
    virtual ~SliderPackProcessor() = default;

    virtual SliderPackData* getSliderPackData (int index) = 0;
    virtual const SliderPackData* getSliderPackData (int index) const = 0;
    virtual int getNumSliderPacks() const    { return 1; }
};

} // namespace orva
