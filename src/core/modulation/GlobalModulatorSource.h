#pragma once

namespace orva
{

class Processor;

/** The container of global modulators, which move attributes anywhere in the instrument, as controls see it. */
class GlobalModulatorSource
{
public:
    virtual ~GlobalModulatorSource() = default;

    /** While one of its modulators moves the attribute, nobody else can. */
    virtual bool isMovingAttribute (const Processor*, int attributeIndex) const = 0;
};

} // namespace orva
