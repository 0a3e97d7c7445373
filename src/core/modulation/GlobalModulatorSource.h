#pragma once

namespace orva
{

class Processor;

/** What a control needs of the container whose modulators move attributes anywhere in the instrument. */
class GlobalModulatorSource
{
public:
    virtual ~GlobalModulatorSource() = default;

    /** While one of its modulators moves the attribute, nobody else can. */
    virtual bool isMovingAttribute (const Processor*, int attributeIndex) const = 0;
};

} // namespace orva
